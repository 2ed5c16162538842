#include "panorama/geometry/angle_maps.h"

#include <algorithm>
#include <cmath>

#include <opencv2/core.hpp>

namespace qorm::elasticflow {
namespace {

/// Degrees from the sphere's left edge.
float degreesAcross(float u) {
    return (u - AngleMaps::yaw_min_) * (360 / (AngleMaps::yaw_max_ - AngleMaps::yaw_min_));
}

/// Degrees from the zenith.
float degreesDown(float v) {
    return (v - AngleMaps::pitch_min_) * (180 / (AngleMaps::pitch_max_ - AngleMaps::pitch_min_));
}

/// The value between two entries of a table. Beyond its ends, and for what is no number, that of an end.
float interpolated(const std::vector<float>& table, float index) {
    const auto last = static_cast<float>(table.size() - 1);
    const float within = index > 0 ? std::min(index, last) : 0;
    const float before = std::floor(within);
    return std::lerp(table[static_cast<std::size_t>(before)],
                     table[static_cast<std::size_t>(std::min(before + 1, last))], within - before);
}

/// The coordinate of a pixel after the pixels with these coordinates were enlarged by `scale`.
float enlargedCoordinate(const std::vector<float>& coordinates, int pixel, float scale) {
    return interpolated(coordinates, (static_cast<float>(pixel) + 0.5f) / scale - 0.5f);
}

/// For each whole degree up to `lastDegree`, the fractional index at which the growing `degrees` reach it.
std::vector<float> degreeTable(const std::vector<float>& degrees, int lastDegree) {
    std::vector<float> table;
    std::size_t next = 0;
    for (int whole = 0; whole <= lastDegree; ++whole) {
        const auto degree = static_cast<float>(whole);
        while (next < degrees.size() && degrees[next] < degree)
            ++next;
        float back = next == 0 ? 0 : 1;
        if (next > 0 && next < degrees.size())
            back = (degrees[next] - degree) / (degrees[next] - degrees[next - 1]);
        table.push_back(static_cast<float>(next) - back);
    }
    return table;
}

bool isPlaneOfFloats(const cv::Mat& map) {
    return !map.empty() && map.dims == 2 && map.type() == CV_32FC1;
}

/// A panorama's last pixel may lie a little beyond the lopsided bounds.
bool liesWithin(const cv::Mat& angles, double limit) {
    return cv::checkRange(angles, true, nullptr, -limit - 1, limit + 1);
}

}  // namespace

AngleMaps::AngleMaps(const cv::Mat& yaw_map, const cv::Mat& pitch_map) {
    if (!isPlaneOfFloats(yaw_map) || !isPlaneOfFloats(pitch_map) || yaw_map.size() != pitch_map.size())
        return;
    if (!liesWithin(yaw_map.row(0), 180) || !liesWithin(pitch_map.col(0), 90)) return;
    setAngles(yaw_map.row(0).clone(), pitch_map.col(0).clone());
}

AngleMaps::AngleMaps(const PanoRange& range, float scale, cv::Rect part) {
    if (part.empty()) return;
    cv::Mat yaws(1, part.width, CV_32FC1), pitches(part.height, 1, CV_32FC1);
    for (int x = 0; x < part.width; ++x)
        yaws.at<float>(x) = degreesAcross(enlargedCoordinate(range.col_coords, part.x + x, scale)) - 180;
    for (int y = 0; y < part.height; ++y)
        pitches.at<float>(y) = 90 - degreesDown(enlargedCoordinate(range.row_coords, part.y + y, scale));
    setAngles(yaws, pitches);
}

void AngleMaps::setAngles(const cv::Mat& yaws, const cv::Mat& pitches) {
    yaws_ = yaws;
    pitches_ = pitches;
    yaw_lut_ = degreeTable(cv::Mat(yaws + 180), 360);
    pitch_lut_ = degreeTable(cv::Mat(90 - pitches), 180);
}

cv::Mat AngleMaps::yawMap() const {
    return empty() ? cv::Mat() : cv::repeat(yaws_, pitches_.rows, 1);
}

cv::Mat AngleMaps::pitchMap() const {
    return empty() ? cv::Mat() : cv::repeat(pitches_, 1, yaws_.cols);
}

std::vector<cv::Point> AngleMaps::locate(std::span<const cv::Point> pixels, const cv::Matx33f& R,
                                         const cv::Matx33f& K) const {
    const std::vector<cv::Point2f> exact(pixels.begin(), pixels.end());
    std::vector<cv::Point> places;
    places.reserve(pixels.size());
    for (const cv::Point2f& point :
         ProjectPoints({.transform_type_ = TransformType::Spherical}, exact, R, K)) {
        places.emplace_back(cvFloor(interpolated(yaw_lut_, degreesAcross(point.x)) + 0.5f),
                            cvFloor(interpolated(pitch_lut_, degreesDown(point.y)) + 0.5f));
    }
    return places;
}

}  // namespace qorm::elasticflow
