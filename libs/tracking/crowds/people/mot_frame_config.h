#pragma once

#include "tracking/motion/track_predictor.h"

namespace vexa::mot_frame {

/// How people are followed. Times are counted in the frames that the tracker is given.
struct MotFrameConfig {
    int max_lost_short = 5;         ///< How long a missed person is looked for near his last place.
    int max_lost_long = -1;         ///< When he is given up; never if it is -1.
    int person_gallery_period = 1;  ///< How often his looks are remembered.
    int face_gallery_period = 3;
    double new_track_min_score = 0.5;
    double assoc_min_score = 0.5;    ///< Weaker detections continue no track in the greedy association.
    bool require_confirmed = false;  ///< Gives up who wasn't seen in his first frames in a row.
    PredictorKind predictor_kind = PredictorKind::None;
    bool greedy_association = true;  ///< The best pair first. Otherwise the sum of all pairs decides.
    bool start_new_tracks = true;
    bool debug_dump = false;  ///< Prints what speaks for each pair of a track and a person.
};

}  // namespace vexa::mot_frame
