/*
 * Talks to the virtual camera's service over pipes, from threads of its own. SenderLoop() carries
 * out posted tasks one after another, and StatusLoop() keeps asking for the state. keep() takes
 * each status to this object's thread, where told_ is changed, while other signals are emitted
 * straight from the status thread. The counters posted_ and done_ link the two loops: by them
 * keep() sees whether an answer may be older than the user's last choice.
 */
#include "desktop/virtual_camera/service/vcam_client.h"

#include <QJsonArray>
#include <QJsonDocument>
#include <QJsonObject>

#include "foundation/log.h"
#include "platform/system/clock.h"
#include "platform/system/process.h"
#include "platform/system/thread_name.h"
#include "vcam/call.h"
#include "vcam/pipe_exchange.h"
#include "vcam/virtual_camera_message.pb.h"
#include "vcam/virtual_camera_mode.h"

namespace Webcam {
namespace {

using namespace korva::vcam;
using End = ExchangeResult::End;

constexpr std::chrono::seconds kPollPause{1};
/// A service that was lost is followed by another one within this time.
constexpr std::chrono::seconds kServiceComes{5};
constexpr std::chrono::milliseconds kRetryPause{100};

CameraMessageRequest newRequest(MessageType type) {
    CameraMessageRequest request;
    request.set_type(type);
    request.set_pid(std::to_string(platform::ownProcessId()));
    return request;
}

/// A control in which every plain field is present, if only with its default.
CameraControl completed(const CameraControl& given) {
    // Each set writes back what was just read. For a field that wasn't given this is the default,
    // and setting it is what makes it present. A new plain field has to be added here to be
    // present as well.
    CameraControl control = given;
    control.set_type(given.type());
    control.set_open_vb(given.open_vb());
    control.set_res_width(given.res_width());
    control.set_res_height(given.res_height());
    control.set_frame_rate(given.frame_rate());
    control.set_param_type(given.param_type());
    control.set_param(given.param());
    control.set_reserved(given.reserved());
    control.set_reserved2(given.reserved2());
    return control;
}

/// Whether a service has carried it out.
bool SetCameraParam(const CameraControl& control, const std::stop_token& stop) {
    LOG_V() << "SetCameraParam was called! param type: " << control.type();
    CameraMessageRequest request = newRequest(CONTROL);
    *request.mutable_control_type() = completed(control);
    CameraMessageResponse reply;
    const ExchangeResult result = Exchange(kControlPipe, request, reply, stop);
    // The next service to start finds the settings in their file.
    if (result.end == End::Cancelled || result.serviceIsGone()) return false;
    if (!result) {
        LOG_E() << "Reply is empty! " << result.text();
    } else if (reply.type() != CONTROL_REPLY) {
        LOG_E() << "Reply type error!";
    }
    return reply.error_code() == CODE_SUCCESS;
}

/// Whether the picture shows all that the service was told. While there is no service, the preview may still
/// have the last picture of the one before.
bool showsEffects(const std::stop_token& stop) {
    CameraControl question;
    question.set_type(ALL_TAKE_EFFECT);
    const auto end = platform::clock::now() + kServiceComes;
    // The first question goes out at once. After a refusal another follows 100 ms later, for up to
    // five seconds, which makes about fifty when the answers come quickly. A request to stop
    // breaks the sleep and gives false.
    while (!SetCameraParam(question, stop))
        if (platform::clock::now() >= end || !platform::clock::sleep(kRetryPause, stop)) return false;
    return true;
}

/// A call outlives its service for a while.
ServiceStatus withoutService() {
    // The stored cameras are read only if the call is recent. Otherwise, or if the call can't be
    // read, the status is the default one, which keeps nothing.
    const auto call =
        CallFile::isRecent() ? CallFile::read(ReadStoredCameras(VirtualCamParamsFile())) : std::nullopt;
    return call ? ServiceStatus{.keptBlur = call->blur, .keptCameras = {call->due()}} : ServiceStatus();
}

QString overlayStatusText(const CameraStatus& status) {
    QJsonArray items;
    for (const OverlayItemStatus& item : status.overlay_status())
        items.append(QJsonObject{{"id", item.id()}, {"finished", item.finished()}});
    return QString::fromUtf8(QJsonDocument(items).toJson(QJsonDocument::Compact));
}

}  // namespace

// The threads start inside the constructor and use the queue, its mutex and the counters at once,
// so these members have to be declared before sender_ and status_.
VcamClient::VcamClient(std::function<void()> awaitFile)
    : awaitFile_(std::move(awaitFile)),
      sender_([this](const std::stop_token& stop) { SenderLoop(stop); }),
      status_([this](const std::stop_token& stop) { StatusLoop(stop); }) {}

void VcamClient::PushCameraControl(std::shared_ptr<const CameraControl> control) {
    post([this, control = std::move(control)](const std::stop_token& stop) {
        // A switch of the device makes the service read the settings' file, so the file is awaited
        // before the control is sent. Other controls go out at once; only if that fails is the
        // file awaited and the control sent a second time, since a new service takes its settings
        // from there.
        const bool readsFile = control->type() == SWITCH_DEVICE;
        if (!readsFile && SetCameraParam(*control, stop)) return;
        awaitFile_();
        SetCameraParam(*control, stop);
    });
}

void VcamClient::awaitEffects(int number) {
    // Queued like a control, so the question is asked only after all that was posted before it has
    // been sent.
    post([this, number](const std::stop_token&) {
        // Assigning to a running jthread asks it to stop and joins it. So a newer question
        // replaces the older one, whose number may then never be reported.
        question_ = std::jthread([this, number](const std::stop_token& stop) {
            platform::nameThisThread("vcam question");
            if (showsEffects(stop)) emit effectsShown(number);
        });
    });
}

void VcamClient::post(Task task) {
    {
        const std::lock_guard lock(mutex_);
        queue_.push_back(std::move(task));
        ++posted_;
    }
    queued_.notify_one();
}

void VcamClient::SenderLoop(const std::stop_token& stop) {
    platform::nameThisThread("vcam sender");
    std::unique_lock lock(mutex_);
    // On a request to stop, the wait still returns true if tasks are left, so the second check is
    // what drops them.
    while (queued_.wait(lock, stop, [this] { return !queue_.empty(); }) && !stop.stop_requested()) {
        const Task next = std::move(queue_.front());
        queue_.pop_front();
        // Unlocked while the task runs, so that post() doesn't have to wait for an exchange with
        // the service.
        lock.unlock();
        next(stop);
        // posted_ rises when a task is queued and done_ when it has run, so the two are equal only
        // while nothing waits or runs.
        ++done_;
        lock.lock();
    }
}

void VcamClient::StatusLoop(const std::stop_token& stop) {
    platform::nameThisThread("vcam status");
    do {
        // The pause follows the answer, so a slow exchange makes the questions rarer and they
        // don't pile up.
        QueryVirtualCam(stop);
    } while (platform::clock::sleep(kPollPause, stop));
}

void VcamClient::QueryVirtualCam(const std::stop_token& stop) {
    // Read before the question, because a control that finishes during the exchange may not show
    // in the answer yet.
    const int done = done_;
    CameraMessageResponse reply;
    const ExchangeResult result = Exchange(kStatusPipe, newRequest(QUERY_CAMERA), reply, stop);
    if (result.end == End::Cancelled) return;
    // Only a missing service replaces the last status. After other failures it stays, so one lost
    // answer doesn't look like the end of the service.
    if (result.end == End::NoService) {
        keep(withoutService(), done);
        emit notifyVirtualNoRunning();
    } else if (result.end == End::NotRead) {
        LOG_I() << result.text();  // The service may end between a question and its answer.
    } else if (!result) {
        LOG_E() << result.text();
    } else if (reply.type() != QUERY_REPLY || !reply.has_status()) {
        LOG_E() << "Reply type error!";
    } else if (reply.status().error_code() >= 0) {
        tellStatus(reply.status(), done);
    }
}

void VcamClient::keep(const ServiceStatus& status, int done) {
    QMetaObject::invokeMethod(
        this,
        [this, status, done] {
            const ServiceStatus before = std::exchange(told_, status);
            // Once a call has ended, this stays true with each further status, until another call
            // begins or the service is gone.
            told_.callEnded = status.running && !status.inCall && (before.inCall || before.callEnded);
            // With 4 tasks done before the question and 5 posted by now, the answer may not know
            // of the fifth. Then the former blur and cameras stay, and the rest of the status is
            // taken over.
            if (done != posted_) {  // The user may have chosen since.
                told_.keptBlur = before.keptBlur;
                told_.keptCameras = before.keptCameras;
            } else if (told_.callEnded && told_.keptBlur > 0) {
                // This comes with each such status, not only with the first after the call, so
                // receivers must bear hearing it again.
                emit roomStaysHidden();
            }
            emit statusTold();
            if (told_.keptCameras != before.keptCameras) emit callChanged();
        },
        Qt::QueuedConnection);
}

void VcamClient::tellStatus(const CameraStatus& status, int done) {
    VirtualCameraMode mode;
    const bool known =
        GetVirtualCameraModeByIndex(status.resolution(), mode.width, mode.height, mode.framerate);
    ServiceStatus told{.running = true,
                       .inCall = status.used_by_others(),
                       .camera = status.device_name(),
                       .opened = status.opened(),
                       .occupied = status.device_occupied(),
                       .privacyKept = status.privacy_kept()};
    // For an unknown resolution the picture keeps its default, and the size isn't announced below
    // either.
    if (known) told.picture = makeViewData(mode.width, mode.height, qRound(mode.framerate));
    told.keptBlur = status.kept_blur();
    // During a kept call two cameras count: the one of the call, with its serial number, and the
    // one that the service has now, by name alone.
    if (!status.call_camera().empty())
        told.keptCameras = {{.name = status.call_camera(), .sn = status.call_serial()},
                            {.name = status.device_name()}};
    // Queued ahead of the signals below, so receivers that are called through the same thread's
    // queue already find the new status.
    keep(told, done);
    emit notifySmartBoardChanged(status.type() == USE_SMART_WHITEBOARD);
    emit notifyPersonCutOut(status.type() == USE_BACKGROUND_REPLACE_IMAGE ||
                            status.type() == USE_BACKGROUND_REPLACE_VIDEO);
    if (known) {
        emit cameraResolutionChanged(mode.width, mode.height, mode.framerate);
    } else {
        LOG_E() << "Get resolution failed, res: " << status.resolution();
    }
    if (!status.device_name().empty()) {
        emit requestOpenVirtualCamera(QString::fromStdString(status.device_name()), status.device_occupied(),
                                      status.opened());
        emit updateAlgFps(status.alg_fps());
    }
    emit updateOverlayStatus(overlayStatusText(status));
}

}  // namespace Webcam

#include "moc_vcam_client.cpp"
