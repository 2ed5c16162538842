#pragma once

#include "effects/chroma_key/chroma_key_filter.h"
#include "effects/chroma_key/cpu/i420_keyer.h"

namespace qorm::bokeh_blur {

/// Does what the Vulkan keyer does, for a PC without a graphics card.
class ChromaKeyFilterCpu final : public ChromaKeyFilter {
public:
    /// Takes I420 or BGRA of even sides and gives the same, over the background; black without one. BGRA goes
    /// by way of I420: its alpha is not read, and the result's is the key's.
    Status ApplyFilter(const cv::Mat& input, const KeySettings& settings, cv::Mat& output) override;
    /// The image must stay as it is until the next one is set.
    Status SetBackGroundImg(const cv::Mat& image) override;

private:
    Status fitBackground(cv::Size size);
    Status keyI420(const cv::Mat& input, const KeyParams& params, cv::Mat& output);
    Status keyBgra(const cv::Mat& input, const KeyParams& params, cv::Mat& output);

    I420Keyer keyer_;
    cv::Mat background_ = cv::Mat::zeros(1, 1, CV_8UC4);
    cv::Mat fitted_;         ///< The background as I420 of the frames' size.
    bool isFitted_ = false;  ///< False while `fitted_` still holds the background before.
    cv::Mat alpha_;          ///< Of the last frame.
};

}  // namespace qorm::bokeh_blur
