#pragma once

#include <array>
#include <cstddef>
#include <cstdint>
#include <functional>
#include <map>
#include <memory>
#include <mutex>
#include <optional>
#include <span>
#include <string>
#include <utility>
#include <vector>

#include "uvc/camera_records.h"
#include "uvc/controls.h"

namespace platform {
class VideoStream;
}

namespace uvc {

class AudioRecorder;
class CameraConnection;
class SpeedTest;
namespace simple_class {
class Mode;
}

/// Stages of a firmware upgrade as its caller hears of them, each with a percentage.
enum class FirmwareUpgradeStatus : std::int32_t {
    CannotOpenFile = -2,
    Failed = -1,
    Preparing = 0,
    Uploading = 1,
    Received = 2,
    WaitingForCamera = 3,
    Succeeded = 4,
    NeedsDriver = 6,  ///< The callback sets up the USB driver before it returns.
};
using FirmwareProgress = std::function<void(std::int32_t progress, FirmwareUpgradeStatus status)>;

/// Bits of the function word: GetExtendFuncStatus, SetExtendFuncStatus.
enum class ExtendFunc : int {
    AiZoom = 0,
    Hdr = 2,
    Mirror = 3,
    AllGestures = 4,
    VerticalMode = 5,
    StartupParameters = 6,
    SingleTapTracking = 7,
    AutoTracking = 8,
    SmartAdjustment = 9,
    ForcedVertical = 10,
    UltimatePrivacy = 11,
    VerticalMirror = 12,
    LowResolution = 13,
    TrackForbiddenArea = 14,
    HostVolume = 15,
};

/// The getter and the setter of a command that is one number. It needs no more than this: its unit and
/// selector, and in how many bytes the number travels.
#define CAMERA_NUMBER(name, unit, selector, bytes)                       \
    bool Get##name(std::int32_t& value) {                                \
        return GetNumber({Control::Unit::unit, selector}, bytes, value); \
    }                                                                    \
    bool Set##name(std::int32_t value) {                                 \
        return SetNumber({Control::Unit::unit, selector}, bytes, value); \
    }

/// The vendor's own commands of one camera, and its vendor USB mode. Every bool tells whether the operation
/// succeeded; results are written only then. Any thread may call, but operations that read, change and write
/// back a value don't exclude each other. A camera that doesn't answer is a failure, after two seconds at
/// most.
class UVCCameraExtendZeruzezera {
public:
    explicit UVCCameraExtendZeruzezera(const UVCCameraInfo& info);
    ~UVCCameraExtendZeruzezera();
    UVCCameraExtendZeruzezera(const UVCCameraExtendZeruzezera&) = delete;
    UVCCameraExtendZeruzezera& operator=(const UVCCameraExtendZeruzezera&) = delete;

    // Identity and state
    std::uint16_t GetProductId() const;
    bool GetDeviceInfo(UVCDeviceInfo& info);
    bool GetDeviceInfoString(std::string& text);
    bool SetDeviceInfo();
    bool GetDeviceStatus(UVCDeviceStatus& status);
    bool GetSerialNumber(std::string& serial);
    bool SetSerialNumber(const std::string& serial);
    bool GetDeviceStringA13(std::string& text);
    bool SetDeviceStringA13(const std::string& text);
    bool GetDeviceStringA23(std::string& text);
    bool SetDeviceStringA23(const std::string& text);
    bool GetStreamFormat(std::int32_t& width, std::int32_t& height, std::int32_t& fps);
    bool SetTimestamp(std::uint64_t microseconds);
    bool ResetCameraParams();
    /// Whether the camera's firmware is newer than a version as "v2.5.8.8_build1".
    bool IsFirmwareVersionAbove(const std::string& version);

