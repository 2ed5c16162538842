/*
 * Starts real programs as child processes and times them until a certain line turns up in their
 * output. startUntil does the waiting for both kinds of benchmark: untilLine leaves the timing to
 * the library and pauses it while the process ends, whereas untilPicture takes its own time and
 * can add a fixed allowance. Both make one start that isn't counted first, in the same scratch PC
 * as the measured ones, so whatever it leaves there is found by the later starts.
 */
#include <QDeadlineTimer>
#include <QProcess>
#include <chrono>

#include <benchmark/benchmark.h>

#include "platform/system/folders.h"
#include "support/camsim.h"
#include "support/cloudsim.h"
#include "support/scratch_pc.h"

namespace {

/// Starts a program and returns when it has written the line; null when it doesn't within 30 s.
std::unique_ptr<QProcess> startUntil(const char* program, const char* line) {
    // The child inherits the environment, so this must be set before it starts. With the offscreen
    // platform and software rendering it needs neither a display nor a graphics card.
    qputenv("QT_QPA_PLATFORM", "offscreen");
    qputenv("QT_QUICK_BACKEND", "software");
    auto process = std::make_unique<QProcess>();
    // The line is then found whether the program writes it to its output or to its error channel.
    process->setProcessChannelMode(QProcess::MergedChannels);
    process->start(QString::fromStdString((platform::folders::program() / program).string()), QStringList());
    // One deadline for the whole wait: each read gets only the time that is left, so a program
    // that keeps writing other lines can't extend it.
    const QDeadlineTimer limit(30000);
    // The output is gathered and searched as a whole, so a line split between two reads is found
    // as well. The wait also fails when the program ends early, and dropping the QProcess then
    // kills it if it still runs.
    for (QByteArray output; !output.contains(line); output += process->readAll())
        if (!process->waitForReadyRead(static_cast<int>(limit.remainingTime()))) return nullptr;
    return process;
}

enum class Services { None, Simulated };

/// An everyday start: the very first one, which also looks at the graphics cards, isn't counted.
void untilLine(benchmark::State& state, const char* program, const char* line, const char* goal,
               Services services = Services::None) {
    const ScratchPc pc;
    // Built only on request and after the scratch PC, hence also gone before it.
    std::optional<Cloudsim> cloud;
    if (services == Services::Simulated) cloud.emplace();
    state.SetLabel(goal);
    const auto end = [&](const std::unique_ptr<QProcess>& process) {
        if (!process) return state.SkipWithError("the program didn't get that far");
        process->terminate();
        process->waitForFinished();
    };
    // If this start fails, the error set in end() keeps the loop below from running at all.
    end(startUntil(program, line));
    for (auto _ : state) {
        const auto process = startUntil(program, line);
        // Ending the process and waiting for it isn't part of a start.
        state.PauseTiming();
        end(process);
        state.ResumeTiming();
    }
}

/// With these cameras, from the second start on, and so many seconds more.
void untilPicture(benchmark::State& state, std::vector<std::string> cameras, double more = 0) {
    const ScratchPc pc;
    const Camsim camsim(cameras);
    const auto measure = [&] {
        const auto start = std::chrono::steady_clock::now();
        const auto process = startUntil("OstrelZeruzezera", "preview state changed to : Previewing");
        // Taken before the process is ended, so that its shutdown doesn't count.
        const std::chrono::duration<double> time = std::chrono::steady_clock::now() - start;
        if (!process) {
            state.SkipWithError("the program showed no picture");
            // The error is already set; the value only satisfies the return type.
            return 0.0;
        }
        process->terminate();
        process->waitForFinished();
        return time.count();
    };
    measure();
    // The allowance turns a quick camera's time into a limit: a start of 0.6 s with one second
    // more is reported as 1.6 s.
    for (auto _ : state)
        state.SetIterationTime(measure() + more);
    state.SetLabel("1");
}

// These two lists must stay above the benchmarks that use them: objects of one source file are
// initialised in order, and the registrations below copy them while that goes on.
const std::vector<std::string> kOneCamera{"--camera", "4c06"};
const std::vector<std::string> kTwoCameras{"--camera", "4c06", "--camera", "4c05"};
// Works on its own copy, so the constants keep describing quick cameras.
std::vector<std::string> slow(std::vector<std::string> cameras) {
    cameras.emplace_back("delay=50");
    return cameras;
}
BENCHMARK_CAPTURE(untilPicture, slowOne, slow(kOneCamera))
    ->Name("start to the picture of a camera that takes 50 ms a request: ours")
    ->UseManualTime()
    ->Iterations(1);
BENCHMARK_CAPTURE(untilPicture, quickOne, kOneCamera, 1)
    ->Name("start to the picture of a camera that takes 50 ms a request: a second more than with a quick one")
    ->UseManualTime()
    ->Iterations(1);
BENCHMARK_CAPTURE(untilPicture, slowTwo, slow(kTwoCameras))
    ->Name("the same with two cameras: ours")
    ->UseManualTime()
    ->Iterations(1);
BENCHMARK_CAPTURE(untilPicture, quickTwo, kTwoCameras, 1)
    ->Name("the same with two cameras: a second more than with quick ones")
    ->UseManualTime()
    ->Iterations(1);

BENCHMARK_CAPTURE(untilLine, ours, "OstrelZeruzezera", "first frame shown", "")
    ->Name("start to first frame: ours")
    ->UseRealTime();
BENCHMARK_CAPTURE(untilLine, peer, "empty_window", "first frame shown", "10")
    ->Name("start to first frame: an empty Quick window")
    ->UseRealTime();
// The same program as above, but awaited until a different line.
BENCHMARK_CAPTURE(untilLine, oursWhole, "OstrelZeruzezera", "UI load OK", "")
    ->Name("start until the folded panels are there too: ours")
    ->UseRealTime();
BENCHMARK_CAPTURE(untilLine, peerWhole, "empty_window", "first frame shown", "")
    ->Name("start until the folded panels are there too: an empty Quick window")
    ->UseRealTime();
// The checks for updates may add 20 ms to a start of about 400 ms.
BENCHMARK_CAPTURE(untilLine, online, "OstrelZeruzezera", "UI load OK", "", Services::Simulated)
    ->Name("whole start with the maker's services: ours")
    ->UseRealTime();
BENCHMARK_CAPTURE(untilLine, offline, "OstrelZeruzezera", "UI load OK", "1.05")
    ->Name("whole start with the maker's services: without their addresses")
    ->UseRealTime();

}  // namespace
