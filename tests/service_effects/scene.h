#pragma once

#include <cmath>
#include <fstream>
#include <string>

#include <opencv2/imgcodecs.hpp>
#include <opencv2/imgproc.hpp>

#include "media/frame_util.h"
#include "vcam/frame_block.h"
#include "vision/matting/seg_validation.h"

/// A photograph of a person under fine stripes, which show wherever the picture is still sharp.
namespace scene {

inline constexpr int kStripe = 24;  ///< From dark to bright.

/// BGR, cut from the middle like a camera's picture.
inline cv::Mat picture(cv::Size size) {
    const cv::Mat photo = cv::imdecode(vexa::kSegValidationImage, cv::IMREAD_COLOR);
    cv::Mat picture = FrameUtil::FitMat(photo, size) * 0.85;
    for (int y = 0; y < size.height; ++y) {
        if (y % 6 < 3) picture.row(y) += cv::Scalar::all(kStripe);
    }
    return picture;
}

/// Places of the photograph as a picture of this size shows them.
inline cv::Rect place(cv::Size size, double left, double top) {
    const double photoWidth = size.height * 16.0 / 9;
    const int side = size.height / 16;
    return {cvRound(size.width / 2.0 + (left - 0.5) * photoWidth), cvRound(top * size.height), side, side};
}
inline cv::Mat face(const cv::Mat& luma) {
    return luma(place(luma.size(), 0.42, 0.38));
}
inline cv::Mat room(const cv::Mat& luma) {
    return luma(place(luma.size(), 0.615, 0.06));
}
inline cv::Mat edgeOfRoom(const cv::Mat& luma) {
    return luma(place(luma.size(), 0.9, 0.5));
}

/// Whether the stripes can be seen, also after a camera has scaled them.
inline bool isSharp(const cv::Mat& luma) {
    cv::Mat rows, smooth;
    cv::reduce(luma, rows, 1, cv::REDUCE_AVG, CV_32F);
    cv::blur(rows, smooth, {1, 9});
    return cv::norm(rows, smooth, cv::NORM_L1) / rows.rows > kStripe / 6.0;
}

/// What the virtual camera shows in this size, in BGR.
inline cv::Mat shownBy(korva::vcam::FrameBlockReader& reader, cv::Size size) {
    cv::Mat picture;
    reader.read(std::chrono::seconds(5), [&](std::span<const std::byte> block) {
        const cv::Mat yuy2(size, CV_8UC2, const_cast<std::byte*>(block.data()));
        cv::cvtColor(yuy2, picture, cv::COLOR_YUV2BGR_YUY2);
    });
    return picture;
}

}  // namespace scene

inline int linesWith(const std::filesystem::path& log, const std::string& text) {
    std::ifstream lines(log);
    int count = 0;
    for (std::string line; std::getline(lines, line);)
        count += line.find(text) != std::string::npos;
    return count;
}
