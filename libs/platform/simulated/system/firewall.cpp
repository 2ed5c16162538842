/*
 * Keeps the firewall's rules as a list in firewall.json. Lookups and changes both read the whole
 * file anew; a change drops the rules of that name, adds one and writes the list back, which only
 * an elevated program may do.
 */
#include "platform/system/firewall.h"

#include <algorithm>
#include <cctype>

#include "platform/simulated/system/facts.h"
#include "platform/system/process.h"

namespace platform::firewall {
namespace {

/// A rule as it stands in the list of firewall.json.
struct StoredRule {
    std::string name;
    std::string program;
    bool enabled = true;
    bool allow = true;
};
NLOHMANN_DEFINE_TYPE_NON_INTRUSIVE(StoredRule, name, program, enabled, allow)

/// Nothing when the file can't be understood.
std::optional<std::vector<StoredRule>> readRules() {
    const auto rules = readJson(keptFile("firewall.json"));
    if (!rules) return std::nullopt;
    // No rules were kept yet; unlike a file that can't be understood, this lets setInboundAllow
    // start a list.
    if (rules->is_null()) return std::vector<StoredRule>();
    try {
        return rules->get<std::vector<StoredRule>>();
    } catch (const Json::exception& error) {
        std::cerr << "simulated PC: firewall.json: " << error.what() << '\n';
        return std::nullopt;
    }
}

}  // namespace

std::optional<Rule> find(const std::string& name) {
    const auto rules = readRules();
    if (!rules) return std::nullopt;
    const auto rule = std::ranges::find(*rules, name, &StoredRule::name);
    if (rule == rules->end()) return std::nullopt;
    return Rule{rule->program, rule->enabled, rule->allow};
}

bool setInboundAllow(const std::string& name, const std::filesystem::path& program) {
    auto rules = readRules();
    // Without a readable list nothing is written, so a damaged file isn't replaced by a single
    // rule.
    if (!isElevated() || !rules) return false;
    std::erase_if(*rules, [&](const StoredRule& rule) { return rule.name == name; });
    rules->push_back({name, program.string()});
    return writeJson(keptFile("firewall.json"), nlohmann::json(*rules));
}

bool samePath(const std::filesystem::path& a, const std::filesystem::path& b) {
    // C:/App.exe equals c:/app.EXE, but a slash and a backslash differ. The bytes are taken as
    // unsigned because tolower is undefined for most negative values.
    return std::ranges::equal(a.string(), b.string(), [](unsigned char x, unsigned char y) {
        return std::tolower(x) == std::tolower(y);
    });
}

}  // namespace platform::firewall
