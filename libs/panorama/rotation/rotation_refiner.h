#pragma once

#include "panorama/engine/run_progress.h"
#include "panorama/geometry/tile_cameras.h"
#include "panorama/rotation/rs_estimator.h"

namespace qorm::elasticflow {

/// What the estimator gets to see of a tile.
struct Reduction {
    float scale;  ///< It is raised to a tenth, for 25 tiles to a quarter. Nothing is enlarged.
    bool keepColor = false;
};

/// Hands reduced tiles to the estimator, and puts what it finds into the cameras. Either way takes each tile
/// once, in the order of capture, and answers kNeedsMoreInput until the cameras are refined.
class RotationRefiner {
public:
    /// All three must outlive it.
    RotationRefiner(const StitchSettings& settings, TileCameras& cameras, RunProgress& progress)
        : settings_(settings), cameras_(cameras), progress_(progress) {}

    /// Keeps the tiles, and does all the work when the last one comes. An empty tile drops those kept.
    Status collect(const cv::Mat& frame, Reduction reduction);
    /// Works on each tile as it comes, which leaves only the solve for the last one.
    Status feed(const cv::Mat& frame, Reduction reduction);
    /// Forgets the tiles of a refinement that was not finished.
    void reset();

private:
    Status reduce(const cv::Mat& frame, Reduction reduction, cv::Mat& reduced) const;
    Status checkCount(const Rotations& rotations) const;
    [[nodiscard]] RsEstimator makeEstimator(const cv::Mat& reduced) const;
    void reportTile();
    Status adopt(const RsEstimator& estimator, const Rotations& rotations);

    const StitchSettings& settings_;
    TileCameras& cameras_;
    RunProgress& progress_;

    std::vector<cv::Mat> scaled_gray_srcs_;    ///< What `collect` has kept.
    std::optional<RsEstimator> rs_estimator_;  ///< What `feed` works with,
    Rotations rots_;                           ///< and on.
};

}  // namespace qorm::elasticflow
