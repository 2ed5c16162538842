#pragma once

#include "media/alignment/delay/tde_state.h"
#include "media/alignment/signal/fifo.h"

/// Delays the reference until it meets its echo in the microphone's stream, for blocks of any length.
namespace vexa::asp {

/// One stream's way from the caller's blocks to frames and back.
struct AlignedStream {
    Channels block;
    aspFifoSet input;
    Channels frame;
    aspFifoSet output;
};

struct AspAligner {
    AlignedStream nearEnd;
    AlignedStream reference;
    AspTdeState tde;
};

/// Null without channels or samples, and for limits that are negative, above `kHighestDelayLimit`, or leave
/// the microphone no frame.
[[nodiscard]] std::unique_ptr<AspAligner> align_init(int blockLength, const AlignSetup& setup);
/// Replaces an interleaved block of each stream by an aligned one.
void align_process(AspAligner& aligner, std::span<std::int32_t> nearEnd, std::span<std::int32_t> reference);
/// Starts the estimate anew. Samples that wait for a whole frame or block stay.
void align_reset(AspAligner& aligner);

}  // namespace vexa::asp
