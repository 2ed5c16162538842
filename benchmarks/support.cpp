/*
 * Times two chores around the logs. Packing a folder of generated logs is compared with the zip
 * program doing the same job. For the crash monitor, the real program is started, its output is
 * read until it reports what the step cost, and that reported number is used as the time, not the
 * duration of the start.
 */
#include <QProcess>
#include <QRegularExpression>
#include <random>

#include "foundation/log.h"
#include "foundation/zip/zip.h"
#include "measuring.h"
#include "platform/system/folders.h"
#include "support/scratch_pc.h"

namespace {

/// A busy day: eight logs of a MiB.
void writeLogs(const ScratchPc& pc) {
    constexpr std::array kEvents{"frame of camera KV3GB0001 took", "set zoom to", "pipe answered after"};
    // The fixed seed gives the same logs each time, so both packers work on identical input.
    std::mt19937 random(1);
    const auto below = [&random](unsigned end) { return static_cast<unsigned>(random() % end); };
    for (int file = 0; file < 8; ++file) {
        std::string log;
        // Stops with the first line that reaches 1 MiB. The clock moves on by 0 to 39 ms a line,
        // and the format splits it up: 61234 ms is written as 01:01.234 after the hour.
        for (unsigned ms = 0; log.size() < 1 << 20; ms += below(40))
            log += qelog::StringPrintf("[12-17 01:%02u:%02u.%03u]  10236 %u I previewer.cpp:%04u:  %s %u\n",
                                       ms / 60000, ms / 1000 % 60, ms % 1000, 8812 + below(4), below(300),
                                       kEvents.at(below(kEvents.size())), below(1000));
        pc.write("logs/" + std::to_string(file) + ".log", log);
    }
}

void packOurs(benchmark::State& state) {
    const ScratchPc pc;
    writeLogs(pc);
    for (auto _ : state) {
        // The archive lies beside the folder and not in it, so it doesn't become part of what is
        // packed.
        if (!zip::ZipDirectory(pc.folder() / "logs", pc.folder() / "logs.zip"))
            state.SkipWithError("not packed");
    }
}

void packWithZip(benchmark::State& state) {
    const ScratchPc pc;
    writeLogs(pc);
    state.SetLabel("1.1");
    const std::filesystem::path archive = pc.folder() / "logs.zip";
    for (auto _ : state) {
        // zip would update an archive that exists already, which is other work than making a new
        // one.
        std::filesystem::remove(archive);
        if (QProcess::execute("zip", {"-qr", archive.c_str(), (pc.folder() / "logs").c_str()}) != 0)
            state.SkipWithError("zip failed");
    }
}

/// What the real program's log says that the step took; negative when it doesn't get that far.
double monitorSecondsOfOneStart() {
    static const QRegularExpression kLine(R"(CreateOrGetAppMonitor cost: (\d+) ms)");
    QProcess program;
    program.start((platform::folders::program() / "OstrelZeruzezera").c_str(), QStringList());
    QString output;
    // Ends with the cost line, or when the program exits or stays silent for the default 30 s of
    // waitForReadyRead.
    while (!output.contains(kLine) && program.waitForReadyRead())
        output += program.readAll();
    // Everything needed has been read, so there is no wait for an orderly end.
    program.kill();
    program.waitForFinished();
    // A reported 37 ms comes back as 0.037. The line about the socket server must be in the output
    // read so far, or the result is -1 whatever the cost line says.
    return output.contains("init local socket server") ? kLine.match(output).captured(1).toDouble() / 1000
                                                       : -1;
}

/// An everyday start: the very first one, which also looks at the graphics cards, isn't counted.
void startMonitor(benchmark::State& state) {
    const ScratchPc pc;
    // Inherited by the started programs, which then need no display.
    setenv("QT_QPA_PLATFORM", "offscreen", 1);
    monitorSecondsOfOneStart();
    for (auto _ : state) {
        const double seconds = monitorSecondsOfOneStart();
        if (seconds < 0) state.SkipWithError("the crash handler didn't start");
        state.SetIterationTime(seconds);
    }
}

BENCHMARK(packOurs)->Name("packing 8 MiB of logs: ours")->UseRealTime();
BENCHMARK(packWithZip)->Name("packing 8 MiB of logs: zip")->UseRealTime();
BENCHMARK(startMonitor)->Name("crash monitor at the start: ours")->UseManualTime()->Iterations(2);
BENCHMARK_CAPTURE(limit, peer, 0.020)
    ->Name("crash monitor at the start: 20 ms")
    ->UseManualTime()
    ->Iterations(2);

}  // namespace
