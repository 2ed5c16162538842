#include "tracking/single/kernels/resampling.h"

#include <cmath>

#include <opencv2/core/utility.hpp>

#include "tracking/common/bilinear.h"

namespace vexa {
namespace {

using bilinear::Taps;

/// Patches up to this width and three channels need no memory from the heap.
constexpr int kUsualWidth = 256;

/// Where an element of the target lies in the source, if `from` elements there become `to`.
float placeOf(int index, int origin, int from, int to) {
    return static_cast<float>(origin + (index + 0.5) * from / to - 0.5);
}

/// One row of the image at the patch's width.
struct WideRow {
    int imageRow = -1;
    std::uint16_t* values;
};

class Widener {
public:
    Widener(const cv::Mat& image, const cv::Rect& region, const cv::Mat& patch)
        : image_(image), channels_(patch.channels()), width_(patch.cols), columns_(patch.cols) {
        for (int x = 0; x < width_; ++x)
            columns_[x] = bilinear::columnTaps(placeOf(x, region.x, region.width, width_), image.cols - 1);
        if (image.channels() != 3 || channels_ != 3) return;
        while (wholePixels_ < width_ && columns_[wholePixels_].first + 3 <= image.cols)
            ++wholePixels_;
    }

    void widen(int imageRow, WideRow& row) const {
        if (row.imageRow == imageRow) return;
        row.imageRow = imageRow;
        const std::uint8_t* in = image_.ptr(imageRow);
        const int step = image_.channels();
        const Taps* columns = columns_.data();
        auto* out = reinterpret_cast<std::int16_t*>(row.values);
        int x = 0;
        for (; x < wholePixels_; ++x)
            cv::v_pack_store(out + 3 * x, bilinear::widenPixel(in + 3 * columns[x].first, columns[x]));
        for (; x < width_; ++x) {
            for (int c = 0; c < channels_; ++c)
                row.values[channels_ * x + c] = bilinear::widen(in[step * columns[x].first + c],
                                                                in[step * columns[x].second + c], columns[x]);
        }
    }

private:
    const cv::Mat& image_;
    int channels_;
    int width_;
    int wholePixels_ = 0;  ///< Columns from the left whose three channels can be widened at once.
    cv::AutoBuffer<Taps, kUsualWidth> columns_;
};

/// The first column or row of a region around a centre, so that the image has at least one of them.
int startOf(float centre, int side, int imageSide) {
    const double start = std::trunc(static_cast<double>(centre + 1) - side * 0.5 + 0.5);
    // Unlike clamp, these two also make a number of what isn't one.
    return static_cast<int>(std::fmin(std::fmax(start, 1 - side), imageSide - 1));
}

cv::Rect regionAround(const cv::Mat& image, cv::Point2f centre, cv::Size size) {
    const int width = std::max(size.width, 2);
    const int height = std::max(size.height, 2);
    return {startOf(centre.x, width, image.cols), startOf(centre.y, height, image.rows), width, height};
}

}  // namespace

void CropResize(const cv::Mat& image, const cv::Rect& region, cv::Mat& patch) {
    const Widener widener(image, region, patch);
    const int length = patch.cols * patch.channels();
    // A pixel is stored with four channels, the last of which the next pixel overwrites.
    cv::AutoBuffer<std::uint16_t, 2 * (3 * kUsualWidth + 1)> values(2 * (length + 1));
    WideRow upper{.values = values.data()};
    WideRow lower{.values = values.data() + length + 1};
    for (int y = 0; y < patch.rows; ++y) {
        const Taps taps = bilinear::rowTaps(placeOf(y, region.y, region.height, patch.rows), image.rows - 1);
        if (lower.imageRow == taps.first) std::swap(upper, lower);
        widener.widen(taps.first, upper);
        widener.widen(taps.second, lower);
        bilinear::blendRows(upper.values, lower.values, taps, patch.ptr(y), length);
    }
}

void GetSubwindow(const cv::Mat& image, cv::Point2f centre, cv::Size region, cv::Mat& patch) {
    CropResize(image, regionAround(image, centre, region), patch);
}

}  // namespace vexa
