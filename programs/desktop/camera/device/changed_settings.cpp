#include "desktop/camera/device/changed_settings.h"

#include <algorithm>

#include "desktop/camera/camera_korva.h"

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

ChangedSettings::ChangedSettings(CameraKorva& camera) : camera_(camera) {
    since_preset_list_.start();
    since_project_file_.start();
}

void ChangedSettings::take(const Flags& changed) {
    if (!camera_.initialized() || skip_next_.exchange(false)) return;
    const auto flagged = [&](int group) { return changed[group]; };

    std::map<int, bool> functions;
    if (std::ranges::any_of(kFunctions, flagged) && !camera_.link().vendor->GetExtendFuncStatus(functions))
        return;
    // A question without an answer ends the pass: the camera flags again what wasn't read.
    for (const int group : kOrder) {
        if (flagged(group) && !reread(group, changed, functions)) return;
    }
}

bool ChangedSettings::reread(int group, const Flags& changed, const std::map<int, bool>& functions) {
    CameraSwitches& switches = camera_.switches();
    const auto takeOver = [&](ExtendFunc function) {
        switches.takeOver(function, functions);
        return true;
    };
    switch (group) {
        case kAntiFlash:
            return switches.rereadAntiFlash();
        case kAiZoom:
            if (switches.takeOver(ExtendFunc::AiZoom, functions)) emit camera_.presetSceneCancelSelected();
            return switches.rereadCompositionType();
        case kTrackingSpeed:
            return switches.rereadTrackingSpeed();
        case kGestures:
            return switches.rereadGestures();
        case kHorizontalCorrection:
            return switches.rereadHorizontalCorrection();
        case kMirror:
            return takeOver(ExtendFunc::Mirror);
        case kAllGestures:
            return takeOver(ExtendFunc::AllGestures);
        case kVerticalMirror:
            return takeOver(ExtendFunc::VerticalMirror);
        case kVerticalMode:
            return takeOver(ExtendFunc::VerticalMode);
        case kLowResolution:
            return takeOver(ExtendFunc::LowResolution);
        case kHdr:
            return takeOver(ExtendFunc::Hdr);
        case kUltimatePrivacy:
            return takeOver(ExtendFunc::UltimatePrivacy);
        case kAudioCaptureMode:
            camera_.sound().rereadCaptureMode();
            return true;
        case kNewAudioCaptureMode:
            if (camera_.supportAudioCaptureMode()) camera_.sound().rereadCaptureMode();
            return true;
        case kAudioDirectionMode:
            if (camera_.supportSoundWall()) camera_.sound().UpdateAudioDirectionMode();
            return true;
        case kPresetList:
            return reloadPresets(since_preset_list_) && markCurrentPreset();
        case kCurrentPreset:
            return markCurrentPreset();
        case kProjectFile:
            return changed[kPresetList] || reloadPresets(since_project_file_);
        default:
            return camera_.picture().reread(static_cast<CameraPicture::Group>(group));
    }
}

/// At most once in 3 seconds: the camera flags a list while it still works on it.
bool ChangedSettings::reloadPresets(QElapsedTimer& last) {
    if (!last.hasExpired(3000)) return false;
    last.start();
    camera_.presets().ReloadProjectFile(false);
    return true;
}

bool ChangedSettings::markCurrentPreset() {
    std::int32_t id = -1;
    if (!camera_.link().vendor->GetCurrentPresetId(id)) return false;
    emit camera_.presetSceneUseRequested(id, false);
    return true;
}

}  // namespace Webcam
