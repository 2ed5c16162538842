#include <algorithm>

#include "uvc/camera_connection.h"
#include "uvc/camera_model.h"
#include "uvc/uvc_camera_extend.h"

namespace uvc {
namespace {

/// Added to a slot's index, asks for the slot instead of changing it.
constexpr int kAsk = 100;
constexpr std::size_t kLongestPresetName = 64;

/// Both layouts of a preset carry the same position fields, in another order and place.
struct PositionLayout {
    std::size_t mode, whiteboard, yaw, pitch, roll, zoom, hostX, hostY, hostPitch;
};
constexpr PositionLayout kSlotLayout{66, 67, 103, 107, 111, 115, 117, 121, 125};
constexpr PositionLayout kRecordLayout{1, 2, 38, 42, 46, 50, 52, 56, 60};

void putPosition(Payload& payload, const PositionLayout& at, const UVCPresetInfo& info) {
    payload.putByte(at.mode, info.mode)
        .put(at.whiteboard, info.whiteboard_data)
        .put(at.yaw, info.yaw)
        .put(at.pitch, info.pitch)
        .put(at.roll, info.roll)
        .put(at.zoom, info.zoom)
        .put(at.hostX, info.host_x)
        .put(at.hostY, info.host_y)
        .put(at.hostPitch, info.hostpitch);
}

void readPosition(const Payload& payload, const PositionLayout& at, UVCPresetInfo& info) {
    info.mode = payload.byte(at.mode);
    info.whiteboard_data = payload.get<decltype(info.whiteboard_data)>(at.whiteboard);
    info.yaw = payload.get<std::int32_t>(at.yaw);
    info.pitch = payload.get<std::int32_t>(at.pitch);
    info.roll = payload.get<std::int32_t>(at.roll);
    info.zoom = payload.get<std::int16_t>(at.zoom);
    info.host_x = payload.get<float>(at.hostX);
    info.host_y = payload.get<float>(at.hostY);
    info.hostpitch = payload.get<std::int16_t>(at.hostPitch);
}

}  // namespace

// Preset slots

bool UVCCameraExtendZeruzezera::GetPresetSlotCount(std::int32_t& count) {
    return camera_->get<std::uint8_t>(control::kPresetSlotCount, count);
}

bool UVCCameraExtendZeruzezera::SetPresetInfo(const UVCPresetInfo& info) {
    Payload payload;
    payload.put(0, info.index).put(1, info.operation).putText(2, info.name, kLongestPresetName);
    putPosition(payload, kSlotLayout, info);
    return camera_->write(control::kPresetSlot, payload);
}

bool UVCCameraExtendZeruzezera::GetPresetInfo(UVCPresetInfo& info) {
    UVCPresetInfo query;
    query.index = static_cast<std::uint8_t>(info.index + kAsk);
    query.zoom = 100;
    if (!SetPresetInfo(query)) return false;
    const auto reply = camera_->read(control::kPresetSlot);
    if (!reply) return false;
    info.operation = reply->byte(1) != 0;
    info.name = reply->text(2, kLongestPresetName);
    readPosition(*reply, kSlotLayout, info);
    return true;
}

// Tracking area

bool UVCCameraExtendZeruzezera::GetTrackAreaInfo(UVCTrackAreaInfo& info) {
    const auto reply = camera_->read(control::kTrackArea);
    if (!reply) return false;
    info.enabled = reply->byte(0) != 0;
    info.editing = reply->byte(1) != 0;
    std::size_t at = 2;
    for (auto* limit : {&info.left0, &info.right0, &info.top0, &info.bottom0, &info.left1, &info.right1,
                        &info.top1, &info.bottom1}) {
        *limit = reply->get<std::int16_t>(at);
        at += sizeof(*limit);
    }
    info.exception_status = reply->byte(at);
    return true;
}

bool UVCCameraExtendZeruzezera::SetTrackAreaInfo(const UVCTrackAreaInfo& info) {
    Payload payload;
    payload.put(0, info.enabled).put(1, info.editing);
    std::size_t at = 2;
    for (const std::int16_t limit : {info.left0, info.right0, info.top0, info.bottom0, info.left1,
                                     info.right1, info.top1, info.bottom1}) {
        payload.put(at, limit);
        at += sizeof(limit);
    }
    return camera_->write(control::kTrackArea, payload.put(at, info.exception_status));
}

// Older records of the same presets, for the camera's maker

bool UVCCameraExtendZeruzezera::HasNewPresetControls() {
    const int generation = modelOf(info_.pid).generation;
    return (generation > 2 && IsFirmwareVersionAbove("v0.1.2.8_build4")) ||
           (generation > 1 && IsFirmwareVersionAbove("v3.2.3.8_build9"));
}

bool UVCCameraExtendZeruzezera::SetPresetRecord(const UVCPresetRecord& record) {
    constexpr std::size_t kNameAt = 2;
    if (record.name.size() > Payload::kSize - kNameAt) return false;
    return camera_->write(HasNewPresetControls() ? control::kPresetRecord : control::kPresetRecordOld,
                          Payload{}.put(0, record.index).put(1, record.flag).putText(kNameAt, record.name));
}

bool UVCCameraExtendZeruzezera::GetPresetRecord(UVCPresetRecord& record) {
    if (!SetPresetRecord({static_cast<std::uint8_t>(record.index + kAsk)})) return false;
    const auto reply =
        camera_->read(HasNewPresetControls() ? control::kPresetRecord : control::kPresetRecordOld);
    if (!reply) return false;
    record.flag = reply->byte(1) != 0;
    record.name = reply->text(2);
    return true;
}

bool UVCCameraExtendZeruzezera::SetPresetRecordByte(std::int32_t value) {
    return SetPresetRecord({static_cast<std::uint8_t>(value)});
}

bool UVCCameraExtendZeruzezera::SetPresetRecordByte2(const UVCPresetInfo& info) {
    Payload payload;
    payload.put(0, info.index);
    putPosition(payload, kRecordLayout, info);
    return camera_->write(HasNewPresetControls() ? control::kPresetPosition : control::kPresetPositionOld,
                          payload);
}

bool UVCCameraExtendZeruzezera::SetPresetValueC5(std::int32_t value) {
    return camera_->set<std::uint8_t>(control::kValueC5, value);
}

}  // namespace uvc
