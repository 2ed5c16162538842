#pragma once

#include <vector>

#include <opencv2/core/mat.hpp>

#include "effects/chroma_key/key_params.h"

namespace qorm::bokeh_blur {

/// The arithmetic of the Vulkan keyer's kernels, in a form that suits a processor. A colour's distance from
/// the key depends on its U and V, and on its luma only where it is more vivid than RGB can be, as a camera's
/// saturation makes it. So it comes from a table, once for four pixels; the picture is never turned into RGB;
/// and each row goes through all steps while it is in the cache.
class I420Keyer {
public:
    struct Pictures {
        const cv::Mat& frame;       ///< I420.
        const cv::Mat& background;  ///< I420 of the same size.
        cv::Mat& result;            ///< Made like the frame, with which it must not share its pixels.
        cv::Mat& alpha;             ///< Made with a byte for each pixel.
    };

    void key(const Pictures& pictures, const KeyParams& params);

private:
    void provideTable(const KeyParams& params);

    std::vector<float> distances_;  ///< Each colour's distance from the key, by shade of luma, U and V.
    KeyParams tabled_;              ///< Has the key that the table was made for.
};

}  // namespace qorm::bokeh_blur
