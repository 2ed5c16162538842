/*
 * Runs the two head watchers on painted figures instead of people. For Tracker the whole chain is
 * at work: the simulated camera streams a picture file, Previewer passes its frames on, scripted
 * detectors find the figure by colour, and the test reads the result from the commands that the
 * camera received. ClientDetecter is given a single frame by hand. Both work inside run(), for
 * which Running provides the thread.
 */
#include <QSignalSpy>
#include <cstring>
#include <thread>

#include <opencv2/imgcodecs.hpp>

extern "C" {
#include <libavutil/frame.h>
}

#include "desktop/camera/list/camera_zeruzezera.h"
#include "desktop/common/app_settings.h"
#include "desktop/common/event_tracker.h"
#include "desktop/common/settings/virtual_cam_params.h"
#include "desktop/preview/heads/client_detecter.h"
#include "desktop/preview/heads/tracker.h"
#include "desktop/preview/previewer.h"
#include "foundation/number.h"
#include "preview_fixture.h"
#include "support/scripted_trackers.h"
#include "tracking/controllers/head/orq_head_tracker.h"

using namespace Webcam;

namespace {

const cv::Size kFrame(1280, 720);
// The head's centre is 80 pixels right of the person's left edge: a person placed at x 300 has it
// at 380, one at 360 has it at 440.
const cv::Rect kHead(40, 0, 80, 80);  // In the person's box.
const cv::Size kPerson(160, 440);

/// Somebody with a blue body and a red head, on grey.
cv::Mat somebodyAt(cv::Point place) {
    return scripted::picture({{cv::Rect(place, kPerson), {220, 60, 20}}, {kHead + place, {20, 20, 220}}},
                             kFrame);
}

/// The box around all that is red or, unless only the head is wanted, blue.
std::vector<vexa::ObjectDetection> findSomebody(const cv::Mat& image, bool onlyHead) {
    cv::Mat found;
    // The channels are in the order blue, green, red. The bounds lie well around the painted {20,
    // 20, 220}, so colours that shift a little on their way through the video are still found.
    cv::inRange(image, cv::Scalar(0, 0, 160), cv::Scalar(90, 90, 255), found);
    if (!onlyHead) {
        cv::Mat blue;
        cv::inRange(image, cv::Scalar(160, 0, 0), cv::Scalar(255, 90, 90), blue);
        found |= blue;
    }
    const cv::Rect box = cv::boundingRect(found);
    // A picture without the colours gives an empty box, which must become no detection instead of
    // one of size zero.
    if (box.empty()) return {};
    return {scripted::found(onlyHead ? "head" : "person", box)};
}

struct SeeingTracker : scripted::VisualTracker {
    int Update(const cv::Mat& image, const cv::Rect2d& reference, cv::Rect2d& result,
               float& sureness) override {
        const auto seen = findSomebody(image, false);
        // When nobody is in the picture, the box keeps its last place.
        if (!seen.empty()) box = seen[0].box;
        return scripted::VisualTracker::Update(image, reference, result, sureness);
    }
};

std::shared_ptr<scripted::Detector> detectorOf(bool heads) {
    auto detector = std::make_shared<scripted::Detector>();
    detector->script = [heads](const cv::Mat& image) { return findSomebody(image, heads); };
    return detector;
}

/// Gives run() its thread.
struct Running {
    explicit Running(HeadWatcher& watcher) : watcher_(watcher), thread_([&watcher] { watcher.run(); }) {}
    ~Running() {
        // The stop has to be requested before join(), which would otherwise wait for a run() that
        // doesn't end.
        watcher_.requestStop();
        thread_.join();
    }

private:
    HeadWatcher& watcher_;
    std::thread thread_;
};

/// What the camera was told last.
struct ToldBox {
    int state = -1;
    double x = 0;  ///< Of the centre, in the frame's pixels.
    double width = 0;
};

// Reads the last B3 command: byte 0 is the state, bytes 1 and 2 the centre's signed distance from
// the middle in 65535ths of the width, byte 6 the width in 255ths. A value of -13312 gives about
// 380 pixels, and 16 gives about 80. Without such a command the state stays -1.
ToldBox lastTold(const std::string& serial) {
    const std::string commands = Camsim::tell({"commands", serial});
    const std::size_t last = commands.rfind("B3 ");
    if (last == std::string::npos) return {};
    const auto bytes = text::hexBytes(commands.substr(last + 3, 18));
    std::int16_t x = 0;
    std::memcpy(&x, &bytes->at(1), sizeof x);
    return {.state = bytes->at(0),
            .x = (x / 65535. + 0.5) * kFrame.width,
            .width = bytes->at(6) / 255. * kFrame.width};
}

}  // namespace

