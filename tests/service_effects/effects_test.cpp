/*
 * Runs the blur, picture and video backgrounds with the real models and compares the luma that
 * goes in with the luma that comes out. The scene has a face in a sharply detailed room: the room
 * has to lose its detail or become one colour, while the face stays exactly as it was. next()
 * sends one picture and remembers its luma in camera, firstShown() goes on past dropped pictures,
 * and select() swaps the effect. One effect and one config live through all steps of a test, as
 * the changes between them are what is tested.
 */
#include <random>

#include <gtest/gtest.h>

#include "effects/blur/i420.h"
#include "effects/system_contex.h"
#include "foundation/log.h"
#include "service/effects/effect_set.h"
#include "service/stages/shared_fx_context.h"
#include "service_effects/scene.h"
#include "support/eventually.h"
#include "support/ffmpeg_tool.h"
#include "support/planar_picture.h"
#include "support/scratch_pc.h"
#include "support/validated_vulkan.h"
#include "vcam/virtual_camera_message.pb.h"

using namespace korva::vcam;
using namespace Util::SystemContex;

namespace {

const cv::Size kLandscape(640, 360);
const cv::Size kPortrait(360, 640);
// BT.601 in the limited range: red gives 16 + 65.5, stored as 81, and blue 16 + 25 = 41.
constexpr int kLumaOfRed = 81;
constexpr int kLumaOfBlue = 41;

/// One effect with the real models, on the processor or (true) on Vulkan.
class Effects : public testing::TestWithParam<bool> {
protected:
    void SetUp() override {
        qelog::OpenLogFile(log.string(), false);
        ASSERT_TRUE(eventually([&] { return context.capabilityDone(); }));
        config.background.strength = 100;
        // One frame per second short of the minimum. The first test raises it to the minimum later
        // on.
        WriteBokehTestResult(0, kMinimumBokehFps - 1);
        if (GetParam()) vulkan.emplace();
    }

    void select(ControlType type, const std::string& path = {}) {
        config.background.file = path;
        // The same effect stays and only sees a new path, so its change of file is tested too.
        // Another type has the old effect release its resources before it is replaced.
        if (effect && effect->GetControlType() == type) return;
        if (effect) effect->ReleaseResources(context);
        effect = CreateEffect(type);
    }

    /// The luma that comes out for the next picture of the scene; empty when the picture is dropped.
    cv::Mat next(cv::Size size) {
        const cv::Mat picture = scene::picture(size) - cv::Scalar::all(darkness);
        PipelineFrame frame{.frame = planarPicture(picture), .config = config};
        frame.frame->pts = time += 33;
        cv::Mat work;
        EXPECT_TRUE(context.PackI420(frame, work));
        // Taken before Apply() changes the frame, and by the same conversion as the result, so
        // that an untouched face can be compared without tolerance. It is a copy because work is
        // filled again below.
        camera = qorm::I420Planes(work).y.clone();
        if (effect->Apply(context, frame) == IEffect::Result::Drop || !context.PackI420(frame, work))
            return {};
        return qorm::I420Planes(work).y.clone();
    }

    cv::Mat firstShown(cv::Size size) {
        cv::Mat shown;
        EXPECT_TRUE(eventually([&] { return !(shown = next(size)).empty(); }));
        return shown;
    }

    void expectOnlyTheFace(const cv::Mat& shown) const {
        ASSERT_EQ(shown.size(), camera.size());
        // Makes sure that the room had detail to lose; otherwise the next check would prove
        // nothing.
        ASSERT_TRUE(scene::isSharp(scene::room(camera)));
        EXPECT_FALSE(scene::isSharp(scene::room(shown)));
        // Not one pixel of the face may differ. On the card this works although the picture is an
        // earlier one, because the scene stands still.
        EXPECT_EQ(cv::norm(scene::face(shown), scene::face(camera), cv::NORM_INF), 0);
    }

    static bool roomIs(int luma, const cv::Mat& shown) {
        return !shown.empty() &&
               cv::norm(scene::room(shown), scene::room(shown) * 0 + luma, cv::NORM_INF) <= 2;
    }

