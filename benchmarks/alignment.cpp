/*
 * Measures the processor time that aligning one second of 48 kHz sound takes, as 100 blocks of 480
 * samples. The second input is the same recording read 1920 samples, or 40 ms, further on, so the
 * offset between the two stays constant. Reading goes on through the recording from one iteration
 * to the next.
 */
#include "foundation/log.h"
#include "measuring.h"
#include "media/alignment/asp_align_handler.h"
#include "support/speech.h"

/// Real speech and its echo, in the blocks and with the limits that the meeting recorder has by default.
namespace {

using namespace vexa::asp;

constexpr int kRate = 48000;
constexpr int kBlock = 480;
constexpr int kEchoDelay = 1920;

void alignSecond(benchmark::State& state) {
    static const std::vector<float> speech = realSpeech();
    qelog::SetLowestLevel(qelog::Level::Warning);
    AspAlignHandler handler(
        {.samplerate = kRate, .cache = kBlock, .max_ahead_delay = 50, .max_behind_delay = 50});
    if (handler.Init() != kAlignOk || speech.size() < 2 * kRate)
        return state.SkipWithError("no handler or no speech");
    const auto blockAt = [](std::size_t first) {
        return AspAudioBuffer{
            .data = speech.data() + first, .byteSize = kBlock * sizeof(float), .sampleRate = kRate};
    };
    std::size_t next = 0;
    for (auto _ : state) {
        // The last delayed block ends at next + 48000 + 1920, so that much must remain. Going back
        // to 0 is in bounds because at least 96000 samples were required above.
        if (next + kRate + kEchoDelay > speech.size()) next = 0;
        const double before = processorTime();
        AspAudioBuffer mix;
        for (int block = 0; block < kRate / kBlock; ++block, next += kBlock)
            if (handler.Process(blockAt(next), blockAt(next + kEchoDelay), mix) != kAlignOk)
                state.SkipWithError("refused");
        state.SetIterationTime(processorTime() - before);
    }
}

void thousandthOfRealTime(benchmark::State& state) {
    limit(state, 1e-3);
}

BENCHMARK(alignSecond)->Name("aligning a second of a meeting: ours")->UseManualTime();
BENCHMARK(thousandthOfRealTime)
    ->Name("aligning a second of a meeting: 1000 times real time")
    ->UseManualTime();

}  // namespace
