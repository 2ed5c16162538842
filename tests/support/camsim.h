#pragma once

#include <algorithm>
#include <string>
#include <vector>

#include "support/tool_process.h"

/// Simulated cameras for one test, on the simulated PC of its ScratchPc, which has to be made before. The
/// test program names camsim in CMake: house_test(... NEEDS camsim).
///
///     ScratchPc pc;
///     Camsim cameras({"--camera", "4c05", "--camera", "4c02"});
///     cameras.tell({"unplug", cameras.serial()});
///
/// The cameras end with the thread that made them, so that a test that crashes leaves none behind.
class Camsim {
public:
    /// Returns when every camera answers. The words are those of `camsim run`; without any it is one 4c06.
    explicit Camsim(const std::vector<std::string>& words = {}) : process_("camsim", withRun(words)) {
        const std::size_t wanted = std::max<std::size_t>(std::ranges::count(words, "--camera"), 1);
        const std::string ready = "ready ";
        while (serials_.size() < wanted) {
            const auto line = process_.readLine();
            if (!line) break;
            if (line->starts_with(ready)) serials_.push_back(line->substr(ready.size()));
        }
        EXPECT_EQ(serials_.size(), wanted) << "camsim didn't start its cameras";
    }

    /// Serial number of a camera, in the order of the words that named them.
    const std::string& serial(std::size_t camera = 0) const { return serials_.at(camera); }

    /// Runs camsim with these words, as {"set", serial, "privacy=1"}, and returns what it prints. It must
    /// succeed.
    static std::string tell(const std::vector<std::string>& words) {
        return ToolProcess::outputOf("camsim", words);
    }

    /// Ends the cameras; with SIGKILL without a word to anyone.
    void end(int signal) { process_.end(signal); }

private:
    static std::vector<std::string> withRun(std::vector<std::string> words) {
        words.insert(words.begin(), "run");
        return words;
    }

    ToolProcess process_;
    std::vector<std::string> serials_;
};
