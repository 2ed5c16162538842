/*
 * Measures what one log line costs with the project's logger, with bare unbuffered writes and with
 * spdlog, on one thread and on eight. All three write to files in one scratch folder, which
 * folder() creates on first use and keeps until the process ends. Targets that are opened once are
 * shared by all threads of a run.
 */
#include "foundation/log.h"

#include <benchmark/benchmark.h>
#include <spdlog/sinks/basic_file_sink.h>
#include <spdlog/spdlog.h>

#include "support/scratch_pc.h"

/// Each line goes to a file and to the console, which ./bench throws away; so do the lines of the peers.
namespace {

const std::string& folder() {
    // Declared before the path, so the scratch folder exists when its name is read and is the last
    // of the two to be destroyed.
    static const ScratchPc pc;
    static const std::string folder = pc.folder().string();
    return folder;
}

void logLine(benchmark::State& state) {
    // Only one thread opens the file. The others can't log too early, since the benchmark's
    // threads wait for each other at the start of the loop.
    if (state.thread_index() == 0) qelog::OpenLogFile(folder() + "/ours.log", false);
    int frame = 0;
    for (auto _ : state)
        LOG_I() << "frame " << ++frame << " of camera "
                << "VZ1234567890"
                << " took " << 12.5 << " ms";
}

/// The least that a line costs which is to survive a crash.
void writeCall(benchmark::State& state) {
    const auto unbuffered = [](const std::string& path) {
        std::FILE* file = std::fopen(path.c_str(), "a");
        // Without a buffer each fwrite reaches the system at once instead of waiting for a full
        // block.
        std::setvbuf(file, nullptr, _IONBF, 0);
        return file;
    };
    static std::FILE* const console = unbuffered("/dev/stdout");
    static std::FILE* const file = unbuffered(folder() + "/raw.log");
    const std::string line =
        "[12-17 01:07:24.035]  10236 8812 I main.cc:0192:  frame 1 of camera VZ1234567890 took 12.5 ms\n";
    for (auto _ : state) {
        std::fwrite(line.data(), 1, line.size(), console);
        std::fwrite(line.data(), 1, line.size(), file);
    }
}

void spdlogLine(benchmark::State& state) {
    static const auto logger = [] {
        auto console = std::make_shared<spdlog::sinks::basic_file_sink_mt>("/dev/stdout");
        auto file = std::make_shared<spdlog::sinks::basic_file_sink_mt>(folder() + "/spdlog.log");
        auto made = std::make_shared<spdlog::logger>("peer", spdlog::sinks_init_list{console, file});
        // Trace is the lowest level, so each line is flushed, whatever its own level.
        made->flush_on(spdlog::level::trace);
        made->set_pattern("[%m-%d %T.%e]  %P %t %L %s:%#:  %v");
        return made;
    }();
    state.SetLabel("1");
    int frame = 0;
    for (auto _ : state) {
        SPDLOG_LOGGER_INFO(logger, "frame {} of camera {} took {} ms", ++frame, "VZ1234567890", 12.5);
    }
}

void withThreads(benchmark::internal::Benchmark* line) {
    // Real time also counts the waiting for locks, which processor time would hide.
    line->Threads(1)->Threads(8)->UseRealTime();
}

BENCHMARK(logLine)->Name("log line: ours")->Apply(withThreads);
BENCHMARK(writeCall)->Name("log line: one write call a line and target")->Apply(withThreads);
BENCHMARK(spdlogLine)->Name("log line: spdlog, flushing each line")->Apply(withThreads);

}  // namespace
