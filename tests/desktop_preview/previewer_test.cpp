/*
 * Runs a real Previewer against a simulated camera and watches its signals. The fixture collects
 * states and shown frames, while single tests also listen to the samples and decoded frames meant
 * for a recorder. recordedFrom is the link in the other direction: the previewer asks for it
 * through wantedFrom, and a test sets it to the time from which it wants to record. Camsim::tell
 * changes the camera from outside, for instance to unplug it or make its stream fail.
 */
#include "desktop/preview/previewer.h"

#include <QRandomGenerator>
#include <atomic>

#include <opencv2/core.hpp>
#include <opencv2/imgcodecs.hpp>

extern "C" {
#include <libavcodec/packet.h>
#include <libavutil/frame.h>
}

#include "desktop/preview/video_frames.h"
#include "platform/devices/video_stream.h"
#include "preview_fixture.h"

using namespace Webcam;

namespace {

/// A simulated camera, and everything that its previewer tells.
struct PreviewerTest : testing::Test {
    ScratchPc pc;
    Camsim camsim;
    // Declared before the previewer, whose callback reads it, so that it is still there while the
    // previewer is being destroyed. It is atomic because direct signal handlers write it too.
    std::atomic<std::int64_t> recordedFrom = Previewer::kNever;
    Previewer previewer{{.wantedFrom = [this] { return recordedFrom.load(); }, .backlogged = {}}};
    QList<PreviewState> states;
    QList<QVideoFrame> frames;

    PreviewerTest() {
        // With the previewer as context, Qt runs these handlers in the previewer's thread, which
        // is that of the test. The lists therefore need no lock, but they grow only while events
        // are processed.
        QObject::connect(&previewer, &Previewer::previewerStateChanged, &previewer,
                         [this](PreviewState state) { states += state; });
        QObject::connect(&previewer, &Previewer::updateVideoFrame, &previewer,
                         [this](const QVideoFrame& frame) { frames += frame; });
    }

    static CaptureParams camera(int width = 1280, int height = 720) {
        const auto device = platform::listVideoStreamDevices().at(0);
        // Longer than the device's own path, as programs pass it on.
        return {
            .deviceName = device.name, .devicePath = "path:" + device.path, .width = width, .height = height};
    }
    bool reaches(PreviewState state) {
        // Only the last state counts, so others may come and go before it. It is also true at once
        // if that state is already the last one, so wait for a different state in between.
        return eventually([&] { return !states.isEmpty() && states.last() == state; });
    }
};

}  // namespace

TEST_F(PreviewerTest, ShowsNewFramesUntilItIsClosed) {
    previewer.startCapture(camera());
    ASSERT_TRUE(eventually([&] { return frames.size() >= 20; }));
    // One state for twenty frames: it is told when it changes, not with each picture.
    EXPECT_EQ(states, QList{PreviewState::Previewing});
    // Starts below zero so that a first frame with the number 0 passes. Gaps in the numbers are
    // fine, a repeated or older picture isn't.
    std::int64_t last = -1;
    for (const QVideoFrame& frame : frames) {
        const auto number = numberOf(frame);
        ASSERT_TRUE(number);
        EXPECT_GT(*number, last);
        last = *number;
    }

    previewer.stopCapture();
    // The latest frame is gone as soon as stopCapture returns, before the closed state has been
    // told.
    EXPECT_FALSE(previewer.latestFrame().isValid());
    // No events are processed between the stop and this line, so a frame that was still queued
    // would turn up in the emptied list.
    frames.clear();
    EXPECT_TRUE(reaches(PreviewState::PreviewClosed));
    EXPECT_TRUE(frames.isEmpty());
}

