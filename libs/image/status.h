#pragma once

#include <cstdint>
#include <iosfwd>
#include <string>

namespace qorm {

inline constexpr char kModuleName[] = "qorm";

/// The result of every operation of the image library that can fail. A default status is a failure.
struct [[nodiscard]] Status {
    static constexpr std::int32_t kOk = 0;
    static constexpr std::int32_t kUnknown = -1;
    static constexpr std::int32_t kNotImplemented = -2;
    static constexpr std::int32_t kUnsupported = -3;
    static constexpr std::int32_t kException = -4;
    static constexpr std::int32_t kCanceled = -5;
    static constexpr std::int32_t kInvalidParam = -10;
    static constexpr std::int32_t kUninitialized = -11;
    static constexpr std::int32_t kNeedsMoreInput = -20;
    static constexpr std::int32_t kEndOfInput = -21;
    static constexpr std::int32_t kMetalError = -30;
    static constexpr std::int32_t kOpenClError = -40;
    static constexpr std::int32_t kOpenGlError = -50;
    static constexpr std::int32_t kVulkanError = -60;
    static constexpr std::int32_t kOpenCvError = -80;

    Status() = default;
    explicit Status(std::int32_t code, std::string message = {}, std::string module = kModuleName);

    [[nodiscard]] bool ok() const { return code == kOk; }

    /// For example "-10:invalid param 0 == spv_size".
    [[nodiscard]] std::string ToString() const;

    std::int32_t code = kUnknown;
    std::string message;
    std::string module = kModuleName;  ///< The library that made the status.
};

inline Status success() {
    return Status(Status::kOk);
}

std::ostream& operator<<(std::ostream& stream, const Status& status);

}  // namespace qorm
