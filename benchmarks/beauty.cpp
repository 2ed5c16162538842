/*
 * Measures beauty effects at 1080p, first on one portrait inside this process and then as the rate
 * of pictures from the service with a simulated camera. Both ways set up the same PC facts before
 * anything that belongs to the service is created.
 */
#include <benchmark/benchmark.h>

#include "foundation/log.h"
#include "measuring.h"
#include "service/beauty/beauty_effect.h"
#include "service/running_service.h"
#include "service/stages/shared_fx_context.h"
#include "service_beauty/portrait.h"
#include "support/camsim.h"
#include "support/planar_picture.h"
#include "support/scratch_pc.h"

/// Beauty at 1080p on a PC without a graphics card.
namespace {

using namespace korva::vcam;
using namespace std::chrono_literals;

const cv::Size kSize(1920, 1080);
constexpr const char* kStyle = "style_makeup/qise";

void usePc() {
    qelog::SetLowestLevel(qelog::Level::Error);
    cv::setNumThreads(0);  // As in the service.
    static const ScratchPc pc;
    pc.write("pc/facts.json", R"({"graphicsAdapters": []})");
}

void onePicture(benchmark::State& state) {
    usePc();
    const auto picture = planarPicture(portrait::picture(kSize));
    SharedFxContext context;
    BeautyEffect effect;
    const auto treat = [&] {
        PipelineFrame frame{.frame = picture};
        frame.config.effects = {kStyle, 50, "own", 50, 50, 50};
        effect.Apply(context, frame);
        // Apply's result isn't used. The effect counts as applied when the frame holds another
        // picture than the one it was given.
        return frame.frame != picture;
    };
    if (!treat()) return state.SkipWithError("no beauty");
    measureProcessorTime(state, treat);
}

BENCHMARK(onePicture)->Name("cost of beauty on a 1080p picture: ours")->UseManualTime()->Iterations(30);
// At 30 pictures a second, 1/30 s or 33.3 ms of processor time for each picture would keep exactly
// one core busy.
BENCHMARK_CAPTURE(limit, core, 1.0 / 30)
    ->Name("cost of beauty on a 1080p picture: 1 core")
    ->UseManualTime()
    ->Iterations(30);

double picturesASecond() {
    usePc();
    const Camsim camera;
    RunningService service;
    service.beat();
    // The style is requested once the camera is reported open. If that doesn't happen, the rate is
    // 0.
    if (!eventually([] { return RunningService::status().opened(); })) return 0;
    RunningService::control(USE_BYTEDANCE_EFFECT, None, kStyle);
    // Gives the service time to load and apply the style, so that the rate isn't taken while it is
    // still starting.
    std::this_thread::sleep_for(3s);
    return RunningService::picturesASecond(6s);
}

void inTheService(benchmark::State& state) {
    // Static, so that the service runs once and later repetitions report the same rate.
    static const double rate = picturesASecond();
    measurePictures(state, rate);
}

BENCHMARK(inTheService)->Name("time between pictures with beauty: ours")->UseManualTime()->Iterations(1);
BENCHMARK_CAPTURE(limit, rate, kLongestTimeBetweenPictures)
    ->Name("time between pictures with beauty: 30 a second")
    ->UseManualTime()
    ->Iterations(1);

}  // namespace
