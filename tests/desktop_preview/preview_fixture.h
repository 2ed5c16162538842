/*
 * Reads back the number in a picture of the simulated camera, so that tests can tell one frame
 * from the next.
 */
#pragma once

#include <QTest>
#include <QVideoFrame>
#include <functional>
#include <optional>

#include <gtest/gtest.h>

#include "camsim/frame_code.h"
#include "support/camsim.h"
#include "support/patience.h"
#include "support/scratch_pc.h"

/// The number that the simulated camera wrote into the picture.
inline std::optional<std::uint32_t> numberOf(QVideoFrame frame) {
    // The pixels are readable only while the frame is mapped; a frame that can't be mapped counts
    // as one without a number.
    if (!frame.map(QVideoFrame::ReadOnly)) return std::nullopt;
    const auto code = frame_code::read(frame.bits(0), static_cast<std::size_t>(frame.bytesPerLine(0)),
                                       frame.width(), frame.height());
    frame.unmap();
    return code ? std::optional(code->number) : std::nullopt;
}
