#include "uvc/video_mode.h"

#include <bitset>

#include "foundation/log.h"
#include "uvc/camera_connection.h"
#include "uvc/camera_model.h"
#include "uvc/uvc_camera_extend.h"

namespace uvc {
namespace {

constexpr std::size_t kExtraAt = 2;
constexpr std::size_t kExtraSize = 36;
constexpr std::size_t kExtraSizeOfShortReply = 44;
constexpr std::size_t kYawAt = 38;
constexpr std::size_t kHostXAt = 38;
constexpr std::size_t kHostYAt = 40;
constexpr std::size_t kPitchAt = 42;
constexpr std::size_t kRollAt = 46;
constexpr std::size_t kZoomAt = 50;
constexpr std::size_t kHostPitchAt = 52;
constexpr std::size_t kStatusAt = 54;
constexpr std::size_t kValueMaskAt = 56;
constexpr std::size_t kAudioAt = 60;

constexpr std::size_t kShortReply = 46;
constexpr std::size_t kReplyWithPosition = 52;

bool is(std::int32_t mode, VideoMode known) {
    return mode == static_cast<std::int32_t>(known);
}

/// In these modes the corners of a whiteboard take the place of the extra data.
bool hasCorners(std::int32_t mode) {
    return is(mode, VideoMode::SmartWhiteBoard) || is(mode, VideoMode::SmartWhiteBoardQuery);
}

bool isHost(std::uint16_t id) {
    return modelOf(id).host;
}

bool isNewGimbal(std::uint16_t id) {
    return modelOf(id).generation > 1 && !isHost(id);
}

void putPosition(Payload& payload, const VideoModeAuxiliaryData& aux, std::uint16_t id, bool withYaw,
                 bool withHostPitch) {
    if (isHost(id)) {
        payload.put(kHostXAt, aux.host_x).put(kHostYAt, aux.host_y);
    } else if (withYaw) {
        payload.put(kYawAt, aux.yaw);
    }
    payload.put(kPitchAt, aux.pitch).put(kRollAt, aux.roll).put(kZoomAt, aux.zoom);
    if (withHostPitch) payload.put(kHostPitchAt, aux.hostpitch);
}

void readPosition(const Reply& reply, std::uint16_t id, VideoModeAuxiliaryData& aux) {
    if (isHost(id)) {
        aux.host_x = reply.get<std::uint16_t>(kHostXAt);
        aux.host_y = reply.get<std::uint16_t>(kHostYAt);
    } else if (isNewGimbal(id) || modelOf(id).generation == 1) {
        aux.yaw = reply.get<std::int32_t>(kYawAt);
    }
    aux.pitch = reply.get<std::int32_t>(kPitchAt);
    aux.roll = reply.get<std::int32_t>(kRollAt);
    aux.zoom = reply.get<std::int16_t>(kZoomAt);
    aux.hostpitch = reply.get<std::int16_t>(kHostPitchAt);
}

void readStatus(std::uint16_t word, VideoModeAuxiliaryData& aux) {
    const auto bits = [word](int first, int count) { return word >> first & ((1 << count) - 1); };
    aux.privacy = bits(0, 1) != 0;
    aux.default_track_mode = bits(1, 1);
    aux.camera_clicked = bits(2, 3);
    aux.event_data_pending = bits(5, 1) != 0;
    aux.flag_bit6 = bits(6, 1) != 0;
    aux.camera_rotate = bits(7, 2);
    aux.ptz_check_result = bits(9, 2);
    aux.connect_flag = bits(11, 1);
    aux.flag_bit13 = bits(13, 1) != 0;
    aux.track_area_exception = bits(14, 1) != 0;
    aux.flag_bit15 = bits(15, 1) != 0;
}

void readValueMask(std::uint32_t mask, VideoModeAuxiliaryData& aux) {
    if (mask == 0) return;
    const std::bitset<32> bits(mask);
    LOG_I() << "value mask: " << bits;
    for (std::size_t i = 0; i < aux.value_mask.size(); ++i)
        aux.value_mask[i] = bits[i];
}

}  // namespace

Payload encodeVideoMode(std::int32_t mode, const VideoModeAuxiliaryData& aux, std::uint16_t id) {
    Payload payload;
    payload.putByte(0, mode);

    const auto& extra = aux.whiteboard_extend_data;
    const auto& corners = aux.smart_whiteboard_corners;
    const bool fullExtra = extra.size() == kExtraSize;
    const bool first = modelOf(id).generation == 1;
    if (is(mode, VideoMode::WhiteBoard)) {
        for (std::size_t i = 0; i < extra.size() && i < Payload::kSize; ++i)
            payload.put(kExtraAt + i, extra[i]);
        if (extra.empty()) payload.put(kYawAt, kNoAngle);
        if (fullExtra) putPosition(payload, aux, id, first || isNewGimbal(id), first);
    } else if (hasCorners(mode) && corners.size() == 8) {
        for (std::size_t i = 0; i < corners.size(); ++i)
            payload.put(kExtraAt + 4 * i, corners[i]);
        putPosition(payload, aux, id, isNewGimbal(id), true);
    } else {
        putPosition(payload, aux, id, (first && fullExtra) || isNewGimbal(id), true);
    }
    return payload.put<std::uint16_t>(kStatusAt, aux.default_track_mode == 1 ? 1 << 1 : 0);
}

void decodeVideoMode(const Reply& reply, std::uint16_t id, std::int32_t& mode, VideoModeAuxiliaryData& aux) {
    const std::size_t length = reply.controlLength;
    mode = reply.byte(0);
    aux.status = reply.byte(1);
    if (is(mode, VideoMode::WhiteBoard)) {
        const auto extra =
            reply.bytes().subspan(kExtraAt, length == kShortReply ? kExtraSizeOfShortReply : kExtraSize);
        const auto* begin = reinterpret_cast<const std::uint8_t*>(extra.data());
        aux.whiteboard_extend_data.assign(begin, begin + extra.size());
    }
    if (length < kReplyWithPosition) return;
    readPosition(reply, id, aux);
    if (length > kStatusAt) readStatus(reply.get<std::uint16_t>(kStatusAt), aux);
    if (length > kValueMaskAt) readValueMask(reply.get<std::uint32_t>(kValueMaskAt), aux);
    if (length > kAudioAt) {
        const auto audio = reply.get<std::uint16_t>(kAudioAt);
        aux.audio_device_valid = (audio & 1) != 0;
        aux.uac_streaming = (audio & 2) != 0;
    }
}

std::optional<std::int32_t> readRoll(CameraConnection& camera) {
    const auto reply = camera.read(control::kVideoMode);
    if (!reply || reply->controlLength < kReplyWithPosition) return std::nullopt;
    return reply->get<std::int32_t>(kRollAt);
}

bool writeRoll(CameraConnection& camera, std::int32_t roll) {
    const auto reply = camera.read(control::kVideoMode);
    if (!reply || reply->controlLength < kReplyWithPosition) return false;
    std::int32_t mode = 0;
    VideoModeAuxiliaryData now;
    decodeVideoMode(*reply, camera.product(), mode, now);
    if (hasCorners(mode)) return false;
    const VideoModeAuxiliaryData wanted{.whiteboard_extend_data = now.whiteboard_extend_data,
                                        .roll = roll,
                                        .hostpitch = now.hostpitch,
                                        .default_track_mode = now.default_track_mode};
    return camera.write(control::kVideoMode, encodeVideoMode(mode, wanted, camera.product()));
}

bool UVCCameraExtendZeruzezera::SetVideoMode(std::int32_t mode, const VideoModeAuxiliaryData& aux) {
    return camera_->write(control::kVideoMode, encodeVideoMode(mode, aux, info_.pid));
}

bool UVCCameraExtendZeruzezera::GetVideoMode(std::int32_t& mode, VideoModeAuxiliaryData& aux) {
    const auto reply = camera_->read(control::kVideoMode);
    if (!reply) return false;
    decodeVideoMode(*reply, info_.pid, mode, aux);
    return true;
}

}  // namespace uvc
