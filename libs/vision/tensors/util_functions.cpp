#include "vision/tensors/util_functions.h"

#include <array>

#include <libyuv/planar_functions.h>
#include <libyuv/scale.h>
#include <opencv2/core.hpp>
#include <opencv2/imgproc.hpp>

#include "vision/common/log.h"
#include "vision/common/status.h"

namespace vexa {
namespace {

/// A matrix over memory that is only read.
template <class T>
cv::Mat viewOf(const T* data, cv::Size size, int channels = 1) {
    return {size, CV_MAKETYPE(cv::traits::Depth<T>::value, channels), const_cast<T*>(data)};
}

/// Like `create`, but never keeps a matrix with gaps between its rows.
void createDense(cv::Mat& matrix, cv::Size size, int type) {
    if (!matrix.isContinuous()) matrix.release();
    matrix.create(size, type);
}

template <class T>
int toMat(const FeatureMap<T>& map, cv::Mat& out, int channels) {
    if (channels <= 0) return status::kOk;
    if (channels > map.GetChannel() || channels > CV_CN_MAX || map.GetSize() == 0)
        return status::kSizeMismatch;
    const cv::Size size(map.GetWidth(), map.GetHeight());
    out = cv::Mat(size, CV_32FC(channels));
    if (map.GetChannel() == 1) {  // One channel lies the same way in every layout.
        viewOf(map.GetData(), size).convertTo(out, CV_32F);
        return status::kOk;
    }
    auto* element = out.ptr<float>();
    for (int h = 0; h < size.height; ++h) {
        for (int w = 0; w < size.width; ++w) {
            for (int c = 0; c < channels; ++c)
                *element++ = map.At(0, c, h, w);
        }
    }
    return status::kOk;
}

void normalisePlanar(const cv::Mat& image, const util::InputForm& form, cv::Mat& planes) {
    const cv::Size size = image.size();
    // libyuv takes the channels apart many times faster than OpenCV.
    cv::Mat bytes(3 * size.height, size.width, CV_8U);
    std::uint8_t* const channels[] = {bytes.ptr(0), bytes.ptr(size.height), bytes.ptr(2 * size.height)};
    libyuv::SplitRGBPlane(image.data, static_cast<int>(image.step), channels[0], size.width, channels[1],
                          size.width, channels[2], size.width, size.width, size.height);

    createDense(planes, size, CV_32FC3);
    for (int i = 0; i < 3; ++i) {
        const cv::Mat plane(size, CV_32F, planes.ptr<float>() + i * size.area());
        viewOf(channels[form.swap ? 2 - i : i], size)
            .convertTo(plane, CV_32F, form.scale * form.normal[i], -form.normal[i] * form.mean[i]);
    }
}

void interleave(const float* planes, cv::Size size, int count, cv::Mat& out) {
    std::vector<cv::Mat> channels;
    for (int c = 0; c < count; ++c)
        channels.push_back(viewOf(planes + c * size.area(), size));
    cv::merge(channels, out);
}

std::array<cv::Mat, 3> planesOfI420(const cv::Mat& image) {
    const cv::Size luma(image.cols, image.rows * 2 / 3);
    const cv::Size chroma = luma / 2;
    const std::uint8_t* const u = image.data + luma.area();
    return {viewOf(image.data, luma), viewOf(u, chroma), viewOf(u + chroma.area(), chroma)};
}

/// Reducing, each pixel becomes the mean of those that it stands for: a single one of them is mostly noise in
/// a dim room. libyuv is the faster on a frame that isn't in the processor's cache, but enlarging it would
/// shift the picture by a part of a pixel.
void resizePlane(const cv::Mat& from, const cv::Mat& to) {
    if (to.cols < from.cols && to.rows < from.rows) {
        libyuv::ScalePlane(from.data, from.cols, from.cols, from.rows, to.data, to.cols, to.cols, to.rows,
                           libyuv::kFilterBox);
    } else {
        cv::resize(from, to, to.size());
    }
}

}  // namespace

int ConvertFeatureMap2Mat(const FeatureMap<float>& map, TensorLayout layout, cv::Mat& out) {
    const cv::Size size(map.GetWidth(), map.GetHeight());
    switch (layout) {
        case TensorLayout::Planar:
            interleave(map.GetData(), size, map.GetChannel(), out);
            return status::kOk;
        case TensorLayout::Interleaved:
            viewOf(map.GetData(), size, map.GetChannel()).copyTo(out);
            return status::kOk;
    }
    VEXA_LOG_E("ERROR: invalid tensor format");
    return status::kInvalidFormat;
}

namespace util {

int FeatureMap2Mat(const FeatureMap<float>& map, cv::Mat& out, int channels) {
    return toMat(map, out, channels);
}

int FeatureMap2Mat(const FeatureMap<half_float::half>& map, cv::Mat& out, int channels) {
    return toMat(map, out, channels);
}

void copyPixels(const cv::Mat& image, void* destination) {
    image.copyTo(cv::Mat(image.dims, image.size, image.type(), destination));
}

int PrepareInputTensor(const cv::Mat& src, cv::Size size, cv::Mat& dst, const InputForm& form) {
    if (src.empty()) return status::kEmptyImage;
    const bool isColour = src.type() == CV_8UC3 || src.type() == CV_8UC4;
    if (!isColour || size.empty() || form.mean.size() < 3 || form.normal.size() < 3)
        return status::kInvalidFormat;

    cv::Mat image = src;
    if (image.size() != size) cv::resize(src, image, size);
    if (image.channels() == 4) cv::cvtColor(image, image, cv::COLOR_BGRA2BGR);
    if (form.layout == TensorLayout::Planar) {
        normalisePlanar(image, form, dst);
    } else {
        cv::Mat planes;
        normalisePlanar(image, form, planes);
        interleave(planes.ptr<float>(), size, 3, dst);
    }
    return status::kOk;
}

void HWC2CHW(const cv::Mat& src, cv::Mat& dst, int offset) {
    if (src.empty()) return;
    if (dst.empty() && offset == 0) dst.create(src.size(), src.type());
    const std::size_t planeBytes = src.total() * src.elemSize1();
    const std::size_t start = offset * src.elemSize1();
    if (offset < 0 || !dst.isContinuous() || start + src.channels() * planeBytes > byteSizeOf(dst)) return;

    std::vector<cv::Mat> planes;
    for (int c = 0; c < src.channels(); ++c)
        planes.emplace_back(src.size(), src.depth(), dst.data + start + c * planeBytes);
    cv::split(src.datastart == dst.datastart ? src.clone() : src, planes.data());
}

void ResizeI420(const cv::Mat& src, cv::Mat& dst, int width, int rows) {
    const cv::Mat source = src.isContinuous() ? src : src.clone();  // Also keeps `src` if it is `dst`.
    createDense(dst, {width / 2 * 2, rows / 3 * 3}, CV_8UC1);
    const auto from = planesOfI420(source);
    const auto to = planesOfI420(dst);
    for (std::size_t i = 0; i < from.size(); ++i)
        resizePlane(from[i], to[i]);
}

}  // namespace util
}  // namespace vexa
