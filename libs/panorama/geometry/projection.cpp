/*
 * Converts between tile pixels and the panorama's plane under five projections. Going forward,
 * ProjectPoints turns a pixel into a ray with R * K^-1, projects the ray and multiplies by
 * kProjectionScale. Going back, WarpFrame divides the grid's coordinates by that scale, makes a
 * ray for each grid point and takes it through K * R^T to a tile position. Each forward formula
 * has its inverse in WarpFrame, and the two must change together, or a place found one way would
 * not lead back the other way.
 */
#include "panorama/geometry/projection.h"

#include <cmath>
#include <numbers>

#include <opencv2/core.hpp>
#include <tbb/parallel_for.h>

namespace qorm::elasticflow {
namespace {

constexpr float kPi = std::numbers::pi_v<float>;

struct SineCosine {
    explicit SineCosine(float radians) : sin(std::sin(radians)), cos(std::cos(radians)) {}

    float sin;
    float cos;
};

// Catches the 0 / 0 of a ray without length, which then lands on the horizon. An infinite ratio
// passes through.
float numberOrZero(float value) {
    return std::isnan(value) ? 0 : value;
}

// From a direction to the plane, before the projection's scale.

cv::Point2f toSphere(const cv::Point3f& ray) {
    // With y down, v runs from 0 straight up to pi straight down. The horizon has y = 0, so v = pi
    // / 2, or about 471 after the scale.
    return {std::atan2(ray.x, ray.z), kPi - std::acos(numberOrZero(ray.y / std::sqrt(ray.dot(ray))))};
}

cv::Point2f toCylinder(const cv::Point3f& ray) {
    return {std::atan2(ray.x, ray.z), numberOrZero(ray.y / std::hypot(ray.x, ray.z))};
}

// The ray is seen from d behind the cylinder's axis. With d = 1 and a yaw of 90 degrees, stretch
// is 2 / (0 + 1) = 2 and u is 2. With d = 0, u becomes tan(yaw), as on a flat plane.
cv::Point2f toPanini(const cv::Point3f& ray, float d) {
    const SineCosine yaw(std::atan2(ray.x, ray.z));
    const float stretch = (d + 1) / (yaw.cos + d);
    return {stretch * yaw.sin, stretch * std::tan(std::asin(ray.y / std::sqrt(ray.dot(ray))))};
}

cv::Point2f toUnified(const cv::Point3f& ray, float xi) {
    // On the axis the result is the centre anyway. The shortcut matters straight behind with xi =
    // 1, where the scale would be 1 / 0 and the product not a number.
    if (ray.x == 0 && ray.y == 0) return {0.5f, 0.5f};
    const double scale = 1 / (xi * cv::norm(ray) + ray.z);
    return cv::Point2d(ray.x * scale + 0.5, ray.y * scale + 0.5);
}

cv::Point2f toPlane(const Projection& projection, const cv::Point3f& ray) {
    switch (projection.transform_type_) {
        case TransformType::Spherical:
            return toSphere(ray);
        case TransformType::Plane:
            return {ray.x / ray.z, ray.y / ray.z};
        case TransformType::Cylindrical:
            return toCylinder(ray);
        case TransformType::Panini:
            return toPanini(ray, projection.projection_param_);
        case TransformType::Unified:
            return toUnified(ray, projection.projection_param_);
    }
    return {};
}

// The way back. Where the plane shows nothing, a square root makes the direction not a number.

cv::Point3f fromPanini(float a, float b, double d) {
    const double q = std::pow(a / (d + 1), 2);
    // The larger root of (q + 1)c² + 2dqc + d²q - 1 = 0, which follows from toPanini's u with c =
    // cos(yaw). For a = 2 and d = 1, q is 1 and c is (1 - 1) / 2 = 0, the 90 degrees that toPanini
    // started from. For d > 1 the root fails once q exceeds 1 / (d² - 1).
    const double cosYaw = (std::sqrt(q * q * d * d - (d * d * q - 1) * (q + 1)) - d * q) / (q + 1);
    const double shrink = (d + cosYaw) / (d + 1);
    const SineCosine yaw(static_cast<float>(std::atan2(shrink * a, cosYaw)));
    const SineCosine depression(static_cast<float>(std::atan(shrink * b)));
    return {yaw.sin * depression.cos, depression.sin, yaw.cos * depression.cos};
}

cv::Point3f fromUnified(float a, float b, double xi) {
    const cv::Point2d place(a - 0.5, b - 0.5);
    const double radius2 = place.dot(place);
    // For xi = 1 the depth is (1 - radius2) / 2: ahead inside a radius of 1, sideways on it and
    // behind outside.
    const cv::Point3d ray(place.x, place.y,
                          1 - (radius2 + 1) * xi / (std::sqrt(1 - (xi * xi - 1) * radius2) + xi));
    return ray / cv::norm(ray);
}

// Fills both maps row by row. Each task writes only its own row, so the rows need no lock, but
// rayAt runs on several threads at once and must not change shared state.
template <class RayAt>
RemapMaps mapsOfRays(cv::Size size, const cv::Matx33f& backward, const RayAt& rayAt) {
    RemapMaps maps{cv::Mat(size, CV_32FC1), cv::Mat(size, CV_32FC1)};
    tbb::parallel_for(0, size.height, [&](int row) {
        auto* xs = maps.map_x.ptr<float>(row);
        auto* ys = maps.map_y.ptr<float>(row);
        for (int column = 0; column < size.width; ++column) {
            const cv::Point3f pixel = backward * rayAt(row, column);
            // The comparison is also false for a depth that is not a number, so places the plane
            // doesn't show get kBehindCamera too.
            xs[column] = pixel.z > 0 ? pixel.x / pixel.z : kBehindCamera;
            ys[column] = pixel.z > 0 ? pixel.y / pixel.z : kBehindCamera;
        }
    });
    return maps;
}

// Sines and cosines are worked out once for each column or row here, not again for each pixel.
std::vector<SineCosine> anglesOf(std::span<const float> units) {
    std::vector<SineCosine> angles;
    angles.reserve(units.size());
    for (const float unit : units)
        angles.emplace_back(unit / kProjectionScale);
    return angles;
}

}  // namespace

// R turns camera directions into the panorama's. Its transpose is its inverse, which holds only
// while R is a pure rotation.
ProjectionMatrices CalcProjectionMatrices(const cv::Matx33f& K, const cv::Matx33f& R) {
    return {.forward = R * K.inv(), .backward = K * R.t()};
}

// Roll acts first, then pitch, then yaw. A positive yaw turns right and a positive pitch turns up:
// a pitch of 90 takes (0, 0, 1) to (0, -1, 0), and y points down.
cv::Matx33f RotationFromAngles(float pitch, float yaw, float roll) {
    const auto of = [](float degrees) {
        return SineCosine(static_cast<float>(degrees * std::numbers::pi / 180));
    };
    const SineCosine x = of(pitch), y = of(yaw), z = of(roll);
    return cv::Matx33f(y.cos, 0, y.sin, 0, 1, 0, -y.sin, 0, y.cos) *
           cv::Matx33f(1, 0, 0, 0, x.cos, -x.sin, 0, x.sin, x.cos) *
           cv::Matx33f(z.cos, -z.sin, 0, z.sin, z.cos, 0, 0, 0, 1);
}

std::vector<cv::Point2f> ProjectPoints(const Projection& projection, std::span<const cv::Point2f> pixels,
                                       const cv::Matx33f& R, const cv::Matx33f& K) {
    // A pixel is extended with a 1 before the product, so the rays have different lengths. The
    // projections divide the length out.
    const cv::Matx33f forward = CalcProjectionMatrices(K, R).forward;
    std::vector<cv::Point2f> points;
    points.reserve(pixels.size());
    for (const cv::Point2f& pixel : pixels)
        points.push_back(toPlane(projection, forward * pixel) * kProjectionScale);
    return points;
}

RemapMaps WarpFrame(const Projection& projection, std::span<const float> us, std::span<const float> vs,
                    const cv::Matx33f& R, const cv::Matx33f& K) {
    const auto mapsOf = [&](const auto& rayAt) {
        const cv::Size size(static_cast<int>(us.size()), static_cast<int>(vs.size()));
        return mapsOfRays(size, CalcProjectionMatrices(K, R).backward, rayAt);
    };
    const auto a = [&](int column) { return us[column] / kProjectionScale; };
    const auto b = [&](int row) { return vs[row] / kProjectionScale; };
    const std::vector<SineCosine> yaws = anglesOf(us), polars = anglesOf(vs);
    const float param = projection.projection_param_;

    switch (projection.transform_type_) {
        case TransformType::Spherical:
            return mapsOf([&](int row, int column) {
                const SineCosine yaw = yaws[column], polar = polars[row];
                // The inverse of toSphere. u = v = 471.24 gives a yaw and a polar angle of 90
                // degrees, so the ray is (1, 0, 0), to the right on the horizon.
                return cv::Point3f(yaw.sin * polar.sin, -polar.cos, yaw.cos * polar.sin);
            });
        case TransformType::Plane:
            return mapsOf([&](int row, int column) { return cv::Point3f(a(column), b(row), 1); });
        case TransformType::Cylindrical:
            return mapsOf(
                [&](int row, int column) { return cv::Point3f(yaws[column].sin, b(row), yaws[column].cos); });
        case TransformType::Panini:
            return mapsOf([&](int row, int column) { return fromPanini(a(column), b(row), param); });
        case TransformType::Unified:
            return mapsOf([&](int row, int column) { return fromUnified(a(column), b(row), param); });
    }
    return {};
}

}  // namespace qorm::elasticflow
