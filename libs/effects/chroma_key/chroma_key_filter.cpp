/*
 * Keys a frame by how far each pixel's chroma lies from the key colour. ApplyFilter turns the
 * settings into two ramps and prepares the output; key then sends the smoothed distances through
 * them, one for opacity and one for the colour a pixel keeps, and writes the blended pixels.
 * SetKeyColor and SetSimilarity_Max store state that keyParams combines with the settings, while
 * ApplyFilter here reads only the key colour from it.
 */
#include "effects/chroma_key/chroma_key_filter.h"

#include <opencv2/imgproc.hpp>

#include "image/failure.h"

namespace qorm::bokeh_blur {
namespace {

// A setting of 40 becomes 0.4.
constexpr float kUserScale = 100;

/// Each pixel's distance from the key, averaged with that of four samples around it.
cv::Mat smoothDistances(const cv::Mat& rgb, Chroma key) {
    cv::Mat sum = chromaDistances(rgb, key);
    cv::Mat samples;
    for (const cv::Point2d offset : {cv::Point2d(-1, -0.5), {1, 0.5}, {-0.5, 1}, {0.5, -1}}) {
        // The inverse map leads from a target pixel to its source, so `offset` is where the sample
        // is taken. Replicating the border keeps a foreign colour from entering the distances at
        // the picture's edge.
        cv::warpAffine(rgb, samples, cv::Matx23d(1, 0, offset.x, 0, 1, offset.y), rgb.size(),
                       cv::INTER_LINEAR | cv::WARP_INVERSE_MAP, cv::BORDER_REPLICATE);
        // Each of the four samples weighs 2 and the pixel itself 1, hence the division by 9.
        cv::scaleAdd(chromaDistances(samples, key), 2, sum, sum);
    }
    return sum / 9;
}

/// `kept` is the share of its colour that the pixel keeps; the rest is its grey.
cv::Vec4b premultiplied(const cv::Vec3f& rgb, float kept, float alpha) {
    const float grey = rgb.dot({0.2126F, 0.7152F, 0.0722F});
    // The cast cuts off the fraction, so 0.5 gives 127; the clamp keeps the value within what a
    // byte can hold.
    const auto byte = [](float value) { return static_cast<uchar>(std::clamp(value * 255, 0.0F, 255.0F)); };
    const auto channel = [&](int index) { return byte((kept * rgb[index] + (1 - kept) * grey) * alpha); };
    return {channel(2), channel(1), channel(0), byte(alpha)};
}

// The output must already be CV_8UC4 of the input's size, because the rows are written through
// pointers.
Status key(const cv::Mat& input, Chroma key, Ramp opacity, Ramp colour, cv::Mat& output) {
    if (input.type() != CV_8UC3 && input.type() != CV_8UC4) return Status(Status::kInvalidParam);
    const bool hasAlpha = input.channels() == 4;
    cv::Mat rgb;
    cv::cvtColor(input, rgb, hasAlpha ? cv::COLOR_BGRA2RGB : cv::COLOR_BGR2RGB);
    rgb.convertTo(rgb, CV_32F, 1.0 / 255);
    const cv::Mat distances = smoothDistances(rgb, key);
    cv::parallel_for_({0, input.rows}, [&](const cv::Range& rows) {
        for (int y = rows.start; y < rows.end; ++y) {
            for (int x = 0; x < input.cols; ++x) {
                const float distance = distances.ptr<float>(y)[x];
                // Input without alpha counts as opaque. A given alpha of 51 is 0.2, which turns an
                // opacity of 0.5 into 0.1.
                const float given = hasAlpha ? static_cast<float>(input.ptr<cv::Vec4b>(y)[x][3]) / 255 : 1;
                output.ptr<cv::Vec4b>(y)[x] = premultiplied(rgb.ptr<cv::Vec3f>(y)[x], colour.late(distance),
                                                            opacity.late(distance) * given);
            }
        }
    });
    return success();
}

}  // namespace

Status ChromaKeyFilter::ApplyFilter(const cv::Mat& input, const KeySettings& settings, cv::Mat& output) {
    if (input.empty()) return Status(Status::kInvalidParam);
    const cv::Mat frame = input;  // The output may be the same matrix.
    // If BGRA comes in the same matrix, its buffer is kept and overwritten; key reads a pixel's
    // alpha before it writes that pixel, and takes the colours from its own copy. For BGR a new
    // buffer is made, while `frame` keeps the old one alive.
    output.create(frame.size(), CV_8UC4);
    const float start = settings.similarity / kUserScale;
    QORM_TRY(key(frame, Chroma::of(key_color_), Ramp(start, settings.smoothness / kUserScale),
                 Ramp(start, settings.spill / kUserScale), output));
    return success();
}

Status ChromaKeyFilter::SetSimilarity_Max(float green, float blue) {
    green_similarity_max_ = green;
    blue_similarity_max_ = blue;
    return success();
}

Status ChromaKeyFilter::SetKeyColor(const cv::Scalar& color) {
    key_color_ = color;
    // A tie counts as green. The outcome selects the divisor in keyParams.
    is_green_ = labDistance(color, kPureGreen) <= labDistance(color, kPureBlue);
    LOG_I() << "is_green_ : " << is_green_ << " color: " << color[0] << ", " << color[1] << ", " << color[2];
    return success();
}

// With the initial divisors, a similarity of 75 becomes 0.5 for a green key and 0.75 for a blue
// one.
KeyParams ChromaKeyFilter::keyParams(const KeySettings& settings) const {
    return {.key = Chroma::of(key_color_),
            .similarity = settings.similarity / (is_green_ ? green_similarity_max_ : blue_similarity_max_),
            .smoothness = settings.smoothness / kUserScale,
            .spill = settings.spill / kUserScale,
            .edgeEnhancement = settings.edgeEnhancement / kUserScale,
            .isGreen = is_green_};
}

Status ChromaKeyFilter::checkBackground(const cv::Mat& image) {
    if (image.empty()) return Status(Status::kInvalidParam, "Background image is empty");
    return image.type() == CV_8UC4 ? success()
                                   : Status(Status::kInvalidParam, "Background image is not RGBA");
}

}  // namespace qorm::bokeh_blur
