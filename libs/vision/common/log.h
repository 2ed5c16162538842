#pragma once

#include <atomic>
#include <memory>
#include <string>

#include "foundation/log.h"

/// VEXA_LOG_E("failed to open file: %s", path.c_str());
/// A line of the program's log, formatted like printf does, if the library's verbosity reaches its threshold.
#define VEXA_LOG_E(...) VEXA_LOG(LOG_E, 1, __VA_ARGS__)
#define VEXA_LOG_W(...) VEXA_LOG(LOG_W, 2, __VA_ARGS__)
#define VEXA_LOG_I(...) VEXA_LOG(LOG_I, 3, __VA_ARGS__)
#define VEXA_LOG_TRACE(...) VEXA_LOG(LOG_I, 4, __VA_ARGS__)
#define VEXA_LOG_V(...) VEXA_LOG(LOG_V, 1, __VA_ARGS__)
#define VEXA_LOG(line, threshold, ...)                                    \
    do {                                                                  \
        if (::vexa::log_util::verbosity >= (threshold)) {                 \
            line() << ::vexa::log_util::FormatMessage(__VA_ARGS__).get(); \
        }                                                                 \
    } while (false)

namespace vexa {
namespace log_util {

/// Errors are written from 1 on, warnings from 2, information from 3, details from 4 and 5.
inline std::atomic<int> verbosity = 3;

/// Text formatted like printf does, cut after 999 characters.
[[nodiscard, gnu::format(printf, 1, 2)]] std::shared_ptr<char[]> FormatMessage(const char* format, ...);

/// Writes an error line when its scope ends with a status other than 0.
class LogGuard {
public:
    /// `status` may be null; otherwise it must outlive the guard.
    LogGuard(std::string tag, const int* status) : tag_(std::move(tag)), status_(status) {}
    ~LogGuard();
    LogGuard(const LogGuard&) = delete;
    LogGuard& operator=(const LogGuard&) = delete;

private:
    std::string tag_;
    const int* status_;
};

}  // namespace log_util

inline void SetLogLevel(int level) {
    log_util::verbosity = level;
}

}  // namespace vexa
