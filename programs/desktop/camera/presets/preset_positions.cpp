/*
 * Turns the camera's present view into a preset and a preset back into movement, mostly as lists
 * of steps that the caller gets to run. What the program itself knows, such as mode and zoom, is
 * taken when a list is made; the camera is asked when the steps run. The steps of a list share a
 * result, the preset's valid or the moved flag, so they must run in their order. Cameras without
 * PositionWithMode are moved by separate commands at once or after a short wait, and then the list
 * is empty.
 */
#include "desktop/camera/presets/preset_positions.h"

#include <algorithm>
#include <cmath>

#include "desktop/camera/device/camera_monitor.h"
#include "desktop/camera/motion/mode_buttons.h"
#include "desktop/camera/motion/pan_tilt_zoom.h"
#include "desktop/camera/motion/person_selection.h"
#include "desktop/camera/motion/video_modes.h"
#include "desktop/camera/settings/camera_settings.h"
#include "desktop/common/log.h"
#include "uvc/uvc_camera.h"
#include "uvc/uvc_camera_extend.h"

namespace Webcam {

using uvc::VideoModeAuxiliaryData;

namespace {

/// A step of the first model's own position in the unit of its presets.
constexpr int kStepsOfFirstModel = 360;

/// Of each step, for the word to the user.
const QString kView = QStringLiteral("ptz.control");

/// The smart whiteboard is a mode that the program sets up; the camera itself is in its normal one.
VideoMode restorable(VideoMode mode) {
    return mode == VideoMode::SmartWhiteBoard ? VideoMode::Normal : mode;
}

/// Files have positions above the middle as negative numbers.
std::uint16_t hostPosition(double units) {
    // The remainder has the sign of the input, so a negative one gets 65536 added: -1 becomes
    // 65535 and -65636, with a remainder of -100, becomes 65436.
    const double wrapped = std::fmod(units, 65536);
    return static_cast<std::uint16_t>(wrapped < 0 ? wrapped + 65536 : wrapped);
}

}  // namespace

PresetPositions::PresetPositions(const CameraLink& link, const PreviewSituation& preview, const Parts& parts)
    : CameraPart(link),
      preview_(preview),
      monitor_(parts.monitor),
      settings_(parts.settings),
      modes_(parts.modes),
      ptz_(parts.ptz),
      people_(parts.people),
      buttons_(parts.buttons) {
    afterOverheadShot_.setSingleShot(true);
    afterOverheadShot_.setInterval(std::chrono::milliseconds(500));
    // The position is looked up when the timer fires, not now. UsePTZInfo() therefore has to set
    // nextPosition_ before it starts the timer, and each start leads to one move at most.
    afterOverheadShot_.callOnTimeout(this, [this] { moveStepByStep(nextPosition_); });
}

// Remembering

PresetPositions::Steps PresetPositions::AddCurrentPTZInfo(
    const std::shared_ptr<PresetSceneInfo>& preset) const {
    // Starts from an empty position, so nothing of an earlier view remains. The whiteboard's data
    // and the desk view's angle are filled in now; the reading step later sets its own fields and
    // leaves these alone.
    PTZInfo& position = preset->ptz_info = {};
    if (modes_.mode() == VideoMode::WhiteBoard) {
        const std::vector<std::uint8_t>& data = modes_.whiteboardData();
        // Limited by the shorter of the two, so neither is overrun; what isn't covered stays as
        // the empty position has it.
        std::copy_n(data.begin(), std::min(data.size(), position.whiteboard_extend.size()),
                    position.whiteboard_extend.begin());
    }
    if (modes_.mode() == VideoMode::DeskView) position.host_pitch = ptz_.hostPitch();
    // Stays false until the camera has answered, so a preset whose steps haven't run, or failed,
    // can be told from a good one.
    preset->valid = false;
    // The Reading is made here, while the list is built, and called when the step runs. The step
    // holds a share of the preset, which keeps it alive until then.
    const auto read = [preset, read = link_.can(Capability::PositionWithMode) ? readPositionWithMode()
                                                                              : readPosition()] {
        return preset->valid = read(preset->ptz_info);
    };
    const auto store = [this, preset] {
        // With no position there is nothing to store. It reports success, so that the failed
        // reading isn't counted a second time.
        if (!preset->valid) return true;
        const bool stored = storeInCamera(preset->id, preset->name, preset->ptz_info);
        // Only a stored preset gets the slot's number; a refusal leaves the position itself valid.
        if (stored) preset->ptz_info.firmware_preset_id = preset->id;
        return stored;
    };
    Steps steps{{kView, read}};
    if (link_.can(Capability::FirmwarePreset)) steps.push_back({kView, store});
    return steps;
}

/// Pan and tilt come back crossed, and go out so again: files out there have them like that.
PresetPositions::Reading PresetPositions::readPosition() const {
    // Mode and zoom are copied at the time of asking, so a change before the step runs doesn't
    // alter them. Pan and tilt are those of the moment when the camera answers.
    return [&link = link_, mode = modes_.mode(), zoom = ptz_.zoomPercent()](PTZInfo& position) {
        std::int32_t pan = 0;
        std::int32_t tilt = 0;
        if (!link.vendor->GetPanTiltAbsolute(pan, tilt)) {
            LOG_E() << "faile to get pan tilt absolute value from uvc_extend";
            return false;
        }
        if (mode == VideoMode::OverheadShot && !link.standard->GetRoll(position.roll)) {
            LOG_E() << "failed to get roll absolute value from uvc";
            return false;
        }
        position.video_mode = restorable(mode);
        // Whole division rounds towards zero: a tilt of -500 is kept as -1 and goes back as -360.
        position.yaw = tilt / kStepsOfFirstModel;
        position.pitch = pan / kStepsOfFirstModel;
        position.zoom = zoom;
        return true;
    };
}

PresetPositions::Reading PresetPositions::readPositionWithMode() const {
    // Decided when the list is made, from the program's own mode and setting, although the mode
    // that is saved comes from the camera's later report.
    const bool zoomsItself =
        modes_.mode() == VideoMode::WhiteBoard ||
        (modes_.mode() == VideoMode::AutoTracking && settings_.on(CameraSetting::AiZoom));
    return [&link = link_, zoomsItself](PTZInfo& position) {
        const std::optional<ModeReport> report = link.readMode();
        if (!report) return false;
        position.video_mode = restorable(report->mode);
        // A camera with a movable window is placed by the window, so yaw keeps the empty
        // position's value. moveWithMode() must ask for the same capability, or it would send the
        // wrong pair.
        if (link.can(Capability::MovableWindow)) {
            position.host_ptzx = report->data.host_x;
            position.host_ptzy = report->data.host_y;
        } else {
            position.yaw = report->data.yaw;
        }
        position.pitch = report->data.pitch;
        position.roll = report->data.roll;
        // 0 marks a zoom that was the camera's own choice; moveWithMode() then leaves the
        // program's zoom as it is.
        position.zoom = zoomsItself ? 0 : report->data.zoom;
        return true;
    };
}

// The id is the slot's number, and as the cast keeps eight bits, only 0 to 255 stay themselves.
// The window's place is wrapped and sent as a fraction: 16383 becomes about 0.25, and -16385
// becomes 49151 and then about 0.75.
bool PresetPositions::storeInCamera(int id, const QString& name, const PTZInfo& position) const {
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

// Gives no steps for a camera that keeps no presets. Otherwise one step overwrites the slot with
// an entry of only its index and a zoom of 100.
PresetPositions::Steps PresetPositions::DeletePTZInfo(int id) const {
    if (!link_.can(Capability::FirmwarePreset)) return {};
    const auto remove = [&link = link_, id] {
        return link.vendor->SetPresetInfo({.index = static_cast<std::uint8_t>(id), .zoom = 100});
    };
    return {{kView, remove}};
}

// Going back

bool PresetPositions::isWithinReach(const PTZInfo& position) const {
    // Only the desk view depends on the preview, which must not be vertical; the other modes can
    // be reached either way.
    return position.video_mode != VideoMode::DeskView || !preview_.vertical;
}

// An empty list doesn't tell whether the preset was refused or the camera is being moved without
// steps; a refusal for privacy has its own signal.
PresetPositions::Steps PresetPositions::UsePTZInfo(const PTZInfo& position) {
    // Cancels a move still waiting from an earlier preset, before anything can return. Otherwise
    // the camera would go there half a second later, after the user had chosen another.
    afterOverheadShot_.stop();
    if (settings_.on(CameraSetting::Privacy)) {
        emit refusedForPrivacy();
        return {};
    }
    people_.StopSelectingPerson();
    if (link_.can(Capability::PositionWithMode)) return moveWithMode(position);
    // The wait is needed only for leaving the overhead shot; going from one such position to
    // another moves directly.
    if (modes_.mode() != VideoMode::OverheadShot ||
        restorable(position.video_mode) == VideoMode::OverheadShot) {
        moveStepByStep(position);
    } else {  // The camera doesn't move before it has left this mode.
        modes_.send(VideoMode::Normal);
        nextPosition_ = position;
        afterOverheadShot_.start();
    }
    return {};
}

void PresetPositions::moveStepByStep(const PTZInfo& position) {
    const VideoMode mode = restorable(position.video_mode);
    // Taken before any command. It decides whether the preset is named as the cause of a new mode,
    // and whether tracking has to be started.
    const bool otherMode = modes_.mode() != mode;
    if (otherMode) modes_.setAsker(Asker::Preset);
    if (mode == VideoMode::WhiteBoard) {
        const auto& data = position.whiteboard_extend;
        // The mode's data is the whole position here; pan, tilt and zoom aren't sent.
        return modes_.send(mode, {data.begin(), data.end()});
    }

    // The crossing from readPosition() is undone: pitch holds the pan and yaw the tilt. A kept
    // pitch of 10 goes out as a pan of 3600.
    monitor_.SetPanTilt(position.pitch * kStepsOfFirstModel, position.yaw * kStepsOfFirstModel);
    VideoModeAuxiliaryData data;
    if (mode == VideoMode::OverheadShot) {
        monitor_.SetRoll(position.roll);
        data.zoom = static_cast<std::int16_t>(position.zoom);
        // The zoom has gone along with the mode, so the separate setting at the end is skipped.
        return monitor_.SetPresetPositionParams(mode, data);
    }
    if (mode != VideoMode::AutoTracking) {
        data.zoom = -1;  // Set by itself, below.
        // Tracking gets no such command. It is started by its button if it wasn't on; if it was,
        // only pan, tilt and zoom change.
        monitor_.SetPresetPositionParams(mode, data);
    } else if (otherMode) {
        LOG_I() << "enter track from preset position";
        buttons_.press(VideoMode::AutoTracking, Asker::Preset);
    }
    // The signal comes first because zoomPercent() must still give the old zoom. After it the
    // percentage becomes a factor: 250 is set as 2.5.
    emit zoomed(ptz_.zoomPercent(), position.zoom);
    ptz_.setZoom(position.zoom / 100.0);
}

// Sets what the program believes of zoom and mode right away, while the camera gets its commands
// only when the returned steps run. A desk view out of reach returns before either happens.
PresetPositions::Steps PresetPositions::moveWithMode(const PTZInfo& position) {
    const VideoMode mode = restorable(position.video_mode);
    if (!isWithinReach(position)) {
        LOG_I() << "can`t use deskview on vertical resolution!!!";
        return {};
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
    // A whiteboard's zoom is left at the default of the data.
    if (mode != VideoMode::WhiteBoard) data.zoom = static_cast<std::int16_t>(position.zoom);
    LOG_I() << "use ptz, p: " << data.pitch << ", t: " << data.yaw << ", z: " << data.zoom
            << ", roll: " << data.roll << ", video mode: " << static_cast<int>(mode);

    // Kept before assumeZoom() overwrites it, so that the signal carries both the old and the new
    // value.
    const int zoomBefore = ptz_.zoomPercent();
    if (data.zoom != 0) ptz_.assumeZoom(data.zoom);
    emit zoomed(zoomBefore, ptz_.zoomPercent());
    // entered() may change this. The old value shows afterwards whether the camera has to be told.
    const int trackModeBefore = modes_.defaultTrackMode();
    entered(mode, position);

    const auto moved = std::make_shared<bool>(false);  // The rest belongs to a camera that is there.
    // The first step records whether the camera took the new mode. If not, the later ones send
    // nothing and report success, so one failed move gives one refusal and not three.
    const auto move = [this, mode, data, moved] { return *moved = monitor_.changeMode(mode, data); };
    // Made after entered(), so the copied value is the new one.
    const auto setTrackMode = [&vendor = *link_.vendor, trackMode = modes_.defaultTrackMode(), moved] {
        return !*moved || vendor.SetDefaultTrackMode(trackMode);
    };
    const auto tellInUse = [&vendor = *link_.vendor, id = position.firmware_preset_id, moved] {
        return !*moved || vendor.SetCurrentPresetId(id);
    };
    Steps steps{{kView, move}};
    // If framing was the default and the preset tracks, the value goes from true to false and the
    // step is added. A preset that keeps the default saves the request.
    if (modes_.defaultTrackMode() != trackModeBefore) steps.push_back({kView, setTrackMode});
    if (link_.can(Capability::FirmwarePreset)) steps.push_back({kView, tellInUse});
    return steps;
}

/// The mode itself is taken from the camera's next report.
void PresetPositions::entered(VideoMode mode, const PTZInfo& position) {
    modes_.setAsker(Asker::Preset);
    modes_.expect(mode);
    if (mode == VideoMode::DeskView) modes_.assumeDeskViewAngle(static_cast<float>(position.host_pitch));
    // Other modes end here and leave the default track mode as it was.
    if (mode != VideoMode::AutoTracking && mode != VideoMode::AutoFraming) return;
    // Changes only what the program believes; the camera learns of it from the setTrackMode step.
    modes_.assumeDefaultTrackMode(mode == VideoMode::AutoFraming);
    modes_.assume(VideoMode::Normal);
    if (mode == VideoMode::AutoTracking) monitor_.SetCheckTrack(true);
}

// The order in the braces must match the fields of ZoomState: first the AI zoom, then the
// composition.
PresetPositions::ZoomState PresetPositions::GetZoomState() const {
    return {settings_.on(CameraSetting::AiZoom), settings_.number(CameraSetting::Composition)};
}

// Both are set in the name of the preset and not of the user, the composition before the AI zoom.
void PresetPositions::ApplyZoomState(const ZoomState& zoom) {
    settings_.set(CameraSetting::Composition, zoom.composition_type, Asker::Preset);
    settings_.set(CameraSetting::AiZoom, zoom.ai_zoom, Asker::Preset);
}

}  // namespace Webcam

#include "moc_preset_positions.cpp"
