/*
 * Holds the table that says how each camera setting is read, sent, limited, reset and named to
 * others, and the small functions its rows point to. A read goes from SettingRow::read through the
 * row's access.read, which either puts a single question to the camera or looks into what
 * CameraAnswers has fetched, and it comes back as a Reading in the program's units. A send goes
 * through access.send, which turns the program's value back into the camera's. Where the units
 * differ, the two must stay each other's inverse. The table and its lists are constants; the only
 * state is in CameraAnswers, which keeps its answers until forget().
 */
#include <algorithm>
#include <array>
#include <cmath>

#include "desktop/camera/settings/setting.h"
#include "uvc/uvc_camera.h"
#include "uvc/uvc_camera_extend.h"

namespace Webcam {
namespace {

using uvc::ExtendFunc;
using Standard = uvc::UVCCameraZeruzezera;
using Vendor = uvc::UVCCameraExtendZeruzezera;

// The value of Iso is a place in this list, not a sensitivity: place 6 means 400. Inserting or
// removing an entry shifts the meaning of every later place, also for whoever has kept one. The
// row's upper limit follows from the size by itself.
constexpr std::array kIsoValues{100, 125, 160,  200,  250,  320,  400,  500,
                                640, 800, 1000, 1250, 1600, 2000, 2500, 3200};
// Runs downwards, from the shortest time to the longest, unlike the ISO list. The last entry, 1/30
// s, also stands for values that the list doesn't cover.
constexpr std::array kShutterSpeeds{8000, 6400, 5000, 4000, 3200, 2500, 2000, 1600, 1250, 1000, 800, 640, 500,
                                    400,  320,  240,  200,  160,  120,  100,  80,   60,   50,   40,  30};

// How the camera is asked and told

template <class Camera>
Camera& handle(const CameraLink& link) {
    // The type of the member pointer decides which of the link's two handles is used, so a row
    // names only the method. Both are dereferenced unchecked: the link must hold them before
    // anything is read or sent.
    if constexpr (std::is_same_v<Camera, Vendor>) {
        return *link.vendor;
    } else {
        return *link.standard;
    }
}

// T is deduced from the getter's parameter, so one function serves switches, numbers, enums and
// ranges alike. A getter that returns false gives no reading at all, and the half-filled answer is
// dropped.
template <class Camera, class T>
std::optional<Reading> ask(const CameraLink& link, bool (Camera::*get)(T&)) {
    T answer{};
    if (!(handle<Camera>(link).*get)(answer)) return std::nullopt;
    // A range brings the camera's own limits along. The factor 1.0 turns the numbers into doubles,
    // as a braced initializer allows no narrowing from a variable integer.
    if constexpr (std::is_same_v<T, uvc::UVCControlRange>) {
        return Reading{.value = 1.0 * answer.value, .least = 1.0 * answer.min, .most = 1.0 * answer.max};
    } else {
        // Least and most stay 0 here, which means that the camera told no limits. SettingRow::read
        // puts in those of the row, if it has any.
        return Reading{.value = static_cast<double>(answer)};
    }
}

template <class Camera, class T>
bool tell(const CameraLink& link, bool (Camera::*set)(T), double value) {
    return (handle<Camera>(link).*set)(static_cast<T>(value));
}

using Access = SettingRow::Access;

// Being a template over the getter, this yields a plain function pointer of the type that
// Access::read needs, with nothing captured, so the table can be a compile-time constant. It asks
// the camera anew at each call; CameraAnswers only lends its link here.
template <auto get>
std::optional<Reading> read(CameraAnswers& camera) {
    return ask(camera.link(), get);
}
// The counterpart for setters. What the camera last told is ignored, since the value is already in
// the camera's units.
template <auto set>
bool write(const CameraLink& link, double value, const Reading&) {
    return tell(link, set, value);
}
// For settings that a camera may lack: inAllCameras stays false, so a failed read isn't taken as a
// sign that the camera came up badly.
template <auto get, auto set>
constexpr Access control{read<get>, write<set>};

constexpr bool kInAllCameras = true;
// The same pair of functions, but here a setting that can't be read counts as a failure of the
// camera.
template <auto get, auto set>
constexpr Access standard{read<get>, write<set>, kInAllCameras};

// All switches of this kind are read from one shared answer, so a pass over the table costs a
// single question for them. Sending has no such bundle: each switch is set on its own.
template <ExtendFunc function>
constexpr Access switchOf{[](CameraAnswers& camera) { return camera.function(function); },
                          [](const CameraLink& link, double on, const Reading&) {
                              return link.vendor->SetExtendFuncStatus(function, on != 0);
                          },
                          kInAllCameras};

// The number is both the key in the camera's gesture report and the argument for setting it, so
// reading and sending can't drift apart. These numbers are the camera's and don't follow the order
// of the rows: the OK gesture is 0 but comes after 1, 2 and 3.
template <int number>
constexpr Access gesture{[](CameraAnswers& camera) { return camera.gesture(number); },
                         [](const CameraLink& link, double on, const Reading&) {
                             return link.vendor->SetGestureEnabled(number, on != 0);
                         },
                         kInAllCameras};

/// A model without it leaves the value to the program.
template <const Access& access, Capability capability>
constexpr Access ifAble{access.read,
                        [](const CameraLink& link, double value, const Reading& known) {
                            // Without the capability nothing is sent and the answer is still true,
                            // so the caller treats the value as taken instead of going back to the
                            // old one. Reading isn't held back in this way.
                            return !link.can(capability) || access.send(link, value, known);
                        },
                        access.inAllCameras};

// Only the value is scaled; least and most keep the camera's units, because sending needs them to
// scale back. In a range from 0 to 200, a value of 50 becomes 0.25.
std::optional<Reading> asLevel(std::optional<Reading> range) {
    if (!range) return std::nullopt;
    const double size = range->most - range->least;
    // A range without extent would divide by zero, so its level is 0.
    range->value = size > 0 ? (range->value - range->least) / size : 0;
    return range;
}

/// From 0 to 1 of what the model can. The nearest value is sent, the lower one of two.
template <auto getRange, auto set>
constexpr Access level{
    [](CameraAnswers& camera) { return asLevel(ask(camera.link(), getRange)); },
    [](const CameraLink& link, double value, const Reading& known) {
        // The range last told saves a question. When it is empty, as before the first successful
        // read, the camera is asked now; if that fails too, the result is false, like a refusal.
        const std::optional<Reading> range = known.most > known.least ? known : ask(link, getRange);
        // Taking off a half and rounding up sends the lower value of a tie: with a range from 0 to
        // 255, level 0.5 gives 127.5, then 127. Read again, that is about 0.498, so a level
        // needn't come back exactly as it was sent.
        return range && tell(link, set, std::ceil(range->least + (range->most - range->least) * value - 0.5));
    },
    kInAllCameras};

// Settings that are chosen from a list

/// The place of the nearest entry, the later one of two; `outside` for a value beyond the list.
std::optional<Reading> placeIn(std::span<const int> list, std::optional<Reading> value, std::size_t outside) {
    // No answer stays no answer; it must not be confused with a value outside the list, which does
    // get a place.
    if (!value) return std::nullopt;
    // Taking the smaller and larger of the two ends lets one function serve the rising ISO list
    // and the falling shutter list. Both must be sorted one way or the other for this test to
    // hold.
    const auto [low, high] = std::minmax(list.front(), list.back());
    std::size_t best = outside;
    if (value->value >= low && value->value <= high) {
        // The search starts anew at the first entry, so that `outside` can't take part in the
        // comparison.
        best = 0;
        // With "less or equal" a tie goes to the later entry. ISO 450 is 50 away from both 400 and
        // 500 and becomes place 7, which is 500; a shutter of 70 lies between 80 and 60 and
        // becomes place 21, the longer time 1/60 s.
        for (std::size_t i = 1; i < list.size(); ++i)
            if (std::abs(list[i] - value->value) <= std::abs(list[best] - value->value)) best = i;
    }
    // The result is a place and no longer the camera's number, so the limits of the camera's
    // answer are dropped; the row gives 0 to the last place instead.
    return Reading{.value = 1.0 * best};
}

// A value beyond either end becomes place 0, ISO 100, even when it was above 3200.
std::optional<Reading> readIso(CameraAnswers& camera) {
    return placeIn(kIsoValues, ask(camera.link(), &Vendor::GetIso), 0);
}
// The place must already lie within the row's limits, 0 to 15. at() throws std::out_of_range for a
// larger one instead of reading past the list.
bool sendIso(const CameraLink& link, double place, const Reading&) {
    return link.vendor->SetIso(kIsoValues.at(static_cast<std::size_t>(place)));
}

// A value beyond either end becomes the last place, 24, which is 1/30 s. Shutter goes through the
// standard handle, while ISO goes through the vendor's.
std::optional<Reading> readShutter(CameraAnswers& camera) {
    return placeIn(kShutterSpeeds, ask(camera.link(), &Standard::GetShutterSpeed), kShutterSpeeds.size() - 1);
}
// Turns the place back into a denominator: place 12 sends 500, for 1/500 s.
bool sendShutter(const CameraLink& link, double place, const Reading&) {
    return link.standard->SetShutterSpeed(kShutterSpeeds.at(static_cast<std::size_t>(place)));
}

// Single settings

/// Manual exposure begins with what the camera was using.
bool sendAutoExposure(const CameraLink& link, double on, const Reading&) {
    // This must come before automatic exposure goes off, while the camera still tells what it
    // uses. The values go through the lists, so an ISO of 450 is sent as 500. A new CameraAnswers
    // serves only as a way to the link.
    if (on == 0) {
        CameraAnswers camera(link);
        if (const auto iso = readIso(camera)) sendIso(link, iso->value, *iso);
        if (const auto shutter = readShutter(camera)) sendShutter(link, shutter->value, *shutter);
    }
    // This result alone decides whether the change counts as taken. If ISO or shutter couldn't be
    // read or sent, the switch is still made.
    return link.vendor->SetAutoExposure(on != 0);
}

std::optional<Reading> readWhiteBalance(CameraAnswers& camera) {
    auto kelvin = ask(camera.link(), &Standard::GetWhiteBalanceRange);
    // Rounds down to steps of 50: 5230 becomes 5200. The limits stay as the camera told them, and
    // since the row has none of its own they reach the caller.
    if (kelvin) kelvin->value = std::floor(kelvin->value / 50) * 50;
    return kelvin;
}

/// The camera calls "automatic" 0 or 3.
std::optional<Reading> readAntiFlash(CameraAnswers& camera) {
    // Both numbers for "automatic" are folded into 0, so that the rest of the program has one
    // value to compare with. Other answers pass unchanged.
    auto frequency = ask(camera.link(), &Standard::GetPowerLineFrequency);
    if (frequency && frequency->value == 3) frequency->value = 0;
    return frequency;
}
// Undoes the folding: 0 is sent as 3, and 1 and 2 go out as they are. A later read turns the 3
// into 0 again, so the setting doesn't seem to have changed.
bool sendAntiFlash(const CameraLink& link, double type, const Reading&) {
    return tell(link, &Standard::SetPowerLineFrequency, type == 0 ? 3 : type);
}

/// A camera without a gimbal has no picture of a whole body.
std::optional<Reading> readComposition(CameraAnswers& camera) {
    constexpr int kHead = 1;
    constexpr int kWholeBody = 3;
    auto type = ask(camera.link(), &Vendor::GetCompositionType);
    // With a movable window, an answer of 3 is told as 1. Other values, and a failed read, pass as
    // they are.
    if (type && type->value == kWholeBody && camera.link().can(Capability::MovableWindow))
        type->value = kHead;
    return type;
}

/// In degrees; the camera counts tenths.
std::optional<Reading> readRoll(CameraAnswers& camera) {
    // An answer of -25 becomes -2.5 degrees. The row's limits of -10 to 10 are in degrees too, and
    // are added only after this division.
    auto roll = ask(camera.link(), &Standard::GetRoll);
    if (roll) roll->value /= 10;
    return roll;
}
bool sendRoll(const CameraLink& link, double degrees, const Reading&) {
    // The inverse of the read: -2.5 degrees go out as -25.
    return tell(link, &Standard::SetRoll, degrees * 10);
}

// The table

constexpr const char* kManualAuto[] = {"manual", "auto"};
// Three words for the values 0 to 2 that the row of TrackingSpeed allows; the two must be changed
// together.
constexpr const char* kSpeeds[] = {"fast", "normal", "slow"};
// Four words, as many as the values from 0 to 3 in the limits of AntiFlash.
constexpr const char* kFrequencies[] = {"NotUse", "50hz", "60hz", "auto"};

// Rows may share a bit: five gestures have bit 12, and AiZoom and Composition both have 13. Such a
// bit tells only that one of them changed, so it takes a new read to know which. CaptureMode is
// the other way round and listens to two bits.
constexpr unsigned flag(int bit) {
    return 1U << bit;
}

using enum CameraSetting;
using enum SettingRow::Unit;
using enum SettingRow::Trait;
// Settings of the picture belong to a preset, so a change ends it whether it was made here or in
// the camera.
constexpr unsigned kPicture = UserLeavesPreset | CameraLeavesPreset | AdjustsPicture;
// For the sliders, asking for the value they already have is enough to end the preset.
constexpr unsigned kLevel = kPicture | AskingLeavesPreset;
// Focus ends presets like the picture does, but its usage event counts as an adjustment of the
// camera.
constexpr unsigned kFocus = UserLeavesPreset | CameraLeavesPreset | AdjustsCamera;

#pragma GCC diagnostic error "-Wmissing-field-initializers"  // Rows say also what they lack.
// The position of a row is its index, so a new setting goes to the same place here as in the enum,
// and one of the picture goes no later than ManualFocus, where pictureRows() ends. Factory and
// flags have no default and are written out even when empty. A row leaves out its limits when the
// camera tells a range, as they would replace it. Privacy has no read function: it can be sent but
// never asked for.
constexpr SettingRow kRows[] = {
    // clang-format off
    {.setting = AutoWhiteBalance, .name = "auto white balance", .changed = "autoWhiteBalanceChanged",
     .access = standard<&Standard::GetAutoWhiteBalance, &Standard::SetAutoWhiteBalance>,
     .traits = kPicture | SentAlways, .factory = 1, .flags = flag(0),
     .statistics = {"set_temperature", kManualAuto},
     .phone = {"PARAM_AUTO_WHITEBALANCE", "autoWhiteBalance"}},
    {.setting = WhiteBalance, .name = "white balance", .changed = "whiteBalanceChanged",
     .access = {readWhiteBalance, write<&Standard::SetWhiteBalance>, kInAllCameras}, .unit = Number,
     .traits = kPicture | SentAlways, .factory = {}, .flags = flag(0),
     .phone = {"PARAM_WHITE_BALANCE_TEMP", "whiteBalanceValue"}},
    {.setting = AutoExposure, .name = "auto exposure", .changed = "autoExposureChanged",
     .access = {read<&Vendor::GetAutoExposure>, sendAutoExposure, kInAllCameras},
     .traits = kPicture, .factory = 1, .flags = flag(7),
     .statistics = {"set_exposure", kManualAuto}, .phone = {"PARAM_AUTO_EXPOSURE", "autoExposure"}},
    {.setting = Compensation, .name = "compensation", .changed = "compensationChanged",
     .access = control<&Vendor::GetExposureCompensation, &Vendor::SetExposureCompensation>, .unit = Decimal,
     .limits = {-3, 3},
     .traits = kLevel | HiddenByHdr, .factory = 0, .flags = flag(5),
     .phone = {"PARAM_EXPOSURE_COMPENSATION", "exposureCompensation"}},
    {.setting = Iso, .name = "iso", .changed = "isoChanged",
     .access = {readIso, sendIso}, .unit = Number, .limits = {0, kIsoValues.size() - 1.0},
     .traits = kPicture | SentAlways, .factory = {}, .flags = flag(6),
     .phone = {"PARAM_ISO_VALUE", "isoValue"}},
    {.setting = Shutter, .name = "shutter", .changed = "shutterChanged",
     .access = {readShutter, sendShutter}, .unit = Number, .limits = {0, kShutterSpeeds.size() - 1.0},
     .traits = kPicture | SentAlways, .factory = {}, .flags = 0,
     .phone = {"PARAM_SHUTTER_VALUE", "shutterValue"}},
    {.setting = Brightness, .name = "brightness", .changed = "brightnessChanged",
     .access = level<&Standard::GetBrightnessRange, &Standard::SetBrightness>, .unit = Level,
     .traits = kLevel, .factory = 0.5, .flags = flag(1),
     .statistics = {"set_brightness"}, .phone = {"PARAM_BRIGHTNESS", "brightness"}},
    {.setting = Contrast, .name = "contrast", .changed = "contrastChanged",
     .access = level<&Standard::GetContrastRange, &Standard::SetContrast>, .unit = Level,
     .traits = kLevel, .factory = 0.5, .flags = flag(2),
     .statistics = {"set_contrast"}, .phone = {"PARAM_CONTRAST", "contrast"}},
    {.setting = Saturation, .name = "saturation", .changed = "saturationChanged",
     .access = level<&Standard::GetSaturationRange, &Standard::SetSaturation>, .unit = Level,
     .traits = kLevel, .factory = 0.5, .flags = flag(3),
     .statistics = {"set_saturation"}, .phone = {"PARAM_SATURATION", "satutation"}},
    {.setting = Sharpness, .name = "sharpening_level", .changed = "sharpeningLevelChanged",
     .access = level<&Standard::GetSharpnessRange, &Standard::SetSharpness>, .unit = Level,
     .traits = kLevel, .factory = 0.5, .flags = flag(4),
     .statistics = {"set_sharpness"}, .phone = {"PARAM_SHARPNESS", "sharpening"}},
    {.setting = AutoFocus, .name = "AF", .changed = "autoFocusCheckStateChanged",
     .access = standard<&Standard::GetAutoFocus, &Standard::EnableAutoFocus>,
     .traits = kFocus, .factory = 1, .flags = flag(10),
     .statistics = {"set_focus", kManualAuto}, .phone = {"PARAM_AUTO_FOCUS", "enableAutoFocus"}},
    {.setting = ManualFocus, .name = "Manual Focus", .changed = "manualFocusValueChanged",
     .access = standard<&Standard::GetFocusRange, &Standard::SetFocus>, .unit = Number,
     .traits = kFocus, .factory = {}, .flags = flag(11),
     .phone = {"PARAM_MANUAL_FOCUS_VALUE", "maualFocus"}},
    {.setting = AutoTracking, .name = "enable_auto_tracking", .changed = "enableAutoTrackingChanged",
     .access = switchOf<ExtendFunc::AutoTracking>,
     .traits = AdjustsCamera | KeptByFirstModel, .factory = 0, .flags = 0,
     .statistics = {"set_gimbal_auto_tracking"}, .phone = {"PARAM_AUTO_TRACK", "enableAutoTrack"}},
    {.setting = HorizontalCorrection, .name = "horizontal correction",
     .changed = "horizontalCorrectionCheckStateChanged",
     .access = ifAble<control<&Vendor::GetHorizontalCorrection, &Vendor::SetHorizontalCorrection>, Capability::HorizontalCorrection>,
     .traits = AdjustsCamera | KeptByFirstModel, .factory = 0, .flags = flag(26),
     .statistics = {"set_horizontal_lock"}, .needs = Capability::ExtendedSettings},
    {.setting = SingleTapTracking, .name = "enable_single_tap_tracking",
     .changed = "enableSingleTapTrackingChanged",
     .access = switchOf<ExtendFunc::SingleTapTracking>,
     .traits = AdjustsCamera | KeptByFirstModel, .factory = 1, .flags = 0,
     .phone = {"PARAM_SINGLE_TAPTRACKING", "enableSingleTapTracking"}},
    {.setting = UltimatePrivacy, .name = "ExtremePrivacy", .changed = "ultiPrivacyModeChanged",
     .access = switchOf<ExtendFunc::UltimatePrivacy>,
     .traits = AdjustsCamera | KeptByFirstModel, .factory = 0, .flags = flag(24),
     .statistics = {"set_microphone_off"}, .phone = {"PARAM_PRIVACY_MODE", "enablePrivacyMode"}},
    {.setting = AllGestures, .name = "enable all gestures", .changed = "enableAllGesturesChanged",
     .access = switchOf<ExtendFunc::AllGestures>,
     .traits = AdjustsCamera, .factory = 1, .flags = flag(15),
     .statistics = {"set_gesture"}, .phone = {"PARAM_GESTURE_TOTAL_SWITCH", "gestureEnabled"}},
    {.setting = PalmGesture, .name = "palm gesture", .changed = "useGesturePalmChanged",
     .access = gesture<1>,
     .traits = AdjustsCamera, .factory = 1, .flags = flag(12),
     .statistics = {"set_gesture_auto_tracking"},
     .phone = {"PARAM_GESTURE_PALM_SWITCH", "gesturePlamEnabled"}},
    {.setting = LGesture, .name = "L gesture", .changed = "useGestureLChanged",
     .access = gesture<2>,
     .traits = AdjustsCamera, .factory = 1, .flags = flag(12),
     .statistics = {"set_gesture_scale_up"}, .phone = {"PARAM_GESTURE_L_SWITCH", "gestureLEnabled"}},
    {.setting = VGesture, .name = "V gesture", .changed = "useGestureVChanged",
     .access = gesture<3>,
     .traits = AdjustsCamera, .factory = 1, .flags = flag(12),
     .statistics = {"set_gesture_whiteboard"}, .phone = {"PARAM_GESTURE_V_SWITCH", "gestureVEnabled"}},
    {.setting = OkGesture, .name = "OK gesture", .changed = "useGestureOKChanged",
     .access = gesture<0>,
     .traits = AdjustsCamera, .factory = 1, .flags = flag(12),
     .phone = {"PARAM_GESTURE_OK_SWITCH", "gestureOkEnabled"}},
    {.setting = RockGesture, .name = "rock gesture", .changed = "useGestureRockChanged",
     .access = gesture<4>,
     .traits = AdjustsCamera | KeptByFirstModel, .factory = 1, .flags = flag(12),
     .phone = {"PARAM_GESTURE_ROCK_SWITCH", "gestureRockEnabled"}},
    {.setting = AiZoom, .name = "ai zoom", .changed = "aiZoomCheckedChanged",
     .access = switchOf<ExtendFunc::AiZoom>,
     .traits = AdjustsCamera | UserLeavesPreset | CameraLeavesPreset, .factory = 0, .flags = flag(13),
     .statistics = {"set_smart_composition"},
     .phone = {"PARAM_COMPOSITION_STYLE_SWITCH", "compositionStyleEnabled"}},
    {.setting = Privacy, .name = "Privacy", .changed = "privacyModeChanged",
     .access = {nullptr, write<&Vendor::SetPrivacyMode>},
     .traits = KeptByFirstModel, .factory = 0, .flags = 0,
     .phone = {"PARAM_VIDEO_PRIVACY_MODE", "videoPrivacyMode"}},
    {.setting = TrackingSpeed, .name = "tracking speed", .changed = "trackingSpeedChanged",
     .access = control<&Vendor::GetTrackingSpeed, &Vendor::SetTrackingSpeed>, .unit = Number,
     .limits = {0, 2},
     .traits = AdjustsCamera | CameraLeavesPreset, .factory = 1, .flags = flag(14),
     .statistics = {"set_tracking_speed", kSpeeds}, .phone = {"PARAM_TRACK_SPEED", "trackSpeed"}},
    {.setting = AntiFlash, .name = "power line frequency", .changed = "antiFlashChanged",
     .access = {readAntiFlash, sendAntiFlash}, .unit = Number, .limits = {0, 3},
     .traits = AdjustsCamera | CameraLeavesPreset, .factory = 0, .flags = flag(8),
     .statistics = {"set_anti_flicker", kFrequencies}, .phone = {"PARAM_AUTI_FLICK", "antiFlicker"}},
    {.setting = Denoise, .name = "audio denoise", .changed = "audioDenoiseChanged",
     .access = control<&Vendor::GetAudioDenoise, &Vendor::SetAudioDenoise>,
     .factory = 1, .flags = 0},
    {.setting = CaptureMode, .name = "audio capture mode", .changed = "audioCaptureModeChanged",
     .access = control<&Vendor::GetAudioCaptureMode, &Vendor::SetAudioCaptureMode>, .unit = Number,
     .limits = {0, 2},
     .traits = UserLeavesPreset | KeptByFirstModel, .factory = 1, .flags = flag(16) | flag(30),
     .phone = {"PARAM_AUDIO_CAPTURE_MODE", "audioCaptureMode"}, .needs = Capability::AudioCaptureMode},
    {.setting = DirectionMode, .name = "audio direction mode", .changed = "audioDirectionModeChanged",
     .access = control<&Vendor::GetAudioDirectionMode, &Vendor::SetAudioDirectionMode>, .unit = Number,
     .limits = {0, 3},
     .traits = UserLeavesPreset, .factory = {}, .flags = flag(29),
     .phone = {"PARAM_AUDIO_MODE", "audioDirectionMode"}, .needs = Capability::SoundWall},
    {.setting = Composition, .name = "composition style", .changed = "compositionTypeChanged",
     .access = {readComposition, write<&Vendor::SetCompositionType>}, .unit = Number, .limits = {1, 3},
     .traits = AdjustsCamera | UserLeavesPreset | CameraLeavesPreset | AskingLeavesPreset, .factory = 1,
     .flags = flag(13),
     .phone = {"PARAM_COMPOSITION_STYLE", "compositionStyle"}},
    {.setting = Hdr, .name = "HDR", .changed = "hdrCheckedStateChanged",
     .access = switchOf<ExtendFunc::Hdr>,
     .traits = AdjustsCamera | UserLeavesPreset, .factory = 0, .flags = flag(20),
     .statistics = {"set_hdr"}, .phone = {"PARAM_HDR", "hdr"}},
    {.setting = Mirror, .name = "mirror", .changed = "mirrorCheckedChanged",
     .access = switchOf<ExtendFunc::Mirror>,
     .traits = AdjustsCamera, .factory = 0, .flags = flag(9),
     .statistics = {"set_horizontal_mirror"}, .phone = {"PARAM_MIRROR_HOR", "horizontallyMirror"}},
    {.setting = VerticalMirror, .name = "vertical mirror", .changed = "verticallyMirrorCheckedChanged",
     .access = switchOf<ExtendFunc::VerticalMirror>,
     .traits = AdjustsCamera | KeptByFirstModel, .factory = 0, .flags = flag(17),
     .statistics = {"set_vertical_mirror"}, .phone = {"PARAM_MIRROR_VER", "verticallyMirror"}},
    {.setting = ForcedVertical, .name = "forced vertical", .changed = "forcedVerticalChanged",
     .access = switchOf<ExtendFunc::ForcedVertical>,
     .traits = AdjustsCamera | ToldAlways | AskingAdjusts, .factory = 0, .flags = 0,
     .phone = {"PARAM_VER_SCREEN_LOCK", "verScreenLock"}},
    {.setting = SmartAdjustment, .name = "smart Adjustment", .changed = "smartAdjustmentCheckStateChanged",
     .access = ifAble<switchOf<ExtendFunc::SmartAdjustment>, Capability::SmartAdjustment>,
     .traits = AdjustsCamera, .factory = 0, .flags = 0,
     .statistics = {"set_smart_adjustment"}, .phone = {"PARAM_SMART_ADJUST", "enableSmartAdjust"}},
    {.setting = Roll, .name = "roll value", .changed = "rollChanged",
     .access = {readRoll, sendRoll, kInAllCameras}, .unit = Decimal, .limits = {-10, 10},
     .traits = AdjustsCamera, .factory = 0, .flags = 0,
     .phone = {"PARAM_FINE_TUNING", "funeTuningValue"}},
    {.setting = VerticalMode, .name = "vertical mode", .changed = "verticalModeChanged",
     .access = switchOf<ExtendFunc::VerticalMode>,
     .traits = AdjustsCamera | ToldAlways | AskingAdjusts, .factory = 0, .flags = flag(18),
     .statistics = {"set_portrait_spec"}, .phone = {"PARAM_VERTICAL_SCREEN", "enableVerticalScreen"}},
    {.setting = LowResolution, .name = "low resolution mode", .changed = "lowResolutionChanged",
     .access = switchOf<ExtendFunc::LowResolution>,
     .traits = AdjustsCamera | AskingAdjusts | KeptByFirstModel, .factory = 0, .flags = flag(19),
     .statistics = {"set_low_resolution_spec"}, .phone = {"PARAM_LOWER_RES", "enableLowerRes"}},
    {.setting = StartupParameters, .name = "startup params", .changed = "enableStartupParamsChanged",
     .access = switchOf<ExtendFunc::StartupParameters>, .factory = {}, .flags = 0,
     .phone = {"PARAM_SAVE_IMAGEPARAM_PRESET"}},
    {.setting = ForbiddenArea, .name = "track forbidden area", .changed = nullptr,
     .access = switchOf<ExtendFunc::TrackForbiddenArea>, .factory = {}, .flags = 0,
     .statistics = {"set_notracking_zone"}},
    // clang-format on
};

// Runs while compiling. rowOf() indexes the table without any check, so a misplaced row would
// silently give one setting the functions and names of another.
constexpr bool allInOrder() {
    for (std::size_t i = 0; i < std::size(kRows); ++i)
        if (kRows[i].setting != static_cast<CameraSetting>(i)) return false;
    // The loop sees only rows that exist; comparing with Count also catches settings left without
    // a row at the end.
    return std::size(kRows) == static_cast<std::size_t>(Count);
}
static_assert(allInOrder(), "each setting has its row, in the order of their names");

}  // namespace

std::optional<Reading> SettingRow::read(CameraAnswers& camera) const {
    std::optional<Reading> reading = access.read(camera);
    // Limits of the row win over those of the camera; with the default of 0 and 0 the camera's
    // stay. The value itself isn't clamped, so a reading may lie outside the limits that come with
    // it.
    if (reading && limits.least < limits.most) *reading = {reading->value, limits.least, limits.most};
    return reading;
}

// The span points into a constant that lasts as long as the program, so callers may keep it, and
// references to its rows.
std::span<const SettingRow> settingRows() {
    return kRows;
}

// Indexed by the value of Iso; the same list serves reading and sending, so a place means the same
// everywhere.
std::span<const int> isoValues() {
    return kIsoValues;
}

std::span<const int> shutterSpeeds() {
    return kShutterSpeeds;
}

// A number that the camera didn't list gives no reading, which differs from a switch that is off.
// An empty map, left by a failed question, therefore makes each of its switches unread.
static std::optional<Reading> readBit(const std::map<int, bool>& bits, int number) {
    const auto bit = bits.find(number);
    return bit != bits.end() ? std::optional(Reading{.value = bit->second ? 1.0 : 0.0}) : std::nullopt;
}

// The answer is a snapshot: after a switch was sent, or changed in the camera, forget() must come
// before the next read, or the old state is told again.
std::optional<Reading> CameraAnswers::function(ExtendFunc function) {
    // emplace() puts an empty map in place before the camera is asked, and the result of the call
    // isn't looked at. So a failure is remembered as well, and a camera that doesn't answer isn't
    // asked again for each switch in turn.
    if (!functions_) link_->vendor->GetExtendFuncStatus(functions_.emplace());
    return readBit(*functions_, static_cast<int>(function));
}

// Works like function(), with a map of its own, so reading gestures doesn't fetch the other
// switches, nor the reverse.
std::optional<Reading> CameraAnswers::gesture(int number) {
    if (!gestures_) link_->vendor->GetGestureStatus(gestures_.emplace());
    return readBit(*gestures_, number);
}

}  // namespace Webcam