TEST(Tracker, TellsTheCameraWhereTheSelectedHeadIs) {
    const ScratchPc pc;
    const AppSettings settings;
    const EventTracker events;
    const Camsim camsim;
    const auto show = [&](const char* name, const cv::Mat& picture) {
        cv::imwrite(pc.folder() / name, picture);
        Camsim::tell({"set", camsim.serial(), "scene=" + (pc.folder() / name).string()});
    };
    show("left.png", somebodyAt({300, 200}));
    VirtualCamParams records;
    CameraZeruzezera cameras(records);
    cameras.onRefreshingCameras();
    ASSERT_TRUE(eventually([&] { return cameras.camera(); }));

    scripted::Engines engines;
    engines.detector("people").script = detectorOf(false)->script;
    engines.detector("heads").script = detectorOf(true)->script;
    vexa::OrqHeadTrackerConfig config;
    config.detector_model = "people";
    config.head_detector_model = "heads";
    // Keeps short how long a lost head is searched for, so the empty picture at the end soon has
    // its effect.
    config.max_lost_recover_ms = 500;
    const auto headTracker =
        std::make_shared<vexa::OrqHeadTracker>(std::make_shared<SeeingTracker>(), engines);
    ASSERT_EQ(headTracker->SetParameterFromObject(config), 0);

    Tracker tracker(cameras);
    tracker.setDetector(detectorOf(false));
    tracker.setHeadTracker(headTracker);
    // Declared after the tracker, so the thread has ended before the tracker is destroyed. The
    // previewer comes later still and stops sending frames first.
    const Running running(tracker);
    Previewer previewer({.wantedFrom = [] { return 0; }, .backlogged = {}});
    QObject::connect(
        &previewer, &Previewer::videoFrameProduced, &tracker,
        [&](const auto& frame, const auto&) { tracker.handIn(frame); }, Qt::DirectConnection);
    const auto device = platform::listVideoStreamDevices().at(0);
    previewer.startCapture(
        {.deviceName = device.name, .devicePath = device.path, .width = 1280, .height = 720});

    ASSERT_TRUE(eventually([&] { return tracker.headRects().size() == 1; }));
    EXPECT_NEAR(tracker.headRects()[0].center().x(), 380. / kFrame.width, 0.01);
    EXPECT_EQ(lastTold(camsim.serial()).state, -1) << "nobody is selected yet";

    // The point is given in fractions of the frame. Half the height is row 360, which is below the
    // head (200 to 280) but inside the person (200 to 640).
    tracker.select({380. / kFrame.width, 0.5});
    const auto tells = [&](int state, double x) {
        return eventually([&] {
            const ToldBox told = lastTold(camsim.serial());
            // One step of the width byte is about 5 pixels, so a tolerance of 10 leaves room for
            // two.
            return told.state == state && std::abs(told.x - x) < 5 && std::abs(told.width - kHead.width) < 10;
        });
    };
    EXPECT_TRUE(tells(0, 380));
    show("right.png", somebodyAt({360, 200}));
    EXPECT_TRUE(tells(0, 440));
    EXPECT_TRUE(eventually([&] {
        return std::abs(tracker.headRects().value(0).center().x() - 440. / kFrame.width) < 0.01;
    })) << "the user sees it too";

    show("nobody.png", scripted::picture({}, kFrame));
    // State 2 comes with the last known place, 440, since there is no new one.
    EXPECT_TRUE(tells(2, 440));
    EXPECT_TRUE(eventually([&] { return tracker.headRects().isEmpty(); })) << "it looks for all heads again";
}

TEST(ClientDetecter, ShowsHeadsWhileItIsEnabled) {
    const auto frame = FrameUtil::NewAVFrameWithBuffer(kFrame.width, kFrame.height, AV_PIX_FMT_BGR24, 64);
    // The matrix only wraps the frame's memory, so copyTo() paints straight into it. The line size
    // is passed as the step because rows may be padded.
    somebodyAt({320, 180})
        .copyTo(cv::Mat(kFrame, CV_8UC3, frame->data[0], static_cast<std::size_t>(frame->linesize[0])));
    ClientDetecter detecter;
    const auto detector = detectorOf(true);
    detecter.setDetector(detector);
    QSignalSpy changes(&detecter, &ClientDetecter::headRectsChanged);
    {
        const Running running(detecter);
        // Handed in while detection is off: the detector isn't called, but the frame is kept,
        // since it is the one searched after setEnabled(true).
        detecter.handIn(frame);
        QTest::qWait(50);
        EXPECT_EQ(detector->calls, 0);
        detecter.setEnabled(true);
        ASSERT_TRUE(eventually([&] { return !detecter.headRects().isEmpty(); }));
        // The head's left edge is 320 + 40 = 360 of 1280 pixels and its top 180 of 720, or 0.25;
        // 80 pixels are 0.0625 of the width.
        EXPECT_EQ(detecter.headRects(), QList{QRectF(360. / 1280, 0.25, 0.0625, 80. / 720)});
    }
    EXPECT_TRUE(detecter.headRects().isEmpty());
    // One change when the head appeared and one when the end of run() cleared the list.
    EXPECT_EQ(changes.count(), 2);
}
