#pragma once

#include <string>

#include "tracking/controllers/settings/tracker_config.h"

namespace vexa {

struct OrqMultiPersonTrackerConfig final : TrackerConfig {
    static constexpr int kTrackerType = 26;

    [[nodiscard]] int GetTrackerType() const override { return kTrackerType; }

    // The networks. The people's detector also has to find their joints.
    std::string head_detector_model;
    EngineType head_engine = EngineType::MNN;
    std::string head_model_version;
    std::string light_head_detector_model;
    EngineType light_head_engine = EngineType::MNN;
    std::string light_head_model_version;
    std::string person_detector_model;
    EngineType person_engine = EngineType::MNN;
    std::string person_model_version;
    std::string roi_reid;
    std::string roi_reid_task_type = "tiny";  ///< Or "full".
    EngineType roi_reid_engine = EngineType::MNN;

    float person_score_threshold = 0.3f;
    int max_lost_frames = 30;  ///< A target that is missed for longer is lost. In units of the frame's index.
    float head_filter_noise = 1;  ///< The higher, the slower the smoothed heads follow.
    bool use_box_smoother = true;
    /// Looks for heads only around the people who were found last.
    bool head_region_from_selected = false;

    // The rest counts only while a lead is followed.
    int person_update_interval = 3;  ///< Every so many frames it looks for people, else for heads.
    /// Frame indices are milliseconds: the interval above is one of time, at 30 frames in a second.
    bool intervals_in_milliseconds = false;
    bool merge_same_tracks = true;          ///< Joins the tracks of one person who was taken for two.
    int merge_interval = 30;                ///< At most once in so many times 33 units of the frame's index.
    float border_margin_ratio = 0.2f;       ///< How far the lead's head stays from the edges of the view.
    int missed_frames_selected_limit = 30;  ///< Who is missed for longer is no longer framed.
    int max_mot_detections = 20;            ///< No more people are looked at in one frame.
    /// Looks for people only around those who are framed.
    bool person_region_from_selected = false;
    bool debug_draw = false;  ///< Writes a picture whenever it has looked for people.
};

}  // namespace vexa
