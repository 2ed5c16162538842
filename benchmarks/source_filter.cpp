/*
 * Measures the virtual camera from its shared block to the application that shows it. The first
 * pair of benchmarks compares copying one sample out of a prepared block with a plain memcpy of
 * the same size. The second pair runs the whole chain with a simulated camera and works on the
 * arrival times of the samples that the application got: one judges how regular they are, the
 * other how late.
 */
#include <algorithm>
#include <cstring>

#include <benchmark/benchmark.h>

#include "measuring.h"
#include "source_filter/application.h"
#include "source_filter/shared_picture.h"
#include "support/camsim.h"
#include "support/scratch_pc.h"
#include "support/virtual_camera.h"

using namespace korva::vcam;
using namespace std::chrono_literals;
using Seconds = std::chrono::duration<double>;

namespace {

// One sample out of the shared block.

constexpr VirtualCameraMode kMode{1920, 1080, 30};

// A shared block with a picture in it, and room for one sample. Members are built in the order of
// their declaration, so the scratch PC exists before the shared memory is created and is still
// there when it goes.
struct FilledBlock {
    FilledBlock() {
        std::ranges::fill(memory.bytes(), std::byte{99});
        // Must follow the fill, which would overwrite the mode with 99.
        memory.bytes()[frame_block::kModeAt] =
            std::byte(FindVirtualCameraModeIndex(kMode.width, kMode.height, kMode.framerate));
    }
    ScratchPc pc;
    platform::SharedMemory memory =
        *platform::SharedMemory::createOrOpen(frame_block::kName, frame_block::kSize);
    // Two bytes for each pixel: 1920 * 1080 * 2 = 4,147,200 bytes.
    std::vector<std::byte> sample = std::vector<std::byte>(std::size_t{2} * kMode.width * kMode.height);
};

void fillSample(benchmark::State& state) {
    FilledBlock block;
    SharedPicture picture(kMode);
    // This copy isn't timed and takes the cost of first touching the memory. After a failure the
    // && below skips further copies, and the error is reported at the end.
    bool copied = picture.copyTo(block.sample) == SharedPicture::Result::Copied;
    for (auto _ : state)
        copied = copied && picture.copyTo(block.sample) == SharedPicture::Result::Copied;
    if (!copied) state.SkipWithError("not copied");
}

void copySample(benchmark::State& state) {
    FilledBlock block;
    for (auto _ : state) {
        std::memcpy(block.sample.data(), block.memory.bytes().data(), block.sample.size());
        // Makes the compiler treat the copied bytes as used, so that it can't drop the copy.
        benchmark::ClobberMemory();
    }
    state.SetLabel("1.2");
}

BENCHMARK(fillSample)->Name("sample of the virtual camera: ours");
BENCHMARK(copySample)->Name("sample of the virtual camera: memcpy");

// The whole road: camera, service, filter, application.

/// The samples of some seconds of a call, from the first live picture on.
std::vector<Application::Sample> watchCall() {
    const ScratchPc pc;
    const Camsim camera;
    const InstalledVirtualCamera installed;
    Application application;
    if (!application.run(kMode.width, kMode.height) || !application.seesLivePicture()) std::abort();
    // Samples that came before the live picture are left out by remembering where it began.
    const std::size_t first = application.samples().size();
    std::this_thread::sleep_for(3500ms);
    const auto all = application.samples();
    return {all.begin() + static_cast<std::ptrdiff_t>(first), all.end()};
}

void unevenness(benchmark::State& state) {
    for (auto _ : state) {
        const auto samples = watchCall();
        std::vector<Seconds> errors;
        for (std::size_t at = 1; at < samples.size(); ++at)
            errors.push_back(abs(Seconds(samples[at].arrival - samples[at - 1].arrival) - Seconds(1 / 30.0)));
        // With 105 samples there are 104 errors, and 104 * 99 / 100 picks index 102, the second
        // largest. Single outliers therefore have little say once there are more than a hundred.
        std::ranges::sort(errors);
        state.SetIterationTime(errors[errors.size() * 99 / 100].count());
    }
}

/// The simulated camera takes its first picture with the flash at each whole second of the steady clock.
void delay(benchmark::State& state) {
    for (auto _ : state) {
        const auto samples = watchCall();
        Seconds longest{0};
        for (std::size_t at = 1; at < samples.size(); ++at) {
            // Only the first sample of a flash counts. The flash began on a whole second, so the
            // rest after that second is the delay: an arrival at 7.060 s means 60 ms. This can
            // tell only delays of less than a second.
            if (samples[at].flash && !samples[at - 1].flash)
                longest = std::max(longest, Seconds(samples[at].arrival.time_since_epoch() % 1s));
        }
        if (longest.count() == 0) return state.SkipWithError("no flash was seen");
        state.SetIterationTime(longest.count());
    }
}

BENCHMARK(unevenness)->Name("error of 99 % of the samples' intervals: ours")->UseManualTime()->Iterations(1);
BENCHMARK_CAPTURE(limit, unevenness, 2e-3)
    ->Name("error of 99 % of the samples' intervals: 2 ms")
    ->UseManualTime();
BENCHMARK(delay)->Name("from the camera to the application: ours")->UseManualTime()->Iterations(1);
BENCHMARK_CAPTURE(limit, delay, 2 / 30.0)
    ->Name("from the camera to the application: two frame times")
    ->UseManualTime();

}  // namespace