    // Modes
    bool SetVideoMode(std::int32_t mode, const VideoModeAuxiliaryData& aux);
    bool GetVideoMode(std::int32_t& mode, VideoModeAuxiliaryData& aux);
    bool GetExtendFuncStatus(std::map<int, bool>& status);
    bool SetExtendFuncStatus(ExtendFunc function, bool on);
    bool SetAllGesturesEnabled(bool on);
    bool SetVerticalMode(bool on);
    bool SetLowResolution(bool on);
    bool SetForbiddenAreaEnabled(bool on);
    bool SetLowerResolutionMode(std::int32_t value);
    bool SetPrivacyMode(std::int32_t value);
    bool GetPrivacyMode(std::int32_t& value, bool& on);
    bool SetSmartWhiteboardMode(std::int32_t value);
    bool GetWhiteboardStatus(std::int32_t& status);
    CAMERA_NUMBER(DefaultTrackMode, B, 26, 1)
    CAMERA_NUMBER(HorizontalCorrection, B, 28, 1)
    bool SwitchPhotoMode(bool& was_on);
    bool ExitPhotoMode();

    // Tracking and gestures
    CAMERA_NUMBER(CompositionType, A, 19, 1)
    CAMERA_NUMBER(TrackingSpeed, A, 18, 1)
    bool SetGestureEnabled(int gesture, bool on);
    bool GetGestureStatus(std::map<int, bool>& status);
    bool SelectTrackObject(const UVCRect& rect);
    bool GetTrackObjectsV1(std::vector<UVCRect>& objects);
    bool GetTrackObjects(std::vector<UVCRect>& objects);
    bool SetClientTrackBox(const UVCClientTrackBox& box);
    bool SetDrawBoxType(std::int32_t type);
    bool GetDrawBoxInfo(std::int32_t& type, std::vector<DrawBoxInfo>& boxes);
    bool EnterTrackForbiddenAreaSetting();
    bool ExitTrackForbiddenAreaSetting();
    bool SetTrackForbiddenAreas(const std::vector<UVCForbiddenArea>& areas);
    bool GetTrackForbiddenAreas(std::vector<UVCForbiddenArea>& areas);
    bool GetTrackAreaInfo(UVCTrackAreaInfo& info);
    bool SetTrackAreaInfo(const UVCTrackAreaInfo& info);

    // Gimbal
    bool SetPanTiltSpeed(UVCPanTiltSpeed pan, UVCPanTiltSpeed tilt);
    bool GetPanTiltSpeed(UVCPanTiltSpeed& pan, UVCPanTiltSpeed& tilt);
    bool SetPanTiltAbsolute(std::int32_t pan, std::int32_t tilt);
    bool GetPanTiltAbsolute(std::int32_t& pan, std::int32_t& tilt);
    bool SetPtzBias(std::int16_t pan, std::int16_t tilt);
    bool GetPtzBias(std::int16_t& pan, std::int16_t& tilt);
    bool SetHostPtz(const UVCHostPtz& ptz);
    bool GetPtzVersion(UVCPtzVersion& version);
    bool QueryGimbalA4(std::uint8_t index, std::int32_t value, UVCGimbalReply& reply);
    bool SendGimbalCommandA4();
    bool SetGimbalDataA4(const std::array<std::uint8_t, 3>& data);
    bool ResetGimbalA4();
    bool GetGimbalStateA4(std::int32_t& state);

    // Picture
    bool SetExposureCompensation(float ev);
    bool GetExposureCompensation(float& ev);
    CAMERA_NUMBER(Iso, A, 25, 2)
    bool SetAutoExposure(bool automatic);
    bool GetAutoExposure(bool& automatic);
    bool SetCurveData(const UVCCurveData& curve);
    bool GetCurveData(UVCCurveData& curve);
    bool SetFilterType(std::int32_t type);
    bool GetFilterInfo(std::int32_t& type);
    bool GetImageTemplateInfo(UVCTemplateInfo& info);
    bool SetImageTemplateInfo(std::int32_t id, std::int32_t operation);
    bool GetImageTemplate(std::int32_t id, std::string& name);
    bool SetImageTemplate(std::int32_t id, const std::string& name);
    bool RemoveImageTemplate(std::int32_t id);

