#include <algorithm>
#include <array>
#include <cmath>

#include "desktop/camera/settings/setting.h"

namespace Webcam {
namespace {

using uvc::ExtendFunc;
using Standard = uvc::UVCCameraZeruzezera;
using Vendor = uvc::UVCCameraExtendZeruzezera;

constexpr std::array kIsoValues{100, 125, 160,  200,  250,  320,  400,  500,
                                640, 800, 1000, 1250, 1600, 2000, 2500, 3200};
constexpr std::array kShutterSpeeds{8000, 6400, 5000, 4000, 3200, 2500, 2000, 1600, 1250, 1000, 800, 640, 500,
                                    400,  320,  240,  200,  160,  120,  100,  80,   60,   50,   40,  30};

// How the camera is asked and told

template <class Camera>
Camera& handle(const CameraLink& link) {
    if constexpr (std::is_same_v<Camera, Vendor>) {
        return *link.vendor;
    } else {
        return *link.standard;
    }
}

template <class Camera, class T>
std::optional<Reading> ask(const CameraLink& link, bool (Camera::*get)(T&)) {
    T answer{};
    if (!(handle<Camera>(link).*get)(answer)) return std::nullopt;
    if constexpr (std::is_same_v<T, uvc::UVCControlRange>) {
        return Reading{.value = 1.0 * answer.value, .least = 1.0 * answer.min, .most = 1.0 * answer.max};
    } else {
        return Reading{.value = static_cast<double>(answer)};
    }
}

template <class Camera>
std::optional<Reading> ask(const CameraLink& link, std::optional<std::int32_t> (Camera::*get)()) {
    const std::optional<std::int32_t> answer = (handle<Camera>(link).*get)();
    return answer ? std::optional(Reading{.value = 1.0 * *answer}) : std::nullopt;
}

template <class Camera, class T>
bool tell(const CameraLink& link, bool (Camera::*set)(T), double value) {
    return (handle<Camera>(link).*set)(static_cast<T>(value));
}

using Access = SettingRow::Access;

template <auto get>
std::optional<Reading> read(CameraAnswers& camera) {
    return ask(camera.link(), get);
}
template <auto set>
bool write(const CameraLink& link, double value, const Reading&) {
    return tell(link, set, value);
}
template <auto get, auto set>
constexpr Access control{read<get>, write<set>};

template <ExtendFunc function>
constexpr Access switchOf{[](CameraAnswers& camera) { return camera.function(function); },
                          [](const CameraLink& link, double on, const Reading&) {
                              return link.vendor->SetExtendFuncStatus(function, on != 0);
                          }};

template <int number>
constexpr Access gesture{[](CameraAnswers& camera) { return camera.gesture(number); },
                         [](const CameraLink& link, double on, const Reading&) {
                             return link.vendor->SetGestureEnabled(number, on != 0);
                         }};

/// A model without it leaves the value to the program.
template <const Access& access, Capability capability>
constexpr Access ifAble{access.read, [](const CameraLink& link, double value, const Reading& known) {
                            return !link.can(capability) || access.send(link, value, known);
                        }};

std::optional<Reading> asLevel(std::optional<Reading> range) {
    if (!range) return std::nullopt;
    const double size = range->most - range->least;
    range->value = size > 0 ? (range->value - range->least) / size : 0;
    return range;
}

/// From 0 to 1 of what the model can. The nearest value is sent, the lower one of two.
template <auto getRange, auto set>
constexpr Access level{
    [](CameraAnswers& camera) { return asLevel(ask(camera.link(), getRange)); },
    [](const CameraLink& link, double value, const Reading& known) {
        const std::optional<Reading> range = known.most > known.least ? known : ask(link, getRange);
        return range && tell(link, set, std::ceil(range->least + (range->most - range->least) * value - 0.5));
    }};

// Settings that are chosen from a list

/// The place of the nearest entry, the later one of two; `outside` for a value beyond the list.
std::optional<Reading> placeIn(std::span<const int> list, std::optional<Reading> value, std::size_t outside) {
    if (!value) return std::nullopt;
    const auto [low, high] = std::minmax(list.front(), list.back());
    std::size_t best = outside;
    if (value->value >= low && value->value <= high) {
        best = 0;
        for (std::size_t i = 1; i < list.size(); ++i)
            if (std::abs(list[i] - value->value) <= std::abs(list[best] - value->value)) best = i;
    }
    return Reading{.value = 1.0 * best, .least = 0, .most = list.size() - 1.0};
}

std::optional<Reading> readIso(CameraAnswers& camera) {
    return placeIn(kIsoValues, ask(camera.link(), &Vendor::GetIso), 0);
}
bool sendIso(const CameraLink& link, double place, const Reading&) {
    return link.vendor->SetIso(kIsoValues.at(static_cast<std::size_t>(place)));
}

std::optional<Reading> readShutter(CameraAnswers& camera) {
    return placeIn(kShutterSpeeds, ask(camera.link(), &Standard::GetShutterSpeed), kShutterSpeeds.size() - 1);
}
bool sendShutter(const CameraLink& link, double place, const Reading&) {
    return link.standard->SetShutterSpeed(kShutterSpeeds.at(static_cast<std::size_t>(place)));
}

// Single settings

/// Manual exposure begins with what the camera was using.
bool sendAutoExposure(const CameraLink& link, double on, const Reading&) {
    if (on == 0) {
        CameraAnswers camera(link);
        if (const auto iso = readIso(camera)) sendIso(link, iso->value, *iso);
        if (const auto shutter = readShutter(camera)) sendShutter(link, shutter->value, *shutter);
    }
    return link.vendor->SetAutoExposure(on != 0);
}

std::optional<Reading> readCompensation(CameraAnswers& camera) {
    auto ev = ask(camera.link(), &Vendor::GetExposureCompensation);
    if (ev) *ev = {.value = ev->value, .least = -3, .most = 3};
    return ev;
}

std::optional<Reading> readWhiteBalance(CameraAnswers& camera) {
    auto kelvin = ask(camera.link(), &Standard::GetWhiteBalanceRange);
    if (kelvin) kelvin->value = std::floor(kelvin->value / 50) * 50;
    return kelvin;
}

/// The camera calls "automatic" 0 or 3.
std::optional<Reading> readAntiFlash(CameraAnswers& camera) {
    auto frequency = ask(camera.link(), &Standard::GetPowerLineFrequency);
    if (frequency && frequency->value == 3) frequency->value = 0;
    return frequency;
}
bool sendAntiFlash(const CameraLink& link, double type, const Reading&) {
    return tell(link, &Standard::SetPowerLineFrequency, type == 0 ? 3 : type);
}

/// A camera without a gimbal has no picture of a whole body.
std::optional<Reading> readComposition(CameraAnswers& camera) {
    constexpr int kHead = 1;
    constexpr int kWholeBody = 3;
    auto type = ask(camera.link(), &Vendor::GetCompositionType);
    if (type && type->value == kWholeBody && camera.link().can(Capability::MovableWindow))
        type->value = kHead;
    return type;
}

/// In degrees; the camera counts tenths.
std::optional<Reading> readRoll(CameraAnswers& camera) {
    auto roll = ask(camera.link(), &Standard::GetRoll);
    if (roll) *roll = {.value = roll->value / 10, .least = -10, .most = 10};
    return roll;
}
bool sendRoll(const CameraLink& link, double degrees, const Reading&) {
    return tell(link, &Standard::SetRoll, degrees * 10);
}

// The table

constexpr const char* kManualAuto[] = {"manual", "auto"};
constexpr const char* kSpeeds[] = {"fast", "normal", "slow"};
constexpr const char* kFrequencies[] = {"NotUse", "50hz", "60hz", "auto"};

constexpr unsigned flag(int bit) {
    return 1U << bit;
}

using enum CameraSetting;
using enum SettingRow::Unit;
using enum SettingRow::Trait;
constexpr unsigned kPicture = UserLeavesPreset | CameraLeavesPreset | AdjustsPicture;
constexpr unsigned kLevel = kPicture | AskingLeavesPreset;
constexpr unsigned kFocus = UserLeavesPreset | CameraLeavesPreset | AdjustsCamera;
constexpr unsigned kSound = UserLeavesPreset | NotInAllCameras;
constexpr std::nullopt_t kStays = std::nullopt;  ///< A reset doesn't touch it.

constexpr SettingRow kRows[] = {
    // clang-format off
    {AutoWhiteBalance, "auto white balance", "autoWhiteBalanceChanged",
     control<&Standard::GetAutoWhiteBalance, &Standard::SetAutoWhiteBalance>,
     Switch, kPicture | SentAlways, 1, flag(0), {"set_temperature", kManualAuto},
     {"PARAM_AUTO_WHITEBALANCE", "autoWhiteBalance"}},
    {WhiteBalance, "white balance", "whiteBalanceChanged",
     {readWhiteBalance, write<&Standard::SetWhiteBalance>},
     Number, kPicture | SentAlways, kStays, flag(0), {}, {"PARAM_WHITE_BALANCE_TEMP", "whiteBalanceValue"}},
    {AutoExposure, "auto exposure", "autoExposureChanged", {read<&Vendor::GetAutoExposure>, sendAutoExposure},
     Switch, kPicture, 1, flag(7), {"set_exposure", kManualAuto}, {"PARAM_AUTO_EXPOSURE", "autoExposure"}},
    {Compensation, "compensation", "compensationChanged",
     {readCompensation, write<&Vendor::SetExposureCompensation>},
     Decimal, kLevel | NotInAllCameras, 0, flag(5), {},
     {"PARAM_EXPOSURE_COMPENSATION", "exposureCompensation"}},
    {Iso, "iso", "isoChanged", {readIso, sendIso},
     Number, kPicture | SentAlways | NotInAllCameras, kStays, flag(6), {}, {"PARAM_ISO_VALUE", "isoValue"}},
    {Shutter, "shutter", "shutterChanged", {readShutter, sendShutter},
     Number, kPicture | SentAlways | NotInAllCameras, kStays, 0, {}, {"PARAM_SHUTTER_VALUE", "shutterValue"}},
    {Brightness, "brightness", "brightnessChanged",
     level<&Standard::GetBrightnessRange, &Standard::SetBrightness>,
     Level, kLevel, 0.5, flag(1), {"set_brightness"}, {"PARAM_BRIGHTNESS", "brightness"}},
    {Contrast, "contrast", "contrastChanged", level<&Standard::GetContrastRange, &Standard::SetContrast>,
     Level, kLevel, 0.5, flag(2), {"set_contrast"}, {"PARAM_CONTRAST", "contrast"}},
    {Saturation, "saturation", "saturationChanged",
     level<&Standard::GetSaturationRange, &Standard::SetSaturation>,
     Level, kLevel, 0.5, flag(3), {"set_saturation"}, {"PARAM_SATURATION", "satutation"}},
    {Sharpness, "sharpening_level", "sharpeningLevelChanged",
     level<&Standard::GetSharpnessRange, &Standard::SetSharpness>,
     Level, kLevel, 0.5, flag(4), {"set_sharpness"}, {"PARAM_SHARPNESS", "sharpening"}},
    {AutoFocus, "AF", "autoFocusCheckStateChanged",
     control<&Standard::GetAutoFocus, &Standard::EnableAutoFocus>,
     Switch, kFocus, 1, flag(10), {"set_focus", kManualAuto}, {"PARAM_AUTO_FOCUS", "enableAutoFocus"}},
    {ManualFocus, "Manual Focus", "manualFocusValueChanged",
     control<&Standard::GetFocusRange, &Standard::SetFocus>,
     Number, kFocus, kStays, flag(11), {}, {"PARAM_MANUAL_FOCUS_VALUE", "maualFocus"}},
    {AutoTracking, "enable_auto_tracking", "enableAutoTrackingChanged", switchOf<ExtendFunc::AutoTracking>,
     Switch, AdjustsCamera | KeptByFirstModel, 0, 0, {"set_gimbal_auto_tracking"},
     {"PARAM_AUTO_TRACK", "enableAutoTrack"}},
    {HorizontalCorrection, "horizontal correction", "horizontalCorrectionCheckStateChanged",
     ifAble<control<&Vendor::GetHorizontalCorrection, &Vendor::SetHorizontalCorrection>, Capability::HorizontalCorrection>,
     Switch, AdjustsCamera | KeptByFirstModel | NotInAllCameras, 0, flag(26), {"set_horizontal_lock"}, {},
     Capability::ExtendedSettings},
    {SingleTapTracking, "enable_single_tap_tracking", "enableSingleTapTrackingChanged",
     switchOf<ExtendFunc::SingleTapTracking>,
     Switch, AdjustsCamera | KeptByFirstModel, 1, 0, {},
     {"PARAM_SINGLE_TAPTRACKING", "enableSingleTapTracking"}},
    {UltimatePrivacy, "ExtremePrivacy", "ultiPrivacyModeChanged", switchOf<ExtendFunc::UltimatePrivacy>,
     Switch, AdjustsCamera | KeptByFirstModel, 0, flag(24), {"set_microphone_off"},
     {"PARAM_PRIVACY_MODE", "enablePrivacyMode"}},
    {AllGestures, "enable all gestures", "enableAllGesturesChanged", switchOf<ExtendFunc::AllGestures>,
     Switch, AdjustsCamera, 1, flag(15), {"set_gesture"}, {"PARAM_GESTURE_TOTAL_SWITCH", "gestureEnabled"}},
    {PalmGesture, "palm gesture", "useGesturePalmChanged", gesture<1>,
     Switch, AdjustsCamera, 1, flag(12), {"set_gesture_auto_tracking"},
     {"PARAM_GESTURE_PALM_SWITCH", "gesturePlamEnabled"}},
    {LGesture, "L gesture", "useGestureLChanged", gesture<2>,
     Switch, AdjustsCamera, 1, flag(12), {"set_gesture_scale_up"},
     {"PARAM_GESTURE_L_SWITCH", "gestureLEnabled"}},
    {VGesture, "V gesture", "useGestureVChanged", gesture<3>,
     Switch, AdjustsCamera, 1, flag(12), {"set_gesture_whiteboard"},
     {"PARAM_GESTURE_V_SWITCH", "gestureVEnabled"}},
    {OkGesture, "OK gesture", "useGestureOKChanged", gesture<0>,
     Switch, AdjustsCamera, 1, flag(12), {}, {"PARAM_GESTURE_OK_SWITCH", "gestureOkEnabled"}},
    {RockGesture, "rock gesture", "useGestureRockChanged", gesture<4>,
     Switch, AdjustsCamera | KeptByFirstModel, 1, flag(12), {},
     {"PARAM_GESTURE_ROCK_SWITCH", "gestureRockEnabled"}},
    {AiZoom, "ai zoom", "aiZoomCheckedChanged", switchOf<ExtendFunc::AiZoom>,
     Switch, AdjustsCamera | UserLeavesPreset | CameraLeavesPreset, 0, flag(13), {"set_smart_composition"},
     {"PARAM_COMPOSITION_STYLE_SWITCH", "compositionStyleEnabled"}},
    {Privacy, "Privacy", "privacyModeChanged", {nullptr, write<&Vendor::SetPrivacyMode>},
     Switch, KeptByFirstModel, 0, 0, {}, {"PARAM_VIDEO_PRIVACY_MODE", "videoPrivacyMode"}},
    {TrackingSpeed, "tracking speed", "trackingSpeedChanged",
     control<&Vendor::GetTrackingSpeed, &Vendor::SetTrackingSpeed>,
     Number, AdjustsCamera | CameraLeavesPreset | NotInAllCameras, 1, flag(14),
     {"set_tracking_speed", kSpeeds}, {"PARAM_TRACK_SPEED", "trackSpeed"}},
    {AntiFlash, "power line frequency", "antiFlashChanged", {readAntiFlash, sendAntiFlash},
     Number, AdjustsCamera | CameraLeavesPreset | NotInAllCameras, 0, flag(8),
     {"set_anti_flicker", kFrequencies}, {"PARAM_AUTI_FLICK", "antiFlicker"}},
    {Denoise, "audio denoise", "audioDenoiseChanged",
     control<&Vendor::GetAudioDenoise, &Vendor::SetAudioDenoise>,
     Switch, NotInAllCameras, 1, 0, {}, {}},
    {CaptureMode, "audio capture mode", "audioCaptureModeChanged",
     control<&Vendor::GetAudioCaptureMode, &Vendor::SetAudioCaptureMode>,
     Number, kSound | KeptByFirstModel, 1, flag(16) | flag(30), {},
     {"PARAM_AUDIO_CAPTURE_MODE", "audioCaptureMode"}, Capability::AudioCaptureMode},
    {DirectionMode, "audio direction mode", "audioDirectionModeChanged",
     control<&Vendor::GetAudioDirectionMode, &Vendor::SetAudioDirectionMode>,
     Number, kSound, kStays, flag(29), {}, {"PARAM_AUDIO_MODE", "audioDirectionMode"}, Capability::SoundWall},
    {Composition, "composition style", "compositionTypeChanged",
     {readComposition, write<&Vendor::SetCompositionType>},
     Number, AdjustsCamera | UserLeavesPreset | CameraLeavesPreset | AskingLeavesPreset | NotInAllCameras, 1,
     flag(13), {}, {"PARAM_COMPOSITION_STYLE", "compositionStyle"}},
    {Hdr, "HDR", "hdrCheckedStateChanged", switchOf<ExtendFunc::Hdr>,
     Switch, AdjustsCamera | UserLeavesPreset, 0, flag(20), {"set_hdr"}, {"PARAM_HDR", "hdr"}},
    {Mirror, "mirror", "mirrorCheckedChanged", switchOf<ExtendFunc::Mirror>,
     Switch, AdjustsCamera, 0, flag(9), {"set_horizontal_mirror"},
     {"PARAM_MIRROR_HOR", "horizontallyMirror"}},
    {VerticalMirror, "vertical mirror", "verticallyMirrorCheckedChanged",
     switchOf<ExtendFunc::VerticalMirror>,
     Switch, AdjustsCamera | KeptByFirstModel, 0, flag(17), {"set_vertical_mirror"},
     {"PARAM_MIRROR_VER", "verticallyMirror"}},
    {ForcedVertical, "forced vertical", "forcedVerticalChanged", switchOf<ExtendFunc::ForcedVertical>,
     Switch, AdjustsCamera | ToldAlways | AskingAdjusts, 0, 0, {},
     {"PARAM_VER_SCREEN_LOCK", "verScreenLock"}},
    {SmartAdjustment, "smart Adjustment", "smartAdjustmentCheckStateChanged",
     ifAble<switchOf<ExtendFunc::SmartAdjustment>, Capability::SmartAdjustment>,
     Switch, AdjustsCamera, 0, 0, {"set_smart_adjustment"}, {"PARAM_SMART_ADJUST", "enableSmartAdjust"}},
    {Roll, "roll value", "rollChanged", {readRoll, sendRoll},
     Decimal, AdjustsCamera, 0, 0, {}, {"PARAM_FINE_TUNING", "funeTuningValue"}},
    {VerticalMode, "vertical mode", "verticalModeChanged", switchOf<ExtendFunc::VerticalMode>,
     Switch, AdjustsCamera | ToldAlways | AskingAdjusts, 0, flag(18), {"set_portrait_spec"},
     {"PARAM_VERTICAL_SCREEN", "enableVerticalScreen"}},
    {LowResolution, "low resolution mode", "lowResolutionChanged", switchOf<ExtendFunc::LowResolution>,
     Switch, AdjustsCamera | AskingAdjusts | KeptByFirstModel, 0, flag(19), {"set_low_resolution_spec"},
     {"PARAM_LOWER_RES", "enableLowerRes"}},
    {StartupParameters, "startup params", "enableStartupParamsChanged",
     switchOf<ExtendFunc::StartupParameters>,
     Switch, 0, kStays, 0, {}, {"PARAM_SAVE_IMAGEPARAM_PRESET"}},
    {ForbiddenArea, "track forbidden area", nullptr, switchOf<ExtendFunc::TrackForbiddenArea>,
     Switch, 0, kStays, 0, {"set_notracking_zone"}, {}},
    // clang-format on
};

constexpr bool inOrder() {
    for (std::size_t i = 0; i < std::size(kRows); ++i)
        if (kRows[i].setting != static_cast<CameraSetting>(i)) return false;
    return true;
}
static_assert(inOrder());

}  // namespace

std::span<const SettingRow> settingRows() {
    return kRows;
}

std::span<const int> isoValues() {
    return kIsoValues;
}

std::span<const int> shutterSpeeds() {
    return kShutterSpeeds;
}

std::optional<Reading> CameraAnswers::Bits::operator()(int number) const {
    if (!known) return std::nullopt;
    const auto bit = on.find(number);
    return Reading{.value = bit != on.end() && bit->second ? 1.0 : 0.0};
}

std::optional<Reading> CameraAnswers::function(ExtendFunc function) {
    if (!functions_) {
        Bits& bits = functions_.emplace();
        bits.known = link_->vendor->GetExtendFuncStatus(bits.on);
    }
    return (*functions_)(static_cast<int>(function));
}

std::optional<Reading> CameraAnswers::gesture(int number) {
    if (!gestures_) {
        Bits& bits = gestures_.emplace();
        bits.known = link_->vendor->GetGestureStatus(bits.on);
    }
    return (*gestures_)(number);
}

}  // namespace Webcam
