#pragma once

#include <gtest/gtest.h>

#include "image/cv/cvt_color.h"
#include "panorama/engine/elastic_blender_base.h"
#include "support/painted_box.h"
#include "support/validated_vulkan.h"

namespace qorm::elasticflow {

struct CaptureOptions {
    int layout;
    cv::Size size{480, 640};
    float fov = 67.3f;
    float jitter = 0;  ///< By how many degrees the camera misses each of its places.
    float zoom = 1;    ///< The true focal length over the one that the engine is told.
    ePixelFormat format = ePixelFormat::BGR24;
    float mapScale = 1;
};

inline std::string layoutName(const testing::TestParamInfo<CaptureOptions>& test) {
    return std::to_string(test.param.layout);
}

/// An engine after its Init, and a camera in the painted box that takes the tiles for it.
template <class Engine>
class Capture : public Engine {
public:
    explicit Capture(const CaptureOptions& options)
        : Engine(options.layout, options.size.width, options.size.height, options.mapScale) {
        EXPECT_OK(this->settings().format.SetPixelFormat(options.format));
        EXPECT_OK(this->SetORQFov(options.fov, false));
        EXPECT_OK(this->Init());
        const TileCameras& cameras = this->cameras();
        trueRotations = painted_box::jittered(cameras.cam_rs_, options.jitter);
        trueCamera = intrinsicMatrix(cameras.focals_[0] * options.zoom, {cameras.pin_cx_, cameras.pin_cy_});
    }

    [[nodiscard]] int tileCount() const { return static_cast<int>(trueRotations.size()); }

    [[nodiscard]] cv::Mat frame(int tile) {
        const FrameFormat& format = this->settings().format;
        cv::Mat picture = painted_box::view(trueCamera, trueRotations[tile], this->cameras().frameSize());
        EXPECT_OK(ConvertImageFormat(picture, ePixelFormat::BGR24, format.pixel_format_, picture, false,
                                     format.nv12_cvt_opt_a_, format.nv12_cvt_opt_b_));
        return picture;
    }

    /// Calls `take` for each step, of which only the last may be the end.
    void forEachStep(const std::function<Status(int)>& take) const {
        for (int step = 0; step < tileCount(); ++step)
            ASSERT_EQ(take(step).code, step + 1 < tileCount() ? Status::kNeedsMoreInput : Status::kOk)
                << "step " << step;
    }

    void feedAll() {
        forEachStep([&](int step) { return this->Feed(frame(this->blendIds()[step])); });
    }

    [[nodiscard]] cv::Mat stitch() {
        feedAll();
        cv::Mat panorama;
        EXPECT_OK(this->Blend(panorama, false));
        return panorama;
    }

    Rotations trueRotations;
    cv::Matx33f trueCamera;
};

}  // namespace qorm::elasticflow
