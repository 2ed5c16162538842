/*
 * Counts how many requests to the camera the calling thread waits for while it carries out a
 * user's action. The simulator keeps a running number of requests; it is read before and after the
 * action while the monitor's thread is held still, so the difference belongs to the caller. Work
 * posted to the monitor runs only after the second reading and is therefore not counted.
 */
#include <QJsonDocument>
#include <QJsonObject>
#include <QSemaphore>

#include "connected_camera.h"
#include "desktop/camera/device/camera_link.h"
#include "desktop/camera/device/camera_monitor.h"
#include "desktop/camera/motion/detected_rect.h"
#include "desktop/camera/motion/pan_tilt_zoom.h"
#include "desktop/camera/motion/video_modes.h"
#include "desktop/camera/picture/camera_looks.h"
#include "desktop/camera/preview_situation.h"
#include "uvc/uvc_camera_extend.h"

using namespace Webcam;

namespace {

// One user action and the number of requests it may wait for; without a number, none are allowed.
struct Action {
    const char* name;
    std::function<void(CameraKorva&)> take;
    int answers = 0;  ///< The window waits for so many.
};

/// What a user does with a 4c06 that sees one person, one after the other.
const Action kActions[] = {
    {"mirror", [](CameraKorva& camera) { camera.setMirrorChecked(true); }},
    {"HDR", [](CameraKorva& camera) { camera.setHdrChecked(true); }},
    {"AI zoom", [](CameraKorva& camera) { camera.setAiZoomChecked(true); }},
    {"all gestures", [](CameraKorva& camera) { camera.setEnableAllGestures(false); }},
    {"a gesture", [](CameraKorva& camera) { camera.setUseGestureL(false); }},
    {"sound pickup", [](CameraKorva& camera) { camera.setAudioDirectionMode(2); }},
    {"a filter", [](CameraKorva& camera) { camera.looks().setFilterMode(3); }},
    {"choosing a person",
     [](CameraKorva& camera) { camera.selectRect(DetectedRect::Candidate, 0.5F, 0.5F); }},
    {"tracking", [](CameraKorva& camera) { camera.autoTrackClicked(CameraKorva::App); }},
    {"whiteboard while tracking",
     [](CameraKorva& camera) {
         // Sets the mode on the application's side, so the whiteboard is entered from tracking
         // without waiting for the camera to start it.
         camera.modes().assume(VideoMode::AutoTracking);
         camera.whiteBoardClicked(CameraKorva::App);
     }},
    {"overhead shot", [](CameraKorva& camera) { camera.overheadShotClicked(CameraKorva::App); }},
    {"a step of the desk view's slider", [](CameraKorva& camera) { camera.setPitch(45); }},
    {"back to the start", [](CameraKorva& camera) { camera.resetPTZ(); }},
    {"privacy", [](CameraKorva& camera) { camera.setPrivacyModeChecked(true); }, 1},
};

// The simulator answers with JSON. A missing "requests" would read as 0 both times and make every
// difference 0.
int requestsTo(const ConnectedCamera& camera) {
    const std::string state = Camsim::tell({"state", camera.serial()});
    return QJsonDocument::fromJson(QByteArray::fromStdString(state))["requests"].toInt();
}

/// The answers that the GUI thread waits for. The camera's monitor stands still meanwhile, so every request
/// is its own.
int answersWaitedFor(ConnectedCamera& camera, const Action& action) {
    QSemaphore stands;
    QSemaphore goesOn;
    // The job holds references to the two semaphores on this stack, so it must be let go before
    // the function returns.
    camera->monitor().post([&] {
        stands.release();
        goesOn.acquire();
    });
    // Waits until the monitor has really stopped; otherwise a request of its own could fall
    // between the two readings.
    stands.acquire();
    const int before = requestsTo(camera);
    action.take(*camera);
    const int waitedFor = requestsTo(camera) - before;
    goesOn.release();
    // Lets the posted work finish here, so that its requests don't count towards the next action.
    camera.settle();
    return waitedFor;
}

}  // namespace

TEST(Waiting, OnlyPrivacyLetsTheWindowWaitForAnAnswer) {
    ConnectedCamera camera("4c06", {"people=0.2,0.1,0.2,0.4", "streaming=1"}, kNoReports);
    camera->preview() = {.previewing = true};
    std::int32_t value = 0;
    bool on = false;
    ASSERT_TRUE(camera->link().vendor->GetPrivacyMode(value, on));  // Its length is asked once a connection.
    // One camera goes through all actions, so each starts in the state left by those before it,
    // and privacy comes last.
    for (const Action& action : kActions) {
        EXPECT_EQ(answersWaitedFor(camera, action), action.answers) << action.name;
    }
}

TEST(Waiting, NoStepOfAHostCamerasWindowIsWaitedFor) {
    ConnectedCamera camera("4c05", {}, kNoReports);
    // Two steps as one action: a new position for the window, then sending it.
    const auto moveWindow = [](CameraKorva& host) {
        host.ptz().setHostPTZX(0.25);
        host.ptz().setHostPTZ();
    };
    EXPECT_EQ(answersWaitedFor(camera, {"the window's way", moveWindow}), 0);
}
