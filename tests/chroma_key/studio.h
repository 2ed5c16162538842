#pragma once

#include <opencv2/imgproc.hpp>

#include "image/cv/cvt_color.h"

/// Pictures for the keyers. Colours are red, green, blue.
namespace studio {

inline const cv::Scalar kScreen(0, 177, 64), kSkin(200, 150, 120), kGreen(0, 255, 0), kBlue(0, 0, 255);

inline cv::Scalar bgra(const cv::Scalar& rgb) {
    return {rgb[2], rgb[1], rgb[0], 255};
}

/// An RGBA background.
inline cv::Mat plain(const cv::Scalar& rgb, cv::Size size = {7, 5}) {
    return {size, CV_8UC4, {rgb[0], rgb[1], rgb[2], 255}};
}

/// BGRA, with one colour in the left half and another in the right.
inline cv::Mat halves(cv::Size size, const cv::Scalar& left = kScreen, const cv::Scalar& right = kSkin) {
    cv::Mat picture(size, CV_8UC4, bgra(left));
    picture.colRange(size.width / 2, size.width) = bgra(right);
    return picture;
}

/// 255 where the figure of `figureBefore` is.
inline cv::Mat figure(cv::Size size) {
    cv::Mat mask = cv::Mat::zeros(size, CV_8U);
    cv::circle(mask, size / 2, size.height * 2 / 5, 255, cv::FILLED);
    return mask;
}

/// BGRA: a round figure with a soft outline before a screen in uneven light, all with noise.
inline cv::Mat figureBefore(const cv::Scalar& screen, cv::Size size) {
    cv::Mat picture(size, CV_8UC4), noise(size, CV_16SC4);
    for (int x = 0; x < size.width; ++x)
        picture.col(x) = bgra(screen * (1.04 - 0.08 * x / size.width));
    picture.setTo(bgra(kSkin), figure(size));
    cv::GaussianBlur(picture, picture, {}, 1);
    cv::RNG(1).fill(noise, cv::RNG::NORMAL, 0, cv::Scalar(2, 2, 2, 0));
    cv::add(picture, noise, picture, cv::noArray(), CV_8U);
    return picture;
}

inline cv::Mat converted(const cv::Mat& picture, qorm::ePixelFormat from, qorm::ePixelFormat to) {
    cv::Mat result;
    return qorm::ConvertImageFormat(picture, from, to, result, true, 1, 0).ok() ? result : cv::Mat();
}
inline cv::Mat i420Of(const cv::Mat& bgra) {
    return converted(bgra, qorm::ePixelFormat::BGRA32, qorm::ePixelFormat::YUV420);
}
inline cv::Mat bgraOf(const cv::Mat& i420) {
    return converted(i420, qorm::ePixelFormat::YUV420, qorm::ePixelFormat::BGRA32);
}

/// The greatest difference of a BGRA picture's colours from this one.
inline double farthestFrom(const cv::Scalar& rgb, const cv::Mat& picture) {
    cv::Mat difference;
    cv::absdiff(picture, bgra(rgb), difference);
    cv::cvtColor(difference, difference, cv::COLOR_BGRA2BGR);
    return cv::norm(difference, cv::NORM_INF);
}

/// The halves of a picture, without the columns where they meet.
inline cv::Mat left(const cv::Mat& picture) {
    return picture.colRange(0, picture.cols / 2 - 6);
}
inline cv::Mat right(const cv::Mat& picture) {
    return picture.colRange(picture.cols / 2 + 6, picture.cols);
}

}  // namespace studio
