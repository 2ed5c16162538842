/*
 * Joins the remote control server, which lives on a thread of its own, to the camera features of
 * the GUI thread. The server's signals bring the page's requests, which are handled here by kind:
 * another camera, an edit of presets or a new value. The program's changes go back through the
 * pushes, which run from the grant of control to its end. For the views it opens the server,
 * builds the page's address with a new token and tells how the firewall stands.
 */
#include "desktop/remote/remote_control.h"

#include <QCoreApplication>
#include <QSemaphore>
#include <QThread>

#include "desktop/camera/camera_korva.h"
#include "desktop/camera/device/camera_events.h"
#include "desktop/camera/device/camera_monitor.h"
#include "desktop/camera/list/camera_zeruzezera.h"
#include "desktop/camera/motion/pan_tilt_zoom.h"
#include "desktop/camera_controls/camera_controls.h"
#include "desktop/common/app_settings.h"
#include "desktop/common/build_info.h"
#include "desktop/common/computations.h"
#include "desktop/common/event_tracker.h"
#include "desktop/common/log.h"
#include "desktop/hotkeys/hotkey_manager.h"
#include "desktop/remote/bridge/camera_setting_values.h"
#include "desktop/remote/bridge/change_pushes.h"
#include "desktop/remote/bridge/page_values.h"
#include "desktop/remote/bridge/preset_edits.h"
#include "desktop/remote/bridge/value_text.h"
#include "desktop/remote/phone_access.h"
#include "desktop/remote/server/outgoing.h"
#include "desktop/remote/server/remote_control_server.h"
#include "desktop/virtual_camera/virtual_camera_zeruzezera.h"
#include "platform/system/clock.h"

namespace Webcam {
namespace {

using namespace std::chrono_literals;

/// The end of the page's address, with a token that counts from now.
QString queryWithNewToken() {
    // This is more than a getter: each call makes a token and stores it in the settings, so it
    // should be called only for an address that is going to be used.
    AppSettings& settings = *AppSettings::instance();
    const QString token = Helper::GenerateRandomString();
    settings.SetToken(token, QDateTime::currentSecsSinceEpoch());
    return QString("&token=%1&language=%2&version=%3.%4")
        .arg(token, settings.curLanguage(), build::kShortVersion, build::kBuildNumber);
}

void report(const char* event, const QVariantMap& properties = {}) {
    EventTracker::instance()->ReportEventWithCameraInfo(event, properties);
}

/// Waits for the camera's thread to send the stop, since the process ends without waiting for any thread.
void stopGimbalBeforeExit(CameraKorva& camera) {
    constexpr std::chrono::seconds kPatience{2};
    // Without the thread nobody would release the semaphore, and the exit would wait the full two
    // seconds for nothing.
    if (!camera.monitor().running()) return;
    camera.ptz().movePanTiltContinuous(0, 0, Asker::RemoteControl);
    // The semaphore is shared because the wait may give up first; the posted function can then
    // still release it after this one has returned.
    const auto sent = std::make_shared<QSemaphore>();
    // Posted after the stop, so that the release comes behind it in the thread's work.
    camera.monitor().post([sent] { sent->release(); });
    if (!sent->tryAcquire(1, kPatience)) LOG_W() << "the camera didn't take the gimbal's stop in time";
}

/// Also of the sound: privacy mode can take the microphone along.
bool endsPrivacy(const ValueChangeNotification& change, const CameraKorva& camera) {
    // The first type counts with any value, the second only with the text "0" while privacy mode
    // is on. Other changes go on to the page values and settings.
    return change.paramtype() == PARAM_VIDEO_PRIVACY_MODE ||
           (change.paramtype() == PARAM_PRIVACY_MODE && !value_text::toTruth(change.newvalue()) &&
            camera.privacyModeChecked());
}

}  // namespace

// Holds the server with its thread, and what works beside it on the GUI thread. The server is
// reached through signals and queued calls, apart from listening(), which is called directly.
struct RemoteControl::Parts {
    // The timer's function keeps this reference, so what it refers to must last as long as the
    // parts. RemoteControl therefore has to pass its member and not its constructor's argument.
    explicit Parts(const RemoteSubjects& subjects) : pushes(subjects) {
        pictureBurst.setSingleShot(true);
        pictureBurst.callOnTimeout([&subjects] {
            if (CameraKorva* const camera = subjects.cameras.camera())
                camera->events().remoteImageAdjusted(false);
        });
        thread.setObjectName("remote control");
        server->moveToThread(&thread);
        // A thread that has finished still carries out deferred deletions, so the server is
        // deleted on the thread where it lived.
        connect(&thread, &QThread::finished, server, &QObject::deleteLater);
    }
    // The call is queued for the server's thread and returns at once, so the server may not be
    // listening yet when the caller goes on. Before the thread has started, the call waits in its
    // queue.
    void open() const { QMetaObject::invokeMethod(server, &RemoteControlServer::runServer); }
    [[nodiscard]] PhoneAccess::Ports ports() const {
        const Listening listening = server->listening();
        return {listening.webSocketPort, listening.httpPort};
    }
    ~Parts() {
        // The thread has to be over before the members go: Qt aborts the program when a running
        // QThread is destroyed.
        thread.quit();
        thread.wait();
    }

