/*
 * Turns a full-sphere panorama and treats its left and right ends as neighbours. SphereRotationMap
 * sends each pixel's direction through the matrix and back to a place, and RemapIntoFrame reads a
 * plane through a part of that table. WrapPadHorizontal and WrapCropBlend belong around a
 * computation that knows no wrap-around: the first adds columns, the second fades them into the
 * opposite ends and cuts them off.
 */
#include "panorama/blend/sphere_wrap.h"

#include <algorithm>
#include <cmath>
#include <numbers>
#include <vector>

#include <opencv2/imgproc.hpp>
#include <tbb/parallel_for.h>

namespace qorm::elasticflow::BlenderUtils {
namespace {

constexpr float kPi = std::numbers::pi_v<float>;

/// The angle between an axis and a vector, from the vector's part along the axis and its squared length.
float angleToAxis(float along, float squaredLength) {
    // At a pole the part around the axis is 0, and 0 / 0 would give NaN. With this term the angle
    // is a quarter turn instead.
    constexpr float kAgainstZero = 1e-10f;
    return std::acos(std::clamp(along / std::sqrt(squaredLength + kAgainstZero), -1.f, 1.f));
}

cv::Vec2f placeOf(const cv::Vec3f& direction, cv::Size2f panorama) {
    const float aroundSquared = direction[0] * direction[0] + direction[1] * direction[1];
    const float theta = angleToAxis(direction[2], aroundSquared + direction[2] * direction[2]);
    const float fromX = angleToAxis(direction[0], aroundSquared);
    // acos covers half a circle, so the sign of y picks the half: in 400 columns (0, 1, 0) lands
    // at 100 and (0, -1, 0) at 300.
    const float phi = direction[1] >= 0 ? fromX : 2 * kPi - fromX;
    const float lastRow = panorama.height - 1;
    return {std::min(panorama.width, panorama.width * phi / kPi * 0.5f),
            std::min(lastRow, lastRow * theta / kPi)};
}

}  // namespace

void EulerRotationMatrix(float alpha, float beta, float gamma, cv::Matx33f& out) {
    using std::cos, std::sin;
    const cv::Matx33f aroundX(1, 0, 0, 0, cos(alpha), sin(alpha), 0, -sin(alpha), cos(alpha));
    const cv::Matx33f aroundY(cos(beta), 0, sin(beta), 0, 1, 0, -sin(beta), 0, cos(beta));
    const cv::Matx33f aroundZ(cos(gamma), sin(gamma), 0, -sin(gamma), cos(gamma), 0, 0, 0, 1);
    // The rightmost factor acts first on a column vector. A quarter turn of beta takes z to x, and
    // one of gamma takes x to minus y.
    out = aroundX * aroundY * aroundZ;
}

void SphereRotationMap(float alpha, float beta, float gamma, cv::Size size, cv::Mat& table) {
    cv::Matx33f rotation;
    EulerRotationMatrix(alpha, beta, gamma, rotation);
    std::vector<cv::Point2f> equator;
    for (int x = 0; x < size.width; ++x) {
        const float phi = x * 2 * kPi / size.width;
        equator.emplace_back(std::cos(phi), std::sin(phi));
    }
    table = cv::Mat(size, CV_32FC2);
    tbb::parallel_for(0, size.height, [&](int y) {
        const float theta = y * kPi / size.height;
        const float radius = std::sin(theta), height = std::cos(theta);
        auto* place = table.ptr<cv::Vec2f>(y);
        for (const cv::Point2f& point : equator)
            *place++ = placeOf(rotation * cv::Vec3f(radius * point.x, radius * point.y, height), size);
    });
}

void RemapIntoFrame(cv::Mat& plane, const cv::Mat& subTable, cv::Point corner, int wrapPad, int borderMode) {
    cv::Mat source = plane, moved;
    if (wrapPad > 0)
        cv::copyMakeBorder(plane, source, 0, 0, wrapPad, wrapPad, cv::BORDER_WRAP | cv::BORDER_ISOLATED);
    // The table holds panorama places, while the source starts at the corner and its padding
    // shifts it right. For a plane 400 wide at x = 0, place 399.5 becomes 400.5, halfway between
    // the last column and the copied first one.
    const cv::Mat local = subTable - cv::Scalar(corner.x - wrapPad, corner.y);
    cv::remap(source, moved, local, cv::noArray(), cv::INTER_LINEAR, borderMode);
    plane = moved;
}

void WrapPadHorizontal(const cv::Mat& src, cv::Mat& dst, float ratio) {
    const int pad = cvRound(src.cols * ratio);
    cv::Mat padded;
    cv::copyMakeBorder(src, padded, 0, 0, pad, pad, cv::BORDER_WRAP | cv::BORDER_ISOLATED);
    dst = padded;
}

bool WrapCropBlend(cv::Mat& image) {
    const int width = 2 * image.rows;
    const int pad = (image.cols - width) / 2;
    if (image.type() != CV_32FC3 || image.cols < width || pad > width) return false;

    cv::Mat centre = image.colRange(pad, pad + width).clone();
    for (int y = 0; y < image.rows; ++y) {
        const auto* left = image.ptr<cv::Vec3f>(y);
        const auto* right = left + image.cols - pad;
        auto* start = centre.ptr<cv::Vec3f>(y);
        auto* end = start + width - pad;
        for (int x = 0; x < pad; ++x) {
            // The weight is 0.5 at the end itself and grows inwards, so both ends are close to an
            // even mix where they meet. With a pad of 40, column 0 takes half from the right
            // padding and column 20 a quarter.
            const float own = x / (2.f * pad) + 0.5f;
            start[x] = (1 - own) * right[x] + own * start[x];
        }
        for (int x = 0; x < pad; ++x) {
            const float own = 1 - x / (2.f * pad);
            end[x] = (1 - own) * left[x] + own * end[x];
        }
    }
    image = centre;
    return true;
}

}  // namespace qorm::elasticflow::BlenderUtils
