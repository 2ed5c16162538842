/*
 * Measures background effects in two ways. The first part blurs one photograph in this process,
 * once with the service's effect and once with the same segmentation network, a Gaussian and a
 * blend. The second part runs the service against a simulated camera, switches an effect on and
 * turns its processor time and picture rate into a Load. The Loads are kept in function statics,
 * so rows that show different figures of one effect share one run.
 */
#include <ctime>
#include <string_view>

#include <benchmark/benchmark.h>
#include <opencv2/imgcodecs.hpp>
#include <opencv2/imgproc.hpp>

#include "effects/blur/i420.h"
#include "foundation/log.h"
#include "measuring.h"
#include "service/effects/effect_set.h"
#include "service/running_service.h"
#include "service/stages/shared_fx_context.h"
#include "support/camsim.h"
#include "support/ffmpeg_tool.h"
#include "support/planar_picture.h"
#include "support/scratch_pc.h"
#include "vcam/frame_block.h"
#include "vision/matting/seg_validation.h"

using namespace korva::vcam;
using namespace std::chrono_literals;

namespace {

using Clock = std::chrono::steady_clock;
using Seconds = std::chrono::duration<double>;

const cv::Size kSize(1920, 1080);

/// One without a graphics card.
const ScratchPc& pc() {
    qelog::SetLowestLevel(qelog::Level::Error);
    static const ScratchPc pc;
    pc.write("pc/facts.json", R"({"graphicsAdapters": []})");
    return pc;
}

cv::Mat photograph() {
    cv::Mat photo;
    cv::resize(cv::imdecode(vexa::kSegValidationImage, cv::IMREAD_COLOR), photo, kSize);
    return photo;
}

// One picture, in processor time, at the strongest blur.

/// Lets `work` have the same picture of a person again and again.
void forEachPicture(benchmark::State& state, const std::function<bool(PipelineFrame&)>& work) {
    const auto picture = planarPicture(photograph());
    // Builds a new PipelineFrame for each run, so that the strength and the picture are the same
    // whatever the work left in the previous one.
    const auto once = [&] {
        PipelineFrame frame{.frame = picture};
        frame.config.background.strength = 100;
        return work(frame);
    };
    // One run before the measurement tells whether the work succeeds at all, and keeps whatever is
    // set up on first use out of the figures.
    if (!once()) return state.SkipWithError("no picture");
    measureProcessorTime(state, once);
}

SharedFxContext& context() {
    // Comes before the static below, so that the facts are on disk when the context is built and
    // the scratch folder outlives it.
    pc();
    cv::setNumThreads(0);  // As in the service, and for both sides.
    static SharedFxContext context;
    return context;
}

void ourBlur(benchmark::State& state) {
    const auto effect = CreateEffect(USE_BACKGROUND_BLUR);
    forEachPicture(state, [&](PipelineFrame& frame) {
        return effect->Apply(context(), frame) == IEffect::Result::Keep;
    });
}

void plainBlur(benchmark::State& state) {
    // Our disc has a radius of 50 pixels of this picture; a Gaussian that is as wide has half that as its
    // sigma.
    constexpr double kSigma = 25;
    const auto segmentor = context().models().CreateCPUSegmentorModel(kSize);
    cv::Mat work, person[2], room[2], blurred[2];
    // `halved` is 0 for luma and 1 for chroma. It picks buffers of that plane size, so they keep
    // their memory between 1920x1080 and 960x540, and it halves the sigma from 25 to 12.5, because
    // chroma has half the resolution.
    const auto blurPlane = [&](cv::Mat plane, const cv::Mat& matte, int halved) {
        cv::resize(matte, person[halved], plane.size());
        // The two weights add up to 1. Where the matte is 0.8, a pixel keeps 80% of itself and
        // takes 20% from the blurred plane.
        cv::subtract(1, person[halved], room[halved]);
        cv::GaussianBlur(plane, blurred[halved], {}, halved ? kSigma / 2 : kSigma);
        cv::blendLinear(plane, blurred[halved], person[halved], room[halved], plane);
    };
    forEachPicture(state, [&](PipelineFrame& frame) {
        vexa::SegmentationResult result;
        // The order matters: packing fills `work`, which the network then reads and the blends
        // below change before it is stored.
        if (!segmentor || !context().PackI420(frame, work) || segmentor->Segment(work, &result) != 0)
            return false;
        const qorm::I420Planes planes(work);
        blurPlane(planes.y, result.mask, 0);
        blurPlane(planes.u, result.mask, 1);
        blurPlane(planes.v, result.mask, 1);
        return context().StoreI420(frame, work);
    });
    state.SetLabel("1");
}

BENCHMARK(ourBlur)->Name("cost of blurring a 1080p picture: ours")->UseManualTime()->Iterations(20);
BENCHMARK(plainBlur)
    ->Name("cost of blurring a 1080p picture: same network, Gaussian and blend")
    ->UseManualTime()
    ->Iterations(20);

// The whole service, from a camera's JPEG into the shared block, at 1080p and 30 pictures a second.

struct Load {
    // Processor seconds per second of wall time, over all threads of the service, so it can exceed
    // 1. It is scaled to 30 pictures a second: 0.9 cores at 15 pictures count as 1.8, while a rate
    // above 30 changes nothing.
    double cores = 0;
    // The inverse of the rate. 1800 pictures in a minute give 33.333 ms and 1799 give 33.352 ms;
    // the limit further down lies between them at 33.348 ms.
    double secondsBetweenPictures = 0;
};

/// Changes with each picture, since the camera writes the picture's number there.
std::size_t topOfPicture(FrameBlockReader& reader) {
    std::size_t hash = 0;
    // Hashes the first 1920 * 2 * 32 = 122,880 bytes, which is 32 rows of 1920 pixels at two bytes
    // each. Hashing these is much cheaper than hashing a whole picture at each poll.
    reader.read(5s, [&](std::span<const std::byte> block) {
        hash = std::hash<std::string_view>()({reinterpret_cast<const char*>(block.data()), 1920 * 2 * 32});
    });
    return hash;
}

/// False when none comes.
bool waitForNextPicture(FrameBlockReader& reader, std::size_t& shown) {
    // Polls with pauses of 2 ms, far shorter than the 33 ms between pictures, so that successive
    // pictures are told apart.
    for (const auto end = Clock::now() + 5s; Clock::now() < end; std::this_thread::sleep_for(2ms)) {
        const std::size_t now = topOfPicture(reader);
        // Stores the new hash and compares the old one in a single step, so the next call starts
        // from what was seen last.
        if (std::exchange(shown, now) != now) return true;
    }
    return false;
}

/// Sees each picture, as long as the top of the room shows through.
double watchBlock(std::chrono::seconds time) {
    auto reader = FrameBlockReader::open().value();
    std::size_t shown = topOfPicture(reader);
    // Waits for a change first, so that the clock starts as a picture arrives and the count covers
    // whole intervals between pictures.
    if (!waitForNextPicture(reader, shown)) return 0;
    const auto start = Clock::now();
    int pictures = 0;
    for (; Clock::now() - start < time; ++pictures) {
        // Five seconds without a change make the whole result 0, which loadOf reports as no
        // measurement.
        if (!waitForNextPicture(reader, shown)) return 0;
    }
    return pictures / Seconds(Clock::now() - start).count();
}

std::optional<Load> loadOf(ControlType effect, ControlParamType paramType, const std::string& param) {
    // Declared before the service, so that the camera is there when the service starts and is
    // destroyed after it.
    const Camsim camera;
    RunningService service;
    service.beat();
    if (!eventually([] { return RunningService::status().opened(); })) return std::nullopt;
    RunningService::control(effect, paramType, param);
    if (!eventually([&] { return RunningService::status().type() == effect; })) return std::nullopt;
    // Lets the effect settle after the status has changed, so that switching it on isn't part of
    // the measurement.
    std::this_thread::sleep_for(1s);

    clockid_t serviceClock{};
    // Gives the clock of the service's own processor time, so that neither this process nor the
    // simulated camera is counted.
    clock_getcpuclockid(static_cast<pid_t>(service.processId()), &serviceClock);
    const auto start = Clock::now();
    const double usedBefore = processorTime(serviceClock);
    // Blur is watched for a minute in the shared block, because a single lost picture has to show
    // in the rate. The other effects take a shorter measurement.
    const double rate =
        effect == USE_BACKGROUND_BLUR ? watchBlock(60s) : RunningService::picturesASecond(10s);
    if (rate <= 0) return std::nullopt;
    const double cores = (processorTime(serviceClock) - usedBefore) / Seconds(Clock::now() - start).count();
    // Pictures that were lost must not make the service look cheap.
    return Load{.cores = cores * std::max(30 / rate, 1.0), .secondsBetweenPictures = 1 / rate};
}

// Each is measured once, for all repetitions and rows.

const std::optional<Load>& withBlur() {
    pc();
    // An empty result is kept as well, so a run that failed isn't tried again by the next row.
    static const auto load = loadOf(USE_BACKGROUND_BLUR, ADJUST_BLUR_RADIUS, "100");
    return load;
}

const std::optional<Load>& withPicture() {
    static const auto load = [] {
        const std::string file = (pc().folder() / "background.jpg").string();
        cv::imwrite(file, photograph());
        return loadOf(USE_BACKGROUND_REPLACE_IMAGE, IMAGE_VIDEO_PATH, file);
    }();
    return load;
}

const std::optional<Load>& withVideo() {
    // The arguments are evaluated before the call, so the facts and the video exist when loadOf
    // starts the service.
    static const auto load = loadOf(USE_BACKGROUND_REPLACE_VIDEO, IMAGE_VIDEO_PATH,
                                    madeByFfmpeg(pc().folder() / "background.mp4",
                                                 "-f lavfi -i testsrc2=size=1920x1080:rate=30:duration=3"));
    return load;
}

void report(benchmark::State& state, const std::optional<Load>& (*load)(), double Load::*figure) {
    if (!load()) return state.SkipWithError("the service gave no pictures");
    // Reports the stored figure as the iteration's time; nothing is timed here. For `cores` the
    // seconds shown are therefore processor seconds per second.
    for (auto _ : state)
        state.SetIterationTime(*load().*figure);
}

void row(const std::string& path, const std::optional<Load>& (*load)(), double Load::*figure,
         const std::string& limitName, double seconds) {
    benchmark::RegisterBenchmark((path + ": ours").c_str(), report, load, figure)
        ->UseManualTime()
        ->Iterations(1);
    benchmark::RegisterBenchmark((path + ": " + limitName).c_str(), limit, seconds)
        ->UseManualTime()
        ->Iterations(1);
}

// Registers the rows while the statics are initialised. The loads are handed over as functions, so
// no service starts until a row runs.
[[maybe_unused]] const bool registered = [] {
    row("service's cost of a second with blur", withBlur, &Load::cores, "1.5 cores", 1.5);
    // A minute has 1800 pictures, so this limit leaves room for jitter but not for a lost one.
    row("time between blurred pictures over a minute", withBlur, &Load::secondsBetweenPictures, "none lost",
        60 / 1799.2);
    row("service's cost of a second before a picture", withPicture, &Load::cores, "1 core", 1);
    row("service's cost of a second before a video", withVideo, &Load::cores, "1 core", 1);
    return true;
}();

}  // namespace
