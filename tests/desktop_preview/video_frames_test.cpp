/*
 * Fills decoder frames with one colour, makes them showable and converts them back to a BGR image
 * to compare two opposite corners. This covers the colour range, the layout of the planes and the
 * lifetime of the pixels, which the shown frame must keep after the decoded one is released.
 */
#include "desktop/preview/video_frames.h"

#include <cstring>

#include <gtest/gtest.h>
#include <opencv2/core.hpp>

extern "C" {
#include <libavutil/frame.h>
}

using namespace Webcam;

/// One colour in every format that a camera may send, as its decoder writes it.
TEST(VideoFrames, KeepTheColoursOfEachFormat) {
    struct Case {
        AVPixelFormat format;
        std::array<int, 3> yuv;
        cv::Vec3b bgr;
    };
    // The first three rows are the same red. The J formats use the full range of 0 to 255, while
    // YUV420P has the narrower video range, hence the different numbers. Grey uses only its first
    // value.
    const Case cases[] = {
        {AV_PIX_FMT_YUVJ420P, {76, 85, 255}, {0, 0, 255}},
        {AV_PIX_FMT_YUVJ422P, {76, 85, 255}, {0, 0, 255}},
        {AV_PIX_FMT_YUV420P, {81, 90, 240}, {0, 0, 255}},
        {AV_PIX_FMT_GRAY8, {200, 0, 0}, {200, 200, 200}},
    };
    constexpr int kWidth = 1088;
    constexpr int kHeight = 622;
    for (const Case& one : cases) {
        SCOPED_TRACE(one.format);
        auto decoded = newShowableFrame(kWidth, kHeight, one.format);
        ASSERT_TRUE(decoded);
        const auto fill = [&](int plane, int rows, int bytes) {
            for (int row = 0; row < rows; ++row) {
                // Rows lie linesize bytes apart, which can be more than the width.
                std::memset(decoded->data[plane] + row * decoded->linesize[plane],
                            one.yuv[static_cast<std::size_t>(plane)], static_cast<std::size_t>(bytes));
            }
        };
        fill(0, kHeight, kWidth);
        const int chromaRows = one.format == AV_PIX_FMT_YUVJ422P ? kHeight : kHeight / 2;
        for (const int plane : {1, 2})
            if (decoded->data[plane]) fill(plane, chromaRows, kWidth / 2);
        const QVideoFrame shown = showableFrame(decoded);
        decoded.reset();  // The picture stays.
        const cv::Mat image = convertQVideoFrameToMat(shown);
        ASSERT_EQ(image.size(), cv::Size(kWidth, kHeight));
        for (const cv::Point corner : {cv::Point(0, 0), cv::Point(kWidth - 1, kHeight - 1)})
            EXPECT_LE(cv::norm(image.at<cv::Vec3b>(corner), one.bgr, cv::NORM_INF), 4) << corner;
    }
    // An odd width is refused with an empty result.
    EXPECT_FALSE(newShowableFrame(kWidth + 1, kHeight, AV_PIX_FMT_YUVJ420P));
}
