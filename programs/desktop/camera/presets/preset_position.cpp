/*
 * Reads where the camera points into a PTZInfo, stores it in one of the camera's slots if it has
 * them, and moves the camera back there later. There are two ways to do it: separate commands for
 * pan, tilt, roll and zoom, or one command that carries the mode along with the position.
 * movesStepByStep() makes that choice for reading as well as for moving, and the two must agree,
 * because the angles are in other units and crossed in the first way. What the program believes of
 * mode and zoom is brought in line as part of the move.
 */
#include <algorithm>
#include <cmath>

#include "desktop/camera/camera_korva.h"
#include "desktop/common/log.h"
#include "uvc/firmware_version.h"

namespace Webcam {

using uvc::VideoModeAuxiliaryData;

namespace {

/// A step of the first model's own position in the unit of its presets.
constexpr int kStepsOfFirstModel = 360;

/// The smart whiteboard is a mode that the program sets up; the camera itself is in its normal one.
VideoMode restorable(int mode) {
    const auto video_mode = static_cast<VideoMode>(mode);
    return video_mode == VideoMode::SmartWhiteBoard ? VideoMode::Normal : video_mode;
}

/// Files have positions above the middle as negative numbers.
std::uint16_t hostPosition(double units) {
    // fmod keeps the sign, so negative results are lifted by 65536: -16385 becomes 49151, 65636
    // becomes 100, and 300.7 loses its fraction.
    const double wrapped = std::fmod(units, 65536);
    return static_cast<std::uint16_t>(wrapped < 0 ? wrapped + 65536 : wrapped);
}

}  // namespace

// Both conditions count: an Ostrel for which the version check comes out true is moved with one
// command, like the other models.
bool CameraPresets::movesStepByStep() const {
    return camera_.isOstrel() && !uvc::CompareFirmwareVersion(camera_.version().toStdString());
}

// Remembering

std::optional<PTZInfo> CameraPresets::AddCurrentPTZInfo(int id, const QString& name) {
    std::optional<PTZInfo> position = movesStepByStep() ? readPosition() : readPositionWithMode();
    // Without a position nothing is stored in the camera either.
    if (!position) return std::nullopt;
    if (camera_.whiteBoardMode()) {
        const std::vector<std::uint8_t>& data = camera_.modes().whiteboardData();
        // Copies no more than the shorter of the two holds; the rest of the preset's field stays
        // as it was.
        std::copy_n(data.begin(), std::min(data.size(), position->whiteboard_extend.size()),
                    position->whiteboard_extend.begin());
    }
    if (camera_.deskViewMode()) position->host_pitch = camera_.ptz().hostPitch();
    // If the camera refuses to store it, the position is still returned and good for the file; it
    // only lacks the slot's number.
    if (camera_.supportFirmwarePreset() && storeInCamera(id, name, *position)) {
        position->firmware_preset_id = id;
    }
    return position;
}

/// Pan and tilt come back crossed, and go out so again: files out there have them like that.
std::optional<PTZInfo> CameraPresets::readPosition() const {
    std::int32_t pan = 0;
    std::int32_t tilt = 0;
    if (!camera_.link().vendor->GetPanTiltAbsolute(pan, tilt)) {
        LOG_E() << "faile to get pan tilt absolute value from uvc_extend";
        return std::nullopt;
    }
    PTZInfo position;
    // Roll is asked for in the overhead shot alone; in other modes the field keeps its default.
    if (camera_.overheadShotMode() && !camera_.link().standard->GetRoll(position.roll)) {
        LOG_E() << "failed to get roll absolute value from uvc";
        return std::nullopt;
    }
    position.video_mode = static_cast<int>(restorable(camera_.videoMode()));
    // Whole division drops the remainder: a tilt of 3725 is kept as 10 and goes back as 3600.
    position.yaw = tilt / kStepsOfFirstModel;
    position.pitch = pan / kStepsOfFirstModel;
    position.zoom = camera_.ptz().zoomPercent();
    return position;
}

std::optional<PTZInfo> CameraPresets::readPositionWithMode() const {
    std::int32_t mode = 0;
    VideoModeAuxiliaryData report;
    if (!camera_.link().vendor->GetVideoMode(mode, report)) {
        LOG_E() << "faile to get video mode from uvc_extend";
        return std::nullopt;
    }
    PTZInfo position;
    position.video_mode = static_cast<int>(restorable(mode));
    // Host cameras are placed by host_x and host_y, so their yaw is left at its default;
    // moveWithMode() makes the same distinction.
    if (camera_.isHostCamera()) {
        position.host_ptzx = report.host_x;
        position.host_ptzy = report.host_y;
    } else {
        position.yaw = report.yaw;
    }
    position.pitch = report.pitch;
    position.roll = report.roll;
    // Where the camera picks the zoom itself, the reported one is only momentary. It is kept as 0,
    // which moveWithMode() doesn't take over as the program's zoom.
    const bool zooms_itself =
        camera_.whiteBoardMode() || (camera_.autoTrackingMode() && camera_.aiZoomChecked());
    position.zoom = zooms_itself ? 0 : report.zoom;
    return position;
}

// Writes the position into the slot with the preset's id, marked as in use. The window's place
// goes out as a fraction of 65535: -16385 is first wrapped to 49151 and then sent as about 0.75.
// The host pitch is 0 except for the desk view.
bool CameraPresets::storeInCamera(int id, const QString& name, const PTZInfo& position) {
    const bool desk_view = position.video_mode == static_cast<int>(VideoMode::DeskView);
    return camera_.link().vendor->SetPresetInfo(
        {.index = static_cast<std::uint8_t>(id),
         .mode = position.video_mode,
         .operation = true,
         .name = name.toStdString(),
         .whiteboard_data = position.whiteboard_extend,
         .zoom = static_cast<std::int16_t>(position.zoom),
         .yaw = position.yaw,
         .pitch = position.pitch,
         .roll = position.roll,
         .host_x = static_cast<float>(hostPosition(position.host_ptzx)) / 65535,
         .host_y = static_cast<float>(hostPosition(position.host_ptzy)) / 65535,
         .hostpitch = static_cast<std::int16_t>(desk_view ? position.host_pitch : 0)});
}

// Overwrites the slot with an entry that gives just its index and a zoom of 100, leaving the other
// fields at their defaults. False means that the camera keeps no presets or refused.
bool CameraPresets::DeletePTZInfo(int id) {
    if (!camera_.supportFirmwarePreset()) return false;
    const bool deleted =
        camera_.link().vendor->SetPresetInfo({.index = static_cast<std::uint8_t>(id), .zoom = 100});
    if (!deleted) LOG_E() << "failed to set preset status, id: " << id;
    return deleted;
}

// Going back

void CameraPresets::UsePTZInfo(const PTZInfo& position) {
    // Comes before every check, so that a move still waiting from an earlier call can't follow
    // this one, even if this one is refused for privacy.
    after_overhead_shot_.stop();
    if (camera_.privacyModeChecked()) {
        emit camera_.popupPrivacyConfirmation(0);
        return;
    }
    camera_.people().stopLooking();
    if (!movesStepByStep()) return moveWithMode(position);
    if (!camera_.overheadShotMode() || restorable(position.video_mode) == VideoMode::OverheadShot) {
        return moveStepByStep(position);
    }
    // It doesn't move before it has left this mode.
    camera_.modes().send(VideoMode::Normal);
    // Put in place before the wait starts. A newer call stops the wait first and so replaces this
    // position.
    next_position_ = position;
    after_overhead_shot_.start();
}

void CameraPresets::moveStepByStep(const PTZInfo& position) {
    VideoModes& modes = camera_.modes();
    const VideoMode mode = restorable(position.video_mode);
    // Compared before anything is sent, since the commands below may change the mode.
    const bool other_mode = modes.mode() != mode;
    if (other_mode) modes.setTrigger(CameraKorva::Preset);
    // The whiteboard is described by its data alone, so no pan, tilt or zoom follows.
    if (mode == VideoMode::WhiteBoard) {
        const auto& data = position.whiteboard_extend;
        return modes.send(mode, {data.begin(), data.end()});
    }

    // Pitch goes out as pan and yaw as tilt, undoing the crossing in readPosition(). Both must
    // change together, or stored presets would point elsewhere.
    camera_.monitor().SetPanTilt(position.pitch * kStepsOfFirstModel, position.yaw * kStepsOfFirstModel);
    VideoModeAuxiliaryData data;
    // Here the zoom travels with the mode, so the method ends without setting it separately.
    if (mode == VideoMode::OverheadShot) {
        camera_.monitor().SetRoll(position.roll);
        data.zoom = static_cast<std::int16_t>(position.zoom);
        return camera_.monitor().SetPresetPositionParams(mode, data);
    }
    if (mode != VideoMode::AutoTracking) {
        data.zoom = -1;  // Set by itself, below.
        camera_.monitor().SetPresetPositionParams(mode, data);
    } else if (other_mode) {
        LOG_I() << "enter track from preset position";
        modes.autoTrackClicked(CameraKorva::Preset);
    }
    // Told before the zoom is set, while zoomPercent() still gives the old value. The percentage
    // is then divided: 150 becomes 1.5.
    camera_.events().zoomed("preset", camera_.ptz().zoomPercent(), position.zoom);
    camera_.ptz().setZoom(position.zoom / 100.0);
}

void CameraPresets::moveWithMode(const PTZInfo& position) {
    const VideoMode mode = restorable(position.video_mode);
    if (mode == VideoMode::DeskView && camera_.preview().vertical) {
        LOG_I() << "can`t use deskview on vertical resolution!!!";
        return;
    }
    VideoModeAuxiliaryData data;
    data.whiteboard_extend_data.assign(position.whiteboard_extend.begin(), position.whiteboard_extend.end());
    if (camera_.isHostCamera()) {
        data.host_x = hostPosition(position.host_ptzx);
        data.host_y = hostPosition(position.host_ptzy);
    } else {
        data.yaw = position.yaw;
    }
    data.pitch = position.pitch;
    data.roll = position.roll;
    if (mode == VideoMode::DeskView) data.hostpitch = static_cast<std::int16_t>(position.host_pitch);
    // For the whiteboard the zoom stays at its default and isn't taken from the preset.
    if (mode != VideoMode::WhiteBoard) data.zoom = static_cast<std::int16_t>(position.zoom);
    // Everything below changes what the program believes, so it waits until the camera has
    // accepted the command.
    if (!camera_.link().vendor->SetVideoMode(static_cast<int>(mode), data)) {
        LOG_E() << "failed to set video mode: " << position.video_mode;
        return;
    }
    camera_.monitor().modeWasChanged();
    LOG_I() << "use ptz, p: " << data.pitch << ", t: " << data.yaw << ", z: " << data.zoom
            << ", roll: " << data.roll << ", video mode: " << static_cast<int>(mode);

    // Read before assumeZoom() replaces it; the event needs the value from before and the one from
    // after.
    const int zoom_before = camera_.ptz().zoomPercent();
    if (data.zoom != 0) camera_.ptz().assumeZoom(data.zoom);
    camera_.events().zoomed("preset", zoom_before, camera_.ptz().zoomPercent());
    entered(mode, position);
    // Names the preset in use only after the move. A refusal is just logged, because the camera
    // has already moved.
    if (camera_.supportFirmwarePreset() &&
        !camera_.link().vendor->SetCurrentPresetId(position.firmware_preset_id)) {
        LOG_E() << "goto preset failed, id: " << position.firmware_preset_id;
    }
}

/// The mode itself is taken from the camera's next report.
void CameraPresets::entered(VideoMode mode, const PTZInfo& position) {
    VideoModes& modes = camera_.modes();
    modes.setTrigger(CameraKorva::Preset);
    if (mode == VideoMode::DeskView) {
        camera_.ptz().hostPitchReported(static_cast<float>(position.host_pitch));
        modes.cancelTrackStart();
    }
    // The rest concerns the two modes that follow people. Which of them it was is kept as the
    // default track mode, true for framing, while the mode itself is assumed to be normal.
    if (mode != VideoMode::AutoTracking && mode != VideoMode::AutoFraming) return;
    modes.setDefaultTrackMode(mode == VideoMode::AutoFraming);
    if (camera_.specSceneMode() && !camera_.overheadShotMode()) emit camera_.resumeApplyEffect();
    modes.assume(VideoMode::Normal);
    if (mode == VideoMode::AutoTracking) camera_.monitor().SetCheckTrack(true);
}

CameraPresets::ZoomState CameraPresets::GetZoomState() const {
    return {camera_.aiZoomChecked(), camera_.compositionType()};
}

// Puts back the pair that GetZoomState() took, the composition before the AI zoom.
void CameraPresets::ApplyZoomState(const ZoomState& zoom) {
    camera_.switches().setCompositionType(zoom.composition_type, true);
    camera_.switches().setAiZoom(zoom.ai_zoom, false, true);
}

}  // namespace Webcam
