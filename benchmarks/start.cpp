#include <QProcess>

#include <benchmark/benchmark.h>

#include "platform/system/folders.h"
#include "support/scratch_pc.h"

namespace {

/// From the start of a program until it writes this line.
void untilLine(benchmark::State& state, const char* program, const char* line, const char* goal) {
    const ScratchPc pc;
    setenv("QT_QPA_PLATFORM", "offscreen", 1);
    setenv("QT_QUICK_BACKEND", "software", 1);
    state.SetLabel(goal);
    for (auto _ : state) {
        QProcess process;
        process.setProcessChannelMode(QProcess::MergedChannels);
        process.start(QString::fromStdString((platform::folders::program() / program).string()),
                      QStringList());
        QByteArray output;
        while (!output.contains(line) && process.waitForReadyRead(30000))
            output += process.readAll();
        state.PauseTiming();
        if (!output.contains(line)) state.SkipWithError("not within 30 s");
        process.kill();
        process.waitForFinished();
        state.ResumeTiming();
    }
}

BENCHMARK_CAPTURE(untilLine, ours, "OstrelZeruzezera", "first frame shown", "")
    ->Name("start to first frame: ours")
    ->UseRealTime();
BENCHMARK_CAPTURE(untilLine, peer, "empty_window", "first frame shown", "10")
    ->Name("start to first frame: an empty Quick window")
    ->UseRealTime();
BENCHMARK_CAPTURE(untilLine, oursWhole, "OstrelZeruzezera", "UI load OK", "")
    ->Name("start until the folded panels are there too: ours")
    ->UseRealTime();
BENCHMARK_CAPTURE(untilLine, peerWhole, "empty_window", "first frame shown", "")
    ->Name("start until the folded panels are there too: an empty Quick window")
    ->UseRealTime();

}  // namespace
