/*
 * Checks that colours survive the whole way from a camera to a video application. A simulated
 * camera shows a scene, FrameSource hands its pictures to an EffectPipeline, FrameSink writes the
 * results, and FrameBlockReader reads one back as an application would. The scene and the
 * background share the same grey steps, so the expected colour of a spot is known for each effect
 * without a person in the picture.
 */
#include <future>

#include <gtest/gtest.h>

#include "foundation/files.h"
#include "service/effects/effect_set.h"
#include "service/session/frame_sink.h"
#include "service/session/frame_source.h"
#include "service/stages/effect_pipeline.h"
#include "service_effects/scene.h"
#include "support/camsim.h"
#include "support/ffmpeg_tool.h"
#include "support/scratch_pc.h"
#include "support/validated_vulkan.h"
#include "uvc/camera_list.h"
#include "vcam/virtual_camera_message.pb.h"

using namespace korva::vcam;

namespace {

const VideoResolution kResolution{1280, 720, 30};
// Blue comes first, as it is painted straight into an OpenCV picture.
const cv::Scalar kGreen(64, 177, 0);
constexpr int kSteps = 12;

cv::Scalar grey(int step) {
    // Divided as whole numbers: step 1 is 255 / 11 = 23, step 5 is 1275 / 11 = 115, step 11 is
    // 255. The pictures and the expectations both come from here, so the rounding cancels out.
    const double level = step * 255 / (kSteps - 1);
    return {level, level, level};
}

/// Greys from black to white, from left to right.
cv::Mat greys() {
    cv::Mat picture(kResolution.height, kResolution.width, CV_8UC3);
    for (int x = 0; x < picture.cols; ++x)
        picture.col(x) = grey(x * kSteps / picture.cols);
    return picture;
}

/// In the middle of a step.
cv::Scalar colorAt(const cv::Mat& picture, int step, double height) {
    // At 1280 columns a step counts as 106 wide, and a square of 35 is measured from 35 columns
    // into it. That keeps clear of the borders, where scaling and compression mix two greys.
    const int width = picture.cols / kSteps;
    return cv::mean(
        picture(cv::Rect(step * width + width / 3, cvRound(picture.rows * height), width / 3, width / 3)));
}

/// What a video application gets when the camera shows greys below a green screen, and the background is all
/// greys. On the processor or (true) on Vulkan.
class Colors : public testing::TestWithParam<bool> {
protected:
    void SetUp() override {
        cv::Mat scene = greys();
        // Only the upper half is green. Below it the camera's greys are those of the background,
        // so the lower half looks the same whether it is replaced or not.
        scene.rowRange(0, scene.rows / 2) = kGreen;
        cv::imwrite(file("scene.png"), scene);
        cv::imwrite(file("background.png"), greys());
        Camsim::tell({"set", camsim.serial(), "scene=" + file("scene.png")});
        ASSERT_TRUE(sink.InitMutex() && sink.Init(kResolution));
        if (GetParam()) vulkan.emplace();
    }

    std::string file(const std::string& name) const { return (pc.folder() / name).string(); }

    /// The first picture with these settings.
    cv::Mat shownWith(const CameraConfig& config) {
        PipelineEffects effects = CreatePipelineEffects();
        // Replaces the search for real hardware, so the test's parameter alone decides about
        // Vulkan.
        effects.detectCapabilities = [](std::stop_token) { return Capabilities{.vulkan_ok = GetParam()}; };
        std::atomic<int> algFps;
        // Set by the callback given to PrepareStream(). It may come only once per stream, as a
        // second set_value() would throw. It is declared before the pipeline so as to outlive it.
        std::promise<void> written;
        EffectPipeline pipeline(
            std::move(effects), [this](const auto&... picture) { return sink.Write(picture...); }, algFps);
        // The pipeline runs and knows its stream before the source opens, because submit may be
        // called as soon as the camera delivers.
        pipeline.StartPipeline();
        pipeline.PrepareStream(kResolution.width, kResolution.height, false, [&] { written.set_value(); });
        pipeline.SetResolutionIndex(kResolution.modeIndex());

        std::vector<uvc::UVCCameraInfo> cameras;
        bool ignored = false;
        uvc::GetCameraList(cameras, ignored);
        const auto submit = [&](std::shared_ptr<AVFrame> picture) {
            pipeline.SubmitFrame(std::make_shared<PipelineFrame>(
                PipelineFrame{.frame = std::move(picture), .config = config}));
        };
        FrameSource source;
        VideoResolution resolution = kResolution;
        EXPECT_EQ(source.Open(cameras.at(0), resolution, submit, {}), platform::VideoStreamStart::Success);
        const bool isShown =
            written.get_future().wait_for(std::chrono::minutes(1)) == std::future_status::ready;
        // The source goes first, since submit refers to the pipeline. Both are stopped before the
        // early return as well.
        source.Close();
        pipeline.StopPipeline();
        if (!isShown) return {};
        auto reader = FrameBlockReader::open().value();
        return scene::shownBy(reader, {kResolution.width, kResolution.height});
    }

