extern "C" {
#include <libswscale/swscale.h>
}

#include <benchmark/benchmark.h>

#include "effects/whiteboard/tag9l.h"
#include "effects/whiteboard/wboard_detector.h"
#include "foundation/log.h"
#include "measuring.h"
#include "service/effects/effect_set.h"
#include "service/stages/shared_fx_context.h"
#include "support/drawn_board.h"
#include "support/planar_picture.h"
#include "vcam/virtual_camera_message.pb.h"
#include "vcam/whiteboard_file.h"

/// The smart whiteboard on a 1080p frame: the service's effect, and the scan's search for tags.
namespace {

using namespace korva::vcam;

const cv::Size kSize(1920, 1080);
/// A board that fills the whole output, so that no margin saves work.
const DrawnBoard::Corners kFilling{{0.15f, 0.12f}, {0.85f, 0.18f}, {0.85f, 0.82f}, {0.15f, 0.88f}};

/// With a camera's noise, which makes much of the work of a search.
cv::Mat scene(const DrawnBoard& board) {
    qelog::SetLowestLevel(qelog::Level::Warning);
    cv::setNumThreads(0);  // As in the service.
    cv::Mat picture = DrawnBoard::wall(kSize);
    board.hang(picture, DrawnBoard::scaled(kFilling, kSize));
    cv::Mat noise(kSize, CV_8UC3);
    cv::RNG(1).fill(noise, cv::RNG::UNIFORM, 0, 12);
    return picture + noise;
}

void effect(benchmark::State& state) {
    WhiteboardFile boards{.rectangles = {{}}};
    for (const cv::Point2f& corner : kFilling)
        boards.rectangles[0].push_back({corner.x, corner.y});
    PipelineFrame frame{.frame = planarPicture(scene({}))};
    frame.config.background.file =
        std::filesystem::temp_directory_path() / ("board" + std::to_string(getpid()));
    if (!WriteWhiteboardFile(frame.config.background.file, boards)) return state.SkipWithError("no file");
    SharedFxContext context;
    const auto whiteboard = CreateEffect(USE_SMART_WHITEBOARD);
    const auto apply = [&] {
        if (whiteboard->Apply(context, frame) == IEffect::Result::Drop) state.SkipWithError("dropped");
    };
    apply();  // The first picture also pays for reading the file.
    measureProcessorTime(state, apply);
    std::filesystem::remove(frame.config.background.file);
}

void plainWarp(benchmark::State& state) {
    const auto frame = planarPicture(scene({}));
    const auto converter = [](AVPixelFormat from, AVPixelFormat to) {
        return std::shared_ptr<SwsContext>(
            sws_getContext(kSize.width, kSize.height, from, kSize.width, kSize.height, to, SWS_FAST_BILINEAR,
                           nullptr, nullptr, nullptr),
            sws_freeContext);
    };
    const auto toBgr = converter(AV_PIX_FMT_YUV420P, AV_PIX_FMT_BGR24);
    const auto toYuv = converter(AV_PIX_FMT_BGR24, AV_PIX_FMT_YUV420P);
    const cv::Mat transform = cv::getPerspectiveTransform(
        DrawnBoard::scaled(kFilling, kSize), DrawnBoard::scaled({{0, 0}, {1, 0}, {1, 1}, {0, 1}}, kSize));
    cv::Mat bgr(kSize, CV_8UC3), warped(kSize, CV_8UC3);
    std::uint8_t* const bgrPlanes[4] = {bgr.data};
    const std::uint8_t* const warpedPlanes[4] = {warped.data};
    const int steps[4] = {static_cast<int>(bgr.step)};
    state.SetLabel("1.1");
    measureProcessorTime(state, [&] {
        sws_scale(toBgr.get(), frame->data, frame->linesize, 0, kSize.height, bgrPlanes, steps);
        cv::warpPerspective(bgr, warped, transform, kSize);
        sws_scale(toYuv.get(), warpedPlanes, steps, 0, kSize.height, frame->data, frame->linesize);
    });
}

cv::Mat taggedScene(bool oneCovered) {
    cv::Mat grey;
    cv::cvtColor(scene(oneCovered ? DrawnBoard().withTags({0, 1, 2}) : DrawnBoard().withTags()), grey,
                 cv::COLOR_BGR2GRAY);
    return grey;
}

void search(benchmark::State& state, bool oneCovered) {
    const cv::Mat grey = taggedScene(oneCovered);
    vexa::WBoardDetector detector;
    measureProcessorTime(state, [&] {
        std::vector<cv::Point2f> corners;
        float aspectRatio = 0;
        if (detector.Detect(grey, corners, aspectRatio) == oneCovered) state.SkipWithError("wrong tags");
    });
}

void plainSearch(benchmark::State& state, bool oneCovered) {
    const cv::Mat grey = taggedScene(oneCovered);
    image_u8_t image{.width = grey.cols, .height = grey.rows, .stride = grey.cols, .buf = grey.data};
    vexa::Tag9l tags;
    const std::shared_ptr<apriltag_detector_t> detector(apriltag_detector_create(),
                                                        apriltag_detector_destroy);
    apriltag_detector_add_family_bits(detector.get(), tags.family(), 0);
    detector->qtp.min_white_black_diff = 30;  // As ours; the library's own 5 would search the noise.
    state.SetLabel("2");
    measureProcessorTime(
        state, [&] { apriltag_detections_destroy(apriltag_detector_detect(detector.get(), &image)); });
}

BENCHMARK(effect)->Name("whiteboard warp: ours")->UseManualTime();
BENCHMARK(plainWarp)->Name("whiteboard warp: warpPerspective and two conversions")->UseManualTime();
BENCHMARK_CAPTURE(search, all, false)->Name("search for four tags: ours")->UseManualTime();
BENCHMARK_CAPTURE(plainSearch, all, false)->Name("search for four tags: one AprilTag run")->UseManualTime();
BENCHMARK_CAPTURE(search, three, true)->Name("search with a tag covered: ours")->UseManualTime();
BENCHMARK_CAPTURE(plainSearch, three, true)
    ->Name("search with a tag covered: one AprilTag run")
    ->UseManualTime();

}  // namespace
