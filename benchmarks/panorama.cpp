#include <benchmark/benchmark.h>
#include <opencv2/imgproc.hpp>
#include <opencv2/stitching/detail/blenders.hpp>
#include <opencv2/stitching/detail/exposure_compensate.hpp>
#include <opencv2/stitching/detail/seam_finders.hpp>
#include <opencv2/stitching/detail/warpers.hpp>

#include "foundation/log.h"
#include "panorama/elastic_blender.h"
#include "panorama/geometry/tile_cameras.h"
#include "support/painted_box.h"

/// The seven tiles of a room's sweep, stitched into a strip of 900 pixels a radian.
namespace {

using namespace qorm::elasticflow;

constexpr float kFov = 67.3f;
constexpr float kMapScale = 3;

struct Sweep {
    Sweep(cv::Size size, float tilt) : tilt(tilt), cameras(size) {
        qelog::SetLowestLevel(qelog::Level::Warning);
        std::ignore = cameras.SetORQFov(kFov, {.pitch_offset_ = tilt});
        for (const cv::Matx33f& R : painted_box::jittered(cameras.cam_rs_, 0.5f))
            tiles.push_back(painted_box::view(intrinsicMatrixOfView(size, kFov), R, size));
    }

    float tilt;
    TileCameras cameras;
    std::vector<cv::Mat> tiles;
};

/// Each sweep is drawn once, when it is first asked for.
template <int kHeight, int kTilt>
const Sweep& sweep() {
    static const Sweep drawn({kHeight * 16 / 9, kHeight}, kTilt);
    return drawn;
}

bool stitch(const Sweep& sweep) {
    const cv::Size size = sweep.cameras.frameSize();
    ElasticBlender blender;
    if (!blender.Open(size.width, size.height, ElasticBlender::kRoomSweep, kMapScale, ElasticBlender::kCpu)
             .ok() ||
        !blender.SetPitchOffset(sweep.tilt).ok() || !blender.SetORQFov(kFov, false).ok() ||
        !blender.Init().ok()) {
        return false;
    }
    for (int step = 0; blender.GetBlendId(step) >= 0; ++step)
        std::ignore = blender.Feed(sweep.tiles[blender.GetBlendId(step)]);
    cv::Mat strip;
    return blender.Blend(strip, false).ok();
}

void ours(benchmark::State& state, const Sweep& (*drawn)()) {
    const Sweep& sweep = drawn();
    for (auto _ : state) {
        if (!stitch(sweep)) state.SkipWithError("not stitched");
    }
}

struct Warped {
    std::vector<cv::UMat> images;
    std::vector<cv::UMat> masks;
    std::vector<cv::Point> corners;
    std::vector<cv::Size> sizes;
};

/// The tiles on the sphere, at a share of the full resolution.
Warped warp(const Sweep& sweep, double scale) {
    cv::detail::SphericalWarper warper(kProjectionScale * kMapScale * static_cast<float>(scale));
    Warped warped;
    for (std::size_t i = 0; i < sweep.tiles.size(); ++i) {
        cv::Mat tile = sweep.tiles[i];
        if (scale < 1) cv::resize(tile, tile, {}, scale, scale, cv::INTER_LINEAR_EXACT);
        const cv::Matx33f K = intrinsicMatrixOfView(tile.size(), kFov);
        cv::Mat mapX, mapY;
        warped.corners.push_back(warper.buildMaps(tile.size(), K, sweep.cameras.cam_rs_[i], mapX, mapY).tl());
        warped.sizes.push_back(mapX.size());
        cv::remap(tile, warped.images.emplace_back(), mapX, mapY, cv::INTER_LINEAR, cv::BORDER_REFLECT);
        cv::remap(cv::Mat1b(tile.size(), 255), warped.masks.emplace_back(), mapX, mapY, cv::INTER_NEAREST);
    }
    return warped;
}

/// The steps in which cv::Stitcher composes a panorama once it knows the cameras, with seams at our scale.
void stitchWithOpenCv(const Sweep& sweep) {
    Warped small = warp(sweep, StitchSettings::seamScale() / kMapScale);
    cv::detail::GainCompensator gains;
    static_cast<cv::detail::ExposureCompensator&>(gains).feed(small.corners, small.images, small.masks);
    for (cv::UMat& image : small.images)
        image.convertTo(image, CV_32F);
    cv::detail::GraphCutSeamFinder(cv::detail::GraphCutSeamFinder::COST_COLOR)
        .find(small.images, small.corners, small.masks);

    Warped full = warp(sweep, 1);
    cv::detail::MultiBandBlender blender;
    static_cast<cv::detail::Blender&>(blender).prepare(full.corners, full.sizes);
    for (int i = 0; i < std::ssize(full.images); ++i) {
        gains.apply(i, full.corners[i], full.images[i], full.masks[i]);
        cv::UMat seam;
        cv::dilate(small.masks[i], seam, cv::Mat());
        cv::resize(seam, seam, full.sizes[i], 0, 0, cv::INTER_LINEAR_EXACT);
        cv::bitwise_and(seam, full.masks[i], seam);
        blender.feed(full.images[i], seam, full.corners[i]);
    }
    cv::Mat strip, mask;
    blender.blend(strip, mask);
    strip.convertTo(strip, CV_8U);
}

void peer(benchmark::State& state, const Sweep& (*drawn)()) {
    const Sweep& sweep = drawn();
    state.SetLabel("1");
    for (auto _ : state)
        stitchWithOpenCv(sweep);
}

template <int kHeight, int kTilt>
bool addPair(const std::string& name) {
    for (auto* added : {benchmark::RegisterBenchmark((name + ": ours").c_str(), ours, sweep<kHeight, kTilt>),
                        benchmark::RegisterBenchmark((name + ": OpenCV's stitcher").c_str(), peer,
                                                     sweep<kHeight, kTilt>)}) {
        added->MeasureProcessCPUTime()->UseRealTime()->Unit(benchmark::kMillisecond);
    }
    return true;
}

[[maybe_unused]] const bool kAdded = addPair<1080, 0>("room of seven 1080p tiles") &&
                                     addPair<2160, 0>("room of seven 4K tiles") &&
                                     addPair<1080, 35>("room at a tilt of 35 degrees");

}  // namespace
