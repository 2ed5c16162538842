/*
 * Gives overlay tests the way from an item to a pixel: item describes a layer, frameWith puts it
 * on a black YUV frame, render sends that through the compositor, and shows compares one pixel.
 * The size is read at each call, so a test may change it between renders, while the compositor and
 * its layers live as long as the test.
 */
#pragma once

#include <gtest/gtest.h>
#include <opencv2/imgcodecs.hpp>

#include "media/frame_util.h"
#include "service/overlay/overlay_compositor.h"
#include "support/ffmpeg_tool.h"
#include "support/scratch_pc.h"
#include "vcam/virtual_camera_message.pb.h"

// Channels are in OpenCV's order: blue, green, red, alpha.
inline const cv::Scalar kBlack(0, 0, 0, 255), kWhite(255, 255, 255, 255);
inline const cv::Scalar kBlue(255, 0, 0, 255), kGreen(0, 255, 0, 255), kRed(0, 0, 255, 255);

/// A compositor before a black picture of 400 x 200, and a folder for its files.
class Studio : public testing::Test {
protected:
    using Item = korva::vcam::OverlayLayerSettings;

    /// It fills the picture.
    static Item item(OverlayType type, const std::string& content, int id = 1) {
        return {.id = id, .type = type, .x = 0.5, .y = 0.5, .width = 1, .height = 1, .content = content};
    }

    std::string image(const std::string& name, const cv::Mat& pixels) const {
        const std::string file = (pc.folder() / name).string();
        cv::imwrite(file, pixels);
        return file;
    }

    korva::vcam::PipelineFrame frameWith(std::vector<Item> items) const {
        korva::vcam::PipelineFrame frame{
            .frame = FrameUtil::NewAVFrameWithBuffer(size.width, size.height, AV_PIX_FMT_YUV420P)};
        for (int plane = 0; plane < 3; ++plane) {
            // Luma 16 with chroma 128 is black in video range. The two chroma planes have half the
            // rows, and linesize covers the padding too.
            std::fill_n(frame.frame->data[plane],
                        frame.frame->linesize[plane] * size.height / (plane ? 2 : 1), plane ? 128 : 16);
        }
        frame.config.overlayEnabled = true;
        frame.config.overlayLayers = std::move(items);
        return frame;
    }

    /// BGRA.
    cv::Mat render(std::vector<Item> items, int milliseconds = 0) {
        auto frame = frameWith(std::move(items));
        compositor.Process(frame, milliseconds);
        if (frame.frame->format != AV_PIX_FMT_BGRA) throw std::runtime_error("nothing was drawn");
        // The Mat only borrows the frame's memory, which ends with this call, hence the clone.
        return cv::Mat(size, CV_8UC4, frame.frame->data[0], frame.frame->linesize[0]).clone();
    }

    static testing::AssertionResult shows(const cv::Mat& picture, cv::Point place, cv::Scalar color,
                                          int within = 3) {
        const cv::Scalar seen = picture.at<cv::Vec4b>(place);
        // The channel that differs most decides, alpha included.
        if (cv::norm(seen - color, cv::NORM_INF) <= within) return testing::AssertionSuccess();
        return testing::AssertionFailure() << seen << " at " << place << ", not " << color;
    }

    ScratchPc pc;
    cv::Size size{400, 200};
    korva::vcam::OverlayCompositor compositor;
};
