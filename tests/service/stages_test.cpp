/*
 * Sends small pictures through an EffectPipeline whose effects are replaced by a script, and
 * checks which of them come out and which effects were called on the way. A test sets the script,
 * submits frames that it tells apart by pts, and waits until the write callback has noted those
 * times or a counter has moved, because the stages work on threads of their own. Counters and
 * flags are therefore atomic, and the list of times has a lock. The last two tests need no
 * pipeline and call SharedFxContext directly.
 */
#include <algorithm>
#include <latch>
#include <semaphore>
#include <stdexcept>

#include <gtest/gtest.h>
#include <opencv2/core.hpp>

#include "media/frame_util.h"
#include "service/running_service.h"
#include "service/stages/effect_pipeline.h"
#include "support/planar_picture.h"

using namespace korva::vcam;

namespace {

// The pts serves as the frame's name: the writer notes it, so a list of times tells which frames
// came through. The 64 by 32 picture has the size that the fixture gives to PrepareStream.
PipelineFramePtr newFrame(std::int64_t pts = 0, ControlType type = USE_NORMAL) {
    auto frame = std::make_shared<PipelineFrame>();
    frame->frame = FrameUtil::NewAVFrameWithBuffer(64, 32, AV_PIX_FMT_YUV420P);
    frame->frame->pts = pts;
    frame->config.background.kind = type;
    return frame;
}

/// Stands for all effects: counts its calls and does what the test says.
struct Script {
    std::atomic<int> background = 0;
    std::atomic<int> beauty = 0;
    std::atomic<int> overlays = 0;
    std::atomic<int> released = 0;
    std::atomic<int> resets = 0;
    // Runs on a pipeline thread and has no lock, so set it before submitting the frame that will
    // reach it. It gets the frame so that a script can decide by pts.
    std::function<IEffect::Result(PipelineFrame&)> onBackground = [](auto&) { return IEffect::Result::Keep; };
    std::function<void()> onBeauty = [] {};

    struct Blur final : IEffect {
        explicit Blur(Script& script) : script(script) {}
        Result Apply(SharedFxContext&, PipelineFrame& frame) override {
            // Counts before it calls the script, so a call that blocks, throws or drops the frame
            // is counted as well.
            ++script.background;
            return script.onBackground(frame);
        }
        void ReleaseResources(SharedFxContext&) override { ++script.released; }
        // Has to match the kind in a frame's config. Frames of the default kind USE_NORMAL go past
        // this effect, even while its script would block.
        ControlType GetControlType() const override { return USE_BACKGROUND_BLUR; }
        Script& script;
    };
    struct Beauty final : IPictureEffect {
        explicit Beauty(Script& script) : script(script) {}
        void Apply(SharedFxContext&, PipelineFrame&) override {
            ++script.beauty;
            script.onBeauty();
        }
        Script& script;
    };
    struct Overlays final : IOverlayCompositor {
        explicit Overlays(Script& script) : script(script) {}
        void Process(PipelineFrame&, std::int64_t) override { ++script.overlays; }
        void ReleaseResources() override { ++script.resets; }
        // A fixed pair that a test can recognise when it asks the pipeline for the overlay status.
        std::vector<std::pair<int, bool>> CollectLayerStatus() const override { return {{5, true}}; }
        Script& script;
    };

    // Each effect keeps a reference to this script, so the script must outlive the pipeline that
    // gets them and must stay where it is in memory.
    PipelineEffects effects() {
        PipelineEffects all;
        all.background.push_back(std::make_unique<Blur>(*this));
        all.picture.push_back(std::make_unique<Beauty>(*this));
        all.overlays = std::make_unique<Overlays>(*this);
        return all;
    }
};

class Stages : public testing::Test {
protected:
    void SetUp() override {
        pipeline.StartPipeline();
        pipeline.PrepareStream(64, 32, false, [this] { ++firstFrames; });
    }

    // Returns a copy made under the lock, since the pipeline may add a time while the test
    // compares.
    std::vector<std::int64_t> writtenTimes() {
        std::lock_guard lock(mutex);
        return written;
    }
    // Compares the whole list, so a lost, extra or misplaced frame fails. It is content with the
    // first match and doesn't see what is written afterwards.
    bool wrote(std::vector<std::int64_t> times) {
        return eventually([&] { return writtenTimes() == times; });
    }

