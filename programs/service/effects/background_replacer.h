#pragma once

#include <memory>
#include <string>

#include <opencv2/core/mat.hpp>

#include "service/stages/effects.h"

namespace qorm {
class ImageBlurBase;
}
namespace vexa::bokeh {
class BokehContext;
}

namespace korva::vcam {

/// The picture or video that a frame asks for, and the size to which it has to be fitted.
struct BackgroundFile {
    [[nodiscard]] static BackgroundFile of(const PipelineFrame& frame);
    /// As a plain file: reading a pipe or a device might never end.
    [[nodiscard]] bool exists() const;
    bool operator==(const BackgroundFile&) const = default;

    std::string path;
    cv::Size size;
};

/// The middle of a BGR picture at this size, after one of cv::cvtColor's conversions. Empty for a picture
/// that is missing, or so narrow that nothing of it is left in that shape.
[[nodiscard]] cv::Mat fittedPicture(const cv::Mat& picture, cv::Size size, int conversion);

/// Finds the person in each picture and lays them over a background, on the graphics card where there is one.
class BackgroundReplacer {
public:
    BackgroundReplacer();
    ~BackgroundReplacer();

    /// Gets ready for pictures of this size; costs nothing when it is. False without a matting model.
    [[nodiscard]] bool PrepareForFrame(SharedFxContext& context, cv::Size size);
    /// `background` is I420 and has the picture's size; a graphics card takes any size. It must not be
    /// changed afterwards: the same pixels aren't uploaded twice.
    [[nodiscard]] IEffect::Result replace(SharedFxContext& context, PipelineFrame& frame,
                                          const cv::Mat& background);
    /// The same for a plain picture, in which all that `front` marks (1, of any size) stays too.
    [[nodiscard]] bool replaceIn(cv::Mat& i420, const cv::Mat& background, const cv::Mat& front = {});
    /// Whether the last picture shows people where this mask, of any size, isn't 0.
    [[nodiscard]] bool hasFoundPeople(const cv::Mat& where) const;
    /// Blurs the room, for want of a background.
    [[nodiscard]] IEffect::Result blur(SharedFxContext& context, PipelineFrame& frame);
    /// The last picture was blurred.
    [[nodiscard]] bool blurs() const { return blur_ != nullptr; }
    void forgetWaitingFrame();
    void release();

    /// False also after the graphics card has failed, until the size changes.
    [[nodiscard]] bool usesGpu() const { return gpu_ != nullptr; }

private:
    bool InitReplaceConfig(SharedFxContext& context, cv::Size size);
    void initGpu(const Capabilities& can, cv::Size size);
    void giveUpGpu();
    bool composeOnGpu(cv::Mat& i420, const cv::Mat& background, const cv::Mat& mask);
    bool composeOnProcessor(cv::Mat& i420, const cv::Mat& background, const cv::Mat& mask);

    std::unique_ptr<vexa::bokeh::BokehContext> segmentation_;
    std::unique_ptr<qorm::ImageBlurBase> gpu_;
    cv::Size size_;
    cv::Mat uploaded_;  ///< The background that the graphics card holds.
    cv::Mat work_;
    std::unique_ptr<IEffect> blur_;
};

}  // namespace korva::vcam