    ChangePushes pushes;
    QTimer pictureBurst;  ///< One usage event stands for all changes of the picture within some seconds.
    PhoneAccess access;
    QThread thread;
    RemoteControlServer* const server = new RemoteControlServer;  ///< Ends with its thread.
};

RemoteControl::RemoteControl(const RemoteSubjects& subjects, HotkeyManager& hotkeys)
    : subjects_(subjects), hotkeys_(hotkeys), parts_(std::make_unique<Parts>(subjects_)) {
    connect(&parts_->access, &PhoneAccess::changed, this, &RemoteControl::firewallChanged);
    connect(QCoreApplication::instance(), &QCoreApplication::aboutToQuit, this, [this] {
        // Only a phone in control can have left the gimbal turning for the page, so without one
        // the exit doesn't wait.
        if (webControl_ && subjects_.cameras.camera()) stopGimbalBeforeExit(*subjects_.cameras.camera());
    });
    // Connected before the thread starts, so that no signal of the server is missed.
    connectServer();
    parts_->thread.start();
    if (AppSettings::instance()->tokensLast().count() > 0) parts_->open();  // A phone may come back.
}

RemoteControl::~RemoteControl() = default;

void RemoteControl::connectServer() {
    using Server = RemoteControlServer;
    // With `this` as the receiver, Qt queues the server's signals for the GUI thread, the only one
    // that may touch the features.
    const Server* const server = parts_->server;
    // The ports are known from here on, so this is where a check that showRemoteQRCode had to
    // leave out is made.
    connect(server, &Server::serverReady, this, [this] {
        parts_->access.check(parts_->ports());
        emit serverInfoChanged();
    });
    connect(server, &Server::controlGranted, this, &RemoteControl::onControlGranted);
    // Only a lost heartbeat counts as not manual. The method names the side that ended control:
    // "zeruzezera" for DroppedByUser and "phone" for the other reasons.
    connect(server, &Server::controlEnded, this, [this](ControlEnd reason) {
        onControlEnded(reason != ControlEnd::NoHeartbeat,
                       reason == ControlEnd::DroppedByUser ? "zeruzezera" : "phone");
    });
    connect(server, &Server::requested, this, &RemoteControl::handle);
    // Speeds of 0 on both axes end the turn for which the page won't send an end.
    connect(server, &Server::turnAbandoned, this, [this] { subjects_.controls.ptz().movePanTilt(0, 0); });
    connect(&parts_->pushes, &ChangePushes::pushed, server, &Server::sendToController);
    connect(this, &RemoteControl::activeDisconnectClient, server, &Server::onActiveDisconnectClient);
    connect(this, &RemoteControl::serverInfoChangeTest, server, &Server::debugTest);
}

// What the views ask

QString RemoteControl::serverInfo() const {
    // Opening is only queued, so the first call can find no address and gives an empty text. The
    // view should ask again at serverInfoChanged.
    parts_->open();
    const QString page = parts_->server->listening().pageAddress();
    // Returning before the token is made keeps tokens without an address out of the settings.
    if (page.isEmpty()) return {};
    const QString address = page + queryWithNewToken();
    if (AppSettings::instance()->getUseTestServer()) {
        LOG_I() << "qr_code_url reverse_proxy: " << withoutTokens(address);
        LOG_I() << "remote h5 env: test";
    }
    return address;
}

bool RemoteControl::inNetwork() {
    return !GetIPList().empty();
}

QString RemoteControl::changeServerInfo(const QString& server_info) {
    const QString address = server_info + queryWithNewToken();
    emit serverInfoChangeTest(address);
    return address;
}

bool RemoteControl::firewallClosed() const {
    return parts_->access.access().state == platform::NetworkAccess::Closed;
}

QString RemoteControl::firewallCommand() const {
    // The text is also empty when the firewall's answer has no command.
    return firewallClosed() ? QString() : QString::fromStdString(parts_->access.access().command);
}

bool RemoteControl::showRemoteQRCode() {
    parts_->open();  // Its ports are checked when it is.
    // A port of 0 means that the server isn't listening yet, and there is nothing to ask about.
    if (parts_->server->listening().httpPort != 0) parts_->access.check(parts_->ports());
    // This is the last answer known, not that of the check just begun, which comes later with
    // firewallChanged.
    return !firewallClosed();
}

void RemoteControl::codeHidden() {
    QMetaObject::invokeMethod(parts_->server, &RemoteControlServer::onCodeHidden);
}

bool RemoteControl::phoneMayReturn() {
    return AppSettings::instance()->anyTokenUsed();
}

void RemoteControl::letPhonesIn() {
    parts_->access.letIn();
}

void RemoteControl::disconnectOstrel() {
    emit activeDisconnectClient();
    emit subjects_.cameras.showToast("remote_control_disconnected");
}

void RemoteControl::reportRemoteCtrlClickEvent() const {
    report("remote_mode_click");
}

// What the server tells

void RemoteControl::onControlGranted() {
    parts_->pushes.begin();
    // A second grant without an end in between keeps the first start time and reports no second
    // event, so the duration covers the whole session.
    if (!std::exchange(webControl_, true)) {
        web_control_start_secs_ = QDateTime::currentSecsSinceEpoch();
        report("remote_mode_on");
    }
    emit webControlChanged();
}

void RemoteControl::onControlEnded(bool manual, const char* method) {
    parts_->pushes.end();
    webControl_ = false;
    // Counts whole seconds: control granted at 1000 and ended at 1090 gives 90.
    const auto seconds = static_cast<double>(QDateTime::currentSecsSinceEpoch() - web_control_start_secs_);
    QVariantMap properties{{"is_manual", manual}, {"kor_duration", seconds}};
    if (manual) properties["disconnect_method"] = method;
    report("remote_mode_off", properties);
    emit webControlChanged();
}

void RemoteControl::handle(const std::shared_ptr<const Request>& request) {
    // One request is handled as one kind only: the first flag that is set decides, in the order of
    // these branches.
    if (request->hasswitchdevicerequest()) {
        HandleSwitchDeviceRequest(
            QString::fromStdString(request->switchdevicerequest().newdeviceserialnum()));
    } else if (request->haspresetupdaterequest()) {
        // The answer can come well after this call has returned, so it goes out through the pushes
        // and not as a result.
        HandlePresetUpdateRequest(
            request->presetupdaterequest(), subjects_,
            [this](const std::shared_ptr<Outgoing>& answer) { parts_->pushes.send(answer); });
    } else if (request->hasvaluechangenotify()) {
        HandleValueChangeNotify(request->valuechangenotify());
    }
}

/// Nothing is answered: the page learns the outcome as it learns every change.
void RemoteControl::HandleValueChangeNotify(const ValueChangeNotification& change) {
    subjects_.cameras.NotifyUserOperation(true);
    // The shared pointer keeps the camera alive until the change has been applied.
    const std::shared_ptr<CameraKorva> camera = subjects_.cameras.activeCamera();
    if (!camera) return;
    if (change.paramtype() == PARAM_CHANGE_DEVICE_NAME) {
        webChangeDeviceName(QString::fromStdString(change.newvalue()),
                            QString::fromStdString(change.curdeviceserialnum()));
    } else if (endsPrivacy(change, *camera)) {
        // A request only: whoever receives the signal has to end privacy mode.
        emit openPrivacyModeWithH5();
    } else if (const PageValue value = pageValue(subjects_, change.paramtype()); value.apply) {
        // A type without `apply`, be it unknown to pageValue or changed only by the program, goes
        // on to the settings instead.
        value.apply(change);
    } else if (const SettingRow* const row = setting_values::settingOf(change.paramtype())) {
        setting_values::apply(*camera, *row, change.newvalue());
        // While the timer runs, further changes join the event that is already due. Starting it
        // again each time would put the event off for as long as the user keeps dragging.
        if (row->has(SettingRow::AdjustsPicture) && !parts_->pictureBurst.isActive())
            parts_->pictureBurst.start(
                std::chrono::ceil<std::chrono::milliseconds>(platform::clock::onMachine(3s)));
    } else {
        LOG_E() << "unsupport param type: " << static_cast<int>(change.paramtype());
    }
}

int RemoteControl::placeOf(const QString& serial) const {
    const CameraZeruzezera& cameras = subjects_.cameras;
    // Without a camera of that serial number the place is -1, and both callers then do nothing.
    return static_cast<int>(cameras.cameraList().indexOf(cameras.GetCameraBySerial(serial).get()));
}

void RemoteControl::HandleSwitchDeviceRequest(const QString& serial) {
    const int place = placeOf(serial);
    if (place < 0) return;
    const CameraKorva* const camera = subjects_.cameras.camera();
    // Switching would show a picture that is hidden now in two cases: the effects keep privacy, or
    // the present camera has privacy mode on and another one is asked for. Asking for the present
    // camera again doesn't count as the second case.
    const bool uncovers = subjects_.effects.privacyKept() ||
                          (camera && camera->privacyModeChecked() && camera->serialNum() != serial);
    // Either way the switch is only requested, by its place in the list. The first signal lets its
    // receiver deal with privacy before the camera changes.
    uncovers ? emit uncoveringCameraRequested(place)
             : emit subjects_.cameras.cameraRequested(place, "remote");
}

/// The hotkeys keep the names that the user gives to the places in the list of cameras.
void RemoteControl::webChangeDeviceName(const QString& new_name, const QString& serial_num) {
    if (const int place = placeOf(serial_num); place >= 0) hotkeys_.updateHotkeyName(place, new_name);
}

}  // namespace Webcam

#include "moc_remote_control.cpp"
