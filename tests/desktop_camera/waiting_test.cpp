#include <QJsonDocument>
#include <QJsonObject>
#include <QSemaphore>

#include "connected_camera.h"

using namespace Webcam;

namespace {

struct Action {
    const char* name;
    std::function<void(CameraKorva&)> take;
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
    {"whiteboard while tracking", [](CameraKorva& camera) { camera.whiteBoardClicked(CameraKorva::App); }},
    {"overhead shot", [](CameraKorva& camera) { camera.overheadShotClicked(CameraKorva::App); }},
    {"a step of the desk view's slider", [](CameraKorva& camera) { camera.setPitch(45); }},
    {"back to the start", [](CameraKorva& camera) { camera.resetPTZ(); }},
    {"privacy", [](CameraKorva& camera) { camera.setPrivacyModeChecked(true); }},
};

int requestsTo(const ConnectedCamera& camera) {
    const std::string state = Camsim::tell({"state", camera.serial()});
    return QJsonDocument::fromJson(QByteArray::fromStdString(state))["requests"].toInt();
}

/// The answers that the GUI thread waits for until nothing more comes of the action. It takes turns with the
/// camera's monitor, so that each request tells who made it.
int answersWaitedFor(ConnectedCamera& camera, const Action& action) {
    constexpr int kRounds = 5;  // What ends may bring more.
    static QSemaphore stands;   // The monitor may still be leaving them when this ends.
    static QSemaphore goesOn;
    const auto stand = [&] {
        stands.release();
        goesOn.acquire();
    };
    int waitedFor = 0;
    for (int ended = 0, begun = 0; ended < kRounds;) {
        // By a timer, or its own timers would never have their turn.
        camera->monitor().post([&] { QTimer::singleShot(1, &camera->monitor(), stand); });
        stands.acquire();
        const int before = requestsTo(camera);
        if (begun == 0) action.take(*camera);
        QCoreApplication::processEvents();
        if (begun == ended) {
            camera->monitor().perform({.ended = [&ended](const QStringList&) { ++ended; }});
            ++begun;
        }
        waitedFor += requestsTo(camera) - before;
        goesOn.release();
    }
    return waitedFor;
}

}  // namespace

TEST(Waiting, NoActionLetsTheWindowWaitForTwoAnswers) {
    ConnectedCamera camera("4c06", {"people=0.2,0.1,0.2,0.4", "streaming=1"}, kNoReports);
    camera->setPreview({.previewing = true});
    for (const Action& action : kActions) {
        EXPECT_LE(answersWaitedFor(camera, action), 1) << action.name;
    }
}
