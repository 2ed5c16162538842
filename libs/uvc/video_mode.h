#pragma once

#include <cstdint>

#include "uvc/camera_records.h"
#include "uvc/payload.h"

/// The video mode and what travels with it, as bytes. Which fields there are depends on the product and, in a
/// reply, on the length of the control.
namespace uvc {

Payload encodeVideoMode(std::int32_t mode, const VideoModeAuxiliaryData& aux, std::uint16_t product);

/// Fields that the reply doesn't carry keep their values.
void decodeVideoMode(const Reply& reply, std::uint16_t product, std::int32_t& mode,
                     VideoModeAuxiliaryData& aux);

}  // namespace uvc