    std::string redPicture() const {
        // The letter outside ASCII checks that such paths reach the image loader intact.
        const auto file = pc.folder() / "rött.png";
        cv::imwrite(file.string(), cv::Mat(101, 75, CV_8UC3, {0, 0, 255}));
        return file.string();
    }
    std::string redThenBlueVideo() const {
        return madeByFfmpeg(pc.folder() / "video.mp4",
                            "-f lavfi -i 'color=red:size=160x120:duration=0.2[a];"
                            "color=blue:size=160x120:duration=0.2[b];[a][b]concat'");
    }
    /// With the file that it needs.
    std::vector<std::pair<ControlType, std::string>> eachEffect() const {
        return {{USE_BACKGROUND_BLUR, ""},
                {USE_BACKGROUND_REPLACE_IMAGE, redPicture()},
                {USE_BACKGROUND_REPLACE_VIDEO, redThenBlueVideo()}};
    }

    ScratchPc pc;
    std::optional<ValidatedVulkan> vulkan;
    std::filesystem::path log = pc.folder() / "log";
    SharedFxContext context{
        [onVulkan = GetParam()](std::stop_token) { return Capabilities{.vulkan_ok = onVulkan}; }};
    std::unique_ptr<IEffect> effect;
    CameraConfig config;
    std::int64_t time = 0;
    int darkness = 0;  ///< Of the pictures to come.
    cv::Mat camera;
};

TEST_P(Effects, BlurKeepsItsModelsForOneShapeAndMode) {
    select(USE_BACKGROUND_BLUR);
    // A model's line must be in the whole log exactly once after its step. 960 x 540 has the shape
    // of 640 x 360, so the count stays at 1 there; a null model is not looked up.
    const struct {
        cv::Size size;
        BlurMode mode;
        const char* model;
    } steps[] = {{kLandscape, kStandardBlur, "4eadeda7"},
                 {{960, 540}, kStandardBlur, "4eadeda7"},
                 {kPortrait, kStandardBlur, "2df8ffa1"},
                 {kLandscape, kProBlur, "1f06617c"},
                 {kPortrait, kGpuBlur, nullptr},  // A new camera's entry has this mode
                                                  // on some PCs.
                 {{1280, 720}, kProBlur, nullptr},
                 {{3840, 2160}, kProBlur, nullptr}};  // Too large for the depth mode on
                                                      // this PC, but still blurred.
    for (const auto& [size, mode, model] : steps) {
        SCOPED_TRACE(size);
        config.background.blurMode = mode;
        expectOnlyTheFace(firstShown(size));
        if (model) {
            EXPECT_EQ(linesWith(log, std::string("debug version: ") + model), 1);
        }
    }
    // Both sizes asked for kProBlur, but the last number shows that they were set up with
    // different modes.
    EXPECT_EQ(linesWith(log, "init blur 1280 720 1 2"), 1);
    EXPECT_EQ(linesWith(log, "init blur 3840 2160 1 0"), 1);

    WriteBokehTestResult(0, kMinimumBokehFps);  // The benchmark has run while the blur was on.
    // Goes to the standard mode and back, so that the depth mode is entered again with the new
    // benchmark result.
    for (const BlurMode mode : {kStandardBlur, kProBlur}) {
        config.background.blurMode = mode;
        expectOnlyTheFace(firstShown(kLandscape));
    }
    EXPECT_EQ(linesWith(log, "1f06617c, engine type: 5"), 1);
    EXPECT_EQ(linesWith(log, "failed"), 0);
}

TEST_P(Effects, BlurShowsNothingFromBeforeAnInterruption) {
    select(USE_BACKGROUND_BLUR);
    // A strength far beyond the usual 100 still has to give a blurred room and an untouched face.
    config.background.strength = std::numeric_limits<int>::max();
    expectOnlyTheFace(firstShown(kLandscape));
    effect->OnInterruption();
    // Only the graphics card holds a picture back.
    EXPECT_EQ(next(kLandscape).empty(), GetParam());
}

TEST_P(Effects, APictureStaysUntilAnotherIsThere) {
    const std::string missing = (pc.folder() / "missing.png").string();
    select(USE_BACKGROUND_REPLACE_IMAGE, missing);
    // No picture has been loaded so far, so the room is blurred instead.
    expectOnlyTheFace(firstShown(kLandscape));
    EXPECT_EQ(effect->AppliedType(), USE_BACKGROUND_BLUR);
    EXPECT_GT(linesWith(log, "image is not exist : " + missing), 0);

    config.background.file = redPicture();
    // next() and not firstShown(): the change from blur to the picture must not drop a frame.
    EXPECT_TRUE(roomIs(kLumaOfRed, next(kLandscape)));
    EXPECT_EQ(effect->AppliedType(), USE_BACKGROUND_REPLACE_IMAGE);
    expectOnlyTheFace(next(kLandscape));

    config.background.file = missing;
    // A missing file now leaves the red picture in place, also when the frame's size changes.
    EXPECT_TRUE(roomIs(kLumaOfRed, next(kLandscape)));
    EXPECT_TRUE(roomIs(kLumaOfRed, next({720, 1280})));

    pc.write("damaged.png", "no picture");
    config.background.file = (pc.folder() / "damaged.png").string();
    // A file that is there but cannot be read ends the red picture, unlike a missing one, and the
    // blur takes over.
    expectOnlyTheFace(firstShown(kLandscape));
    EXPECT_GT(linesWith(log, "Failed to load image: "), 0);
}

TEST_P(Effects, AVideoPlaysInALoop) {
    pc.write("damaged.mp4", "no video");
    for (const char* name : {"missing.mp4", "damaged.mp4"}) {
        select(USE_BACKGROUND_REPLACE_VIDEO, (pc.folder() / name).string());
        expectOnlyTheFace(firstShown(kLandscape));
        EXPECT_GT(linesWith(log, "ReplaceVideoEffect: video not opened: " + config.background.file), 0);
    }

    config.background.file = redThenBlueVideo();
    expectOnlyTheFace(firstShown(kLandscape));
    // Red, blue and red again: the second red can only come once the video has started over.
    for (const int luma : {kLumaOfRed, kLumaOfBlue, kLumaOfRed}) {
        EXPECT_TRUE(eventually([&] { return roomIs(luma, next(kLandscape)); }));
        // The time stamps jump back to the start, and the video has to go on regardless.
        time = 0;  // The camera was opened anew.
    }
}

using EffectsOnVulkan = Effects;

TEST_P(EffectsOnVulkan, GoOnWithTheProcessorWhenTheCardIsLost) {
    for (const auto& [type, path] : eachEffect()) {
        SCOPED_TRACE(ControlType_Name(type));
        // The round before left the failing function in place, and each effect has to begin on a
        // working card.
        qorm::vk.vkQueueSubmit = ValidatedVulkan::real.vkQueueSubmit;
        select(type, path);
        expectOnlyTheFace(firstShown(kLandscape));
        qorm::vk.vkQueueSubmit = [](auto...) { return VK_ERROR_DEVICE_LOST; };
        expectOnlyTheFace(firstShown(kLandscape));
        // Goes from 0 to 20 and back, so this picture differs from the one before. An older
        // picture would fail the exact comparison of the face.
        darkness = 20 - darkness;
        expectOnlyTheFace(next(kLandscape));       // The processor holds no picture back.
        expectOnlyTheFace(firstShown(kPortrait));  // Now it is the set-up that fails.
    }
}

TEST_P(Effects, NeverShowTheRoomThroughRandomChanges) {
    const auto choices = eachEffect();
    const cv::Size sizes[] = {kLandscape, kPortrait, {640, 480}, {960, 540}, {540, 960}};
    // A fixed seed, so each run makes the same eight changes.
    std::mt19937 random(7);
    for (int change = 0; change < 8; ++change) {
        const auto& [type, path] = choices[random() % std::size(choices)];
        const cv::Size size = sizes[random() % std::size(sizes)];
        config.background.blurMode = random() % 2 ? kProBlur : kStandardBlur;
        SCOPED_TRACE(testing::Message()
                     << ControlType_Name(type) << size << " mode " << config.background.blurMode);
        select(type, path);
        // Fits all three effects: a picture or video of one colour has no detail either, so the
        // room must not be sharp.
        expectOnlyTheFace(firstShown(size));
    }
    EXPECT_EQ(linesWith(log, "failed"), 0);
}

INSTANTIATE_TEST_SUITE_P(Roads, Effects, testing::Bool(),
                         [](const auto& info) { return info.param ? "Vulkan" : "Processor"; });
INSTANTIATE_TEST_SUITE_P(Roads, EffectsOnVulkan, testing::Values(true));

}  // namespace
