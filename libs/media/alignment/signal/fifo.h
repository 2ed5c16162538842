#pragma once

#include "media/alignment/signal/samples.h"

/// A caller's frames become blocks of another length in one set of queues, and frames again in a second.
namespace vexa::asp {

struct aspFifo {
    std::vector<float> samples;
    std::size_t fill = 0;
};
/// One queue a channel, all equally full.
using aspFifoSet = std::vector<aspFifo>;

enum class FifoKind {
    Input,
    Output,  ///< It starts with just enough silence never to run short.
};

/// What a push without room and a pop without enough samples answer. They change nothing then.
inline constexpr int kFifoRefused = 4;

/// Empty when there are no channels or a length is below 1.
[[nodiscard]] aspFifoSet aspFifoCreate(int channels, int frameLength, int blockLength, FifoKind kind);
/// The samples of these two are planar, equally many for each channel of the set.
int aspFifoPush(ConstSamples source, aspFifoSet& set);
int aspFifoPop(Samples destination, aspFifoSet& set);

}  // namespace vexa::asp
