#pragma once

#include <vector>

#include <opencv2/core/mat.hpp>

#include "image/status.h"
#include "panorama/stitch_settings.h"

namespace qorm::elasticflow {

[[nodiscard]] cv::Matx33f intrinsicMatrix(float focal, cv::Point2f principalPoint);

/// The camera whose longer side sees `fov` degrees.
[[nodiscard]] cv::Matx33f intrinsicMatrixOfView(cv::Size frame, float fov);

/// Logs and returns the failure of a layout without tiles, or of cameras that don't fit the layout.
Status unsupportedImagesNumber();

/// For each pixel of the ideal camera `ideal`, its place in the picture of the fisheye camera (CV_32FC2).
[[nodiscard]] cv::Mat FisheyeInitUndistortRectifyMap(const cv::Matx33d& K, const cv::Vec3d& distortion,
                                                     const cv::Matx33d& ideal, cv::Size size);

/// The lens, and where it pointed for each tile. The lists go by the order of capture.
struct TileCameras {
    explicit TileCameras(cv::Size frame) : input_w_(frame.width), input_h_(frame.height) {}

    [[nodiscard]] cv::Size frameSize() const { return {input_w_, input_h_}; }

    /// Makes the lens an ideal one with this field of view, and gives each tile the rotation of its layout.
    Status SetORQFov(float fov, const StitchSettings& settings);
    /// Builds the intrinsic matrices, those of the ideal camera. It needs SetORQFov.
    Status SetupCameraModel(const CaptureLayout& layout);

    /// Whether frames differ from the pictures of the ideal camera.
    [[nodiscard]] bool distorts() const;
    /// For each pixel of the ideal camera, its place in a frame (CV_32FC2). It is large, and made at each
    /// call.
    [[nodiscard]] cv::Mat undistortionMap() const;
    /// The map scale at which a full turn has about as many pixels as the tiles give it.
    [[nodiscard]] float naturalMapScale() const;

    int input_w_;
    int input_h_;
    cv::Size2f fieldOfView;  ///< In degrees.

    std::vector<float> focals_;  ///< In pixels; one for each focal group that refinement has found.
    float pin_cx_ = 2014.26f;
    float pin_cy_ = 1526.66f;
    cv::Vec<double, 5> pin_dist_{0.0925883, -0.146074, 0.00132883, 0.00133103, 0.07546};

    bool fisheye_ = false;
    float fish_f_ = 2332.45f;
    float fish_cx_ = 1958.54f;
    float fish_cy_ = 1498.61f;
    cv::Vec3d fish_dist_{-0.110859, 0.417834, -0.287573};

    std::vector<cv::Matx33f> cam_ks_;
    std::vector<cv::Matx33f> cam_rs_;

    // The share of a tile that is cut off where neighbours overlap too far.
    float v_overlap_margin_ = 0;     ///< In the grid of nine.
    float h_overlap_margin_ = -100;  ///< In the row of five.

private:
    Status InitORQRs(const StitchSettings& settings);
};

}  // namespace qorm::elasticflow
