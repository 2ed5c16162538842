/*
 * Ends the use of a preset once the camera's zoom or mode no longer fits it, and asks for the
 * preset to wake in when the camera wakes. A zoom report only starts a timer, and the zoom is
 * compared when that has run out. A mode report first feeds the wake watch and is then held
 * against the preset's stored mode. wasReady_ carries the readiness of one mode report over to the
 * next and to the zoom reports between them.
 */
#include "desktop/camera_controls/presets/preset_reactions.h"

#include "desktop/camera/camera_korva.h"
#include "desktop/camera/device/camera_reports.h"
#include "desktop/camera/motion/pan_tilt_zoom.h"
#include "desktop/camera_controls/presets/preset_scene_manager.h"
#include "desktop/common/log.h"

namespace Webcam {
namespace {

using namespace std::chrono_literals;

constexpr auto kZoomSettles = 1s;
constexpr int kZoomDrift = 3;     ///< In per cent: so far a camera may miss a preset's zoom.
constexpr int kZoomRounding = 5;  ///< The program zooms in steps of ten.

/// The camera is on its way to a preset, so zoom and mode are not yet what they will be.
bool isUnderWay(const uvc::VideoModeAuxiliaryData& report) {
    return report.flag_bit13;
}

/// The camera is awake and takes a preset.
bool isReady(const uvc::VideoModeAuxiliaryData& report) {
    return report.flag_bit15;
}

}  // namespace

PresetReactions::PresetReactions(PresetSceneManager& presets) : presets_(presets) {
    zoomTimer_.setSingleShot(true);
    zoomTimer_.setInterval(kZoomSettles);
    zoomTimer_.callOnTimeout(this, &PresetReactions::compareZoom);
    connect(&presets, &PresetSceneManager::curItemChanged, &zoomTimer_, &QTimer::stop);
    // From here until the preset's mode has been seen once, a differing mode doesn't end its use.
    connect(&presets, &PresetSceneManager::presetApplied, this, [this] { arrived_ = false; });
}

void PresetReactions::setCamera(std::shared_ptr<CameraKorva> camera) {
    camera_.replace(camera, *this);
    // What was noted of the old camera must not count for the new one, least of all a comparison
    // still waiting.
    zoomTimer_.stop();
    watch_ = {};
    arrived_ = true;
    wasReady_ = false;
    if (!camera) return;
    connect(camera.get(), &CameraKorva::videoAuxdataChanged, this, &PresetReactions::onVideoModeChanged);
    connect(camera.get(), &CameraKorva::appZoomChanged, this, &PresetReactions::onAppZoomChanged);
    connect(camera.get(), &CameraKorva::cameraZoomChanged, this, &PresetReactions::onCameraZoomChanged);
}

void PresetReactions::onAppZoomChanged(int zoom, VideoMode mode, bool ai_zoom_checked) {
    const PresetSceneInfo& preset = presets_.presetInUse();
    const bool zoomsItself = mode == VideoMode::WhiteBoard || mode == VideoMode::AutoTracking ||
                             (mode == VideoMode::AutoFraming && ai_zoom_checked);
    // With a preset zoom of 150, asking for 145 to 155 keeps it in use and 156 ends it.
    const bool isPresets = std::abs(zoom - preset.ptz_info.zoom) <= kZoomRounding;
    // Also while the camera is on its way to the preset: this isn't its report, but what was asked of it.
    if (preset.valid && !isPresets && !zoomsItself) presets_.setCurItem(PresetList::kNone);
}

void PresetReactions::onCameraZoomChanged(int, VideoMode mode, bool ai_zoom_checked, bool auto_framing_mode,
                                          const Report& aux_data) {
    const PresetSceneInfo& preset = presets_.presetInUse();
    if (presets_.applying() || !preset.valid || isUnderWay(aux_data) || !wasReady_) return;
    const bool zoomsItself = mode == VideoMode::WhiteBoard ||
                             ((mode == VideoMode::AutoTracking || auto_framing_mode) && ai_zoom_checked);
    // Cleared first, so that a report from a camera that zooms by itself also voids an earlier
    // expectation. The timer still runs out, but compareZoom then has nothing to compare.
    expectedZoom_.reset();
    if (isReady(aux_data) && !zoomsItself) expectedZoom_ = preset.ptz_info.zoom;
    // Starting it again begins the second anew, so many small zoom steps lead to one comparison
    // after the last.
    zoomTimer_.start();
}

void PresetReactions::compareZoom() {
    const auto camera = camera_.lock();
    if (!camera || !expectedZoom_) return;
    // Reads the zoom as it is now, not as reported. If 200 is expected, 197 to 203 passes and 204
    // ends the use.
    const int zoom = camera->ptz().zoomPercent();
    if (std::abs(zoom - *expectedZoom_) <= kZoomDrift) return;
    LOG_I() << "zoom compare timer timeout, zoom: " << zoom << ", preset_zoom: " << *expectedZoom_;
    leavePreset();
}

void PresetReactions::onVideoModeChanged(VideoMode mode, const Report& aux_data) {
    const auto camera = camera_.lock();
    if (!camera) return;
    // Taken before the wake handling, which may select another preset. Differing ids below show
    // that it did.
    const int inUse = presets_.getSelectId();
    if (camera->supportFirmwarePreset()) updateDefaultPresetRecoverState(*camera, aux_data);
    wasReady_ = isReady(aux_data);
    const PresetSceneInfo& preset = presets_.presetInUse();
    // The report is older than the preset to which the camera is on its way.
    if (preset.id != inUse || presets_.applying()) return;
    const VideoMode stored = preset.ptz_info.video_mode;
    // A preset stored in smart whiteboard mode is thus kept by a report of Normal.
    const VideoMode expected = stored == VideoMode::SmartWhiteBoard ? VideoMode::Normal : stored;
    if (mode == expected) arrived_ = true;
    if (preset.valid && arrived_ && mode != expected && !isUnderWay(aux_data)) leavePreset();
}

void PresetReactions::updateDefaultPresetRecoverState(CameraKorva& camera, const Report& aux_data) {
    // Comes before the watch hears of this report, so what is noted below counts for a later one
    // at the earliest.
    if (isReady(aux_data)) UserDefaultPresetScene();
    if (!camera.can(Capability::TellsOfSleep)) {
        // Waking is inferred from the change to ready. After setCamera wasReady_ is false, so the
        // first ready report counts too.
        if (isReady(aux_data) && !wasReady_) watch_.noteWaking();
        return;
    }
    const auto& status = camera.reports().status();
    if (!status) {
        LOG_W() << "failed to get device status when updating preset recover state";
        return;
    }
    const bool heard = camera.can(Capability::AwakeForSound) && aux_data.uac_streaming;
    watch_.noteInUse(status->streaming || heard, platform::clock::now());
}

void PresetReactions::UserDefaultPresetScene() {
    if (!watch_.takeTurn()) return;
    LOG_I() << "UserDefaultPresetScene";
    const int id = presets_.presetToWakeIn();
    LOG_I() << "UserDefaultPresetScene: " << id;
    if (id == PresetList::kNone) return;
    presets_.use(id);
    LOG_I() << "use default preset scene id:" << id;
}

void PresetReactions::leavePreset() {
    if (const auto camera = camera_.lock()) emit camera->presetSceneCancelSelected();
}

}  // namespace Webcam