    ScratchPc pc;
    Camsim camsim;
    FrameSink sink;
    std::optional<ValidatedVulkan> vulkan;
};

TEST_P(Colors, StayThoseOfTheCameraAndOfTheBackgroundWithEachEffect) {
    const std::string picture = file("background.png");
    const std::string video =
        madeByFfmpeg(file("background.mp4"), "-loop 1 -t 1 -i '" + picture + "' -pix_fmt yuv420p");
    const std::string board = file("board.json");
    // The four corners are those of the whole picture, so straightening the board moves nothing.
    ASSERT_TRUE(files::replace(board, R"({"select": 0, "rectangles": [{"points": [
        {"x": 0, "y": 0}, {"x": 1, "y": 0}, {"x": 1, "y": 1}, {"x": 0, "y": 1}]}]})"));
    const struct {
        const char* name;
        void (*choose)(CameraConfig&);
        std::string path = {};
        // True where the background covers the green half, which then shows grey steps instead.
        bool hidesGreen = false;
    } roads[] = {
        {"no effect", [](CameraConfig&) {}},
        {"blur", [](CameraConfig& config) { config.background.kind = USE_BACKGROUND_BLUR; }},
        {"lens blur",
         [](CameraConfig& config) {
             config.background.kind = USE_BACKGROUND_BLUR;
             config.background.blurMode = kProBlur;
         }},
        {"picture", [](CameraConfig& config) { config.background.kind = USE_BACKGROUND_REPLACE_IMAGE; },
         picture, true},
        {"video", [](CameraConfig& config) { config.background.kind = USE_BACKGROUND_REPLACE_VIDEO; }, video,
         true},
        {"green screen", [](CameraConfig& config) { config.background.kind = USE_CHROMA_KEY; }, picture,
         true},
        {"whiteboard", [](CameraConfig& config) { config.background.kind = USE_SMART_WHITEBOARD; }, board},
        {"beauty", [](CameraConfig& config) { config.effects.beaty_template = "own"; }},
        {"overlays",
         [](CameraConfig& config) {
             config.overlayEnabled = true;
             // One hidden layer: the overlays are switched on but have nothing to draw, so no
             // colour may change.
             config.overlayLayers.emplace_back().visible = false;
         }},
    };
    for (const auto& [name, choose, path, hidesGreen] : roads) {
        CameraConfig config;
        config.background.file = path;
        choose(config);
        const cv::Mat shown = shownWith(config);
        ASSERT_FALSE(shown.empty()) << name;
        for (int step = 0; step < kSteps; ++step) {
            // Heights 0.3 and 0.7 begin at rows 216 and 504, well inside the green and the grey
            // half, which meet at row 360.
            const cv::Scalar above = colorAt(shown, step, 0.3), below = colorAt(shown, step, 0.7);
            // The channel that is farthest off counts, so a slight tint is noticed even if the
            // brightness is right.
            EXPECT_LE(cv::norm(above - (hidesGreen ? grey(step) : kGreen), cv::NORM_INF), 6)
                << name << ' ' << step << above;
            EXPECT_LE(cv::norm(below - grey(step), cv::NORM_INF), 5) << name << ' ' << step << below;
        }
    }
}

INSTANTIATE_TEST_SUITE_P(Roads, Colors, testing::Bool(),
                         [](const auto& info) { return info.param ? "Vulkan" : "Processor"; });

}  // namespace
