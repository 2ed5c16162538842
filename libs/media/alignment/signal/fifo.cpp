/*
 * Keeps each channel's waiting samples at the front of a flat buffer: a push appends at `fill`,
 * and a pop copies out the oldest and moves the rest down to index 0. Both ask only the first
 * queue whether there is room or enough, so the queues have to stay equally full.
 */
#include "media/alignment/signal/fifo.h"

namespace vexa::asp {

aspFifoSet aspFifoCreate(int channels, int frameLength, int blockLength, FifoKind kind) {
    if (channels < 1 || frameLength < 1 || blockLength < 1) return {};
    const std::size_t capacity = 2 * static_cast<std::size_t>(std::max(frameLength, 4096));
    // With frames of 480 and blocks of 512 the divisor is 32, so 480 zeros wait at first. What the
    // pushed frames leave short of a whole block is a multiple of 32 below 512, so the silence
    // covers even the worst case.
    const std::size_t prefill =
        kind == FifoKind::Output ? blockLength - std::gcd(frameLength, blockLength) : 0;
    return aspFifoSet(channels, {.samples = std::vector<float>(capacity), .fill = prefill});
}

int aspFifoPush(ConstSamples source, aspFifoSet& set) {
    const std::size_t count = source.size() / set.size();
    if (set.front().fill + count > set.front().samples.size()) return kFifoRefused;
    const float* channel = source.data();
    for (aspFifo& fifo : set) {
        std::copy_n(channel, count, fifo.samples.data() + fifo.fill);
        fifo.fill += count;
        channel += count;
    }
    return 0;
}

int aspFifoPop(Samples destination, aspFifoSet& set) {
    const std::size_t count = destination.size() / set.size();
    if (set.front().fill < count) return kFifoRefused;
    float* channel = destination.data();
    for (aspFifo& fifo : set) {
        float* const held = fifo.samples.data();
        channel = std::copy_n(held, count, channel);
        std::copy(held + count, held + fifo.fill, held);
        fifo.fill -= count;
    }
    return 0;
}

}  // namespace vexa::asp
