#pragma once

#include <sstream>
#include <string>
#include <vector>

#include <nlohmann/json.hpp>

#include "support/tool_process.h"

/// The maker's services for one test, on the simulated PC of its ScratchPc, which has to be made before. The
/// test program names cloudsim in CMake: house_test(... NEEDS cloudsim).
///
///     ScratchPc pc;
///     Cloudsim cloud({"program=9.0.0"});
///     Cloudsim::set({"fail.program=503"});
///     EXPECT_EQ(Cloudsim::requests("program").at(0)["headers"]["x-client-id"], id);
class Cloudsim {
public:
    /// Returns when it answers and its addresses stand in services.ini.
    explicit Cloudsim(const std::vector<std::string>& settings = {}) {
        if (!settings.empty()) set(settings);
        EXPECT_EQ(process_.readLine().value_or(""), "ready") << "cloudsim didn't start";
    }

    /// The words are those of `cloudsim set`.
    static void set(std::vector<std::string> settings) {
        settings.insert(settings.begin(), "set");
        ToolProcess::outputOf("cloudsim", settings);
    }

    /// What came for one service or for all, oldest first. Each has "service", "test", "method", "path",
    /// "query", "headers" (in small letters), "status" and "size"; with a body its "file", and a text as
    /// "body"; the parts of a "form" have the last three too.
    static std::vector<nlohmann::json> requests(const std::string& service = {}) {
        std::vector<nlohmann::json> found;
        std::istringstream lines(ToolProcess::outputOf("cloudsim", {"requests"}));
        for (std::string line; std::getline(lines, line);) {
            nlohmann::json request = nlohmann::json::parse(line);
            if (service.empty() || request["service"] == service) found.push_back(std::move(request));
        }
        return found;
    }

    /// The server goes down, and its addresses stay. Another Cloudsim brings it back at the same ones.
    void goDown() { process_.end(SIGKILL); }

private:
    ToolProcess process_{"cloudsim", {"run"}};
};
