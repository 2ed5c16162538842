#include "desktop/remote/bridge/change_pushes.h"

#include "desktop/camera/camera_korva.h"
#include "desktop/camera/list/camera_zeruzezera.h"
#include "desktop/camera/settings/camera_settings.h"
#include "desktop/camera_controls/camera_controls.h"
#include "desktop/common/log.h"
#include "desktop/remote/bridge/camera_setting_values.h"
#include "desktop/remote/bridge/device_snapshot.h"
#include "desktop/remote/bridge/page_values.h"
#include "desktop/remote/bridge/value_text.h"
#include "desktop/remote/server/outgoing.h"
#include "desktop/virtual_camera/virtual_camera_zeruzezera.h"

namespace Webcam {
namespace {

using Camera = CameraKorva;
using Effects = VirtualCameraZeruzezera;

const std::map<ParamType, const char*> kLogLines{
    {PARAM_PITCH, "on pitch changed: "},
    {PARAM_PREVIEW_STATE, "on previewing changed: "},
    {PARAM_4K_RESOLUTION, "on 4k resolution changed: "},
    {PARAM_SUPPORT_SUPER_BOKEH, "on support super bokeh changed: "},
    {PARAM_SUPPORT_4K_SUPER_BOKEH, "on support 4k super bokeh changed: "},
};

}  // namespace

ChangePushes::ChangePushes(const RemoteSubjects& subjects) : subjects_(subjects) {
    connect(&subjects.cameras, &CameraZeruzezera::cameraChanged, this, &ChangePushes::followActiveCamera);
    followActiveCamera();
    followLists();
    followValues(false, *this);
    connect(&subjects.effects, &Effects::useVirtualParamChanged, this,
            &ChangePushes::onUseVirtualParamChanged, Qt::QueuedConnection);
}

// Sending

void ChangePushes::send(const std::shared_ptr<Outgoing>& message) {
    if (controlled_) emit pushed(message);
}

void ChangePushes::push(ParamType type, const std::function<void(ValueChangeNotification&)>& put) {
    const Camera* const camera = subjects_.cameras.camera();
    if (!camera) return;
    const auto message = std::make_shared<Outgoing>();
    message->response.set_hasvaluechangenotify(true);
    ValueChangeNotification& change = *message->response.mutable_valuechangenotify();
    change.set_curdeviceserialnum(camera->serialNum().toStdString());
    change.set_paramtype(type);
    put(change);
    if (kLogLines.contains(type)) LOG_I() << kLogLines.at(type) << change.newvalue();
    send(message);
}

void ChangePushes::push(ParamType type, const std::string& text) {
    push(type, [&](ValueChangeNotification& change) { change.set_newvalue(text); });
}

void ChangePushes::begin() {
    controlled_ = true;
    send(snapshot::deviceList(subjects_));
    SendBackgroundTemplatesNotification();
    for (const ParamType type : {PARAM_PREVIEW_STATE, PARAM_DEFAULT_TRACK, PARAM_FRAME_RATE})
        push(type, pageValue(subjects_, type).read);  // They aren't in the list.
}

/// One edit of a preset brings several signals, and the list is large with its thumbnails.
void ChangePushes::sendDeviceListSoon() {
    if (!controlled_ || std::exchange(deviceListDue_, true)) return;
    const auto sendNow = [this] {
        deviceListDue_ = false;
        send(snapshot::deviceList(subjects_));
    };
    QMetaObject::invokeMethod(this, sendNow, Qt::QueuedConnection);
}

void ChangePushes::SendBackgroundTemplatesNotification() {
    send(snapshot::backgroundTemplates(subjects_));
    LOG_I() << "background templates changed, count: " << subjects_.effects.imageBackgroundCount();
}

void ChangePushes::onShowToast(const QString& toast) {
    const auto message = std::make_shared<Outgoing>();
    message->response.set_hastoastnotify(true);
    ToastNotification& notice = *message->response.mutable_toastnotify();
    notice.set_curdeviceserialnum(subjects_.cameras.camera()->serialNum().toStdString());
    notice.set_content(toast.toStdString());
    send(message);
}

void ChangePushes::onUseVirtualParamChanged() {
    if (!subjects_.effects.useVirtualParam()) return;
    push(PARAM_BLUR_SWITCH, "0");
    push(PARAM_REPLACE_SWITCH, "0");
}

// The active camera

void ChangePushes::followActiveCamera() {
    cameraListener_ = std::make_unique<QObject>();
    const Camera* const camera = subjects_.cameras.camera();
    if (!camera) return;
    followValues(true, *cameraListener_);
    connect(
        &camera->settings(), &CameraSettings::changed, cameraListener_.get(),
        [this, camera](CameraSetting setting) {
            const SettingRow& row = rowOf(setting);
            if (const auto parameter = setting_values::parameterOf(row))
                push(*parameter, setting_values::toText(row, camera->settings().value(setting)));
        },
        Qt::QueuedConnection);
    connect(
        camera, &Camera::showToast, cameraListener_.get(),
        [this](const QString& toast) { onShowToast(toast); }, Qt::QueuedConnection);
}

void ChangePushes::followValues(bool ofCamera, const QObject& listener) {
    for (const PageValue& value : pageValues(subjects_))
        if (value.follow && value.ofCamera == ofCamera)
            value.follow(listener, [this, type = value.type, read = value.read] { push(type, read); });
}

// The other features

void ChangePushes::followLists() {
    const PresetSceneManager* const presets = &subjects_.controls.presets();
    const ImageParamZeruzezera& picture = subjects_.controls.picture();
    connect(&subjects_.cameras, &CameraZeruzezera::cameraChanged, this, &ChangePushes::sendDeviceListSoon);
    connect(&subjects_.cameras, &CameraZeruzezera::cameraListChanged, this,
            &ChangePushes::sendDeviceListSoon);
    connect(presets, &PresetList::presetSceneCountChanged, this, &ChangePushes::sendDeviceListSoon);
    connect(presets, &PresetList::toUpdateModel, this, &ChangePushes::sendDeviceListSoon);
    connect(presets, &PresetSceneManager::presetPosRenamed, this, &ChangePushes::sendDeviceListSoon);
    connect(
        presets, &PresetSceneManager::curItemChanged, this,
        [this](int id) { push(PARAM_PRESET_POSITION, value_text::from(id)); }, Qt::QueuedConnection);
    connect(&subjects_.effects, &Effects::imageBackgroundCountChanged, this,
            &ChangePushes::SendBackgroundTemplatesNotification, Qt::QueuedConnection);
    const auto sendTemplates = [this] {
        if (const Camera* const camera = subjects_.cameras.camera()) send(snapshot::imageTemplates(*camera));
    };
    connect(&picture, &ImageParamZeruzezera::imageTemplateInfoChanged, this, sendTemplates,
            Qt::QueuedConnection);
}

}  // namespace Webcam

#include "moc_change_pushes.cpp"
