#pragma once

#include <cstdlib>
#include <functional>
#include <iostream>
#include <string>

#include <gtest/gtest.h>
#include <opencv2/imgcodecs.hpp>
#include <opencv2/imgproc.hpp>

#include "foundation/paths.h"

/// What the work writes to the log and the console.
inline std::string outputOf(const std::function<void()>& work) {
    testing::internal::CaptureStdout();
    testing::internal::CaptureStderr();
    work();
    return testing::internal::GetCapturedStdout() + testing::internal::GetCapturedStderr();
}

/// Runs a part of a test in a new process, for what a process finds out or loads only once. The test runs
/// there from its beginning.
inline void inFreshProcess(const std::function<void()>& part) {
    const auto runAndTell = [&] {
        part();
        const testing::TestResult& result = *testing::UnitTest::GetInstance()->current_test_info()->result();
        for (int i = 0; i < result.total_part_count(); ++i)
            std::cerr << result.GetTestPartResult(i);
        std::exit(result.Failed());
    };
    GTEST_FLAG_SET(death_test_style, "threadsafe");
    EXPECT_EXIT(runAndTell(), testing::ExitedWithCode(0), "");
}

inline std::string shippedModel(const std::string& file) {
    return WinPathUtil::GetExecDirectory() / "models" / file;
}

/// A real photograph of one person, 512 x 288.
inline cv::Mat portrait() {
    return cv::imread(WinPathUtil::GetExecDirectory() / "Resources/test/bokeh_test.jpg");
}
/// Parts of it that show only her, and parts that show none of her.
inline const cv::Rect kPortraitFace(190, 75, 70, 85);
inline const cv::Rect kPortraitHair(190, 30, 80, 30);
inline const cv::Rect kPortraitSuit(90, 240, 200, 45);
inline const cv::Rect kPortraitFlag(5, 5, 125, 135);
inline const cv::Rect kPortraitWall(305, 5, 50, 110);
inline const cv::Rect kPortraitShuttle(400, 130, 105, 150);

inline cv::Mat asI420(const cv::Mat& bgr, cv::Size size) {
    cv::Mat frame;
    cv::resize(bgr, frame, size);
    cv::cvtColor(frame, frame, cv::COLOR_BGR2YUV_I420);
    return frame;
}

/// The mean of a map of any size over a region of a picture of the given size.
inline double meanOver(const cv::Mat& map, cv::Rect region, cv::Size picture = {512, 288}) {
    cv::Mat whole;
    cv::resize(map, whole, picture);
    return cv::mean(whole(region))[0];
}
