/*
 * Converts images between pixel formats. ConvertImageFormat() looks for a route for the pair of
 * formats: first one of this file's own front-ends, which apply a chosen YUV matrix, then a
 * conversion code of OpenCV. The front-ends share one signature so that ownRoute() can return any
 * of them. Since the kernels check nothing, each front-end first checks depth, channels and, for
 * 4:2:0, the sides; then it selects a kernel, creates the destination and runs it.
 */
#include "image/cv/cvt_color.h"

#include <optional>

#include <opencv2/imgproc.hpp>

#include "image/cv/color_kernels.h"
#include "image/cv/kernel_tools.h"
#include "image/failure.h"

namespace qorm {
namespace {

using enum ePixelFormat;
using FrontEnd = decltype(&ConvertRGBtoGRAY);

constexpr auto kVerbose = qelog::Level::Verbose;

bool isRgb(ePixelFormat format) {
    return format == RGB24 || format == BGR24 || format == BGRA32 || format == RGBA32;
}

bool is420(ePixelFormat format) {
    return format == YUV420 || format == NV12;
}

// Meaningful for the RGB family only; other formats get the same answer as RGB24. BGRA32 gives 4
// channels with blue at byte 0, RGB24 gives 3 with blue at byte 2.
RgbLayout layoutOf(ePixelFormat format) {
    return {.channels = format == BGRA32 || format == RGBA32 ? 4 : 3,
            .blue_index = format == BGR24 || format == BGRA32 ? 0 : 2};
}

int stepOf(const cv::Mat& image) {
    return static_cast<int>(image.step);
}

/// Where the planes of a 4:2:0 image begin. The pairs of NV12 begin where U does.
struct Planes420 {
    // The image has one channel and half as many rows again as the picture: 720 rows hold a height
    // of 480, then 240 rows of chroma. V begins a quarter of the luma's size after U. Multiplying
    // before dividing keeps half rows: with step 4 and height 2, U is at 8 and V at 10.
    explicit Planes420(const cv::Mat& image)
        : height(image.rows / 3 * 2),
          step(stepOf(image)),
          y(image.data),
          u(y + image.step * height),
          v(y + image.step * height * 5 / 4) {}

