#include "panorama/sphere/row_view.h"

#include <cmath>
#include <numbers>

#include <opencv2/imgproc.hpp>
#include <tbb/parallel_for.h>

namespace qorm::elasticflow {
namespace {

constexpr float kPi = std::numbers::pi_v<float>;
constexpr float kRadiansPerDegree = kPi / 180;
constexpr float kCenter = (RowView::kSide - 1) / 2.0f;

constexpr RowView::PolarRange kOverZenith{-100, 20};
constexpr RowView::PolarRange kOverNadir{80, 200};
constexpr RowView::PolarRange kAroundZenith{-80, 40};

constexpr int kFirstStepOfLowerRing = 13;  ///< Of 18 tiles.

/// The ring angle that faces the first tile of the upper ring.
float upperRingStart(const CaptureLayout& layout) {
    switch (layout.layout_code_) {
        case CaptureLayout::kSphereOf18TwoRings:
            return -48;
        case CaptureLayout::kSphereOf25:
            return -132;
        case CaptureLayout::kSphereOf26:
            return 135;
        default:
            return 90;
    }
}

constexpr float kLowerRingStart = 60;

}  // namespace

cv::Matx33f RotateAboutZ(float degrees, const cv::Matx33f& matrix) {
    const float angle = std::fmod(degrees, 360.0f) * kRadiansPerDegree;
    const float sine = std::sin(angle);
    const float cosine = std::cos(angle);
    return matrix * cv::Matx33f(cosine, -sine, 0, sine, cosine, 0, 0, 0, 1);
}

RowView::RowView(float ringAngle, PolarRange range)
    : ringAngle_(ringAngle),
      firstRow_(range.from * kRadiansPerDegree),
      pixelsPerRadian_((kSide - 1) / ((range.to - range.from) * kRadiansPerDegree)) {}

std::optional<RowView> RowView::ofStep(const CaptureLayout& layout, int step) {
    const int tiles = layout.num_images_;
    const auto turnTo = [&](int sector) {
        return 360.0f * static_cast<float>(sector) / static_cast<float>(layout.ring_sectors_);
    };
    if (isInUpperRing(tiles, step))
        return RowView(upperRingStart(layout) + turnTo(step - (tiles == 18 ? 8 : 10)), kOverZenith);
    if (layout.layout_code_ == CaptureLayout::kSphereOf18TwoRings && step >= kFirstStepOfLowerRing)
        return RowView(kLowerRingStart + turnTo(step - kFirstStepOfLowerRing), kOverNadir);
    if (closesZenith(tiles, step)) return RowView(upperRingStart(layout) + turnTo(1), kAroundZenith);
    return std::nullopt;
}

cv::Mat RowView::CalcRowViewMap(cv::Size panorama) const {
    const cv::Matx33f toWorld = RotateAboutZ(-ringAngle_);
    const float columnsPerRadian = static_cast<float>(panorama.width) / (2 * kPi);
    const float rowsPerRadian = static_cast<float>(panorama.height - 1) / kPi;
    cv::Mat map(kSide, kSide, CV_32FC2);
    tbb::parallel_for(0, kSide, [&](int y) {
        const float polar = firstRow_ + static_cast<float>(y) / pixelsPerRadian_;
        const float sine = std::sin(polar);
        const float cosine = std::cos(polar);
        auto* places = map.ptr<cv::Point2f>(y);
        for (int x = 0; x < kSide; ++x) {
            const float sideways = (kCenter - static_cast<float>(x)) / pixelsPerRadian_;
            const cv::Vec3f ray = toWorld * cv::Vec3f(sideways, -sine, cosine);
            const float azimuth = std::atan2(ray[1], ray[0]);
            const float yaw = azimuth > 0 ? 2 * kPi - azimuth : -azimuth;
            const float fromZenith = std::atan2(std::sqrt(ray[0] * ray[0] + ray[1] * ray[1]), ray[2]);
            places[x] = {yaw * columnsPerRadian + kBorder, fromZenith * rowsPerRadian};
        }
    });
    return map;
}

cv::Mat RowView::CalcRowViewInvMap(cv::Size panorama, cv::Rect part) const {
    // The horizontal direction of each column, as the view's ring sees it.
    const cv::Matx33f toView = RotateAboutZ(ringAngle_);
    std::vector<cv::Vec3f> headings;
    for (int x = part.x; x < part.br().x; ++x) {
        const float azimuth = -2 * kPi * static_cast<float>(x) / static_cast<float>(panorama.width);
        headings.push_back(toView * cv::Vec3f(std::cos(azimuth), std::sin(azimuth), 0));
    }
    const float middleRow = firstRow_ + kCenter / pixelsPerRadian_;
    cv::Mat map(part.size(), CV_32FC2);
    tbb::parallel_for(0, part.height, [&](int y) {
        const float fromZenith =
            kPi * static_cast<float>(part.y + y) / static_cast<float>(panorama.height - 1);
        const float radius = std::sin(fromZenith);
        const float up = std::cos(fromZenith);
        auto* place = map.ptr<cv::Point2f>(y);
        for (const cv::Vec3f& heading : headings) {
            const float along = -heading[1] * radius;
            const float sideways = heading[0] * radius / std::sqrt(along * along + up * up);
            // The angle jumps opposite the view's middle, where nothing is read.
            const float fromMiddle = std::remainder(std::atan2(along, up) - middleRow, 2 * kPi);
            *place++ = {kCenter - sideways * pixelsPerRadian_, kCenter + fromMiddle * pixelsPerRadian_};
        }
    });
    return map;
}

cv::Mat RemapWrapPadded(const cv::Mat& source, const cv::Mat& map) {
    cv::Mat padded;
    cv::copyMakeBorder(source, padded, 0, 0, RowView::kBorder, RowView::kBorder,
                       cv::BORDER_WRAP | cv::BORDER_ISOLATED);
    cv::Mat result;
    cv::remap(padded, result, map, cv::noArray(), cv::INTER_LINEAR, cv::BORDER_CONSTANT);
    return result;
}

}  // namespace qorm::elasticflow
