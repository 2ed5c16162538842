/*
 * Resizes a frame to the model's input size, brings its colours into the model's order and writes
 * it as bytes or floats, interleaved or in planes. There are two routes: a single pass that does
 * everything at once for some three-channel frames, and a chain of inModelColours,
 * ResizeWithPadding and toTensor for the rest. Both rely on mapping_, which has to be set before
 * the pixels are placed and which later tells where the frame lies in the input.
 */
#include "tracking/detection/input_maker.h"

#include <algorithm>

#include <opencv2/imgproc.hpp>

#include "tracking/detection/detail_log.h"
#include "tracking/detection/resize/resize_u8c3.h"
#include "vision/common/status.h"
#include "vision/detection/detector.h"
#include "vision/tensors/util_functions.h"

namespace vexa::mmdet {
namespace {

using enum PixelFormat;

constexpr PixelFormat kUnconvertible{3};  ///< The settings may name it, but no frame in it is taken.
constexpr int kResizeTasks = 4;
constexpr int kBorderGrey = 127;  ///< Only the single pass uses the model's own pad value.
constexpr double kToUnitRange = 1.0 / 255;

/// From the description's red, green and blue.
std::array<float, 3> inOrder(const std::vector<float>& values, bool bgr) {
    // With bgr the outer two change places: 1, 2, 3 becomes 3, 2, 1. It needs three values, which
    // isUsable checks for.
    return {values[bgr ? 2 : 0], values[1], values[bgr ? 0 : 2]};
}

// Without a factor planes stay bytes. A factor of 1 still turns them into floats, but keeps the
// range from 0 to 255.
std::optional<double> factorOf(MMDetectionTask task) {
    if (task == MMDetectionTask::kPersonSport) return kToUnitRange;
    if (task == MMDetectionTask::kPersonKeypoint) return 1;
    return std::nullopt;
}

int refuseEmptyFrame() {
    VEXA_LOG_E("input image is empty!");
    return status::kEmptyImage;
}

}  // namespace

InputMaker::InputMaker(const MMDetectionConfig& config)
    : settings_(config.pre_process),
      model_(config.description->GetDescription()),
      task_(config.task),
      size_(inputSizeOf(model_)) {}

bool InputMaker::isUsable() const {
    const PixelFormat format = settings_.input_format;
    if (settings_.input_data_type != 0) {
        VEXA_LOG_E("unsupported input data type");
    } else if (format != kUnconvertible && format != Rgb && format != Bgr && format != Bgra) {
        VEXA_LOG_E("unsupported pixel format");
    } else if (size_.empty() || model_.mean.size() < 3 || model_.norm.size() < 3) {
        VEXA_LOG_E("the model's description lacks its input size, mean or norm");
    } else {
        return true;
    }
    return false;
}

int InputMaker::fit(const cv::Mat& frame, cv::Mat& input) {
    if (frame.empty()) return refuseEmptyFrame();
    // This comes before any drawing, because ResizeWithPadding takes its corner from mapping_.pad.
    place(frame.size());
    // It is about the widths alone, whatever the scale: a frame of 720 by 1280 in an input of 640
    // by 640 has a ratio of 0.89, though it is scaled by 0.5 if it keeps its proportions.
    mapping_.widthRatio = static_cast<float>(size_.width) / static_cast<float>(frame.cols);

    const std::optional<PixelFormat> format = formatOf(frame);
    // Frames with four channels, interleaved inputs and models without fuse_preprocess take the
    // longer route below.
    if ((format == Rgb || format == Bgr) && wantsPlanes() && model_.fuse_preprocess)
        return fitInOnePass(frame, *format, input);
    const cv::Mat image = inModelColours(frame);
    if (image.empty()) return status::kInvalidFormat;
    return toTensor(ResizeWithPadding(image, contentSize(frame.size())), factorOf(task_), input);
}

int InputMaker::fitIntoCorner(const cv::Mat& frame, cv::Mat& input) {
    if (frame.empty()) return refuseEmptyFrame();
    const cv::Mat image = inModelColours(frame);
    if (image.empty()) return status::kInvalidFormat;
    const float scale = scaleToFit(frame.size());
    // Set only once the colours are converted, so a frame refused here leaves the previous mapping
    // alone.
    mapping_ = {.scale = {scale, scale}, .widthRatio = scale};
    const auto scaled = [scale](int side) {
        // A very flat frame would otherwise lose a side: 2000 by 2 in 640 by 640 has a scale of
        // 0.32, and a height of 0.64 is cut to 0, which cv::resize can't produce.
        return std::max(static_cast<int>(static_cast<float>(side) * scale), 1);
    };
    return toTensor(ResizeWithPadding(image, {scaled(frame.cols), scaled(frame.rows)}), kToUnitRange, input);
}

void InputMaker::place(cv::Size frame) {
    const cv::Size2f from = frame;
    const cv::Size2f to = size_;
    const float scale = scaleToFit(frame);
    mapping_.scale = model_.keep_ratio ? cv::Point2f(scale, scale)
                                       : cv::Point2f(to.width / from.width, to.height / from.height);
    // Half of the unused space goes before the content: if that is 640 by 360 in 640 by 640, the
    // pad is 0 and 140. Without fuse_preprocess the content starts at the top left.
    mapping_.pad =
        model_.fuse_preprocess ? cv::Point2f(cv::Point(size_ - contentSize(frame))) * 0.5f : cv::Point2f();
}

std::optional<PixelFormat> InputMaker::formatOf(const cv::Mat& frame) const {
    const PixelFormat detected = frame.channels() == 4 ? Bgra : Bgr;
    const PixelFormat format = settings_.detect_format ? detected : settings_.input_format;
    // The unconvertible format passes whatever the frame's type, so that inModelColours can refuse
    // it. A grey frame is detected as Bgr, fails the comparison with CV_8UC3 and yields nothing.
    if (format == kUnconvertible || frame.type() == (format == Bgra ? CV_8UC4 : CV_8UC3)) return format;
    return std::nullopt;
}

bool InputMaker::wantsPlanes() const {
    return settings_.model_format == RgbPlanes || settings_.model_format == BgrPlanes;
}

bool InputMaker::wantsBgr() const {
    return settings_.model_format == Bgr || settings_.model_format == BgrPlanes;
}

float InputMaker::scaleToFit(cv::Size frame) const {
    const cv::Size2f from = frame;
    const cv::Size2f to = size_;
    return std::min(to.width / from.width, to.height / from.height);
}

cv::Size InputMaker::contentSize(cv::Size frame) const {
    return contentOf(frame, size_, model_.keep_ratio).size();
}

int InputMaker::fitInOnePass(const cv::Mat& frame, PixelFormat format, cv::Mat& input) const {
    using enum ResizeU8C3Param::Output;
    const bool isBgr = format == Bgr;
    // The mean and norm below follow the frame's order of channels, while toTensor has them in the
    // model's order, because its image has already been converted.
    const ResizeU8C3Param param{.taskCount = kResizeTasks,
                                .output = settings_.normalize ? Floats : Bytes,
                                .keepRatio = model_.keep_ratio,
                                .planar = true,
                                .swap = isBgr != wantsBgr(),
                                .normalize = settings_.normalize,
                                .mean = inOrder(model_.mean, isBgr),
                                .normal = inOrder(model_.norm, isBgr),
                                .fill = model_.pad_value};
    // The resizer gets a bare pointer and a size but no row step, so a frame with gaps between its
    // rows, such as a crop of a larger one, has to be copied first.
    const cv::Mat dense = frame.isContinuous() ? frame : frame.clone();
    input.create(size_, settings_.normalize ? CV_32FC3 : CV_8UC3);
    VEXA_LOG_DETAIL("BilinearResizeU8C3 as preproc");
    return util::ResizeU8C3(dense.data, input.data, dense.size(), size_, param);
}

cv::Mat InputMaker::inModelColours(const cv::Mat& frame) const {
    // Without a matching format none of the comparisons below holds, and the last branch logs the
    // error. Rgb frames for a BGR model end there too; only fitInOnePass swaps in that direction.
    const std::optional<PixelFormat> format = formatOf(frame);
    cv::Mat image;
    if (!wantsPlanes() && settings_.model_format != Rgb && settings_.model_format != Bgr)
        VEXA_LOG_E("unsupported output image format: %d", static_cast<int>(settings_.model_format));
    else if (format == (wantsBgr() ? Bgr : Rgb))
        image = frame;
    else if (format == Bgr)
        cv::cvtColor(frame, image, cv::COLOR_BGR2RGB);
    else if (format == Bgra)
        cv::cvtColor(frame, image, wantsBgr() ? cv::COLOR_BGRA2BGR : cv::COLOR_BGRA2RGB);
    else if (format == kUnconvertible && !wantsBgr())
        VEXA_LOG_E("unsupport input image format");
    else
        VEXA_LOG_E("unsupported input image format");
    return image;
}

cv::Mat InputMaker::ResizeWithPadding(const cv::Mat& image, cv::Size content) const {
    if (image.size() == size_) return image;
    cv::Mat canvas(size_, CV_8UC3, cv::Scalar::all(kBorderGrey));
    const cv::Point corner(cvFloor(mapping_.pad.x), cvFloor(mapping_.pad.y));
    // The target already has the size and type of the result, so cv::resize writes into the canvas
    // instead of allocating an image of its own. The rectangle must lie within the canvas, or
    // OpenCV throws.
    cv::resize(image, canvas(cv::Rect(corner, content)), content);
    return canvas;
}

int InputMaker::toTensor(const cv::Mat& image, std::optional<double> factor, cv::Mat& input) const {
    // Normalising takes precedence: the factor then has no effect.
    if (settings_.normalize) {
        const std::array mean = inOrder(model_.mean, wantsBgr());
        const std::array norm = inOrder(model_.norm, wantsBgr());
        const TensorLayout layout = wantsPlanes() ? TensorLayout::Planar : TensorLayout::Interleaved;
        return util::PrepareInputTensor(image, size_, input,
                                        {.layout = layout, .mean = mean, .normal = norm});
    }
    if (wantsPlanes()) {
        cv::Mat values;
        image.convertTo(values, factor ? CV_32F : CV_8U, factor.value_or(1));
        input.create(size_, values.type());
        util::HWC2CHW(values, input, 0);
    } else {
        // This shares the pixels instead of copying them. If neither colours nor size had to
        // change they are the caller's frame, which must then stay unaltered until the input has
        // been used.
        input = image;
    }
    return status::kOk;
}

}  // namespace vexa::mmdet
