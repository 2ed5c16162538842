#include "diagnostics/client/handler_options.h"

#include "foundation/text.h"

namespace crashpad {
namespace {

constexpr std::string_view kDatabase = "--database=";
constexpr std::string_view kMetricsDir = "--metrics-dir=";
constexpr std::string_view kUrl = "--url=";
constexpr std::string_view kAnnotation = "--annotation=";
constexpr std::string_view kPipeName = "--pipe-name=";
constexpr std::string_view kNoRateLimit = "--no-rate-limit";

bool take(std::string_view argument, HandlerOptions& options) {
    const std::string_view value = argument.substr(argument.find('=') + 1);
    const std::size_t keyEnd = value.find('=');
    if (argument.starts_with(kDatabase)) {
        options.database = text::pathFromUtf8(value);
    } else if (argument.starts_with(kMetricsDir)) {
        options.metricsDir = text::pathFromUtf8(value);
    } else if (argument.starts_with(kUrl)) {
        options.url = value;
    } else if (argument.starts_with(kPipeName)) {
        options.pipeName = value;
    } else if (argument.starts_with(kAnnotation) && keyEnd != value.npos) {
        options.annotations[std::string(value.substr(0, keyEnd))] = value.substr(keyEnd + 1);
    } else if (argument == kNoRateLimit) {
        options.rateLimit = false;
    } else {
        return false;
    }
    return true;
}

}  // namespace

std::vector<std::string> HandlerOptions::toArguments() const {
    std::vector<std::string> arguments;
    const auto add = [&arguments](std::string_view option, const std::string& value) {
        if (!value.empty()) arguments.push_back(std::string(option) + value);
    };
    add(kDatabase, text::toUtf8(database));
    add(kMetricsDir, text::toUtf8(metricsDir));
    add(kUrl, url);
    add(kPipeName, pipeName);
    for (const auto& [key, value] : annotations) {
        if (!key.empty()) add(kAnnotation, (key + '=').append(value));
    }
    if (!rateLimit) arguments.emplace_back(kNoRateLimit);
    return arguments;
}

std::optional<HandlerOptions> HandlerOptions::fromArguments(const std::vector<std::string>& arguments) {
    HandlerOptions options;
    for (const std::string& argument : arguments) {
        if (!take(argument, options)) return std::nullopt;
    }
    if (options.database.empty() || options.pipeName.empty()) return std::nullopt;
    return options;
}

}  // namespace crashpad
