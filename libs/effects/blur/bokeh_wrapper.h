#pragma once

#include <functional>
#include <memory>
#include <optional>

#include <opencv2/core/mat.hpp>

#include "effects/blur/bokeh_config.h"
#include "image/status.h"

namespace qorm {
class ImageBlurBase;
}
namespace vexa {
class DepthEstimator;
class Segmentor;
namespace hands {
struct Networks;
}
namespace bokeh {
class BokehContext;
}
}  // namespace vexa

namespace zurn::bokeh_blur {

/// Blurs the background of a stream of I420 frames, on the graphics card where there is one and else on the
/// processor. While the person is looked for in one frame, the frame before is blurred: so each frame comes
/// out one call later. One thread at a time.
class BokehWrapper {
public:
    /// Takes the graphics card if this PC has one that works.
    BokehWrapper();
    /// Blurs with this engine; without one, or after it has failed, on the processor.
    explicit BokehWrapper(std::shared_ptr<qorm::ImageBlurBase> gpuBlur);
    ~BokehWrapper();

    /// Comes first. 0, or the vision library's code for a model that doesn't work.
    [[nodiscard]] int CreateBokehContext(vexa::bokeh::BokehConfig config,
                                         std::shared_ptr<vexa::Segmentor> segmentor,
                                         std::shared_ptr<vexa::DepthEstimator> depthEstimator);
    /// See BokehContext. Comes next, if at all.
    void keepHands(std::function<std::unique_ptr<vexa::hands::Networks>()> load);
    /// Comes next, and again for each new size. Forgets the frame that waits. Sides must be even.
    [[nodiscard]] qorm::Status InitBlur(int width, int height, bool highlight, vexa::bokeh::BlurMode mode);

    /// Takes `in`, whose pixels it may change until the next call has returned, and gives the frame of the
    /// call before, blurred. **When no frame waits, `out` is `in`, unblurred.** An empty `in` only fetches
    /// the frame that waits. `out` holds until the next call. The radius is at least 1.
    /// 0, or the vision library's code of the failure; `out` is empty then.
    [[nodiscard]] int Process(const cv::Mat& in, cv::Mat& out, int radius);

    [[nodiscard]] bool frameWaits() const { return waiting_.has_value(); }
    void forgetWaitingFrame() { waiting_.reset(); }
    [[nodiscard]] bool usesGpu() const { return blur_ != nullptr; }

private:
    struct MappedFrame {
        cv::Mat frame;
        cv::Mat map;
    };

    int queue(const cv::Mat& frame, int radius);
    bool blurOnGpu(MappedFrame& mapped, int radius);
    void giveUpGpuUnless(const qorm::Status& status);

    std::optional<MappedFrame> waiting_;
    std::shared_ptr<qorm::ImageBlurBase> blur_;  ///< Empty: the processor blurs.
    std::unique_ptr<vexa::bokeh::BokehContext> context_;
};

}  // namespace zurn::bokeh_blur
