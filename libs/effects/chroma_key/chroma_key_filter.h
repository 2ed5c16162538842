#pragma once

#include <opencv2/core/mat.hpp>

#include "effects/chroma_key/key_params.h"
#include "effects/chroma_key/key_settings.h"
#include "image/status.h"

namespace qorm::bokeh_blur {

/// What all keyers share, and the simplest of them. One thread at a time.
class ChromaKeyFilter {
public:
    virtual ~ChromaKeyFilter() = default;

    virtual Status Init() { return success(); }
    /// This class takes BGR or BGRA and gives BGRA that is premultiplied by the key's alpha. It treats green
    /// like any other colour, and knows no background, no divisors and no edge enhancement.
    virtual Status ApplyFilter(const cv::Mat& input, const KeySettings& settings, cv::Mat& output);
    /// RGBA of any size; it is stretched to the frames.
    virtual Status SetBackGroundImg(const cv::Mat& /*image*/) { return success(); }
    /// The similarity that stands for a chroma distance of 1, with a green key and with a blue one.
    virtual Status SetSimilarity_Max(float green, float blue);
    /// Each key counts as green or blue, whichever looks more like it.
    Status SetKeyColor(const cv::Scalar& color);

protected:
    [[nodiscard]] KeyParams keyParams(const KeySettings& settings) const;
    /// Success for what SetBackGroundImg may be given.
    static Status checkBackground(const cv::Mat& image);

private:
    cv::Scalar key_color_ = kPureGreen;
    float green_similarity_max_ = 150;
    float blue_similarity_max_ = 100;
    bool is_green_ = true;
};

}  // namespace qorm::bokeh_blur