    // Sound
    CAMERA_NUMBER(AudioDenoise, A, 7, 1)
    CAMERA_NUMBER(AudioCaptureMode, B, 20, 1)
    CAMERA_NUMBER(AudioDirectionMode, B, 31, 1)

    // Presets
    bool GetPresetSlotCount(std::int32_t& count);
    bool GetPresetInfo(UVCPresetInfo& info);  ///< Of the slot that `info.index` names.
    bool SetPresetInfo(const UVCPresetInfo& info);
    CAMERA_NUMBER(CurrentPresetId, C, 27, 1)
    bool SetPresetRecord(const UVCPresetRecord& record);
    bool GetPresetRecord(UVCPresetRecord& record);  ///< Of the slot that `record.index` names.
    bool SetPresetRecordByte(std::int32_t value);
    bool SetPresetRecordByte2(const UVCPresetInfo& info);
    CAMERA_NUMBER(PresetValueC4, C, 4, 1)
    bool SetPresetValueC5(std::int32_t value);

    // Records that the camera keeps for the program
    bool TransferCameraData(std::vector<std::string>& records);
    CAMERA_NUMBER(UDiskOpenCount, B, 29, 4)

    // Kept for the camera's maker; the program calls none of them
    bool SetValueA1();
    bool GetValueA1(std::int32_t& value);
    bool SetParamByte(int index, std::uint8_t value);
    bool GetParamBytes(std::map<int, std::int32_t>& values);
    bool SetValueA15(std::int32_t value);
    bool GetValueA15(std::int32_t& value, UVCValuesA15& values);
    bool GetValueB6(std::uint8_t& value);
    bool GetSceneValues(std::int32_t& first, std::int32_t& second);
    bool SetSceneFlagBit(int bit, bool on);
    bool SendRawCommand(std::uint32_t selector, std::span<const std::byte> data);

    // Other USB modes. The camera leaves the bus and comes back as another device.
    bool SwitchToUvcMode();
    bool SwitchToSimpleClassMode();
    bool SwitchToReadOnlyStorageMode();
    void SwitchUsbClass(bool simple_class);
    bool EjectUsbDisk(const std::string& drive_letter);
    /// Takes a photo and fetches it. An empty path skips that file; the result names the files that were
    /// written.
    std::pair<std::string, std::string> TakePhoto(const std::string& jpeg_path, const std::string& raw_path);
    /// 0 when the camera was reached, also when it had no logs; else -1.
    int DownLoadLogFile(const std::string& folder);
    /// Reports bytes a second and, at the end, true.
    using SpeedReport = std::function<void(std::int32_t speed, bool finished)>;
    bool StartUSBSpeedTest(std::int32_t seconds, SpeedReport report);
    bool StopUSBSpeedTest(std::int32_t* speed);
    /// Blocks until the camera runs the new firmware or the upgrade failed. One at a time in a process.
    static bool FirmwareUpgrade(const UVCCameraInfo& camera, const std::string& file,
                                FirmwareProgress progress);

    // Recording without the program's own previewer
    using OnSample = std::function<void(std::span<const std::byte> sample)>;
    bool StartVideoCapture(OnSample on_sample);
    bool StopVideoCapture();
    /// Records the camera's microphone: 48 kHz, mono, 16 bits, without a header, in whole seconds.
    bool StartAudioRecord(const std::string& file);
    bool StopAudioRecord();

private:
    bool GetNumber(Control control, int bytes, std::int32_t& value);
    bool SetNumber(Control control, int bytes, std::int32_t value);
    bool SwitchUsbMode(std::uint8_t mode);
    bool HasFineExposureSteps();
    bool HasNewPresetControls();

    const UVCCameraInfo info_;
    std::unique_ptr<CameraConnection> camera_;
    std::mutex firmware_mutex_;
    std::string firmware_version_;  ///< As last read; empty before.
    std::unique_ptr<simple_class::Mode> usb_;
    std::unique_ptr<SpeedTest> speed_test_;
    std::unique_ptr<platform::VideoStream> capture_;
    std::unique_ptr<AudioRecorder> recorder_;
};

#undef CAMERA_NUMBER

}  // namespace uvc
