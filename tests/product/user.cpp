/*
 * Plays a person's part by clicking, typing and scrolling in the running program, with controls
 * found by their names. The steps leave it to the caller to judge what came of them, and a wait
 * that runs out is ignored here. Some build on others: a preset must have been saved before it can
 * be used, and a meeting started before it can be ended. Between steps the class keeps just the
 * connected phone.
 */
#include "product/user.h"

#include "platform/system/clock.h"

void User::passTheGuide() {
    app_.click("CollectUserDataPop/Agree");
    app_.click("OpenBeginGuide/Start");
    // Next is clicked once for each of the seven controls. Looking the control up first ties every
    // page of the guide to what it explains.
    for (const char* control : {"modeButtons", "meetingButton", "ptzPane", "presetArea", "backgroundPanel",
                                "DefMoreGesture", "QRCodeDialog"}) {
        app_.item(control);
        app_.click("BeginGuideStep/Next");
    }
    app_.click("OpenBeginGuide/Done");
}

void User::turnAndZoom() {
    app_.open("View");
    app_.click("Turn right");
    app_.turnWheel();
}

void User::savePreset() {
    app_.click("addPreset");
}

void User::usePreset() {
    app_.click("preset0/Thumbnail");
}

void User::blurTheRoom() {
    app_.scrollTo("blurTile", "Effects");
    app_.click("blurTile");
}

void User::writeMagentaTitle() {
    app_.open("Overlays");
    // Clicked only while it is off: a click on a switch that is on would turn the overlays off
    // again.
    if (!app_.item("overlaySwitch").property("checked").toBool()) app_.click("overlaySwitch");
    app_.click("addOverlay");
    app_.click("addMenu/Text");
    app_.click("OverlayTextToolbar/Color");
    app_.click("More colors");
    overtype("colorNumber", "FF00FF");
}

/// The button rests while the preview changes its format, as it does after a call.
void User::startRecording() {
    // The result is dropped, so the click is tried even if the preview has not come.
    std::ignore = eventually([&] { return app_->previewer.previewing(); });
    app_.click("recordButton");
}

void User::recordVideo() {
    const Webcam::CameraPreviewer& previewer = app_->previewer;
    // Where the format changed right under the pointer, a user clicks again.
    std::ignore = eventually([&] {
        // One click for each try, then up to five seconds, the default of qWaitFor, for the
        // recorder to leave its idle state.
        startRecording();
        return QTest::qWaitFor([&] { return !previewer.recorderIdle(); });
    });
    app_.item("stopButton");
    // A video needs some length before it is stopped. The idle state ends the wait too, as a
    // recording that broke off would not move the time any more.
    std::ignore =
        eventually([&] { return previewer.recordingTime() != "00:00" || previewer.recorderIdle(); });
    app_.click("stopButton");
}

void User::connectPhone() {
    app_.click("remoteButton");
    // Connecting again replaces the earlier phone.
    phone_.emplace(QUrl(scan(app_)));
    phone_->takeControl();
}

void User::zoomByPhone() {
    // Does nothing before connectPhone(), since the steps may come in any order.
    if (phone_) phone_->change(PARAM_ZOOM, "300");
}

void User::startMeeting() {
    app_.click("meetingButton");
}

void User::markAndEndMeeting() {
    app_.click("markNote");
    app_.type("budget");
    app_.press(Qt::Key_Return);
    app_.click("stopMeeting");
}

void User::readScript() {
    app_.click("teleprompterButton");
    app_.click("addScript");
    app_.click("scriptText");
    app_.type("Good morning");
    app_.click("startTeleprompter");
    app_.click("playScript");
    app_.click("closePlayer");
}

void User::updateCamera() {
    app_.click("TopBarWin/Menu");
    app_.click("DefSoftwareSettingList/Settings");
    app_.click("SettingLeftPane/About");
    const Webcam::CameraZeruzezera& cameras = app_->cameras;
    // The card is chosen only where there are several cameras.
    if (cameras.cameraSize() > 1) app_.click("CameraCard/" + cameras.camera()->displayName());
    app_.click("CameraCard/Update now");
    // The camera listens to it for a minute and then starts anew, ten times as fast here.
    Camsim::tell({"set", app_->cameras.camera()->serialNum().toStdString(), "strict=1", "clock=10"});
    // The same factor as the camera's clock=10, so that the waits on both sides shrink alike. It
    // holds until the end of this step, through the whole installation.
    const platform::clock::Faster faster(10);
    app_.click("FirmwareUpdateProgressPop/Install");
    app_.click("FirmwareUpdateProgressPop/Got it");
}

void User::overtype(const QString& field, const QString& text) {
    app_.click(field);
    // Selects the old value, so that the typed text replaces it instead of being added to it.
    app_.press(Qt::Key_A, Qt::ControlModifier);
    app_.type(text);
    app_.press(Qt::Key_Return);
}
