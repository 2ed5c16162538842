/*
 * Each value is one byte repeated four times, because a byte holds a whole 2 x 2 cell and the
 * pattern has four of them.
 */
#include "panorama/isp/raw_type.h"

#include "image/failure.h"

namespace qorm::isp {

std::uint32_t FilterCodeFromRawType(RawType type) {
    switch (type) {
        case RawType::GRBG:
            // 0x61 read from its lowest two bits upwards is 1, 0, 2, 1: green, red, blue, green.
            return 0x61616161;
        case RawType::RGGB:
            return 0x94949494;
        case RawType::BGGR:
            return 0x16161616;
        case RawType::GBRG:
            return 0x49494949;
    }
    logFailure("unknown raw type.");
    return 0;
}

}  // namespace qorm::isp