    // The order matters twice: `u` and `v` are computed from `height` and `y`, which must be set
    // before them, and the front-ends unpack the members by position.
    int height;
    int step;
    std::uint8_t *y, *u, *v;
};

// The default argument is evaluated at the place of the call, so `caller` is taken there and not
// in here. The two functions below do the same.
Status refused(const char* condition, Caller caller = Caller::current()) {
    return failedCheck(Status::kInvalidParam, condition, kVerbose, caller);
}

Status notBytes(Caller caller = Caller::current()) {
    return failedCheck(Status::kUnsupported, "src.depth() != CV_8U", kVerbose, caller);
}

Status noKernel(Caller caller = Caller::current()) {
    return failedCheck(Status::kNotImplemented, "!cvt_fun", kVerbose, caller);
}

/// The condition by which the image lacks the channels of its format; null when it has them.
const char* wrongChannels(const cv::Mat& src, ePixelFormat format) {
    const int channels = layoutOf(format).channels;
    if (src.channels() == channels) return nullptr;
    if (channels == 3)
        return "(ePixelFormat::BGR24 == src_format || ePixelFormat::RGB24 == src_format) && (rgb_cn != 3)";
    return "(ePixelFormat::BGRA32 == src_format || ePixelFormat::RGBA32 == src_format) && (rgb_cn != 4)";
}

// `layout` describes the RGB side, be it source or destination, while `dstChannels` is 1 for gray,
// 3 for YUV444 and that of the layout for RGB.
void runPacked(PackedKernel kernel, const cv::Mat& src, cv::Mat& dst, int dstChannels, RgbLayout layout) {
    // Must come before dst.data and the step are read, since create() may allocate a new buffer.
    dst.create(src.size(), CV_8UC(dstChannels));
    kernel(src.cols, src.rows, src.data, stepOf(src), dst.data, stepOf(dst), layout.channels,
           layout.blue_index);
}

struct LumaWeights {
    float red, green, blue;
};
// The full-range weights add up to 1, the limited ones to about 0.8588, which is 219 / 255. They
// are optional so that a selection without weights can be told apart.
constexpr ByStandard<std::optional<LumaWeights>> kLumaWeights{
    .bt601Full = LumaWeights{0.299F, 0.587F, 0.114F},
    .bt601Limited = LumaWeights{0.256788F, 0.504129F, 0.097906F},
    .bt709Full = LumaWeights{0.2126F, 0.7152F, 0.0722F},
    .bt709Limited = LumaWeights{0.182586F, 0.614231F, 0.062007F}};

// Serves the depths for which there is no kernel. The sum is computed in float; saturate_cast()
// then rounds and clamps it for 16-bit samples and leaves float ones as they are.
template <class Sample>
void weighToGray(const cv::Mat& src, cv::Mat& dst, RgbLayout layout, LumaWeights weights) {
    // A bare depth is also the type of an image with one channel.
    dst.create(src.size(), src.depth());
    forEachRow(src.rows, 1, [&](int row) {
        const Sample* pixel = src.ptr<Sample>(row);
        Sample* gray = dst.ptr<Sample>(row);
        for (int x = 0; x < src.cols; ++x, pixel += layout.channels) {
            gray[x] =
                cv::saturate_cast<Sample>(pixel[1] * weights.green + pixel[layout.redIndex()] * weights.red +
                                          pixel[layout.blue_index] * weights.blue);
        }
    });
}

/// OpenCV's code for the pairs that it converts.
std::optional<cv::ColorConversionCodes> openCvRoute(ePixelFormat from, ePixelFormat to) {
    struct Route {
        ePixelFormat from, to;
        cv::ColorConversionCodes code;
    };
    // Gray needs no separate codes for RGB and BGR, as its three copies are equal in either order.
    // YUV420 and NV12 share a code because both begin with the same luma plane, the only one that
    // gray needs.
    static constexpr Route kRoutes[] = {
        {RGB24, BGR24, cv::COLOR_RGB2BGR},      {RGB24, BGRA32, cv::COLOR_RGB2BGRA},
        {RGB24, RGBA32, cv::COLOR_RGB2RGBA},    {RGB24, GRAY, cv::COLOR_RGB2GRAY},
        {BGR24, RGB24, cv::COLOR_BGR2RGB},      {BGR24, BGRA32, cv::COLOR_BGR2BGRA},
        {BGR24, RGBA32, cv::COLOR_BGR2RGBA},    {BGR24, GRAY, cv::COLOR_BGR2GRAY},
        {BGRA32, RGB24, cv::COLOR_BGRA2RGB},    {BGRA32, BGR24, cv::COLOR_BGRA2BGR},
        {BGRA32, RGBA32, cv::COLOR_BGRA2RGBA},  {BGRA32, GRAY, cv::COLOR_BGRA2GRAY},
        {RGBA32, RGB24, cv::COLOR_RGBA2RGB},    {RGBA32, BGR24, cv::COLOR_RGBA2BGR},
        {RGBA32, BGRA32, cv::COLOR_RGBA2BGRA},  {RGBA32, GRAY, cv::COLOR_RGBA2GRAY},
        {GRAY, RGB24, cv::COLOR_GRAY2BGR},      {GRAY, BGR24, cv::COLOR_GRAY2BGR},
        {GRAY, BGRA32, cv::COLOR_GRAY2BGRA},    {GRAY, RGBA32, cv::COLOR_GRAY2BGRA},
        {YUV420, GRAY, cv::COLOR_YUV2GRAY_420}, {NV12, GRAY, cv::COLOR_YUV2GRAY_420},
    };
    for (const Route& route : kRoutes)
        if (route.from == from && route.to == to) return route.code;
    return std::nullopt;
}

/// The front-end for the pairs that need a YUV matrix; else null. OpenCV knows gray only as BT.601 in full
/// range.
FrontEnd ownRoute(ePixelFormat from, ePixelFormat to, int video_range, int bt709) {
    // Gray with both flags at 0 gets no front-end and goes on to OpenCV. Any other value comes
    // here, even one without a kernel, so that it is refused and not silently ignored.
    if (isRgb(from) && to == GRAY && (video_range != 0 || bt709 != 0)) return ConvertRGBtoGRAY;
    if (isRgb(from) && to == YUV444) return ConvertRGBtoYUV444;
    if (isRgb(from) && is420(to)) return ConvertRGBtoYUV420;
    if (from == YUV444 && isRgb(to)) return ConvertYUV444toRGB;
    if (is420(from) && isRgb(to)) return ConvertYUV420toRGB;
    return nullptr;
}

}  // namespace

// Equal formats are only copied: without `deep_copy` the result shares the source's pixels. An
// empty source empties `dst` as well and is an error.
Status ConvertImageFormat(const cv::Mat& src, ePixelFormat src_format, ePixelFormat dst_format, cv::Mat& dst,
                          bool deep_copy, int video_range, int bt709) {
    if (src.empty()) {
        dst = cv::Mat();
        return Status(Status::kInvalidParam);
    }
    // Compares the buffers and not the objects, so two views of different parts of one image count
    // as in place too.
    const bool inPlace = dst.datastart == src.datastart;
    if (src_format == dst_format) {
        if (!deep_copy) {
            dst = src;
        } else if (inPlace) {
            // copyTo() would leave `dst` on the shared buffer when size and type already match;
            // clone() gives it pixels of its own.
            dst = src.clone();
        } else {
            src.copyTo(dst);
        }
        return success();
    }

    cv::Mat temporary;
    // Source and destination must not overlap in a kernel, and creating `dst` could release the
    // pixels still to be read if it is the source itself. So the result is built apart and copied
    // over at the end.
    cv::Mat& output = inPlace ? temporary : dst;
    if (const FrontEnd convert = ownRoute(src_format, dst_format, video_range, bt709)) {
        QORM_TRY_AT(kVerbose, convert(src, output, src_format, dst_format, video_range, bt709));
    } else if (const auto code = openCvRoute(src_format, dst_format)) {
        // The matrix flags have no effect on this path.
        cv::cvtColor(src, output, *code);
    } else {
        LOG_V() << "Convert from " << src_format << " to " << dst_format << " is not support.";
        return Status(Status::kUnsupported);
    }
    if (inPlace) temporary.copyTo(dst);
    return success();
}

// 8-bit images go through the integer kernels, 16-bit and float ones through weighToGray(). Other
// depths are refused.
Status ConvertRGBtoGRAY(const cv::Mat& src, cv::Mat& dst, ePixelFormat src_format,
                        ePixelFormat /*dst_format*/, int video_range, int bt709) {
    if (const char* condition = wrongChannels(src, src_format)) return refused(condition);
    const RgbLayout layout = layoutOf(src_format);
    if (src.depth() == CV_8U) {
        const PackedKernel kernel = SelectRGBtoGRAYKernel(bt709, video_range);
        if (!kernel) return noKernel();
        runPacked(kernel, src, dst, 1, layout);
        return success();
    }
    if (src.depth() != CV_16U && src.depth() != CV_32F)
        return Status(Status::kUnsupported, "unsupport cv format:" + std::to_string(src.depth()));
    // Picked before the destination is created, so flags without weights leave `dst` as it was.
    const auto weights = kLumaWeights.select(bt709, video_range);
    if (!weights) return noKernel();
    (src.depth() == CV_16U ? weighToGray<std::uint16_t> : weighToGray<float>)(src, dst, layout, *weights);
    return success();
}

// Writes luma and chroma into one image of a single channel, as Planes420 lays it out. Both
// formats take the same space and differ only in how the chroma is arranged.
Status ConvertRGBtoYUV420(const cv::Mat& src, cv::Mat& dst, ePixelFormat src_format, ePixelFormat dst_format,
                          int video_range, int bt709) {
    if (src.depth() != CV_8U) return notBytes();
    if (const char* condition = wrongChannels(src, src_format)) return refused(condition);
    if (!is420(dst_format))
        return refused("ePixelFormat::YUV420 != dst_format && ePixelFormat::NV12 != dst_format");
    // Each chroma sample stands for a block of 2 by 2 pixels, so an odd side would leave part of a
    // block.
    if (src.cols % 2 != 0 || src.rows % 2 != 0) return refused("(src.cols & 1) || (src.rows & 1)");
    const RGBtoYUV420Kernel toPlanes = SelectRGBtoYUV420Kernel(bt709, video_range);
    const RGBtoNV12Kernel toPairs = SelectRGBtoNV12Kernel(bt709, video_range);
    // Both kernels are required, though only one will run, so bad flags are refused alike for
    // either format and before `dst` changes.
    if (!toPlanes || !toPairs) return noKernel();

    // Dividing first is exact because the rows are even: 480 become 720.
    dst.create(src.rows / 2 * 3, src.cols, CV_8UC1);
    const auto [height, step, y, u, v] = Planes420(dst);
    const auto [channels, blue] = layoutOf(src_format);
    if (dst_format == NV12) {
        // A row of pairs has half as many pairs as there are pixels, at two bytes each, so it
        // fills a whole row of the image.
        toPairs(src.cols, height, src.data, stepOf(src), y, step, u, step, channels, blue);
    } else {
        // A row of U or V is half as wide as the picture, so two of them share one row of the
        // image and the step is halved.
        toPlanes(src.cols, height, src.data, stepOf(src), y, step, u, step / 2, v, step / 2, channels, blue);
    }
    return success();
}

// Each pixel keeps its own chroma, so unlike 4:2:0 the sides may be odd.
Status ConvertRGBtoYUV444(const cv::Mat& src, cv::Mat& dst, ePixelFormat src_format,
                          ePixelFormat /*dst_format*/, int video_range, int bt709) {
    if (src.depth() != CV_8U) return notBytes();
    if (const char* condition = wrongChannels(src, src_format)) return refused(condition);
    const PackedKernel kernel = SelectRGBtoYUV444Kernel(bt709, video_range);
    if (!kernel) return noKernel();
    runPacked(kernel, src, dst, 3, layoutOf(src_format));
    return success();
}

// The reverse of ConvertRGBtoYUV420(): here the source is split into planes. A source format other
// than NV12 is read as separate U and V planes.
Status ConvertYUV420toRGB(const cv::Mat& src, cv::Mat& dst, ePixelFormat src_format, ePixelFormat dst_format,
                          int video_range, int bt709) {
    if (src.depth() != CV_8U) return notBytes();
    // The rows are three halves of the picture's height, so they must divide by 3; the height,
    // rows / 3 * 2, is then even.
    if (src.cols % 2 != 0 || src.rows % 3 != 0) return refused("(src.cols & 1) || (src.rows % 3 != 0)");
    if (src.channels() != 1) return refused("src.channels() != 1");
    const YUV420toRGBKernel fromPlanes = SelectYUV420toRGBKernel(bt709, video_range);
    const NV12toRGBKernel fromPairs = SelectNV12toRGBKernel(bt709, video_range);
    if (!fromPlanes || !fromPairs) return noKernel();

    const auto [height, step, y, u, v] = Planes420(src);
    const auto [channels, blue] = layoutOf(dst_format);
    // The result has the picture's height and not the source's rows: 720 rows give 480.
    dst.create(height, src.cols, CV_8UC(channels));
    if (src_format == NV12) {
        fromPairs(src.cols, height, y, step, u, step, dst.data, stepOf(dst), channels, blue);
    } else {
        fromPlanes(src.cols, height, y, step, u, step / 2, v, step / 2, dst.data, stepOf(dst), channels,
                   blue);
    }
    return success();
}

// The destination's format sets the channels and the place of blue, since a YUV444 source has just
// one layout.
Status ConvertYUV444toRGB(const cv::Mat& src, cv::Mat& dst, ePixelFormat /*src_format*/,
                          ePixelFormat dst_format, int video_range, int bt709) {
    if (src.depth() != CV_8U) return notBytes();
    if (src.channels() != 3) return refused("src.channels() != 3");
    const PackedKernel kernel = SelectYUV444toRGBKernel(bt709, video_range);
    if (!kernel) return noKernel();
    const RgbLayout layout = layoutOf(dst_format);
    runPacked(kernel, src, dst, layout.channels, layout);
    return success();
}

}  // namespace qorm