TEST_F(PreviewerTest, WaitsForABusyCameraAndNoticesALostOne) {
    Previewer other;
    other.startCapture(camera());
    ASSERT_TRUE(eventually([&] { return other.state() == PreviewState::Previewing; }));
    previewer.startCapture(camera());
    ASSERT_TRUE(reaches(PreviewState::PreviewOccupied));
    // The previewer isn't started again here. It has to notice by itself that the camera is free.
    other.stopCapture();
    ASSERT_TRUE(reaches(PreviewState::Previewing));
    Camsim::tell({"unplug", camsim.serial()});
    ASSERT_TRUE(reaches(PreviewState::PreviewClosed));
    EXPECT_FALSE(previewer.latestFrame().isValid());
    Camsim::tell({"plug", camsim.serial()});
    // camera() reads the first listed device, so the camera has to be listed again before it is
    // called.
    ASSERT_TRUE(eventually([] { return !platform::listVideoStreamDevices().empty(); }));
    previewer.startCapture(camera());
    EXPECT_TRUE(reaches(PreviewState::Previewing));
}

TEST_F(PreviewerTest, AsksACameraAgainThatWasNotReadyYet) {
    Camsim::tell({"set", camsim.serial(), "fail.stream=1"});
    previewer.startCapture(camera());
    // Long enough for a first attempt to fail. The later success has to come from the same
    // startCapture.
    QTest::qWait(300);
    EXPECT_TRUE(frames.isEmpty());
    Camsim::tell({"set", camsim.serial(), "fail.stream=0"});
    EXPECT_TRUE(reaches(PreviewState::Previewing));
}

TEST_F(PreviewerTest, OpensNothingWithoutANameOrPath) {
    CaptureParams nobody = camera();
    nobody.devicePath.clear();
    previewer.startCapture(nobody);
    // Here the path is good and only the name is empty, for a virtual camera.
    nobody = {.deviceName = "", .devicePath = camera().devicePath, .isVirtual = true};
    previewer.startCapture(nobody);
    QTest::qWait(300);
    EXPECT_TRUE(states.isEmpty());
    EXPECT_TRUE(frames.isEmpty());
}

TEST_F(PreviewerTest, FollowsAStreamThatChangesItsSize) {
    previewer.startCapture(camera());
    ASSERT_TRUE(reaches(PreviewState::Previewing));
    Camsim::tell({"set", camsim.serial(), "size=1920x1080"});
    EXPECT_TRUE(eventually([&] { return !frames.isEmpty() && frames.last().size() == QSize(1920, 1080); }));
}

/// The recorder gets the camera's samples untouched and their frames, both with the time at which the camera
/// took them.
TEST_F(PreviewerTest, FeedsTheRecorder) {
    std::vector<std::shared_ptr<AVPacket>> samples;
    std::vector<std::shared_ptr<AVFrame>> decoded;
    std::atomic<bool> full = false;
    const auto record = [&](auto& list, const auto& item, const VideoSourceInfo& info) {
        if (full) return;
        EXPECT_TRUE(info.is_mjpeg && info.width == 1280 && info.height == 720 && info.fps == 30);
        list.push_back(item);
        full = samples.size() == 30 && decoded.size() == 30;
    };
    // A direct connection runs the handler in the thread that emits, at the moment of emission,
    // and not later from the event queue.
    QObject::connect(
        &previewer, &Previewer::videoPacketProduced, &previewer,
        [&](const auto& sample, const auto& info) { record(samples, sample, info); }, Qt::DirectConnection);
    QObject::connect(
        &previewer, &Previewer::videoFrameProduced, &previewer,
        [&](const auto& frame, const auto& info) { record(decoded, frame, info); }, Qt::DirectConnection);

    previewer.startCapture(camera());
    ASSERT_TRUE(eventually([&] { return frames.size() >= 10; }));
    // Ten frames have been shown by now, so there are older pictures that must not reach the
    // recording. The time comes from the same clock as the samples.
    const qint64 begun = media::CameraStream::now();
    recordedFrom = begun;
    ASSERT_TRUE(eventually([&] { return full.load(); }));
    previewer.stopCapture();
    ASSERT_TRUE(reaches(PreviewState::PreviewClosed));

    EXPECT_GE(samples.front()->pts, begun);
    EXPECT_LE(samples.back()->pts, media::CameraStream::now());
    for (std::size_t i = 0; i < samples.size(); ++i) {
        // Sample and decoded frame belong together by position, so neither list may skip an entry
        // that the other has.
        EXPECT_EQ(samples[i]->pts, decoded[i]->pts);
        // However late a sample came, its time is that of the camera: whole intervals after the first.
        const double intervals = static_cast<double>(samples[i]->pts - samples[0]->pts) * 30 / 1000;
        // Times are in milliseconds: 100 ms after the first sample make 100 * 30 / 1000 = 3
        // intervals. A time rounded to 33 ms gives 0.99, which is within the tolerance.
        EXPECT_NEAR(intervals, std::round(intervals), 0.1);
    }
}

