#pragma once

#include <cstdint>
#include <memory>
#include <vector>

#include "uvc/camera_records.h"

namespace platform {
enum class CameraControl : std::int32_t;
}

namespace uvc {

class CameraConnection;

/// The standard controls of one camera. Every operation returns whether it succeeded; results are written
/// only then. Any thread may call; nothing is asked of the camera before the first call.
class UVCCameraZeruzezera {
public:
    explicit UVCCameraZeruzezera(const UVCCameraInfo& info);
    ~UVCCameraZeruzezera();
    UVCCameraZeruzezera(const UVCCameraZeruzezera&) = delete;
    UVCCameraZeruzezera& operator=(const UVCCameraZeruzezera&) = delete;

    bool GetMediaFormatList(std::vector<UVCMediaFormat>& formats);

    struct Pair {
        std::int32_t first = 0;
        std::int32_t second = 0;
    };
    bool SetPanTiltKs(Pair pan, Pair tilt);
    bool GetPanTiltKs(Pair& pan, Pair& tilt);
    bool GetPanTiltRange(UVCControlRange& pan, UVCControlRange& tilt);
    bool SetPanTilt(std::int32_t pan, std::int32_t tilt);
    bool SetPowerLineFrequency(std::int32_t value);
    bool GetPowerLineFrequency(std::int32_t& value);

    bool GetZoomRange(UVCControlRange& range);
    bool GetZoom(std::int32_t& value);
    bool SetZoom(std::int32_t value);
    bool GetFocusRange(UVCControlRange& range);
    bool GetFocus(std::int32_t& value);
    bool SetFocus(std::int32_t value);
    bool GetAutoFocus(bool& automatic);
    bool EnableAutoFocus(bool automatic);
    bool GetRollRange(UVCControlRange& range);
    bool GetRoll(std::int32_t& value);
    bool SetRoll(std::int32_t value);

    /// Denominators of a second, from 8000 down to 30.
    bool GetShutterSpeedList(std::vector<std::int32_t>& speeds);
    bool SetShutterSpeed(std::int32_t value);
    bool GetShutterSpeed(std::int32_t& value);
    bool EnableAutoExposure(bool automatic);
    bool GetAutoExposureFlag(bool& automatic);

    bool GetBrightnessRange(UVCControlRange& range);
    bool SetBrightness(std::int16_t value);
    bool GetBrightness(std::int16_t& value);
    bool GetContrastRange(UVCControlRange& range);
    bool SetContrast(std::uint16_t value);
    bool GetContrast(std::uint16_t& value);
    bool GetSaturationRange(UVCControlRange& range);
    bool SetSaturation(std::uint16_t value);
    bool GetSaturation(std::uint16_t& value);
    bool GetSharpnessRange(UVCControlRange& range);
    bool SetSharpness(std::uint16_t value);
    bool GetSharpness(std::uint16_t& value);
    bool GetWhiteBalanceRange(UVCControlRange& range);
    bool SetWhiteBalance(std::uint16_t value);
    bool GetWhiteBalance(std::uint16_t& value);
    bool SetAutoWhiteBalance(bool automatic);
    bool GetAutoWhiteBalance(bool& automatic);

    /// The system's camera controls by number, for what the operations above leave out.
    bool GetCameraControlRange(platform::CameraControl control, UVCControlRange& range);
    bool GetCameraControl(platform::CameraControl control, std::int32_t& value, std::int32_t& flags);
    bool SetCameraControl(platform::CameraControl control, std::int32_t value, std::int32_t flags);

private:
    const UVCCameraInfo info_;
    std::unique_ptr<CameraConnection> camera_;
};

}  // namespace uvc
