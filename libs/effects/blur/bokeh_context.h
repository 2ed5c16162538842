#pragma once

#include <functional>
#include <memory>
#include <vector>

#include <opencv2/core/mat.hpp>

#include "effects/blur/bokeh_config.h"

namespace vexa {
class DepthEstimator;
class Segmentor;
namespace hands {
struct Networks;
}
}  // namespace vexa

namespace vexa::bokeh {

class Bokeh;
class DepthTask;
class HandFollower;

/// Finds the person in each frame of a stream, and blurs or replaces the rest on the processor. One thread at
/// a time. Results are the vision library's codes, 0 for success.
///
///     context.BokehContextProcess(frame, radius, same);
///     context.GetResult(image, map);
///     context.BlurImage(image, map, radius);  // Or: context.BackGroundCap(frame, background, map);
class BokehContext {
public:
    explicit BokehContext(BokehConfig config);
    /// Waits for a depth estimate that is under way.
    ~BokehContext();

    /// Begins anew with these models. Only the depth mode needs an estimator.
    [[nodiscard]] int Open(std::shared_ptr<Segmentor> segmentor,
                           std::shared_ptr<DepthEstimator> depthEstimator = nullptr);
    /// Keeps raised hands in the mattes from when `load` has got their networks, which holds no frame up.
    void keepHands(std::function<std::unique_ptr<hands::Networks>()> load);

    /// Makes the frame's map; `out` becomes the frame as it is. A radius below 1 switches the work off. When
    /// the segmentor fails, the matte of the frame before serves.
    [[nodiscard]] int BokehContextProcess(const cv::Mat& frame, int radius, cv::Mat& out);
    /// The last frame that was processed and its map, without a copy. The map is the person's matte
    /// (1: person) or, in the depth mode, the amount of blur (0: sharp); later frames leave it as it is.
    void GetResult(cv::Mat& image, cv::Mat& map) const;

    /// Replaces `image` by its blurred form, whose pixels the next call overwrites.
    [[nodiscard]] int BlurImage(cv::Mat& image, const cv::Mat& map, int radius);
    /// Puts the background, of the frame's size and format, in the place of all but the person.
    [[nodiscard]] int BackGroundCap(cv::Mat& frame, const cv::Mat& background, const cv::Mat& mask) const;

private:
    int updateMask(const cv::Mat& frame);
    int updateDepth(const cv::Mat& frame, cv::Mat& depth);

    BokehConfig config_;
    std::shared_ptr<Segmentor> segmentor_;
    std::unique_ptr<Bokeh> engine_;
    std::unique_ptr<DepthTask> depthTask_;
    std::unique_ptr<HandFollower> hands_;
    cv::Mat mask_;                       ///< The matte of the last segmentation that succeeded.
    std::vector<cv::Point> handPlaces_;  ///< One in each hand that was put into it.
    cv::Mat frame_;
    cv::Mat map_;
};

}  // namespace vexa::bokeh
