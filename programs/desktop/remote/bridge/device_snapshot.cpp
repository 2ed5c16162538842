#include "desktop/remote/bridge/device_snapshot.h"

#include <cmath>

#include "desktop/camera/camera_korva.h"
#include "desktop/camera/device/camera_link.h"
#include "desktop/camera/list/camera_zeruzezera.h"
#include "desktop/camera/motion/pan_tilt_zoom.h"
#include "desktop/camera/picture/camera_looks.h"
#include "desktop/camera/settings/camera_settings.h"
#include "desktop/camera_controls/camera_controls.h"
#include "desktop/common/log.h"
#include "desktop/remote/bridge/camera_setting_values.h"
#include "desktop/remote/bridge/page_values.h"
#include "desktop/remote/bridge/value_text.h"
#include "desktop/remote/server/outgoing.h"
#include "desktop/virtual_camera/virtual_camera_zeruzezera.h"
#include "uvc/camera_model.h"
#include "uvc/uvc_camera_extend.h"

namespace Webcam::snapshot {
namespace {

std::string activeSerial(const RemoteSubjects& subjects) {
    const CameraKorva* const camera = subjects.cameras.camera();
    return camera ? camera->serialNum().toStdString() : std::string();
}

bool describeIdentity(DeviceBasicInfo& info, const CameraKorva& camera) {
    const uvc::CameraModel& model = camera.link().model();
    MettingCameraType type = Ostrel;
    if (!model.onPhone || !MettingCameraType_Parse(model.onPhone, &type)) {
        LOG_I() << "unsupport camera: " << camera.link().vendor->GetProductId();
        return false;
    }
    if (model.inPhoneLog) LOG_I() << "camera type: " << model.inPhoneLog;
    info.set_cameratype(type);
    info.set_devicename(camera.displayName().toStdString());
    info.set_serialnum(camera.serialNum().toStdString());
    return true;
}

/// Puts a value into the field of this name, if the record has it.
void describe(google::protobuf::Message& record, const char* name, const ValueChangeNotification& value) {
    using google::protobuf::FieldDescriptor;
    const FieldDescriptor* const field = name ? record.GetDescriptor()->FindFieldByName(name) : nullptr;
    if (!field) return;
    const google::protobuf::Reflection& fields = *record.GetReflection();
    const std::string& text = value.newvalue();
    switch (field->cpp_type()) {
        case FieldDescriptor::CPPTYPE_BOOL:
            return fields.SetBool(&record, field, value_text::toTruth(text));
        case FieldDescriptor::CPPTYPE_INT32:
            return fields.SetInt32(&record, field, value_text::toInteger(text));
        case FieldDescriptor::CPPTYPE_FLOAT:
            return fields.SetFloat(&record, field, static_cast<float>(value_text::toNumber(text)));
        case FieldDescriptor::CPPTYPE_STRING:
            return fields.SetString(&record, field, text);
        default:  // A change has the same records, under the same names.
            const FieldDescriptor* const source = value.GetDescriptor()->FindFieldByName(name);
            fields.MutableMessage(&record, field)->CopyFrom(value.GetReflection()->GetMessage(value, source));
    }
}

// The phone knows the modes by the camera's numbers.
static_assert(int(VideoMode::WhiteBoard) == WHITEBOARD_MODE &&
              int(VideoMode::OverheadShot) == OVERHEAD_MODE && int(VideoMode::DeskView) == DESKVIEW_MODE &&
              int(VideoMode::AutoFraming) == AUTOFRAMEING_MODE &&
              int(VideoMode::SmartWhiteBoard) == SMARTWHITEBOARD_MODE);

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
    for (const SettingRow& row : settingRows()) {
        ValueChangeNotification value;
        value.set_newvalue(setting_values::toText(row, camera.settings().value(row.setting)));
        describe(info, row.phone.field, value);
        describe(*info.mutable_settinginfos(), row.phone.field, value);
    }
}

void describeValues(DeviceSettingInfo& settings, const RemoteSubjects& subjects) {
    for (const PageValue& each : pageValues(subjects)) {
        ValueChangeNotification value;
        if (each.field) each.read(value);
        describe(settings, each.field, value);
    }
}

void describeBackground(DeviceSettingInfo& settings, const VirtualCameraZeruzezera& effects) {
    settings.add_supportblurmodelist(kStandardBlur);
    if (effects.supportSupperBokeh()) settings.add_supportblurmodelist(kProBlur);
    settings.set_enablebackgroudreplace(effects.isBackReplace());
}

void describeFilters(DeviceSettingInfo& settings) {
    for (const QString& word : ImgFilterManager::words()) {
        const int id = settings.imagefilterinfos_size();
        ImageFilter& filter = *settings.add_imagefilterinfos();
        filter.set_name(word.toStdString());
        filter.set_index(id);
    }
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
    describeValues(settings, subjects);
    settings.set_pitch(static_cast<int>(std::lround(camera.ptz().pitch())));
    settings.set_supportvirtualcamera(subjects.effects.hasVirtualCamera());
    if (camera.isOstrel()) return true;
    describeBackground(settings, subjects.effects);
    describeFilters(settings);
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

}  // namespace Webcam::snapshot
