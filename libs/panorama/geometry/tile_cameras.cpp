/*
 * Models the lens and the direction of each tile. SetORQFov derives the focal length and both
 * angles of view from one angle, then looks up the layout's poses and turns them into rotations.
 * SetupCameraModel next gives every tile the same intrinsic matrix. undistortionMap reads the
 * first of those matrices, so it needs that call before it, while naturalMapScale needs only the
 * field of view from SetORQFov.
 */
#include "panorama/geometry/tile_cameras.h"

#include <algorithm>
#include <cmath>
#include <numbers>

#include <opencv2/calib3d.hpp>
#include <tbb/parallel_for.h>

#include "foundation/log.h"

namespace qorm::elasticflow {
namespace {

/// The ideal camera of a fisheye lens sees more than the lens's middle would.
constexpr float kFisheyeZoom = 0.75f;
/// The yaw between neighbours in a row of five behind a wide lens.
constexpr float kWideLensStep = 45;

/// Where the camera points, in degrees, for tiles that follow each other at one pitch.
struct PoseRow {
    float pitch;
    std::vector<float> yaws;
};

// The count must be odd. Integer division makes 5 run from -2 to 2, which is five yaws, but 4
// would also run from -2 to 2.
PoseRow evenRow(int count, float step) {
    PoseRow row{.pitch = 0};
    for (int i = -count / 2; i <= count / 2; ++i)
        row.yaws.push_back(static_cast<float>(i) * step);
    return row;
}

// Yaws lie about 46 degrees apart for landscape frames and about 22 for portrait ones, which see
// less across.
PoseRow roomSweep(float pitch, bool landscape) {
    if (landscape) return {pitch, {-137, -91, -45, -1, 47, 93, 137}};
    return {pitch, {-49, -27, -5, 17, 39, 61, 85}};
}

float gridTilt(cv::Size2f fieldOfView) {
    // The cap takes over at a height of 31.25 degrees: 30 gives a tilt of 24, while 50 gives 25
    // rather than 40.
    return std::min(0.8f * fieldOfView.height, 25.f);
}

std::vector<PoseRow> sphereOf25(bool variant) {
    PoseRow horizon{0, {290, 254.16f, 217.93f, 181.96f, 146.11f, 109.98f, 74.01f, 38.01f, 1.97f, 326.04f}};
    for (float& yaw : horizon.yaws)
        yaw += variant ? 4 : 0;
    // A row ends wherever the pitch changes in the order of capture, so the upper ring is split
    // into rows at 45, 50 and 45. Merging them would change which rotation a tile gets.
    return {{-30, {14.96f, 66.37f, 117.79f, 169.26f, 220.70f, 272.21f, -36.39f}},
            horizon,
            {45, {-51.17f, 0.11f, 51.53f, 102.96f}},
            {50, {154.39f, 205.89f}},
            {45, {257.23f}},
            {75, {0}}};
}

/// In the order of capture; none for an unknown layout.
std::vector<PoseRow> posesOf(const StitchSettings& settings, cv::Size frame, cv::Size2f fieldOfView) {
    const CaptureLayout& layout = settings.layout;
    // Neighbours overlap by 35% of their width: a view of 60 degrees gives steps of 39.
    const float step = 0.65f * fieldOfView.width;
    const float tilt = gridTilt(fieldOfView);
    switch (layout.layout_code_) {
        case CaptureLayout::kRowOf5:
            return {evenRow(5, settings.fov_mode_ ? kWideLensStep : step)};
        case CaptureLayout::kRowOf7:
            // At 56.42 degrees the usual step is already about 36.67, so the alternative layout in
            // effect caps the step there. A view of 70 degrees gives 36.67 instead of 45.5.
            return {evenRow(7, layout.layout_alt_ && fieldOfView.width > 56.42f ? 36.666668f : step)};
        case CaptureLayout::kRoomSweep:
            return {roomSweep(settings.pitch_offset_, frame.width > frame.height)};
        case CaptureLayout::kGrid:
        case CaptureLayout::kGridByHomography:
        case CaptureLayout::kGridUncropped:
            // The upper row comes first, and the middle row runs from right to left, so the
            // capture moves in a snake.
            return {{tilt, {-step, 0, step}}, {0, {step, 0, -step}}, {-tilt, {-step, 0, step}}};
        case CaptureLayout::kSphereOf18:
            return {{-35, {252, 180, 108, 36}},
                    {-30, {-1}},
                    {0, {-40, 0, 45, 90, 135, 180, 225, 270}},
                    {45, {252, 180, 108, 36, -31}}};
        case CaptureLayout::kSphereOf18TwoRings:
            return {{-45, {67.03f, -4.98f, -77.03f, -149.03f, -220.98f}},
                    {0, {-198.11f, -155.05f, -109.86f, -65.02f, -20.03f, 25, 70.07f, 115}},
                    {35, {-222.94f}},
                    {49, {64.95f}},
                    {54, {-6.99f}},
                    {46, {-79.13f}},
                    {33, {-150.96f}}};
        case CaptureLayout::kSphereOf25:
            return sphereOf25(layout.layout_alt_);
        case CaptureLayout::kSphereOf26:
            return {{-45, {-135, -90, -45, 0, 45, 90, 135, 180}},
                    {0, {180, 144, 108, 72, 36, 0, -36, -72, -108, -144}},
                    {57, {-135, -90, -45, 0, 45, 90, 135, 180}}};
        default:
            return {};
    }
}

// The longer side gets `fov` unchanged. The other follows from the focal length: for 4000 x 3000
// and 60 degrees, the focal length is 3464 and the short side sees 2 * atan(1500 / 3464), about
// 46.8 degrees. A square frame gets `fov` on both sides.
cv::Size2f fieldOfViewOf(cv::Size frame, float focal, float fov) {
    const auto across = [&](int side) {
        if (side == std::max(frame.width, frame.height)) return fov;
        return static_cast<float>(std::atan(static_cast<float>(side / 2) / focal) * 360 / std::numbers::pi);
    };
    return {across(frame.width), across(frame.height)};
}

}  // namespace

cv::Matx33f intrinsicMatrix(float focal, cv::Point2f principalPoint) {
    return {focal, 0, principalPoint.x, 0, focal, principalPoint.y, 0, 0, 1};
}

// Half the longer side over the tangent of half the angle. At 90 degrees the tangent is 1, so the
// focal length equals half the longer side.
cv::Matx33f intrinsicMatrixOfView(cv::Size frame, float fov) {
    const cv::Point2f centre(cv::Point(frame.width / 2, frame.height / 2));
    const auto halfView = static_cast<float>(std::tan(fov * std::numbers::pi / 360));
    return intrinsicMatrix(std::max(centre.x, centre.y) / halfView, centre);
}

Status unsupportedImagesNumber() {
    const std::string message = "unsupported images number!";
    LOG_E() << message;
    return Status(Status::kUnsupported, message);
}

cv::Mat FisheyeInitUndistortRectifyMap(const cv::Matx33d& K, const cv::Vec3d& distortion,
                                       const cv::Matx33d& ideal, cv::Size size) {
    const cv::Matx33d toRay = ideal.inv();
    cv::Mat map(size, CV_32FC2);
    tbb::parallel_for(0, size.height, [&](int row) {
        auto* places = map.ptr<cv::Point2f>(row);
        for (int column = 0; column < size.width; ++column) {
            const cv::Point3d ray = toRay * cv::Point2d(column, row);
            const cv::Point2d point(ray.x / ray.z, ray.y / ray.z);
            const double radius = cv::norm(point);
            const double angle = std::atan(radius);
            // The powers of the angle rise one at a time. cv::fisheye uses only even powers inside
            // its bracket, so coefficients can't be exchanged between the two models.
            const double bent =
                angle * (1 + angle * (distortion[0] + angle * (distortion[1] + angle * distortion[2])));
            // A point on the axis stays at zero and lands on the principal point; scaling it would
            // divide 0 by 0. K's last row must be 0, 0, 1, as the result isn't divided by its
            // third coordinate.
            const cv::Point3d place = K * (radius == 0 ? point : point * (bent / radius));
            places[column] = cv::Point2d(place.x, place.y);
        }
    });
    return map;
}

// Replaces the focal length, principal point and distortion of the pinhole lens, but leaves the
// fisheye values alone. The field of view must be set before InitORQRs, which spaces the poses by
// it. For an unknown layout the new lens stays, while the rotations remain the old ones.
Status TileCameras::SetORQFov(float fov, const StitchSettings& settings) {
    const cv::Matx33f K = intrinsicMatrixOfView(frameSize(), fov);
    focals_ = {K(0, 0)};
    pin_cx_ = K(0, 2);
    pin_cy_ = K(1, 2);
    pin_dist_ = {};
    fieldOfView = fieldOfViewOf(frameSize(), focals_[0], fov);
    return InitORQRs(settings);
}

Status TileCameras::InitORQRs(const StitchSettings& settings) {
    const std::vector<PoseRow> rows = posesOf(settings, frameSize(), fieldOfView);
    if (rows.empty()) return unsupportedImagesNumber();
    cam_rs_.clear();
    for (const PoseRow& row : rows) {
        for (const float yaw : row.yaws)
            cam_rs_.push_back(RotationFromAngles(row.pitch, yaw, 0));
    }
    const int count = settings.layout.num_images_;
    // A view 100 degrees wide gives 0.6 - 0.45 = 0.15.
    if (count == 5 && settings.fov_mode_) h_overlap_margin_ = 0.6f - kWideLensStep / fieldOfView.width;
    // A height of 50 degrees gives 0.55 - 25 / 50 = 0.05. The tilt must come from gridTilt, as the
    // poses' tilt does. Other layouts leave both margins unchanged.
    if (count == 9) v_overlap_margin_ = 0.55f - gridTilt(fieldOfView) / fieldOfView.height;
    return success();
}

// A fisheye takes its matrix from the fish_ values, yet focals_ must be filled for it as well.
Status TileCameras::SetupCameraModel(const CaptureLayout& layout) {
    if (layout.num_images_ == 0 || focals_.empty()) return unsupportedImagesNumber();
    cam_ks_.assign(layout.num_images_, fisheye_
                                           ? intrinsicMatrix(kFisheyeZoom * fish_f_, {fish_cx_, fish_cy_})
                                           : intrinsicMatrix(focals_[0], {pin_cx_, pin_cy_}));
    return success();
}

bool TileCameras::distorts() const {
    return fisheye_ || pin_dist_ != decltype(pin_dist_)();
}

cv::Mat TileCameras::undistortionMap() const {
    const cv::Matx33f& ideal = cam_ks_.front();
    if (fisheye_) {
        const cv::Matx33f lens = intrinsicMatrix(fish_f_, {fish_cx_, fish_cy_});
        return FisheyeInitUndistortRectifyMap(lens, fish_dist_, ideal, frameSize());
    }
    cv::Mat map, unused;
    // The same matrix serves as lens and as ideal camera, so without distortion each pixel maps to
    // itself. CV_32FC2 puts both coordinates into the first map, and the second holds nothing of
    // use.
    cv::initUndistortRectifyMap(ideal, pin_dist_, cv::noArray(), ideal, frameSize(), CV_32FC2, map, unused);
    return map;
}

float TileCameras::naturalMapScale() const {
    constexpr float kBlock = 64;
    // The pixels of a full turn, rounded to the nearest multiple of 64. A frame 4000 wide that
    // sees 60 degrees gives 24000 pixels, or 375 blocks, and so a scale of 24000 / 1884, about
    // 12.7.
    const float blocks = std::trunc(360 / fieldOfView.width * static_cast<float>(input_w_) / kBlock + 0.5f);
    return std::clamp(blocks * kBlock / kFullTurn, 1.f, 20.f);
}

}  // namespace qorm::elasticflow
