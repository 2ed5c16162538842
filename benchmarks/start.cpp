#include <QProcess>

#include <benchmark/benchmark.h>

#include "platform/system/folders.h"
#include "support/scratch_pc.h"

namespace {

/// From the start of a program to the frame that it tells of.
void untilFirstFrame(benchmark::State& state, const char* program) {
    const ScratchPc pc;
    setenv("QT_QPA_PLATFORM", "offscreen", 1);
    setenv("QT_QUICK_BACKEND", "software", 1);
    state.SetLabel("10");
    for (auto _ : state) {
        QProcess process;
        process.setProcessChannelMode(QProcess::MergedChannels);
        process.start(QString::fromStdString((platform::folders::program() / program).string()),
                      QStringList());
        QByteArray output;
        while (!output.contains("first frame shown") && process.waitForReadyRead(30000))
            output += process.readAll();
        state.PauseTiming();
        if (!output.contains("first frame shown")) state.SkipWithError("no frame within 30 s");
        process.kill();
        process.waitForFinished();
        state.ResumeTiming();
    }
}

BENCHMARK_CAPTURE(untilFirstFrame, ours, "OstrelZeruzezera")
    ->Name("start to first frame: ours")
    ->UseRealTime();
BENCHMARK_CAPTURE(untilFirstFrame, peer, "empty_window")
    ->Name("start to first frame: an empty Quick window")
    ->UseRealTime();

}  // namespace
