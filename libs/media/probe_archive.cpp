/*
 * Keeps the state of a hardware probe in a small text file of key=value lines. Store writes a
 * version line, one line for each task and one for each field of the hint; Load reads them back in
 * whatever order they stand. Both walk the same two tables of keys and member pointers, so what
 * one writes the other finds.
 */
#include "media/probe_archive.h"

#include <algorithm>
#include <array>
#include <cstdlib>
#include <fstream>
#include <sstream>

#include "foundation/files.h"
#include "foundation/number.h"

namespace hwcodec {
namespace {

// A new field of this kind needs only a row here and the new array size; Store and Load follow.
constexpr std::array<std::pair<const char*, int HwaccelHint::*>, 4> kTypes = {
    {{"dec_h264", &HwaccelHint::dec264},
     {"dec_h265", &HwaccelHint::dec265},
     {"enc_h264", &HwaccelHint::enc264},
     {"enc_h265", &HwaccelHint::enc265}}};
// Apart from the table above because these fields are bool: they are written as 0 or 1, and any
// number but 0 reads as true.
constexpr std::array<std::pair<const char*, bool HwaccelHint::*>, 4> kRuledOut = {
    {{"dis_dec_h264", &HwaccelHint::ddec264},
     {"dis_dec_h265", &HwaccelHint::ddec265},
     {"dis_enc_h264", &HwaccelHint::denc264},
     {"dis_enc_h265", &HwaccelHint::denc265}}};

}  // namespace

// The switch has no default, so a compiler can warn about a forgotten task. The line after it
// serves numbers that Load cast from the file and that match no task.
const char* ProbeTaskName(ProbeTask task) {
    switch (task) {
        case ProbeTask::EncoderH264:
            return "EncoderH264";
        case ProbeTask::EncoderH265:
            return "EncoderH265";
        case ProbeTask::DecoderH264:
            return "DecoderH264";
        case ProbeTask::DecoderH265:
            return "DecoderH265";
        case ProbeTask::TestCrash:
            return "TestCrash";
    }
    return "Unknown";
}

ProbeArchive::ProbeArchive(const std::filesystem::path& folder) : path(folder / "probe.json") {}

int ProbeArchive::Store() const {
    std::ostringstream content;
    content << "version=1\n";
    for (const auto& [task, state] : tasks) {
        // A finished EncoderH264 gives "task=10:2".
        content << "task=" << static_cast<int>(task) << ":" << static_cast<int>(state) << "\n";
    }
    for (const auto& [key, field] : kTypes)
        content << key << "=" << hint.*field << "\n";
    for (const auto& [key, field] : kRuledOut)
        content << key << "=" << hint.*field << "\n";
    return files::replace(path, content.str()) ? result::kOk : result::kInputOutput;
}

// The tasks are replaced, but a field of the hint that no line names keeps its value. A missing
// file yields no lines, hence no tasks and an error.
int ProbeArchive::Load() {
    std::ifstream file(path, std::ios::binary);
    tasks.clear();
    for (std::string line; std::getline(file, line);) {
        const std::size_t equals = line.find('=');
        if (equals == std::string::npos) continue;
        const std::string key = line.substr(0, equals);
        const std::string value = line.substr(equals + 1);
        // What isn't a number counts as 0, so a task with an unreadable state is Pending again.
        const auto number = [](std::string_view digits) { return text::number<int>(digits).value_or(0); };
        if (const std::size_t colon = value.find(':'); key == "task" && colon != std::string::npos) {
            tasks.emplace_back(static_cast<ProbeTask>(number(value.substr(0, colon))),
                               static_cast<ProbeTaskState>(number(value.substr(colon + 1))));
        }
        for (const auto& [name, field] : kTypes) {
            if (key == name) hint.*field = number(value);
        }
        for (const auto& [name, field] : kRuledOut) {
            if (key == name) hint.*field = number(value) != 0;
        }
    }
    return tasks.empty() ? result::kInputOutput : result::kOk;
}

bool ProbeArchive::HasUnresolvedTasks() const {
    // Relies on the order of the states: Pending and Running come before Done, while Fail, as 3,
    // counts as resolved.
    return std::any_of(tasks.begin(), tasks.end(),
                       [](const auto& task) { return task.second < ProbeTaskState::Done; });
}

}  // namespace hwcodec