TEST_F(PreviewerTest, GivesNoRecordingAPictureOfTheOneBefore) {
    std::atomic<int> given = 0;
    // Moves the start of the recording past each sample as soon as it is handed out. Its decoded
    // frame is then older than the start and must be held back.
    QObject::connect(
        &previewer, &Previewer::videoPacketProduced, &previewer,
        [&](const auto& sample, const auto&) { recordedFrom = sample->pts + 1; }, Qt::DirectConnection);
    QObject::connect(
        &previewer, &Previewer::videoFrameProduced, &previewer, [&] { ++given; }, Qt::DirectConnection);
    recordedFrom = 0;
    previewer.startCapture(camera());
    ASSERT_TRUE(eventually([&] { return frames.size() >= 3; }));
    previewer.stopCapture();
    ASSERT_TRUE(reaches(PreviewState::PreviewClosed));
    // Shows that samples did arrive; without them the zero below would prove nothing.
    EXPECT_GT(recordedFrom, 0);
    EXPECT_EQ(given, 0);
}

TEST_F(PreviewerTest, ShowsTheCamerasColours) {
    std::shared_ptr<AVPacket> sample;
    QObject::connect(
        &previewer, &Previewer::videoPacketProduced, &previewer,
        [&](const auto& first, const auto&) {
            // One sample is enough. Asking for no more keeps a later one from replacing it, as it
            // has to match the first frame shown.
            recordedFrom = Previewer::kNever;
            sample = first;
        },
        Qt::DirectConnection);
    recordedFrom = 0;
    previewer.startCapture(camera());
    ASSERT_TRUE(eventually([&] { return !frames.isEmpty(); }));

    // The matrix only borrows the bytes of the sample, which stays alive to the end of the test.
    const cv::Mat file(1, sample->size, CV_8U, sample->data);
    const cv::Mat sent = cv::imdecode(file, cv::IMREAD_COLOR);
    const cv::Mat picture = convertQVideoFrameToMat(frames.first());
    ASSERT_EQ(picture.size(), sent.size());
    cv::Mat difference;
    cv::absdiff(picture, sent, difference);
    const cv::Scalar mean = cv::mean(difference);
    // The mean per channel is compared, not each pixel, because two JPEG decoders may round
    // differently.
    EXPECT_LT(std::max({mean[0], mean[1], mean[2]}), 2);
}

TEST_F(PreviewerTest, EndsWellHoweverFastItIsOpenedAndClosed) {
    const CaptureParams wanted = camera();
    for (int i = 0; i < 60; ++i) {
        // Even rounds open and odd ones close. Round 59 is a stop, so the start after the loop is
        // a real one.
        i % 2 ? previewer.stopCapture() : previewer.startCapture(wanted);
        // Two of three pauses last at most 4 ms, so the next order can come before the last one is
        // carried out; the others last up to 59 ms.
        QTest::qWait(QRandomGenerator::global()->bounded(i % 3 ? 5 : 60));
    }
    previewer.startCapture(wanted);
    EXPECT_TRUE(reaches(PreviewState::Previewing));
}
