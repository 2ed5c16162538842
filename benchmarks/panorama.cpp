/*
 * Stitches the same synthetic tiles of a painted room with the ElasticBlender and with OpenCV's
 * Stitcher. The height and tilt are template arguments: they select a cached sweep, and addPair
 * registers both contenders for it under a common name. Registration happens while static objects
 * are initialised, so the list is complete before the benchmarks run.
 */
#include <cmath>

#include <benchmark/benchmark.h>
#include <opencv2/stitching.hpp>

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
        // The tiles are drawn with jittered rotations, while cameras keeps the plain ones that
        // OpenCV is given later, so the tiles don't fit their stated poses exactly.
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
    // There is one static for each pair of height and tilt, shared by both contenders. The width
    // is worked out from left to right in integers: 1080 * 16 / 9 is 1920, whereas 16 / 9 taken
    // first would be 1.
    static const Sweep drawn({kHeight * 16 / 9, kHeight}, kTilt);
    return drawn;
}

bool stitch(const Sweep& sweep) {
    const cv::Size size = sweep.cameras.frameSize();
    // A fresh blender for each call, so opening and setting it up is part of the measured time.
    ElasticBlender blender;
    if (!blender.Open(size.width, size.height, ElasticBlender::kRoomSweep, kMapScale, ElasticBlender::kCpu)
             .ok() ||
        !blender.SetPitchOffset(sweep.tilt).ok() || !blender.SetORQFov(kFov, false).ok() ||
        !blender.Init().ok()) {
        return false;
    }
    // The blender names the tile that it wants at each step, and a negative id ends the feeding.
    // The order is therefore its own, not that of the tiles in the sweep.
    for (int step = 0; blender.GetBlendId(step) >= 0; ++step)
        std::ignore = blender.Feed(sweep.tiles[blender.GetBlendId(step)]);
    cv::Mat strip;
    return blender.Blend(strip, false).ok();
}

void ours(benchmark::State& state, const Sweep& (*drawn)()) {
    // Fetched before the loop, so that drawing the tiles isn't timed.
    const Sweep& sweep = drawn();
    for (auto _ : state) {
        if (!stitch(sweep)) state.SkipWithError("not stitched");
    }
}

/// With our cameras, our resolution and our scale for the seams. Its defaults are a sphere, a graph cut by
/// colour and several bands.
bool stitchWithOpenCv(const Sweep& sweep) {
    const TileCameras& known = sweep.cameras;
    std::vector<cv::detail::CameraParams> cameras(known.cam_rs_.size());
    for (std::size_t i = 0; i < cameras.size(); ++i) {
        cameras[i].focal = known.focals_[0];
        cameras[i].ppx = known.pin_cx_;
        cameras[i].ppy = known.pin_cy_;
        cameras[i].R = cv::Mat(known.cam_rs_[i]);
    }
    // The stitcher takes sizes in megapixels. The scale of a tile is the wanted pixels per radian
    // over the focal length, and its area goes with the square: at half the focal length a 1920 x
    // 1080 tile of 2.07 megapixels becomes 0.52.
    const auto megapixelsFor = [&](double mapScale) {
        return known.frameSize().area() * std::pow(mapScale * kProjectionScale / known.focals_[0], 2) / 1e6;
    };
    const cv::Ptr<cv::Stitcher> stitcher = cv::Stitcher::create();
    // The focal length and centre above are in pixels of a full-size tile, so the working size has
    // to be the full one too.
    stitcher->setRegistrationResol(cv::Stitcher::ORIG_RESOL);
    stitcher->setSeamEstimationResol(megapixelsFor(StitchSettings::seamScale()));
    stitcher->setCompositingResol(megapixelsFor(kMapScale));
    cv::Mat strip;
    return stitcher->setTransform(sweep.tiles, cameras) == cv::Stitcher::OK &&
           stitcher->composePanorama(strip) == cv::Stitcher::OK;
}

void peer(benchmark::State& state, const Sweep& (*drawn)()) {
    const Sweep& sweep = drawn();
    state.SetLabel("1");
    for (auto _ : state) {
        if (!stitchWithOpenCv(sweep)) state.SkipWithError("not stitched");
    }
}

template <int kHeight, int kTilt>
bool addPair(const std::string& name) {
    // The sweep is passed as a function, not called, so no tiles are drawn for a benchmark that
    // doesn't run.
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
