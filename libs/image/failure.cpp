/*
 * Builds the log line and the status of a failed check. The functions call one another down to
 * logFailure and pass `caller` on, since a default argument taken here would name this file
 * instead of the place that failed.
 */
#include "image/failure.h"

namespace qorm {
namespace {

/// "a::b" of "int a::b(int)".
std::string qualifiedName(std::string_view signature) {
    const std::string_view head = signature.substr(0, signature.find('('));
    return std::string(head.substr(head.rfind(' ') + 1));
}

}  // namespace

void logFailure(std::string_view text, qelog::Level level, Caller caller) {
    const std::string_view path = caller.file_name();
    // Points into the caller's string, so it stays null-terminated; without a separator npos + 1
    // is 0 and the whole path is used.
    const char* fileName = caller.file_name() + (path.find_last_of("/\\") + 1);
    qelog::LogMessage(fileName, static_cast<int>(caller.line()), level) << "qorm: " << text;
}

void logFailedCheck(std::string_view condition, qelog::Level level, Caller caller) {
    logFailure(qualifiedName(caller.function_name()) + ": " + std::string(condition), level, caller);
}

Status failedCheck(std::int32_t code, std::string_view condition, qelog::Level level, Caller caller) {
    logFailedCheck(condition, level, caller);
    return Status(code, std::string(condition));
}

Status invalidParam(std::string_view condition, Caller caller) {
    return failedCheck(Status::kInvalidParam, condition, qelog::Level::Error, caller);
}

}  // namespace qorm
