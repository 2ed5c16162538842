#include "desktop/camera/camera_korva.h"

#include <algorithm>
#include <chrono>

#include "desktop/common/app_settings.h"
#include "desktop/common/log.h"

namespace Webcam {

namespace {

struct Model {
    std::uint16_t product_id;
    const char* type;
    const char* name;
};
constexpr Model kModels[] = {
    {uvc::product::kFirstModel, "ostrel1", "Ostrel-"},
    {uvc::product::kVzt2Host, "ostrel2_main", "Ostrel 2C-"},
    {uvc::product::kVzt2Gimbal, "ostrel2_gimbal", "Ostrel 2-"},
    {uvc::product::kVzt3Host, "ostrel2C_pro", "Ostrel 2C Pro-"},
    {uvc::product::kVzt3Gimbal, "ostrel2_pro", "Ostrel 2 Pro-"},
};
constexpr Model kUnknownModel{0, "", "Ostrel-"};

const Model& modelOf(std::uint16_t product_id) {
    const auto* model = std::ranges::find(kModels, product_id, &Model::product_id);
    return model == std::end(kModels) ? kUnknownModel : *model;
}

const QString kUnknownText = QStringLiteral("Unknown");

/// Folders and files get the serial number as their name, and any device can claim to be a camera.
bool canNameFiles(const std::string& serial) {
    return !serial.starts_with('.') && serial.find_first_of("/\\:*?\"<>|") == std::string::npos;
}

}  // namespace

CameraKorva::CameraKorva(const uvc::UVCCameraInfo& info, QObject* parent)
    : CameraDeviceSupporter(parent), link_(info) {
    LOG_I() << "friendly_name: " << info.friendly_name << " display_name: " << info.display_name;
    // Seen by those who know the camera only as a QObject.
    setProperty("friendly_name", friendlyName());
    setProperty("display_name", devicePath());
    setProperty("video_device_number", info.video_device_number);

    connect(&monitor_, &CameraMonitor::gotRect, this, [this](const auto& people) { people_.found(people); });
    connect(&monitor_, &CameraMonitor::checkTrackObjTimerStopped, this,
            [this] { people_.stoppedByMonitor(); });
    connect(&monitor_, &CameraMonitor::gotDrawRects, this,
            [this](const auto& boxes) { people_.drawn(boxes); });
    connect(&monitor_, &CameraMonitor::gotVideoMode, this,
            [this](VideoMode mode, const uvc::VideoModeAuxiliaryData& report, unsigned stamp) {
                modes_.reported(mode, report, monitor_.isStale(stamp));
            });
    connect(&monitor_, &CameraMonitor::gotCameraEvents, this, [this](const std::vector<std::string>& events) {
        for (const std::string& event : events)
            events_.writtenByCamera(event);
    });
    connect(&monitor_, &CameraMonitor::rescanDevice, this, &CameraKorva::rescanDevice);
    connect(&monitor_, &CameraMonitor::uvcConnectFailed, this, [this] {
        events_.disconnected("record_disconnect");
        emit uvcConnectionFailed(serialNum());
    });
}

CameraKorva::~CameraKorva() {
    LOG_I() << "CameraKorva destroy start:" << devicePath();
    monitor_.stop();
    LOG_I() << "CameraKorva destroy end:";
}

void CameraKorva::Init() {
    LOG_I() << "cameraInst init";
    if (initialized_) {
        LOG_I() << "camera has been inited, return";
        return;
    }
    const auto start = std::chrono::steady_clock::now();
    const auto now = std::chrono::system_clock::now().time_since_epoch();
    SetTimestamp(std::chrono::duration_cast<std::chrono::microseconds>(now).count());
    std::vector<uvc::UVCMediaFormat> formats;
    link_.standard->GetMediaFormatList(formats);
    allow_multi_app_access_ = formats.size() == 1;

    // Of a camera that doesn't even say who it is, nothing else can be learned: each question would wait for
    // an answer in vain.
    const bool identified = identify();
    const bool silent = link_.uuid.isEmpty() && link_.serial == kUnknownText;
    init_succeeded_ = !silent && readSettings() && identified;
    initialized_ = true;
    if (!silent) switches_.switchOffOrphanedGestures();
    const auto used = std::chrono::steady_clock::now() - start;
    LOG_I() << "Init camera used time " << std::chrono::duration_cast<std::chrono::milliseconds>(used).count()
            << " ms";
    monitor_.start();  // From here on the GUI thread hears of the camera.
}

/// What the camera refuses leaves its default, and the rest is read all the same.
bool CameraKorva::readSettings() {
    bool complete = picture_.Init();
    complete &= switches_.Init();
    if (!isOstrel()) {
        forgetOpenedDisks();
        modes_.Init();
        looks_.Init();
    }
    if (isVzt3()) {
        uvc::UVCTrackAreaInfo area;
        if (!link_.vendor->GetTrackAreaInfo(area)) LOG_I() << "failed to init enable_track_area_info_";
        track_area_enabled_ = area.enabled;
    }
    complete &= ptz_.Init();
    sound_.Init();
    presets_.ReloadProjectFile(true);
    return complete;
}

bool CameraKorva::identify() {
    uvc::UVCCameraExtendZeruzezera& camera = *link_.vendor;
    bool complete = true;
    uvc::UVCDeviceInfo info;
    if (!camera.GetDeviceInfo(info)) {
        LOG_E() << "failed to get version from uvc_extend";
        complete = false;
    }
    std::string serial;
    if (!camera.GetSerialNumber(serial) || !canNameFiles(serial)) {
        LOG_E() << "failed to get serial number";
        complete = false;
        serial = kUnknownText.toStdString();
    }
    uvc::UVCPtzVersion gimbal;
    ptz_version_ = camera.GetPtzVersion(gimbal) ? QString::number(gimbal.version) : kUnknownText;

    link_.product_id = camera.GetProductId();
    link_.uuid = QString::fromStdString(info.uuid);
    link_.version = QString::fromStdString(info.firmware_version);
    link_.serial = QString::fromStdString(serial);
    LOG_I() << "GET uuid: " << link_.uuid << " firmware version: " << link_.version
            << " serial num: " << link_.serial << " PTZ version: " << ptz_version_;

    UpdateSupportInfo(link_.product_id, link_.version, link_.serial);
    display_name_ = defaultDisplayName();
    support_firmware_preset_ = (isVzt3() && link_.newerThan("V0.1.6.8_build0")) ||  //
                               (isVzt2() && link_.newerThan("V3.2.6.8_build0"));
    support_meeting_reminder_ = (isVzt3() && link_.newerThan("V0.2.5.8_build1")) ||  //
                                (isVzt2() && link_.newerThan("V3.2.6.8_build4"));
    return complete;
}

/// The camera counts how often it was opened as a disk; the count starts anew with each connection.
void CameraKorva::forgetOpenedDisks() {
    std::int32_t count = 0;
    if (!link_.vendor->GetUDiskOpenCount(count)) {
        LOG_E() << "GetUDiskOpenCount";
    } else if (count != 0 && !link_.vendor->SetUDiskOpenCount(0)) {
        LOG_E() << "SetUDiskOpenCount";
    }
}

bool CameraKorva::IsUpgrading() {
    uvc::UVCDeviceStatus status;
    if (!link_.vendor->GetDeviceStatus(status)) {
        LOG_E() << "failed to get device status";
        return false;
    }
    if (status.upgrading) LOG_I() << "firmware is upgrading";
    return status.upgrading;
}

void CameraKorva::RefreshUI() {
    constexpr void (CameraKorva::*kShown[])() = {
        &CameraKorva::aiZoomCheckedChanged,
        &CameraKorva::compositionTypeChanged,
        &CameraKorva::hdrCheckedStateChanged,
        &CameraKorva::mirrorCheckedChanged,
        &CameraKorva::enableAllGesturesChanged,
        &CameraKorva::verticalModeChanged,
        &CameraKorva::verticallyMirrorCheckedChanged,
        &CameraKorva::ultiPrivacyModeChanged,
        &CameraKorva::useGestureRockChanged,
        &CameraKorva::useGestureOKChanged,
        &CameraKorva::useGestureVChanged,
        &CameraKorva::useGestureLChanged,
        &CameraKorva::useGesturePalmChanged,
        &CameraKorva::manualFocusValueChanged,
        &CameraKorva::rollChanged,
        &CameraKorva::autoExposureChanged,
        &CameraKorva::isoChanged,
        &CameraKorva::shutterChanged,
        &CameraKorva::compensationChanged,
        &CameraKorva::whiteBalanceChanged,
        &CameraKorva::whiteBoardModeChanged,
        &CameraKorva::brightnessChanged,
        &CameraKorva::contrastChanged,
        &CameraKorva::saturationChanged,
        &CameraKorva::sharpeningLevelChanged,
        &CameraKorva::enableZoomChanged,
        &CameraKorva::zoomChanged,
        &CameraKorva::enableStartupParamsChanged,
        &CameraKorva::audioCaptureModeChanged,
    };
    for (const auto changed : kShown)
        emit(this->*changed)();
}

void CameraKorva::UpdateVideoDeviceIndex(int number) {
    link_.record.video_device_number = number;
    setProperty("video_device_number", number);
}

QString CameraKorva::defaultDisplayName() const {
    const bool unknown = link_.serial == kUnknownText;
    return QString::fromLatin1((unknown ? kUnknownModel : modelOf(link_.product_id)).name) +
           (unknown ? kUnknownText : serialNumSimple());
}

void CameraKorva::setDisplayName(int slot) {
    const QString given = AppSettings::instance()->getHotkeyDeviceName(slot);
    display_name_ = given.isEmpty() ? defaultDisplayName() : given;
}

std::string CameraKorva::GetDeviceType() const {
    return modelOf(link_.product_id).type;
}

bool CameraKorva::supportFirmwarePresetCheck() const {
    return isVzt3() || link_.newerThan("v3.0.9.8_build1") ||
           link_.version == QLatin1String("v3.0.8.8_build1");
}

bool CameraKorva::usePortraitResolutionText() const {
    constexpr char kFirstVzt2[] = "V3.2.7.8_build1";
    return isVzt3() ||
           (isVzt2() && (link_.newerThan(kFirstVzt2) ||
                         link_.version.compare(QLatin1String(kFirstVzt2), Qt::CaseInsensitive) == 0));
}

bool CameraKorva::IsFirmwareAboveBaseline() const {
    // Without a version the camera would be asked for it, and the GUI thread wait.
    return !isOstrel() ||
           (!link_.version.isEmpty() && link_.vendor->IsFirmwareVersionAbove("v1.1.3.5_build14"));
}

bool CameraKorva::smartWhiteMode() const {
    return modes_.mode() == VideoMode::SmartWhiteBoard || modes_.mode() == VideoMode::SmartWhiteBoardQuery;
}

void CameraKorva::enterReadOnlyStorageMode() {
    const bool entered = link_.vendor->SwitchToReadOnlyStorageMode();
    LOG_I() << (entered ? "switch msc read only class successfully!"
                        : "failed to switch msc read only class");
}

void CameraKorva::setPTZPresetIndex(int index) {
    if (index == -1) emit presetSceneCancelSelected();
}

}  // namespace Webcam

#include "moc_camera_korva.cpp"
