#include "media/alignment/delay/aligner.h"

#include <cassert>

#include "media/alignment/asp_align_handler.h"

namespace vexa::asp {
namespace {

AlignedStream makeStream(int channels, int blockLength) {
    return {.block = Channels(channels, blockLength),
            .input = aspFifoCreate(channels, blockLength, kAlignFrame, FifoKind::Input),
            .frame = Channels(channels, kAlignFrame),
            .output = aspFifoCreate(channels, blockLength, kAlignFrame, FifoKind::Output)};
}

void takeIn(AlignedStream& stream, std::span<const std::int32_t> interleaved) {
    assert(interleaved.size() == stream.block.all().size());
    const std::size_t channels = stream.block.count();
    for (int channel = 0; channel < stream.block.count(); ++channel) {
        const std::int32_t* const source = interleaved.data() + channel;
        std::size_t i = 0;
        for (float& sample : stream.block[channel])
            sample = static_cast<float>(source[i++ * channels]);
    }
    aspFifoPush(stream.block.all(), stream.input);
}

void giveOut(AlignedStream& stream, std::span<std::int32_t> interleaved) {
    aspFifoPop(stream.block.all(), stream.output);
    const std::size_t channels = stream.block.count();
    for (int channel = 0; channel < stream.block.count(); ++channel) {
        std::int32_t* const destination = interleaved.data() + channel;
        std::size_t i = 0;
        for (const float sample : stream.block[channel])
            destination[i++ * channels] = toInteger(sample);
    }
}

bool takeFrame(AlignedStream& stream) {
    return aspFifoPop(stream.frame.all(), stream.input) == 0;
}

}  // namespace

std::unique_ptr<AspAligner> align_init(int blockLength, const AlignSetup& setup) {
    if (setup.channels < 1 || blockLength < 1 || setup.maxAhead < 0 || setup.maxBehind < 1 ||
        std::max(setup.maxAhead, setup.maxBehind) > kHighestDelayLimit) {
        return nullptr;
    }
    return std::make_unique<AspAligner>(AspAligner{.nearEnd = makeStream(setup.channels, blockLength),
                                                   .reference = makeStream(setup.channels, blockLength),
                                                   .tde = align_tde_init(setup)});
}

void align_process(AspAligner& aligner, std::span<std::int32_t> nearEnd, std::span<std::int32_t> reference) {
    takeIn(aligner.nearEnd, nearEnd);
    takeIn(aligner.reference, reference);
    while (takeFrame(aligner.nearEnd) && takeFrame(aligner.reference)) {
        align_tde_process(aligner.tde, aligner.nearEnd.frame.all(), aligner.reference.frame.all());
        for (AlignedStream* stream : {&aligner.nearEnd, &aligner.reference})
            aspFifoPush(stream->frame.all(), stream->output);
    }
    giveOut(aligner.nearEnd, nearEnd);
    giveOut(aligner.reference, reference);
}

void align_reset(AspAligner& aligner) {
    align_tde_reset(aligner.tde);
}

}  // namespace vexa::asp
