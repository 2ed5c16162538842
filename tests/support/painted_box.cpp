/*
 * Renders pictures from inside a painted cube. Each pixel becomes a ray, the ray a place on a
 * strip of six faces, and the strip is sampled there. Perspective views and panoramas differ only
 * in their rays, so they show the same world, and fixed seeds keep it the same in every run.
 */
#include "support/painted_box.h"

#include <opencv2/calib3d.hpp>
#include <opencv2/imgproc.hpp>

namespace painted_box {
namespace {

constexpr int kSide = 800;

/// The six faces, one below the other.
cv::Mat paint() {
    cv::Mat faces(6 * kSide, kSide, CV_8UC3, cv::Scalar::all(110));
    cv::RNG random(1);
    for (int shape = 0; shape < 14000; ++shape) {
        const cv::Point place(random.uniform(0, faces.cols), random.uniform(0, faces.rows));
        // Large shapes come first, so that the 13000 small ones lie on top and leave detail
        // everywhere.
        const int reach = shape < 1000 ? 80 : 16;
        const cv::Point extent(random.uniform(3, reach), random.uniform(3, reach));
        const cv::Scalar color(random.uniform(30, 220), random.uniform(30, 220), random.uniform(30, 220));
        if (shape % 3 == 0) {
            cv::circle(faces, place, extent.x / 2, color, cv::FILLED);
        } else {
            cv::rectangle(faces, place, place + extent, color, cv::FILLED);
        }
    }
    cv::GaussianBlur(faces, faces, {}, 1.3);
    return faces;
}

// The largest component picks the face; dividing by it brings the others into -1 to 1, so the
// ray's length doesn't matter. The ray (0, 0, 1) falls on face 5, at (399.5, 4399.5).
cv::Point2f placeOf(const cv::Vec3f& ray) {
    int axis = std::abs(ray[0]) > std::abs(ray[1]) ? 0 : 1;
    if (std::abs(ray[2]) > std::abs(ray[axis])) axis = 2;
    const auto onFace = [&](int other) { return (ray[other % 3] / ray[axis] + 1) * (kSide - 1) / 2; };
    const int face = 2 * axis + (ray[axis] > 0);
    return {onFace(axis + 1), onFace(axis + 2) + static_cast<float>(face * kSide)};
}

template <class RayOfPixel>
cv::Mat look(cv::Size size, RayOfPixel rayOf) {
    static const cv::Mat faces = paint();
    cv::Mat_<cv::Point2f> places(size);
    // OpenCV may run this in parallel, so rayOf must not change shared state. The index is row,
    // then column.
    places.forEach([&](cv::Point2f& place, const int* at) {
        place = placeOf(rayOf(static_cast<float>(at[1]), static_cast<float>(at[0])));
    });
    cv::Mat picture;
    cv::remap(faces, picture, places, cv::noArray(), cv::INTER_LINEAR, cv::BORDER_REPLICATE);
    return picture;
}

}  // namespace

cv::Mat view(const cv::Matx33f& K, const cv::Matx33f& R, cv::Size size) {
    // R turns from the camera's axes to the box's.
    const cv::Matx33f toRay = R * K.inv();
    return look(size, [&](float x, float y) { return toRay * cv::Vec3f(x, y, 1); });
}

cv::Mat panorama(int width) {
    const float step = static_cast<float>(2 * CV_PI / width);
    // In the middle the angles are pi and pi/2, which gives the ray (0, 0, 1), as in a view
    // without rotation.
    return look({width, width / 2}, [&](float x, float y) {
        return -cv::Vec3f(std::sin(y * step) * std::sin(x * step), std::cos(y * step),
                          std::sin(y * step) * std::cos(x * step));
    });
}

std::vector<cv::Matx33f> jittered(std::vector<cv::Matx33f> rotations, float degrees) {
    cv::RNG random(2);
    for (cv::Matx33f& rotation : rotations) {
        cv::Vec3f axis;
        random.fill(axis, cv::RNG::NORMAL, 0, 1);
        cv::Matx33f turn;
        cv::Rodrigues(cv::normalize(axis) * (degrees * CV_PI / 180), turn);
        // Multiplied from the right, the turn is about an axis in the camera's own frame.
        rotation = rotation * turn;
    }
    return rotations;
}

}  // namespace painted_box
