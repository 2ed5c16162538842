#include "desktop/camera/presets/preset_positions.h"

#include <algorithm>
#include <cmath>

#include "desktop/camera/device/camera_monitor.h"
#include "desktop/camera/device/camera_switches.h"
#include "desktop/camera/motion/mode_buttons.h"
#include "desktop/camera/motion/pan_tilt_zoom.h"
#include "desktop/camera/motion/person_selection.h"
#include "desktop/camera/motion/video_modes.h"
#include "desktop/common/log.h"

namespace Webcam {

using uvc::VideoModeAuxiliaryData;

namespace {

/// A step of the first model's own position in the unit of its presets.
constexpr int kStepsOfFirstModel = 360;

/// The smart whiteboard is a mode that the program sets up; the camera itself is in its normal one.
VideoMode restorable(VideoMode mode) {
    return mode == VideoMode::SmartWhiteBoard ? VideoMode::Normal : mode;
}

/// Files have positions above the middle as negative numbers.
std::uint16_t hostPosition(double units) {
    const double wrapped = std::fmod(units, 65536);
    return static_cast<std::uint16_t>(wrapped < 0 ? wrapped + 65536 : wrapped);
}

}  // namespace

PresetPositions::PresetPositions(const CameraLink& link, const CameraSituation& situation, const Parts& parts)
    : CameraPart(link),
      situation_(situation),
      monitor_(parts.monitor),
      switches_(parts.switches),
      modes_(parts.modes),
      ptz_(parts.ptz),
      people_(parts.people),
      buttons_(parts.buttons) {
    afterOverheadShot_.setSingleShot(true);
    afterOverheadShot_.setInterval(std::chrono::milliseconds(500));
    afterOverheadShot_.callOnTimeout(this, [this] { moveStepByStep(nextPosition_); });
}

// Remembering

std::optional<PTZInfo> PresetPositions::AddCurrentPTZInfo(int id, const QString& name) {
    std::optional<PTZInfo> position =
        link_.can(Capability::PositionWithMode) ? readPositionWithMode() : readPosition();
    if (!position) return std::nullopt;
    if (modes_.mode() == VideoMode::WhiteBoard) {
        const std::vector<std::uint8_t>& data = modes_.whiteboardData();
        std::copy_n(data.begin(), std::min(data.size(), position->whiteboard_extend.size()),
                    position->whiteboard_extend.begin());
    }
    if (modes_.mode() == VideoMode::DeskView) position->host_pitch = ptz_.hostPitch();
    if (link_.can(Capability::FirmwarePreset) && storeInCamera(id, name, *position)) {
        position->firmware_preset_id = id;
    }
    return position;
}

/// Pan and tilt come back crossed, and go out so again: files out there have them like that.
std::optional<PTZInfo> PresetPositions::readPosition() const {
    std::int32_t pan = 0;
    std::int32_t tilt = 0;
    if (!link_.vendor->GetPanTiltAbsolute(pan, tilt)) {
        LOG_E() << "faile to get pan tilt absolute value from uvc_extend";
        return std::nullopt;
    }
    PTZInfo position;
    if (modes_.mode() == VideoMode::OverheadShot && !link_.standard->GetRoll(position.roll)) {
        LOG_E() << "failed to get roll absolute value from uvc";
        return std::nullopt;
    }
    position.video_mode = restorable(modes_.mode());
    position.yaw = tilt / kStepsOfFirstModel;
    position.pitch = pan / kStepsOfFirstModel;
    position.zoom = ptz_.zoomPercent();
    return position;
}

std::optional<PTZInfo> PresetPositions::readPositionWithMode() const {
    const std::optional<ModeReport> answer = link_.readMode();
    if (!answer) return std::nullopt;
    const VideoMode mode = answer->mode;
    const VideoModeAuxiliaryData& report = answer->data;
    PTZInfo position;
    position.video_mode = restorable(mode);
    if (link_.can(Capability::MovableWindow)) {
        position.host_ptzx = report.host_x;
        position.host_ptzy = report.host_y;
    } else {
        position.yaw = report.yaw;
    }
    position.pitch = report.pitch;
    position.roll = report.roll;
    const bool zoomsItself =
        modes_.mode() == VideoMode::WhiteBoard ||
        (modes_.mode() == VideoMode::AutoTracking && switches_.on(uvc::ExtendFunc::AiZoom));
    position.zoom = zoomsItself ? 0 : report.zoom;
    return position;
}

bool PresetPositions::storeInCamera(int id, const QString& name, const PTZInfo& position) {
    const bool deskView = position.video_mode == VideoMode::DeskView;
    return link_.vendor->SetPresetInfo(
        {.index = static_cast<std::uint8_t>(id),
         .mode = static_cast<std::int32_t>(position.video_mode),
         .operation = true,
         .name = name.toStdString(),
         .whiteboard_data = position.whiteboard_extend,
         .zoom = static_cast<std::int16_t>(position.zoom),
         .yaw = position.yaw,
         .pitch = position.pitch,
         .roll = position.roll,
         .host_x = static_cast<float>(hostPosition(position.host_ptzx)) / 65535,
         .host_y = static_cast<float>(hostPosition(position.host_ptzy)) / 65535,
         .hostpitch = static_cast<std::int16_t>(deskView ? position.host_pitch : 0)});
}

bool PresetPositions::DeletePTZInfo(int id) {
    if (!link_.can(Capability::FirmwarePreset)) return false;
    const bool deleted = link_.vendor->SetPresetInfo({.index = static_cast<std::uint8_t>(id), .zoom = 100});
    if (!deleted) LOG_E() << "failed to set preset status, id: " << id;
    return deleted;
}

// Going back

void PresetPositions::UsePTZInfo(const PTZInfo& position) {
    afterOverheadShot_.stop();
    if (switches_.privacy()) {
        emit refusedForPrivacy();
        return;
    }
    people_.stopLooking();
    if (link_.can(Capability::PositionWithMode)) return moveWithMode(position);
    if (modes_.mode() != VideoMode::OverheadShot ||
        restorable(position.video_mode) == VideoMode::OverheadShot) {
        return moveStepByStep(position);
    }
    // The camera doesn't move before it has left this mode.
    modes_.send(VideoMode::Normal);
    nextPosition_ = position;
    afterOverheadShot_.start();
}

void PresetPositions::moveStepByStep(const PTZInfo& position) {
    const VideoMode mode = restorable(position.video_mode);
    const bool otherMode = modes_.mode() != mode;
    if (otherMode) modes_.setAsker(Asker::Preset);
    if (mode == VideoMode::WhiteBoard) {
        const auto& data = position.whiteboard_extend;
        return modes_.send(mode, {data.begin(), data.end()});
    }

    monitor_.SetPanTilt(position.pitch * kStepsOfFirstModel, position.yaw * kStepsOfFirstModel);
    VideoModeAuxiliaryData data;
    if (mode == VideoMode::OverheadShot) {
        monitor_.SetRoll(position.roll);
        data.zoom = static_cast<std::int16_t>(position.zoom);
        return monitor_.SetPresetPositionParams(mode, data);
    }
    if (mode != VideoMode::AutoTracking) {
        data.zoom = -1;  // Set by itself, below.
        monitor_.SetPresetPositionParams(mode, data);
    } else if (otherMode) {
        LOG_I() << "enter track from preset position";
        buttons_.press(VideoMode::AutoTracking, Asker::Preset);
    }
    emit zoomed(ptz_.zoomPercent(), position.zoom);
    ptz_.setZoom(position.zoom / 100.0);
}

void PresetPositions::moveWithMode(const PTZInfo& position) {
    const VideoMode mode = restorable(position.video_mode);
    if (mode == VideoMode::DeskView && situation_.preview.vertical) {
        LOG_I() << "can`t use deskview on vertical resolution!!!";
        return;
    }
    VideoModeAuxiliaryData data;
    data.whiteboard_extend_data.assign(position.whiteboard_extend.begin(), position.whiteboard_extend.end());
    if (link_.can(Capability::MovableWindow)) {
        data.host_x = hostPosition(position.host_ptzx);
        data.host_y = hostPosition(position.host_ptzy);
    } else {
        data.yaw = position.yaw;
    }
    data.pitch = position.pitch;
    data.roll = position.roll;
    if (mode == VideoMode::DeskView) data.hostpitch = static_cast<std::int16_t>(position.host_pitch);
    if (mode != VideoMode::WhiteBoard) data.zoom = static_cast<std::int16_t>(position.zoom);
    if (!link_.sendMode(mode, data)) return;
    monitor_.modeWasChanged();
    LOG_I() << "use ptz, p: " << data.pitch << ", t: " << data.yaw << ", z: " << data.zoom
            << ", roll: " << data.roll << ", video mode: " << static_cast<int>(mode);

    const int zoomBefore = ptz_.zoomPercent();
    if (data.zoom != 0) ptz_.assumeZoom(data.zoom);
    emit zoomed(zoomBefore, ptz_.zoomPercent());
    entered(mode, position);
    if (link_.can(Capability::FirmwarePreset) &&
        !link_.vendor->SetCurrentPresetId(position.firmware_preset_id)) {
        LOG_E() << "goto preset failed, id: " << position.firmware_preset_id;
    }
}

/// The mode itself is taken from the camera's next report.
void PresetPositions::entered(VideoMode mode, const PTZInfo& position) {
    modes_.setAsker(Asker::Preset);
    if (mode == VideoMode::DeskView) {
        modes_.assumeDeskViewAngle(static_cast<float>(position.host_pitch));
        people_.cancelTrackStart();
    }
    if (mode != VideoMode::AutoTracking && mode != VideoMode::AutoFraming) return;
    modes_.setDefaultTrackMode(mode == VideoMode::AutoFraming);
    if (showsScene(modes_.mode()) && modes_.mode() != VideoMode::OverheadShot) emit resumeApplyEffect();
    modes_.assume(VideoMode::Normal);
    if (mode == VideoMode::AutoTracking) monitor_.SetCheckTrack(true);
}

PresetPositions::ZoomState PresetPositions::GetZoomState() const {
    return {switches_.on(uvc::ExtendFunc::AiZoom), switches_.compositionType()};
}

void PresetPositions::ApplyZoomState(const ZoomState& zoom) {
    switches_.setCompositionType(zoom.composition_type, Asker::Preset);
    switches_.setAiZoom(zoom.ai_zoom, Asker::Preset);
}

}  // namespace Webcam

#include "moc_preset_positions.cpp"
