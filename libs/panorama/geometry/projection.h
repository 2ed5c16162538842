#pragma once

#include <span>
#include <vector>

#include "panorama/geometry/remap_maps.h"

/// Between the pixels of a tile and the panorama's plane (u, v). A tile is a pinhole camera with the
/// intrinsic matrix K and the rotation R; x points right, y down and z ahead.
namespace qorm::elasticflow {

/// Units of the plane for one radian. A pixel at map resolution is one unit.
inline constexpr float kProjectionScale = 300;
/// The whole units in a turn around the sphere.
inline constexpr float kFullTurn = 1884;
/// The tile position of a direction that lies behind the camera.
inline constexpr float kBehindCamera = -1e16f;

enum class TransformType { Spherical, Plane, Cylindrical, Panini, Unified };

struct Projection {
    [[nodiscard]] bool isKnown() const {
        return transform_type_ >= TransformType::Spherical && transform_type_ <= TransformType::Unified;
    }

    TransformType transform_type_ = TransformType::Spherical;
    float projection_param_ = 1;  ///< Panini's d, or the unified model's xi.
};

struct ProjectionMatrices {
    cv::Matx33f forward;   ///< From a pixel to its direction.
    cv::Matx33f backward;  ///< From a direction to its pixel.
};
[[nodiscard]] ProjectionMatrices CalcProjectionMatrices(const cv::Matx33f& K, const cv::Matx33f& R);

/// Ry(yaw) Rx(pitch) Rz(roll), from degrees.
[[nodiscard]] cv::Matx33f RotationFromAngles(float pitch, float yaw, float roll);

/// Where pixels of a tile lie in the plane. The projection must be a known one.
[[nodiscard]] std::vector<cv::Point2f> ProjectPoints(const Projection& projection,
                                                     std::span<const cv::Point2f> pixels,
                                                     const cv::Matx33f& R, const cv::Matx33f& K);

/// The way back, for the grid whose columns lie at `us` and whose rows lie at `vs`.
[[nodiscard]] RemapMaps WarpFrame(const Projection& projection, std::span<const float> us,
                                  std::span<const float> vs, const cv::Matx33f& R, const cv::Matx33f& K);

}  // namespace qorm::elasticflow
