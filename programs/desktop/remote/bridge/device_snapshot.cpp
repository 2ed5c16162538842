#include "desktop/remote/bridge/device_snapshot.h"

#include <cmath>

#include "desktop/areas/forbidden/track_forbidden_area_surface.h"
#include "desktop/camera/camera_korva.h"
#include "desktop/camera/list/camera_zeruzezera.h"
#include "desktop/camera_controls/camera_controls.h"
#include "desktop/common/log.h"
#include "desktop/preview/camera_previewer.h"
#include "desktop/remote/bridge/camera_setting_values.h"
#include "desktop/remote/server/outgoing.h"
#include "desktop/virtual_camera/virtual_camera_zeruzezera.h"

namespace Webcam::snapshot {
namespace {

struct Model {
    CameraModel model;
    MettingCameraType type;
    const char* nameInLog = nullptr;
};

constexpr Model kModels[] = {{CameraModel::First, Ostrel, "ostrel"},
                             {CameraModel::Vzt2Host, VZT2, "host vzt2"},
                             {CameraModel::Vzt2Gimbal, VZT2_Gimbal, "gimbal vzt2"},
                             {CameraModel::Vzt3Host, VZT3},
                             {CameraModel::Vzt3Gimbal, VZT3_Gimbal}};

std::string activeSerial(const RemoteSubjects& subjects) {
    const CameraKorva* const camera = subjects.cameras.camera();
    return camera ? camera->serialNum().toStdString() : std::string();
}

bool describeIdentity(DeviceBasicInfo& info, const CameraKorva& camera) {
    const auto* const known = std::ranges::find(kModels, camera.link().model, &Model::model);
    if (known == std::end(kModels)) {
        LOG_I() << "unsupport camera: " << camera.GetExtendZeruzezera()->GetProductId();
        return false;
    }
    if (known->nameInLog) LOG_I() << "camera type: " << known->nameInLog;
    info.set_cameratype(known->type);
    info.set_devicename(camera.displayName().toStdString());
    info.set_serialnum(camera.serialNum().toStdString());
    return true;
}

void describeView(DeviceBasicInfo& info, const CameraKorva& camera) {
    info.mutable_zoom()->set_curvalue(zoom(camera));
    info.mutable_zoom()->set_minvalue(camera.ptz().minZoomPercent());
    info.mutable_zoom()->set_maxvalue(camera.ptz().maxZoomPercent());
    if (VideoModeType_IsValid(camera.videoMode()))
        info.set_videomodetype(static_cast<VideoModeType>(camera.videoMode()));
    if (!camera.isHostCamera()) return;
    info.set_hostptzx(static_cast<float>(camera.ptz().hostPTZX()));
    info.set_hostptzy(static_cast<float>(camera.ptz().hostPTZY()));
}

void describePresets(DeviceBasicInfo& info, const PresetList& presets, Outgoing& message) {
    info.set_curpresetpos(PresetList::kNone);
    for (int id = 0; id < PresetList::kMost; ++id) {
        const PresetSceneInfo& preset = presets.itemById(id);
        if (!preset.valid) continue;
        if (preset.selected) info.set_curpresetpos(id);
        PresetPosInfo& entry = *info.add_presetinfos();
        entry.set_name(preset.name.toStdString());
        entry.set_index(id);
        entry.set_is_default(preset.is_default);
        entry.set_createtime(preset.create_time);
        message.attach(entry, preset.thumbnail);
    }
}

void describeSettings(DeviceBasicInfo& info, const CameraKorva& camera) {
    DeviceSettingInfo& settings = *info.mutable_settinginfos();
    for (const SettingRow& row : settingRows()) {
        const double value = camera.settings().value(row.setting);
        setting_values::describe(info, row, value);
        setting_values::describe(settings, row, value);
    }
    settings.set_pitch(static_cast<int>(std::lround(camera.ptz().pitch())));
}

void describePreview(DeviceSettingInfo& settings, const CameraKorva& camera,
                     const CameraPreviewer& previewer) {
    settings.set_resolution(orientation(camera, previewer));
    settings.set_enable4kresolution(previewer.is4k());
    settings.set_isvirtualcamera(previewer.isVirtual());
}

void describeEffects(DeviceSettingInfo& settings, VirtualCameraZeruzezera& effects) {
    settings.set_supportvirtualcamera(effects.hasVirtualCamera());
    settings.set_supportsuperbokeh(effects.supportSupperBokeh());
    settings.set_support4ksuperbokeh(effects.backgroundBlurViewModel().support4KBokeh());
    settings.set_supportgreenscreen(effects.supportChromaKey());
    *settings.mutable_beautyparam() = beauty(effects);
    *settings.mutable_makeupparam() = makeup(effects);
    *settings.mutable_greenscreenparam() = greenScreen(effects);
}

void describeBackground(DeviceSettingInfo& settings, VirtualCameraZeruzezera& effects) {
    settings.set_enablebackgroudblur(effects.isBlurred());
    settings.set_curblurmode(effects.blurredMode());
    settings.set_blurradius(blurRadius(effects));
    settings.add_supportblurmodelist(kStandardBlur);
    if (effects.supportSupperBokeh()) settings.add_supportblurmodelist(kProBlur);
    settings.set_enablebackgroudreplace(effects.isBackReplace());
    settings.set_replaceindex(effects.backgroundSingleton()->currentBackgroundId());
}

void describeFilters(DeviceSettingInfo& settings, const CameraLooks& looks) {
    for (const QString& word : ImgFilterManager::words()) {
        const int id = settings.imagefilterinfos_size();
        ImageFilter& filter = *settings.add_imagefilterinfos();
        filter.set_name(word.toStdString());
        filter.set_index(id);
    }
    settings.set_curimagefilter(looks.filterTypeInUse());
}

/// Two records have these fields. The current template is named by its place in the list, not by its id.
template <class Record>
void describeTemplates(Record& record, const CameraLooks& looks) {
    record.set_curimageparam(-1);
    for (const auto& [id, name] : looks.imageTemplateInfos()) {
        if (id == looks.currentTemplateInUse()) record.set_curimageparam(record.imageparampresetinfos_size());
        ImageParamPreset& entry = *record.add_imageparampresetinfos();
        entry.set_name(name.toStdString());
        entry.set_index(id);
    }
}

void describeUserBackground(BackgroundTemplate& entry, const QStandardItem& row, Outgoing& message) {
    using Library = BackgroundTemplateManager;
    entry.set_index(row.data(Library::Id).toInt());
    entry.set_type(row.data(Library::ModelType).toString().toStdString());
    entry.set_isvideo(row.data(Library::IsVideo).toBool());
    if (const QVariant time = row.data(Library::CreationTime); !time.isNull())
        entry.set_createtime(time.toLongLong());
    const QVariant picture = row.data(Library::ThumbnailUrl);
    const QString path = picture.toUrl().toLocalFile();
    message.attach(entry, path.isEmpty() ? picture.toString() : path);
}

}  // namespace

bool SetDeviceInfo(DeviceBasicInfo& info, const CameraKorva& camera, Extent extent,
                   const RemoteSubjects& subjects, Outgoing& message) {
    if (!describeIdentity(info, camera)) return false;
    if (extent == Extent::Identity) return true;
    describeView(info, camera);
    describePresets(info, subjects.controls.presets(), message);

    describeSettings(info, camera);
    DeviceSettingInfo& settings = *info.mutable_settinginfos();
    describePreview(settings, camera, subjects.previewer);
    settings.set_enabletrackforiddenarea(subjects.forbiddenAreas.enterSettingPage());
    describeEffects(settings, subjects.effects);
    if (camera.isOstrel()) return true;
    describeBackground(settings, subjects.effects);
    describeFilters(settings, camera.looks());
    describeTemplates(settings, camera.looks());
    return true;
}

std::shared_ptr<Outgoing> deviceList(const RemoteSubjects& subjects) {
    auto message = std::make_shared<Outgoing>();
    message->response.set_hasdeviceinfonotify(true);
    DeviceInfoNotification& list = *message->response.mutable_deviceinfonotify();
    list.set_curdeviceserialnum(activeSerial(subjects));
    for (const CameraKorva* const camera : subjects.cameras.cameraList()) {
        const Extent extent = camera == subjects.cameras.camera() ? Extent::Full : Extent::Identity;
        SetDeviceInfo(*list.add_basicinfo(), *camera, extent, subjects, *message);
    }
    return message;
}

std::shared_ptr<Outgoing> backgroundTemplates(const RemoteSubjects& subjects) {
    const BackgroundTemplateManager& library = *subjects.effects.backgroundSingleton();
    auto message = std::make_shared<Outgoing>();
    message->response.set_hasbackgroundtemplateupdatenotify(true);
    BackgroundTemplateUpdateNotification& list = *message->response.mutable_backgroundtemplatenotify();
    list.set_curdeviceserialnum(activeSerial(subjects));
    list.set_selectedindex(library.currentBackgroundId());
    for (int row = 0; row < library.imageBackgroundCount(); ++row)
        if (BackgroundTemplateManager::isUsers(library.item(row)))
            describeUserBackground(*list.add_backgroundtemplates(), *library.item(row), *message);
    return message;
}

std::shared_ptr<Outgoing> imageTemplates(const CameraKorva& camera) {
    auto message = std::make_shared<Outgoing>();
    message->response.set_hasimageparampresetupdaterequest(true);
    ImageParamPresetUpdateRequest& list = *message->response.mutable_imageparamrequest();
    list.set_curdeviceserialnum(camera.serialNum().toStdString());
    describeTemplates(list, camera.looks());
    return message;
}

int zoom(const CameraKorva& camera) {
    return std::max(camera.ptz().zoomPercent(), camera.ptz().minZoomPercent());
}

std::string orientation(const CameraKorva& camera, const CameraPreviewer& previewer) {
    return previewer.isVerticalResolution() || camera.forcedVertical() ? "vertical" : "horizontal";
}

int blurRadius(const VirtualCameraZeruzezera& effects) {
    return effects.blurredMode() == kStandardBlur ? effects.blurRadius() : effects.blurRadiusPro();
}

BeautyParam beauty(VirtualCameraZeruzezera& effects) {
    const BeautyTemplateInfoRoleViewModel& templates = effects.beautyTemplateInfoViewModel();
    BeautyParam record;
    record.set_beatyid(templates.selectId());
    record.set_whitening(templates.selectIdWhitening());
    record.set_smooth(templates.selectIdSmooth());
    record.set_clear(templates.selectIdClear());
    record.set_enabled(templates.enable());
    return record;
}

MakeupParam makeup(VirtualCameraZeruzezera& effects) {
    const BeautyInfoRoleViewModel& filters = effects.beautyInfoViewModel();
    MakeupParam record;
    record.set_templateid(filters.selectId());
    record.set_intensity(filters.selectIdStrength());
    record.set_enabled(filters.enable());
    return record;
}

GreenScreenParam greenScreen(const VirtualCameraZeruzezera& effects) {
    GreenScreenParam record;
    record.set_enabled(effects.chromaKeyEnabled());
    record.set_color(effects.keyColor().name().toStdString());
    record.set_intensity(effects.similarity());
    record.set_smooth(effects.smoothness());
    record.set_remove(effects.spill());
    record.set_enhance(effects.edgeEnhancement());
    return record;
}

}  // namespace Webcam::snapshot
