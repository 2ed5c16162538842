#pragma once

#include <cstdint>
#include <optional>

#include "uvc/camera_records.h"
#include "uvc/payload.h"

/// The video mode and what travels with it, as bytes. Which fields there are depends on the product and, in a
/// reply, on the length of the control.
namespace uvc {

class CameraConnection;

/// What a camera says of its way into a mode: VideoModeAuxiliaryData::status.
enum ModeStatus : std::int32_t {
    kDetectingWhiteBoard = 1,
    kWhiteBoardEntered = 2,
    kWhiteBoardFailed = 3,
    kDeskViewFailed = 17
};

Payload encodeVideoMode(std::int32_t mode, const VideoModeAuxiliaryData& aux, std::uint16_t product);

/// Fields that the reply doesn't carry keep their values.
void decodeVideoMode(const Reply& reply, std::uint16_t product, std::int32_t& mode,
                     VideoModeAuxiliaryData& aux);

/// The roll alone, in tenths of a degree. Writing keeps the mode and the rest of the position; it fails in
/// the smart whiteboard's modes, whose corners can't be read back.
[[nodiscard]] std::optional<std::int32_t> readRoll(CameraConnection& camera);
[[nodiscard]] bool writeRoll(CameraConnection& camera, std::int32_t roll);

}  // namespace uvc
