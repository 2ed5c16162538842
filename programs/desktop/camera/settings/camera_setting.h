#pragma once

namespace Webcam {

/// The settings that a camera keeps, in the order in which a reset puts them back. What there is to know of
/// each stands in its row in setting_rows.cpp.
enum class CameraSetting {
    // The picture
    AutoWhiteBalance,
    WhiteBalance,
    AutoExposure,
    Compensation,
    Iso,
    Shutter,
    Brightness,
    Contrast,
    Saturation,
    Sharpness,
    AutoFocus,
    ManualFocus,

    AutoTracking,
    HorizontalCorrection,
    SingleTapTracking,
    UltimatePrivacy,
    AllGestures,
    PalmGesture,
    LGesture,
    VGesture,
    OkGesture,
    RockGesture,
    AiZoom,
    Privacy,
    TrackingSpeed,
    AntiFlash,
    Denoise,
    CaptureMode,
    DirectionMode,
    Composition,
    Hdr,
    Mirror,
    VerticalMirror,
    ForcedVertical,
    SmartAdjustment,
    Roll,
    VerticalMode,
    LowResolution,
    StartupParameters,
    ForbiddenArea,

    Count  ///< No setting: it stays at the end.
};

}  // namespace Webcam