    Script script;
    std::mutex mutex;
    std::vector<std::int64_t> written;
    std::atomic<bool> writes = true;
    std::atomic<int> firstFrames = 0;
    std::atomic<int> algFps = 0;
    // Has to stay the last member. Members are destroyed in reverse order, so the pipeline goes
    // before the script, lock, list and counters that its callbacks use.
    EffectPipeline pipeline{script.effects(),
                            [this](const AVFrame& picture, int) {
                                // A refused picture leaves no time behind, so the tests see it as
                                // not written.
                                if (!writes) return false;
                                std::lock_guard lock(mutex);
                                written.push_back(picture.pts);
                                return true;
                            },
                            algFps};
};

// Holds frame 0 inside the background effect while 1 to 9 arrive. A waiting frame is replaced by a
// newer one, so after the release only 9 is still to be treated: two background calls for ten
// frames.
TEST_F(Stages, LoseFramesButNeverDelayThem) {
    std::latch busy(1);
    std::binary_semaphore goOn(0);
    // The flag lives in the lambda itself, hence mutable. Only the first call blocks; without
    // that, frame 9 would wait for a second release that never comes.
    script.onBackground = [&, first = true](auto&) mutable {
        if (std::exchange(first, false)) {
            busy.count_down();
            goOn.acquire();
        }
        return IEffect::Result::Keep;
    };
    pipeline.SubmitFrame(newFrame(0, USE_BACKGROUND_BLUR));
    // Frame 0 must already be in the effect. If it were still waiting, a later frame could replace
    // it and the count of two would be wrong.
    busy.wait();
    for (int pts = 1; pts < 10; ++pts)
        pipeline.SubmitFrame(newFrame(pts, USE_BACKGROUND_BLUR));
    goOn.release();
    // The two calls make separate copies, which is fine because the list only grows: once it isn't
    // empty, back() stays valid.
    EXPECT_TRUE(eventually([&] { return !writtenTimes().empty() && writtenTimes().back() == 9; }));
    EXPECT_EQ(script.background, 2);
    EXPECT_EQ(pipeline.activeEffectType(), USE_BACKGROUND_BLUR);
}

// Each row gives the flags and the calls they leave. Pausing the blur skips just the background,
// while privacy skips beauty and overlays too. The picture is written in all three cases.
TEST_F(Stages, HonourThePauseFlags) {
    const struct {
        bool privacyOn, pauseBlurReplace;
        int background, others;
    } cases[] = {{false, false, 1, 1}, {false, true, 0, 1}, {true, false, 0, 0}};
    std::vector<std::int64_t> expected;
    for (const auto& one : cases) {
        // The frame of the round before has been written by now, so no stage still counts for it.
        script.background = script.beauty = script.overlays = 0;
        // The number of frames so far is the pts, which makes the expected list 0, then 0 1, then
        // 0 1 2.
        auto frame = newFrame(static_cast<std::int64_t>(expected.size()), USE_BACKGROUND_BLUR);
        frame->privacyOn = one.privacyOn;
        frame->pauseBlurReplace = one.pauseBlurReplace;
        pipeline.SubmitFrame(std::move(frame));
        expected.push_back(static_cast<std::int64_t>(expected.size()));
        ASSERT_TRUE(wrote(expected));
        EXPECT_EQ(script.background, one.background) << expected.size();
        EXPECT_EQ(script.beauty, one.others) << expected.size();
        EXPECT_EQ(script.overlays, one.others) << expected.size();
    }
}

TEST_F(Stages, WriteAPictureAtOnceThatNoneWouldChange) {
    // Tells whether a frame got past the overlay stage, by comparing the overlay count before and
    // after. The answer is true if the count stood still.
    auto isWrittenAtOnce = [&, pts = 0](bool overlay, bool pause = false) mutable {
        const int seenBefore = script.overlays;
        auto frame = newFrame(++pts);
        frame->config.overlayEnabled = overlay;
        frame->config.overlayLayers.resize(1);
        frame->privacyOn = pause;
        // The frame is moved into the pipeline, so once this pointer expires no stage holds it any
        // longer and both the count and the written times are final.
        const std::weak_ptr way = frame;
        pipeline.SubmitFrame(std::move(frame));
        EXPECT_TRUE(eventually([&] { return way.expired(); }));
        EXPECT_EQ(writtenTimes().back(), pts);
        return script.overlays == seenBefore;
    };
    EXPECT_FALSE(isWrittenAtOnce(false)) << "the first of a stream";
    EXPECT_TRUE(isWrittenAtOnce(false));
    EXPECT_FALSE(isWrittenAtOnce(true));
    EXPECT_FALSE(isWrittenAtOnce(false)) << "the overlays must hear that they are off";
    EXPECT_TRUE(isWrittenAtOnce(false));
    EXPECT_FALSE(isWrittenAtOnce(true));
    // The answer is not checked: privacy skips the overlays, so the count stands still anyway.
    // What matters is that they haven't yet heard of being switched off.
    isWrittenAtOnce(false, true);
    EXPECT_FALSE(isWrittenAtOnce(false)) << "the overlays were paused when they were switched off";
    EXPECT_TRUE(isWrittenAtOnce(false));
    // A new stream starts afresh, so its first frame takes the long way even though the overlays
    // were already off.
    pipeline.PrepareStream(64, 32, false, [] {});
    EXPECT_FALSE(isWrittenAtOnce(false));
}

TEST_F(Stages, BearErrorsOfEffects) {
    script.onBackground = [](PipelineFrame& frame) -> IEffect::Result {
        if (frame.frame->pts == 0) throw std::runtime_error("no model");
        return frame.frame->pts == 1 ? IEffect::Result::Drop : IEffect::Result::Keep;
    };
    // Throws an int, which is no std::exception, so a handler for that class alone wouldn't catch
    // it.
    script.onBeauty = [] { throw 1; };
    for (int pts = 0; pts < 3; ++pts) {
        pipeline.SubmitFrame(newFrame(pts, USE_BACKGROUND_BLUR));
        // Waits for each frame to reach the effect before the next is sent; otherwise a newer
        // frame could replace it and its case would go untested.
        ASSERT_TRUE(eventually([&] { return script.background == pts + 1; }));
    }
    // Without its background a picture isn't shown; without beauty it is.
    EXPECT_TRUE(wrote({2}));
    // The change to USE_NORMAL makes the pipeline release the background effect, once, and report
    // the new type.
    pipeline.SubmitFrame(newFrame(3));
    EXPECT_TRUE(wrote({2, 3}));
    EXPECT_EQ(script.released, 1);
    EXPECT_EQ(pipeline.activeEffectType(), USE_NORMAL);
}

TEST_F(Stages, TellTheFirstFrameOfEachStream) {
    // Frame 0 passes through the overlays but isn't taken by the writer. The stream's callback is
    // due after a picture has really been written, and then once, however many follow.
    writes = false;
    pipeline.SubmitFrame(newFrame(0));
    ASSERT_TRUE(eventually([&] { return script.overlays == 1; }));
    writes = true;
    for (int pts = 1; pts < 3; ++pts) {
        pipeline.SubmitFrame(newFrame(pts));
        ASSERT_TRUE(eventually([&] { return !writtenTimes().empty() && writtenTimes().back() == pts; }));
    }
    EXPECT_TRUE(eventually([&] { return firstFrames == 1; }));

    // A picture of the old stream that is still in a stage neither counts nor is written.
    const int overlaysBefore = script.overlays;
    std::latch busy(1);
    std::binary_semaphore goOn(0);
    script.onBackground = [&](auto&) {
        busy.count_down();
        goOn.acquire();
        return IEffect::Result::Keep;
    };
    pipeline.SubmitFrame(newFrame(100, USE_BACKGROUND_BLUR));
    busy.wait();
    // This callback adds 10 where the one from SetUp adds 1, so the sum shows who was called: 1
    // means the old stream alone, 11 means each of them once.
    pipeline.PrepareStream(64, 32, true, [this] { firstFrames += 10; });
    goOn.release();
    // Frame 100 still goes through the overlays, so waiting for that call proves that it had its
    // chance to be written.
    ASSERT_TRUE(eventually([&] { return script.overlays == overlaysBefore + 1 && script.resets == 1; }));
    EXPECT_EQ(firstFrames, 1);
    pipeline.SubmitFrame(newFrame(101));
    EXPECT_TRUE(eventually([&] { return firstFrames == 11; }));
    EXPECT_EQ(writtenTimes().back(), 101);
    EXPECT_EQ(std::ranges::count(writtenTimes(), 100), 0);
}

TEST_F(Stages, TakeFramesOnlyWhileTheyRun) {
    // A frame without a picture is refused even while the pipeline runs.
    EXPECT_FALSE(pipeline.SubmitFrame(std::make_shared<PipelineFrame>()));
    pipeline.StopPipeline();
    EXPECT_FALSE(pipeline.SubmitFrame(newFrame()));
    pipeline.StartPipeline();
    auto frame = newFrame(7);
    ASSERT_TRUE(pipeline.SubmitFrame(frame));
    // The test keeps its own pointer to read the number back. The two refused frames have used up
    // none, so the first accepted one has 0.
    EXPECT_EQ(frame->sequence, 0);
    EXPECT_TRUE(wrote({7}));
    EXPECT_EQ(pipeline.GetOverlayStatus(), (std::vector<std::pair<int, bool>>{{5, true}}));
}

// Holds the detection of capabilities back with a latch. Until it is done, plain frames are
// written but frames that want a blur are not, so nobody's room is shown by mistake.
TEST(StagesAtStart, ShowNoPictureThatLacksItsEffect) {
    Script script;
    std::latch detected(1);
    PipelineEffects effects = script.effects();
    effects.detectCapabilities = [&](std::stop_token) {
        detected.wait();
        return Capabilities{};
    };
    std::atomic<int> written = 0;
    std::atomic<int> algFps;
    EffectPipeline pipeline(
        std::move(effects), [&](const AVFrame&, int) { return ++written; }, algFps);
    // Reads the result right after StopPipeline, without waiting, so it relies on a frame being
    // finished or discarded by the time that call returns.
    const auto passes = [&](ControlType type) {
        written = 0;
        pipeline.StartPipeline();
        pipeline.SubmitFrame(newFrame(0, type));
        pipeline.StopPipeline();
        return written == 1;
    };
    EXPECT_TRUE(passes(USE_NORMAL));
    EXPECT_FALSE(passes(USE_BACKGROUND_BLUR));
    detected.count_down();
    EXPECT_TRUE(eventually([&] { return passes(USE_BACKGROUND_BLUR); }));
    // The blurred frames sent before the detection ended never reached the effect; the single call
    // belongs to the frame that passed.
    EXPECT_EQ(script.background, 1);
}

TEST(SharedFxContext, CarriesPicturesToImagesAndBack) {
    SharedFxContext context;
    // A width of 66 gives chroma rows of 33 bytes, so a mix-up of row length and width would show.
    const cv::Mat red(32, 66, CV_8UC3, {0, 0, 255});
    PipelineFrame frame{.frame = planarPicture(red)};
    // Changes the label, not the bytes. StoreI420 is expected to leave the plain label behind.
    frame.frame->format = AV_PIX_FMT_YUVJ420P;
    frame.frame->pts = 7;
    cv::Mat work;
    ASSERT_TRUE(context.PackI420(frame, work));
    ASSERT_TRUE(context.StoreI420(frame, work));
    EXPECT_EQ(frame.frame->format, AV_PIX_FMT_YUV420P);
    EXPECT_EQ(frame.frame->pts, 7);
    EXPECT_LE(cv::norm(FrameUtil::AVFrameToMat(frame.frame), red, cv::NORM_INF), 4);

    frame.frame = FrameUtil::NewAVFrameWithBuffer(64, 32, AV_PIX_FMT_YUYV422);
    EXPECT_FALSE(context.PackI420(frame, work));
}

TEST(SharedFxContext, UsesPicturesAgain) {
    SharedFxContext context;
    // Both are held at the same time, so they must be different pictures.
    auto first = context.AcquireFrame(64, 32, AV_PIX_FMT_YUV420P, 1);
    auto second = context.AcquireFrame(64, 32, AV_PIX_FMT_YUV420P, 1);
    // Kept just to compare addresses; it is never read through, as the picture may be gone.
    const AVFrame* released = first.get();
    EXPECT_NE(first, second);
    first.reset();
    EXPECT_NE(context.AcquireFrame(32, 32, AV_PIX_FMT_YUV420P, 1).get(), released);
    // Trimming to 64 by 32 has to spare the idle picture of that size, which the next request then
    // gets.
    context.TrimFramePool(64, 32);
    EXPECT_EQ(context.AcquireFrame(64, 32, AV_PIX_FMT_YUV420P, 1).get(), released);
    context.ReleaseIdleFrames();
    // Releasing idle pictures must not touch one that is still held.
    EXPECT_TRUE(second->data[0]);
}

}  // namespace
