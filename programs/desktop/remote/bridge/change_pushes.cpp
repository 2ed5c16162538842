#include "desktop/remote/bridge/change_pushes.h"

#include "desktop/areas/forbidden/track_forbidden_area_surface.h"
#include "desktop/camera/camera_korva.h"
#include "desktop/camera/list/camera_zeruzezera.h"
#include "desktop/camera_controls/camera_controls.h"
#include "desktop/common/log.h"
#include "desktop/preview/camera_previewer.h"
#include "desktop/remote/bridge/camera_setting_values.h"
#include "desktop/remote/bridge/device_snapshot.h"
#include "desktop/remote/bridge/value_text.h"
#include "desktop/remote/server/outgoing.h"
#include "desktop/virtual_camera/virtual_camera_zeruzezera.h"

namespace Webcam {
namespace {

using Camera = CameraKorva;
using Effects = VirtualCameraZeruzezera;
using Preview = CameraPreviewer;

const std::map<ParamType, const char*> kLogLines{
    {PARAM_PITCH, "on pitch changed: "},
    {PARAM_PREVIEW_STATE, "on previewing changed: "},
    {PARAM_4K_RESOLUTION, "on 4k resolution changed: "},
    {PARAM_SUPPORT_SUPER_BOKEH, "on support super bokeh changed: "},
    {PARAM_SUPPORT_4K_SUPER_BOKEH, "on support 4k super bokeh changed: "},
};

// A value goes into the field that carries its type.
template <class Plain>
void put(ValueChangeNotification& change, Plain value) {
    change.set_newvalue(value_text::from(value));
}
void put(ValueChangeNotification& change, const std::string& text) {
    change.set_newvalue(text);
}
void put(ValueChangeNotification& change, const PTZParam& record) {
    *change.mutable_ptzparam() = record;
}
void put(ValueChangeNotification& change, const BeautyParam& record) {
    *change.mutable_beautyparam() = record;
}
void put(ValueChangeNotification& change, const MakeupParam& record) {
    *change.mutable_makeupparam() = record;
}
void put(ValueChangeNotification& change, const GreenScreenParam& record) {
    *change.mutable_greenscreenparam() = record;
}

PTZParam hostPosition(const Camera& camera) {
    PTZParam record;
    record.set_hostptzx(camera.ptz().hostPTZX());
    record.set_hostptzy(camera.ptz().hostPTZY());
    return record;
}

bool isPreviewing(const Camera& camera, const Preview& previewer) {
    if (previewer.state() == PreviewState::PreviewOccupied)
        return !camera.autoTrackingMode() && camera.selectingPerson();
    return previewer.state() == PreviewState::PreviewNull || previewer.previewing();
}

int frameRate(const Preview& previewer) {
    return previewer.currentViewData().frameRate;
}

}  // namespace

ChangePushes::ChangePushes(const RemoteSubjects& subjects) : subjects_(subjects) {
    connect(&subjects.cameras, &CameraZeruzezera::cameraChanged, this, &ChangePushes::followActiveCamera);
    followActiveCamera();
    followLists();
    followPreview();
    followBackground();
    followBeautyAndGreenScreen();
}

// Sending

void ChangePushes::send(const std::shared_ptr<Outgoing>& message) {
    if (controlled_) emit pushed(message);
}

template <class Value>
void ChangePushes::push(ParamType type, const Value& value) {
    const Camera* const camera = subjects_.cameras.camera();
    if (!camera) return;
    const auto message = std::make_shared<Outgoing>();
    message->response.set_hasvaluechangenotify(true);
    ValueChangeNotification& change = *message->response.mutable_valuechangenotify();
    change.set_curdeviceserialnum(camera->serialNum().toStdString());
    change.set_paramtype(type);
    put(change, value);
    if (kLogLines.contains(type)) LOG_I() << kLogLines.at(type) << change.newvalue();
    send(message);
}

template <class Sender, class Signal, class Read>
void ChangePushes::pushOn(const Sender& sender, Signal changed, ParamType type, Read read) {
    const auto pushNow = [this, &sender, type, read] {
        if constexpr (std::is_invocable_v<Read, const Sender&>) {
            push(type, std::invoke(read, sender));
        } else if (const Camera* const camera = subjects_.cameras.camera()) {
            push(type, std::invoke(read, *camera));
        }
    };
    const QObject* const listener = std::is_same_v<Sender, Camera> ? cameraListener_.get() : this;
    connect(&sender, changed, listener, pushNow, Qt::QueuedConnection);
}

void ChangePushes::begin() {
    controlled_ = true;
    send(snapshot::deviceList(subjects_));
    SendBackgroundTemplatesNotification();
    const Camera* const camera = subjects_.cameras.camera();
    if (!camera) return;
    push(PARAM_PREVIEW_STATE, isPreviewing(*camera, subjects_.previewer));
    push(PARAM_DEFAULT_TRACK, camera->defaultTrackMode());
    push(PARAM_FRAME_RATE, frameRate(subjects_.previewer));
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
    push(PARAM_BLUR_SWITCH, false);
    push(PARAM_REPLACE_SWITCH, false);
}

// The active camera

void ChangePushes::followActiveCamera() {
    cameraListener_ = std::make_unique<QObject>();
    const Camera* const camera = subjects_.cameras.camera();
    if (!camera) return;
    followMotion(*camera);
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

void ChangePushes::followMotion(const Camera& camera) {
    pushOn(camera, &Camera::zoomChanged, PARAM_ZOOM, snapshot::zoom);
    pushOn(camera, &Camera::videoModeChanged, PARAM_VIDEO_MODE, &Camera::videoMode);
    pushOn(camera, &Camera::defaultTrackModeChanged, PARAM_DEFAULT_TRACK, &Camera::defaultTrackMode);
    pushOn(camera, &Camera::hostPTZChanged, PARAM_HOST_PTZ_INFO, hostPosition);
    pushOn(camera, &Camera::pitchChanged, PARAM_PITCH, [](const Camera& c) { return c.ptz().pitch(); });
    pushOn(camera, &Camera::forcedVerticalChanged, PARAM_RESOLUTION,
           [this](const Camera& c) { return snapshot::orientation(c, subjects_.previewer); });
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
        [this](int id) { push(PARAM_PRESET_POSITION, id); }, Qt::QueuedConnection);
    pushOn(picture, &ImageParamZeruzezera::filterModeChanged, PARAM_IMAGE_FILTER,
           &ImageParamZeruzezera::filterMode);
    const auto sendTemplates = [this] {
        if (const Camera* const camera = subjects_.cameras.camera()) send(snapshot::imageTemplates(*camera));
    };
    connect(&picture, &ImageParamZeruzezera::imageTemplateInfoChanged, this, sendTemplates,
            Qt::QueuedConnection);
}

void ChangePushes::followPreview() {
    const Preview& previewer = subjects_.previewer;
    pushOn(previewer, &Preview::stateChanged, PARAM_PREVIEW_STATE,
           [&](const Camera& camera) { return isPreviewing(camera, previewer); });
    pushOn(previewer, &Preview::isVerticalResolutionChanged, PARAM_RESOLUTION,
           [&](const Camera& camera) { return snapshot::orientation(camera, previewer); });
    pushOn(previewer, &Preview::is4kChanged, PARAM_4K_RESOLUTION, &Preview::is4k);
    pushOn(previewer, &Preview::isVirtualChanged, PARAM_IS_VIRTUAL_CAMERA, &Preview::isVirtual);
    pushOn(previewer, &Preview::curFormatChanged, PARAM_FRAME_RATE, frameRate);
    pushOn(subjects_.forbiddenAreas, &TrackForbiddenAreaSurface::enterSettingPageChanged,
           PARAM_TRACK_FIRBOIDDEN_AREA, &TrackForbiddenAreaSurface::enterSettingPage);
}

void ChangePushes::followBackground() {
    Effects& effects = subjects_.effects;
    const auto replaced = [this](const QObject&) {
        return subjects_.effects.isBackReplace() && subjects_.previewer.isVirtual();
    };
    pushOn(effects, &Effects::isBlurredChanged, PARAM_BLUR_SWITCH, &Effects::isBlurred);
    pushOn(effects, &Effects::blurredModeChanged, PARAM_BLUR_MODE, &Effects::blurredMode);
    for (const auto changed : {&Effects::blurRadiusChanged, &Effects::blurRadiusProChanged})
        pushOn(effects, changed, PARAM_BLUR_RADIUS, snapshot::blurRadius);
    pushOn(effects, &Effects::supportSupperBokehChanged, PARAM_SUPPORT_SUPER_BOKEH,
           &Effects::supportSupperBokeh);
    pushOn(effects.backgroundBlurViewModel(), &BackgroundBlurViewModel::support4KBokehChanged,
           PARAM_SUPPORT_4K_SUPER_BOKEH, &BackgroundBlurViewModel::support4KBokeh);
    pushOn(effects, &Effects::isBackReplaceChanged, PARAM_REPLACE_SWITCH, replaced);
    pushOn(subjects_.previewer, &Preview::isVirtualChanged, PARAM_REPLACE_SWITCH, replaced);
    pushOn(effects, &Effects::backgroundTemplateChanged, PARAM_REPLACE_INDEX,
           [&](const QObject&) { return effects.backgroundSingleton()->currentBackgroundId(); });
    connect(&effects, &Effects::useVirtualParamChanged, this, &ChangePushes::onUseVirtualParamChanged,
            Qt::QueuedConnection);
    connect(&effects, &Effects::imageBackgroundCountChanged, this,
            &ChangePushes::SendBackgroundTemplatesNotification, Qt::QueuedConnection);
}

void ChangePushes::followBeautyAndGreenScreen() {
    using Templates = BeautyTemplateInfoRoleViewModel;
    using Filters = BeautyInfoRoleViewModel;
    Effects& effects = subjects_.effects;
    const auto beauty = [&](const QObject&) { return snapshot::beauty(effects); };
    const auto makeup = [&](const QObject&) { return snapshot::makeup(effects); };

    for (const auto changed : {&BeautyModel::selectIdChanged, &BeautyModel::enableChanged}) {
        pushOn(effects.beautyTemplateInfoViewModel(), changed, PARAM_IMAGE_BEATY, beauty);
        pushOn(effects.beautyInfoViewModel(), changed, PARAM_IMAGE_BEATY_TEMPLATE, makeup);
    }
    for (const auto changed : {&Templates::selectIdWhiteningChanged, &Templates::selectIdSmoothChanged,
                               &Templates::selectIdClearChanged})
        pushOn(effects.beautyTemplateInfoViewModel(), changed, PARAM_IMAGE_BEATY, beauty);
    pushOn(effects.beautyInfoViewModel(), &Filters::selectIdStrengthChanged, PARAM_IMAGE_BEATY_TEMPLATE,
           makeup);

    pushOn(effects, &Effects::supportChromaKeyChanged, PARAM_SUPPORT_GREEN_SCREEN,
           &Effects::supportChromaKey);
    for (const auto changed :
         {&Effects::chromaKeyEnabledChanged, &Effects::keyColorChanged, &Effects::similarityChanged,
          &Effects::smoothnessChanged, &Effects::spillChanged, &Effects::edgeEnhancementChanged})
        pushOn(effects, changed, PARAM_GREEN_SCREEN, snapshot::greenScreen);
}

}  // namespace Webcam

#include "moc_change_pushes.cpp"
