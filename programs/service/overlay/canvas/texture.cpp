#include "service/overlay/canvas/texture.h"

extern "C" {
#include <libavutil/frame.h>
}

#include <algorithm>
#include <cmath>
#include <numbers>

#include <libyuv.h>
#include <opencv2/imgproc.hpp>

namespace korva::vcam {
namespace {

/// A box that is larger than this many canvases is scaled only where it shows.
constexpr double kMostCanvasesInBox = 4;
/// Farther out than this no number of a placement means anything, and none would fit an int.
constexpr float kLargestNumber = 1e8F;

int stepOf(const cv::Mat& image) {
    return static_cast<int>(image.step);
}

/// False for what the editor never sends, but a damaged file may hold: numbers that are none.
bool canShow(const Placement& placement) {
    const cv::Rect2f& box = placement.box;
    const auto isNumber = [](float value) { return std::abs(value) < kLargestNumber; };
    const auto numbers = {
        box.x, box.y, box.width, box.height, placement.pivot.x, placement.pivot.y, placement.degrees};
    return std::ranges::all_of(numbers, isNumber) && box.width > 0 && box.height > 0 && placement.opacity > 0;
}

/// The pixels whose centres lie inside.
cv::Rect wholePixels(cv::Rect2f area) {
    return {cv::Point(area.tl()), cv::Point(area.br())};
}

/// At least one pixel, however thin the part is.
cv::Rect partOf(cv::Size texture, cv::Rect2f source) {
    cv::Rect part = wholePixels(source);
    part.x = std::clamp(part.x, 0, texture.width - 1);
    part.y = std::clamp(part.y, 0, texture.height - 1);
    part.width = std::clamp(part.width, 1, texture.width - part.x);
    part.height = std::clamp(part.height, 1, texture.height - part.y);
    return part;
}

/// The box's size, made smaller where that would take too much memory.
cv::Size sizeToFit(cv::Size2f box, cv::Size canvas) {
    constexpr double kLongestSide = 16384;
    const double shrink = std::min(1.0, std::sqrt(kMostCanvasesInBox * canvas.area() / box.area()));
    const auto side = [&](float length) { return cvRound(std::clamp(length * shrink, 1.0, kLongestSide)); };
    return {side(box.width), side(box.height)};
}

/// From a picture of this size that fills the box to the canvas, for coordinates of pixels' corners.
cv::Matx23d toCanvas(const Placement& placement, cv::Size picture) {
    const double angle = placement.degrees * std::numbers::pi / 180;
    const cv::Matx22d turn(std::cos(angle), -std::sin(angle), std::sin(angle), std::cos(angle));
    const cv::Matx22d linear = turn * cv::Matx22d::diag({double{placement.box.width} / picture.width,
                                                         double{placement.box.height} / picture.height});
    const cv::Vec2d pivot(placement.pivot.x, placement.pivot.y);
    const cv::Vec2d origin = cv::Vec2d(placement.box.x, placement.box.y) + pivot - turn * pivot;
    return {linear(0, 0), linear(0, 1), origin[0], linear(1, 0), linear(1, 1), origin[1]};
}

/// The pixels of the canvas that a picture touches.
cv::Rect touchedBy(const cv::Matx23d& transform, cv::Size picture, cv::Size canvas) {
    std::vector<cv::Point2f> corners;
    for (const int x : {0, picture.width}) {
        for (const int y : {0, picture.height})
            corners.emplace_back(cv::Point2d(transform * cv::Vec3d(x, y, 1)));
    }
    return cv::boundingRect(corners) & cv::Rect({}, canvas);
}

/// Fills `area` of the canvas. Around the picture all is clear, which also smooths its edges.
void warp(const cv::Mat& picture, cv::Matx23d transform, cv::Rect area, cv::Mat& result) {
    // OpenCV counts from the centres of pixels.
    const cv::Vec2d firstCentre = transform * cv::Vec3d(0.5, 0.5, 1);
    transform(0, 2) = firstCentre[0] - 0.5 - area.x;
    transform(1, 2) = firstCentre[1] - 0.5 - area.y;
    cv::warpAffine(picture, result, transform, area.size(), cv::INTER_LINEAR, cv::BORDER_CONSTANT);
}

void flip(cv::Mat& picture, bool horizontally, bool vertically) {
    if (horizontally) cv::flip(picture, picture, 1);
    if (vertically) cv::flip(picture, picture, 0);
}

void fade(cv::Mat& picture, float opacity) {
    const auto share = static_cast<std::uint32_t>(std::lround(opacity * 255));
    libyuv::ARGBShade(picture.data, stepOf(picture), picture.data, stepOf(picture), picture.cols,
                      picture.rows, share * 0x01010101);
}

}  // namespace

void Texture::premultiply(cv::Mat& picture) {
    cv::cvtColor(picture, picture, cv::COLOR_RGBA2mRGBA);
}

void Texture::show(const cv::Mat& picture) {
    if (picture.data == picture_.data && !video_) return;
    picture_ = picture;
    video_.reset();
    spriteIsFor_.reset();
}

void Texture::show(std::shared_ptr<const AVFrame> picture) {
    if (picture == video_) return;
    picture_.release();
    video_ = std::move(picture);
    spriteIsFor_.reset();
}

cv::Size Texture::size() const {
    return video_ ? cv::Size(video_->width, video_->height) : picture_.size();
}

const Sprite& Texture::sprite(const Placement& placement, cv::Size canvas) {
    if (const std::pair wanted(placement, canvas); spriteIsFor_ != wanted) {
        sprite_ = !empty() && canShow(placement) ? makeSprite(placement, canvas) : Sprite{};
        spriteIsFor_ = wanted;
    }
    return sprite_;
}

Sprite Texture::makeSprite(const Placement& placement, cv::Size canvas) {
    const cv::Size size = sizeToFit(placement.box.size(), canvas);
    // An upright box is put on whole pixels, which keeps a text as sharp as it was drawn.
    if (std::fmod(placement.degrees, 360.0F) == 0 && size == cv::Size(placement.box.size())) {
        const cv::Rect box(placement.box.tl(), size);
        const cv::Rect area = box & cv::Rect({}, canvas);
        if (area.empty()) return {};
        fit(placement, size);
        return {.pixels = fitted_(area - box.tl()),
                .corner = area.tl(),
                .opaque = video_ && placement.opacity >= 1};
    }
    const cv::Matx23d transform = toCanvas(placement, size);
    const cv::Rect area = touchedBy(transform, size, canvas);
    if (area.empty()) return {};
    fit(placement, size);
    warp(fitted_, transform, area, turned_);
    return {.pixels = turned_, .corner = area.tl()};
}

/// Makes `fitted_`: the shown part at this size, flipped and faded.
void Texture::fit(const Placement& placement, cv::Size size) {
    const cv::Rect source = partOf(this->size(), placement.source);
    if (video_) {
        fitVideo(source, size);
    } else {
        const bool shrinks = size.width < source.width && size.height < source.height;
        cv::resize(picture_(source), fitted_, size, 0, 0, shrinks ? cv::INTER_AREA : cv::INTER_LINEAR);
    }
    flip(fitted_, placement.flipHorizontally, placement.flipVertically);
    if (placement.opacity < 1) fade(fitted_, placement.opacity);
}

/// The planes are scaled before they become BGRA, which has nearly three times their bytes.
void Texture::fitVideo(cv::Rect source, cv::Size size) {
    const int* const steps = video_->linesize;
    const auto from = [&](int plane) {
        const cv::Point corner = plane == 0 ? source.tl() : cv::Point(source.x / 2, source.y / 2);
        return video_->data[plane] + static_cast<std::ptrdiff_t>(corner.y) * steps[plane] + corner.x;
    };
    const cv::Size half((size.width + 1) / 2, (size.height + 1) / 2);
    scaledPlanes_.create(1, size.area() + 2 * half.area(), CV_8U);
    std::uint8_t* const y = scaledPlanes_.data;
    std::uint8_t* const u = y + size.area();
    std::uint8_t* const v = u + half.area();
    libyuv::I420Scale(from(0), steps[0], from(1), steps[1], from(2), steps[2], source.width, source.height, y,
                      size.width, u, half.width, v, half.width, size.width, size.height, libyuv::kFilterBox);

    fitted_.create(size, CV_8UC4);
    const bool bt709 = video_->colorspace == AVCOL_SPC_BT709;
    libyuv::I420ToARGBMatrix(y, size.width, u, half.width, v, half.width, fitted_.data, stepOf(fitted_),
                             bt709 ? &libyuv::kYuvH709Constants : &libyuv::kYuvI601Constants, size.width,
                             size.height);
}

}  // namespace korva::vcam
