#pragma once

#include "effects/blur/gpu/image_blur_base.h"
#include "image/vulkan/compute_pass.h"

namespace qorm {

/// Blur and background replacement as compute passes on the default Vulkan device. There a frame is a luma
/// texture and a texture of U, V pairs.
///
/// The blur first turns the map into a smooth circle of confusion (CoC) for each pixel: 0 keeps it sharp, 1
/// blurs it with the whole radius. A frame that has the processing size is then blurred directly. Any other
/// is scaled to that size, blurred, and merged with the sharp frame by the CoC.
class ImageBlurVK : public ImageBlurBase {
public:
    /// The size at which frames are blurred, which bounds what the blur costs.
    [[nodiscard]] static cv::Size processingSize(cv::Size frame, vexa::bokeh::BlurMode mode);

    /// kUnsupported without a Vulkan device. After a failure all else answers kUninitialized.
    Status Init(int width, int height, bool highlight, vexa::bokeh::BlurMode mode) override;
    Status BlurYUV(cv::Mat& frame, const cv::Mat& map, int radius) override;
    /// kUninitialized while there is no background.
    Status BackGroundCap(cv::Mat& frame, const cv::Mat& mask) override;
    Status UpdateBackGround(const cv::Mat& background) override;

private:
    Status providePlanes(gpu::Texture& y, gpu::Texture& uv, gpu::TextureKind kind, cv::Size size);
    Status provideMap(gpu::Texture& map, gpu::TextureKind kind, cv::Size size);
    Status provideOutput();
    Status createSamplers();
    Status checkInput(const cv::Mat& frame, const cv::Mat& map) const;
    Status uploadMask(const cv::Mat& mask);

    Status bindGaussians();
    Status GetCoc(const cv::Mat& map);
    Status ConfigPreProcessCmdBuf();

    Status bindDirectBlur();
    Status ConfigBlurCmdBuf(int radius);
    Status bindScaledBlur();
    Status ConfigResizeBlurCmdBuf(int radius);
    Status ConfigBackGroundCapCmdBuf();
    Status runInto(cv::Mat& frame, const gpu::Texture& y, const gpu::Texture& uv);

    gpu::Device device_;

    gpu::Texture y_in_tex_, uv_in_tex_;        ///< The frame.
    gpu::Texture mask_tex_;                    ///< The map of a blur, in its own size.
    gpu::Texture matte_tex_;                   ///< The guided matte of a replacement, in the mask's size.
    gpu::Texture coc_tex_, coc_tmp_tex_;       ///< The CoC at processing size, and half-way smoothed.
    gpu::Texture full_coc_tex_;                ///< The CoC, or the person's shares, at the frame's size.
    gpu::Texture y_blur_tex_, uv_blur_tex_;    ///< The blurred frame at processing size.
    gpu::Texture y_small_tex_, uv_small_tex_;  ///< The sharp frame at processing size.
    gpu::Texture y_out_tex_, uv_out_tex_;      ///< The result at the frame's size.
    gpu::Texture bg_y_tex_, bg_uv_tex_;        ///< The background, in its own size.

    gpu::ComputePass blur_y_pipe_, blur_uv_pipe_;
    gpu::ComputePass down_y_pipe_, down_uv_pipe_;
    gpu::ComputePass merge_y_pipe_, merge_uv_pipe_;
    gpu::ComputePass bg_y_pipe_, bg_uv_pipe_;
    gpu::ComputePass coc_pipe_, gauss_h_pipe_, gauss_v_pipe_;

    gpu::PassChain main_cmd_;  ///< Blurs or replaces.
    gpu::PassChain pre_cmd_;   ///< Makes the CoC while the frame is uploaded.

    gpu::Sampler fetch_sampler_;  ///< For kernels that only fetch exact pixels.
    gpu::Sampler pixel_sampler_;  ///< Nearest, with coordinates in pixels; repeats the edge.
    gpu::Sampler scale_sampler_;  ///< Linear.

    cv::Size processingSize_;
    bool highlight_ = true;
    bool small_mode_ = false;
    bool depth_coc_ = false;
    bool initialized_ = false;
    bool hasBackground_ = false;
};

}  // namespace qorm
