#pragma once

#include <span>
#include <vector>

#include "panorama/geometry/pano_range.h"

namespace qorm::elasticflow {

/// The yaw and the pitch of each pixel of a spherical panorama in degrees, and the way back from a direction
/// to its pixel. Yaw grows to the right, pitch upwards. The whole maps are large and made when asked for.
class AngleMaps {
public:
    // The whole sphere in the projection's units. Stored maps rely on these bounds, lopsided as they are.
    static constexpr float yaw_min_ = -942.47f;
    static constexpr float yaw_max_ = 941.48f;
    static constexpr float pitch_min_ = 0;
    static constexpr float pitch_max_ = 941.48f;

    AngleMaps() = default;
    /// Takes the maps of an earlier panorama. The object stays empty unless both are planes of floats of one
    /// size whose angles lie on the sphere.
    AngleMaps(const cv::Mat& yaw_map, const cv::Mat& pitch_map);
    /// The maps of `part` of the range, after the range was enlarged by `scale`.
    AngleMaps(const PanoRange& range, float scale, cv::Rect part);

    [[nodiscard]] bool empty() const { return yaws_.empty(); }
    [[nodiscard]] cv::Mat yawMap() const;
    [[nodiscard]] cv::Mat pitchMap() const;

    /// The pixels that show these pixels of a camera, or the nearest ones on the panorama's edge. The maps
    /// must not be empty.
    [[nodiscard]] std::vector<cv::Point> locate(std::span<const cv::Point> pixels, const cv::Matx33f& R,
                                                const cv::Matx33f& K) const;

private:
    void setAngles(const cv::Mat& yaws, const cv::Mat& pitches);

    cv::Mat yaws_;                  ///< One for each column.
    cv::Mat pitches_;               ///< One for each row.
    std::vector<float> yaw_lut_;    ///< The column of each whole degree from -180 to 180.
    std::vector<float> pitch_lut_;  ///< The row of each whole degree from 90 down to -90.
};

}  // namespace qorm::elasticflow
