#pragma once

#include <cstdint>

namespace qorm::isp {

/// The colours of a sensor's 2 x 2 Bayer cell, row by row.
enum class RawType : std::int32_t { GRBG, RGGB, BGGR, GBRG };

/// The colour (0 red, 1 green, 2 blue) of each place in a pattern of two columns and eight rows: two bits
/// each, row by row from the lowest bits. 0, and an error in the log, for a value that is no RawType.
[[nodiscard]] std::uint32_t FilterCodeFromRawType(RawType type);

}  // namespace qorm::isp
