/*
 * Builds the motion filter for one track and starts it from the track's first box. A switch turns
 * the requested kind into one of two filter classes, with option flags telling the flat variants
 * apart. The public function passes a null result on, so a caller has to test for it before using
 * the predictor.
 */
#include "tracking/motion/track_predictor.h"

#include "tracking/motion/box_kf_tracker_3d.h"
#include "tracking/motion/box_kf_tracker_pnm.h"

namespace vexa {
namespace {

std::shared_ptr<TrackPredictorBase> makePredictor(cv::Size image, PredictorKind kind) {
    using Flat = BoxKFTrackerPNM;
    switch (kind) {
        case PredictorKind::None:
            return nullptr;
        case PredictorKind::Wrapping:
            return std::make_shared<Flat>(image, Flat::Options{.wraps = true});
        case PredictorKind::Panorama:
            return std::make_shared<BoxKFTracker3D>(image);
        case PredictorKind::Plain:
            return std::make_shared<Flat>(image, Flat::Options{});
        case PredictorKind::SteadyWrapping:
            return std::make_shared<Flat>(image, Flat::Options{.wraps = true, .steady = true});
        case PredictorKind::Steady:
        // Built exactly like `Steady`; the two differ only in the transition that
        // `CreateTrackPredictor` sets afterwards.
        case PredictorKind::Magnified:
            return std::make_shared<Flat>(image, Flat::Options{.steady = true});
        case PredictorKind::SteadyAdaptive:
            return std::make_shared<Flat>(image, Flat::Options{.steady = true, .adapts = true});
    }
    // Reached by a number without an enumerator, such as 6.
    return nullptr;
}

}  // namespace

std::shared_ptr<TrackPredictorBase> CreateTrackPredictor(cv::Size image, const cv::Rect2d& firstBox,
                                                         PredictorKind kind) {
    std::shared_ptr<TrackPredictorBase> predictor = makePredictor(image, kind);
    if (!predictor) return nullptr;
    if (kind == PredictorKind::Magnified) predictor->SetTransitionDiagonal(100, 100, 1, 1);
    predictor->Reset(firstBox);
    return predictor;
}

}  // namespace vexa
