/*
 * Looks up the addresses and settings of outside services in INI files by group and name. The
 * public lookups differ only in the group that they hand to entry(), which asks the simulated PC's
 * file first, while that one counts, and then the program's own. The first file that has the name
 * decides. parse() and format() turn the same text into nested maps and back.
 */
#include "foundation/services_file.h"

#include <sstream>

#include "foundation/files.h"
#include "foundation/text.h"
#include "platform/system/folders.h"
#include "platform/system/locale.h"
#include "platform/system/named_mutex.h"
#include "platform/system/simulated_pc.h"

namespace services_file {
namespace {

constexpr char kFileName[] = "services.ini";

// The answer is a view into the caller's text and must not outlive it. "\r" counts as a blank
// because std::getline() cuts only at "\n", so lines with Windows endings still carry it.
std::string_view trimmed(std::string_view text) {
    constexpr std::string_view kBlanks = " \t\r";
    const std::size_t first = text.find_first_not_of(kBlanks);
    if (first == std::string_view::npos) return {};
    return text.substr(first, text.find_last_not_of(kBlanks) - first + 1);
}

/// Simulated services that were killed leave their addresses behind, on a PC that people work with too.
bool simulatedAddressesCount() {
    return platform::simulatedPcIsNamed() || platform::NamedMutex::open(kSimulatedServices);
}

std::string entry(const std::string& group, const std::string& name) {
    std::vector<std::filesystem::path> files{platform::folders::program() / kFileName};
    if (simulatedAddressesCount()) files.insert(files.begin(), onSimulatedPc());
    for (const std::filesystem::path& file : files) {
        // A file that can't be read counts as empty, so the search goes on to the next one.
        Groups groups = parse(files::read(file).value_or(""));
        // Presence decides, not the value: "name=" in the first file hides a filled entry in the
        // second.
        if (groups[group].contains(name)) return groups[group][name];
    }
    return {};
}

}  // namespace

bool isChinaRegion() {
    return platform::systemLocale().territory == "CN";
}

std::string regional(const std::string& name) {
    return entry(isChinaRegion() ? "china" : "other", name);
}

std::string common(const std::string& name) {
    return entry("all", name);
}

std::filesystem::path extraCaFile() {
    return text::pathFromUtf8(common("extra_ca_file"));
}

Groups parse(std::string_view content) {
    Groups groups;
    std::string group;
    std::istringstream lines{std::string(content)};
    for (std::string whole; std::getline(lines, whole);) {
        const std::string_view line = trimmed(whole);
        if (line.starts_with(';')) continue;
        if (line.starts_with('[') && line.ends_with(']')) {
            // Entries before the first heading land in the group with the empty name.
            group = line.substr(1, line.size() - 2);
        } else if (const std::size_t equals = line.find('='); equals != std::string_view::npos) {
            // Splits at the first "=", so "a = b=c" gives the name "a" and the value "b=c". A
            // later entry of the same name and group replaces the earlier one.
            groups[group][std::string(trimmed(line.substr(0, equals)))] = trimmed(line.substr(equals + 1));
        }
    }
    return groups;
}

std::string format(const Groups& groups) {
    std::ostringstream content;
    for (const auto& [group, entries] : groups) {
        content << '[' << group << "]\n";
        for (const auto& [name, value] : entries)
            content << name << '=' << value << '\n';
    }
    return content.str();
}

std::filesystem::path onSimulatedPc() {
    return platform::simulatedPc() / kFileName;
}

}  // namespace services_file
