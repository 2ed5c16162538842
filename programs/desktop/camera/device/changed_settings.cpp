#include "desktop/camera/device/changed_settings.h"

#include <algorithm>

#include "desktop/camera/device/camera_switches.h"
#include "desktop/camera/picture/camera_picture.h"
#include "desktop/camera/presets/camera_presets.h"
#include "desktop/camera/sound/camera_sound.h"

namespace Webcam {

using uvc::ExtendFunc;

namespace {

/// Groups of settings, by their flag in the camera's report. CameraPicture::Group has those of the picture.
enum Group {
    kAntiFlash = 8,
    kMirror = 9,
    kGestures = 12,
    kAiZoom = 13,
    kTrackingSpeed = 14,
    kAllGestures = 15,
    kAudioCaptureMode = 16,
    kVerticalMirror = 17,
    kVerticalMode = 18,
    kLowResolution = 19,
    kHdr = 20,
    kPresetList = 21,
    kCurrentPreset = 22,
    kUltimatePrivacy = 24,
    kHorizontalCorrection = 26,
    kProjectFile = 28,
    kAudioDirectionMode = 29,
    kNewAudioCaptureMode = 30,
};

/// The order in which they are read. Groups that aren't here mean nothing to the program.
constexpr int kOrder[] = {CameraPicture::WhiteBalance,
                          CameraPicture::Exposure,
                          CameraPicture::Compensation,
                          CameraPicture::Brightness,
                          CameraPicture::Contrast,
                          CameraPicture::Saturation,
                          CameraPicture::Sharpness,
                          CameraPicture::Iso,
                          kAntiFlash,
                          CameraPicture::Focus,
                          CameraPicture::ManualFocus,
                          kAiZoom,
                          kTrackingSpeed,
                          kAllGestures,
                          kAudioCaptureMode,
                          kMirror,
                          kVerticalMirror,
                          kVerticalMode,
                          kLowResolution,
                          kHdr,
                          kHorizontalCorrection,
                          kUltimatePrivacy,
                          kPresetList,
                          kCurrentPreset,
                          kProjectFile,
                          kGestures,
                          kNewAudioCaptureMode,
                          kAudioDirectionMode};

/// Switches that share one word in the camera.
constexpr int kFunctions[] = {kMirror,       kAiZoom,        kAllGestures, kVerticalMirror,
                              kVerticalMode, kLowResolution, kHdr,         kUltimatePrivacy};

}  // namespace

ChangedSettings::ChangedSettings(const CameraLink& link, CameraPicture& picture, CameraSwitches& switches,
                                 CameraSound& sound, CameraPresets& presets)
    : CameraPart(link), picture_(picture), switches_(switches), sound_(sound), presets_(presets) {
    sincePresetList_.start();
    sinceProjectFile_.start();
}

void ChangedSettings::take(const Flags& changed) {
    if (skipNext_.exchange(false)) return;
    const auto flagged = [&](int group) { return changed[group]; };

    std::map<int, bool> functions;
    if (std::ranges::any_of(kFunctions, flagged) && !link_.vendor->GetExtendFuncStatus(functions)) return;
    // A question without an answer ends the pass: the camera flags again what wasn't read.
    for (const int group : kOrder) {
        if (flagged(group) && !reread(group, changed, functions)) return;
    }
}

bool ChangedSettings::reread(int group, const Flags& changed, const std::map<int, bool>& functions) {
    const auto takeFunction = [&](ExtendFunc function) {
        switches_.takeFunction(function, functions);
        return true;
    };
    switch (group) {
        case kAntiFlash:
            return switches_.rereadAntiFlash();
        case kAiZoom:
            if (switches_.takeFunction(ExtendFunc::AiZoom, functions)) emit presetLeft();
            return switches_.rereadCompositionType();
        case kTrackingSpeed:
            return switches_.rereadTrackingSpeed();
        case kGestures:
            return switches_.rereadGestures();
        case kHorizontalCorrection:
            return switches_.rereadHorizontalCorrection();
        case kMirror:
            return takeFunction(ExtendFunc::Mirror);
        case kAllGestures:
            return takeFunction(ExtendFunc::AllGestures);
        case kVerticalMirror:
            return takeFunction(ExtendFunc::VerticalMirror);
        case kVerticalMode:
            return takeFunction(ExtendFunc::VerticalMode);
        case kLowResolution:
            return takeFunction(ExtendFunc::LowResolution);
        case kHdr:
            return takeFunction(ExtendFunc::Hdr);
        case kUltimatePrivacy:
            return takeFunction(ExtendFunc::UltimatePrivacy);
        case kAudioCaptureMode:
            sound_.rereadCaptureMode();
            return true;
        case kNewAudioCaptureMode:
            if (link_.can(Capability::AudioCaptureMode)) sound_.rereadCaptureMode();
            return true;
        case kAudioDirectionMode:
            if (link_.can(Capability::SoundWall)) sound_.UpdateAudioDirectionMode();
            return true;
        case kPresetList:
            return reloadPresets(sincePresetList_) && markCurrentPreset();
        case kCurrentPreset:
            return markCurrentPreset();
        case kProjectFile:
            return changed[kPresetList] || reloadPresets(sinceProjectFile_);
        default:
            return picture_.reread(static_cast<CameraPicture::Group>(group));
    }
}

/// At most once in 3 seconds: the camera flags a list while it still works on it.
bool ChangedSettings::reloadPresets(QElapsedTimer& last) {
    if (!last.hasExpired(3000)) return false;
    last.start();
    presets_.ReloadProjectFile(false);
    return true;
}

bool ChangedSettings::markCurrentPreset() {
    std::int32_t id = -1;
    if (!link_.vendor->GetCurrentPresetId(id)) return false;
    emit currentPresetChanged(id);
    return true;
}

}  // namespace Webcam

#include "moc_changed_settings.cpp"
