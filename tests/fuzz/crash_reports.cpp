// The list of the crash reports and the minidumps, as the crash handler finds them.
#include "diagnostics/database/report_index.h"
#include "diagnostics/minidump/minidump.h"
#include "foundation/log.h"
#include "fuzz/support/fuzzer.h"

using namespace crashpad;

std::vector<std::string> samples() {
    const Report report{.filePath = "/reports/a.dmp", .id = "id", .log_directory = "/logs"};
    const ProcessSnapshot process{.threads = {{.id = 1, .name = "main", .stack = "stack"}},
                                  .modules = {{.file = "program", .annotations = {{"a", "1"}, {"b", "2"}}}}};
    return {encodeIndex({report, report}), writeMinidump(process, {.annotations = {{"c", "3"}}})};
}

void tryInput(std::string_view input) {
    const auto reports = decodeIndex(input, "/reports");
    const std::string written = encodeIndex(reports);
    LOG_CHECK(encodeIndex(decodeIndex(written, "/reports")) == written);
    std::size_t length = 0;
    for (const auto& [key, value] : readFormParameters(input))
        length += key.size() + value.size();
    LOG_CHECK(length <= input.size() + 40);  // The client's id comes in another form.
}
