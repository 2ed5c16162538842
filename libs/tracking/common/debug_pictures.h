#pragma once

#include <filesystem>
#include <string>

#include <opencv2/core/mat.hpp>

/// Where the trackers' debug views end up: in PNG files, since OpenCV's windows would bring a whole toolkit
/// into the program. Pictures are BGR or grey, in bytes or in floats from 0 to 1. Any thread may call. A
/// picture that can't be written is dropped with a warning.
namespace vexa::debug {

/// The folder for `show`, which makes it when needed: "debug_pictures" at first. Numbers begin at 1 again.
void setFolder(const std::filesystem::path& folder);

/// Writes the next picture of this title: "near persons" becomes "near_persons_0001.png".
void show(const std::string& title, const cv::Mat& picture);

void write(const std::string& path, const cv::Mat& picture);

}  // namespace vexa::debug
