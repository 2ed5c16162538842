/*
 * Builds status values and turns them into one line of text for logs and streams, with the code's
 * name looked up in a fixed table.
 */
#include "image/status.h"

#include <ostream>
#include <utility>

namespace qorm {
namespace {

const char* codeName(std::int32_t code) {
    // The table is searched from the top, and a code without a row, such as kUnknown (-1), falls
    // through to "unknown".
    static constexpr std::pair<std::int32_t, const char*> kNames[] = {
        {Status::kOk, "ok"},
        {Status::kNotImplemented, "not implement"},
        {Status::kUnsupported, "unspport"},
        {Status::kException, "exception"},
        {Status::kCanceled, "canceled"},
        {Status::kInvalidParam, "invalid param"},
        {Status::kUninitialized, "uninited"},
        {Status::kNeedsMoreInput, "eagain"},
        {Status::kEndOfInput, "eof"},
        {Status::kMetalError, "metal error"},
        {Status::kOpenClError, "opencl2 error"},
        {Status::kOpenGlError, "opengl error"},
        {Status::kVulkanError, "vulkan error"},
        {Status::kOpenCvError, "opencv error"},
    };
    for (const auto& [known, name] : kNames)
        if (known == code) return name;
    return "unknown";
}

}  // namespace

Status::Status(std::int32_t code, std::string message, std::string module)
    : code(code), message(std::move(message)), module(std::move(module)) {}

std::string Status::ToString() const {
    // The module is not part of the text, and an empty message leaves the separating space at the
    // end: "0:ok ".
    return std::to_string(code) + ':' + codeName(code) + ' ' + message;
}

std::ostream& operator<<(std::ostream& stream, const Status& status) {
    return stream << status.ToString();
}

}  // namespace qorm
