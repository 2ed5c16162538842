#pragma once

#include <source_location>
#include <string_view>
#ifndef __cpp_lib_source_location
#include <experimental/source_location>
#endif

#include "foundation/log.h"
#include "image/status.h"

/// QORM_TRY(texture->Upload(image));
/// When the step fails, logs its status as an error and returns it from the calling function.
#define QORM_TRY(step) QORM_TRY_AT(qelog::Level::Error, step)

/// The same with the log line at another level.
#define QORM_TRY_AT(level, step)                                  \
    do {                                                          \
        if (qorm::Status stepStatus = (step); !stepStatus.ok()) { \
            qorm::logFailure(stepStatus.ToString(), level);       \
            return stepStatus;                                    \
        }                                                         \
    } while (false)

/// The forms in which the image library, and what is built on it, tells of a failure. Each log line carries
/// the caller's file and line.
namespace qorm {

#ifdef __cpp_lib_source_location
using Caller = std::source_location;
#else
using Caller = std::experimental::source_location;  // For clang-tidy 14.
#endif

/// Logs "qorm: TEXT".
void logFailure(std::string_view text, qelog::Level level = qelog::Level::Error,
                Caller caller = Caller::current());

/// Logs "qorm: FUNCTION: CONDITION", with the qualified name of the calling function.
void logFailedCheck(std::string_view condition, qelog::Level level = qelog::Level::Error,
                    Caller caller = Caller::current());

/// Logs the same, and gives a status with the condition as its message.
Status failedCheck(std::int32_t code, std::string_view condition, qelog::Level level = qelog::Level::Error,
                   Caller caller = Caller::current());

/// A failed check of an argument, logged as an error.
Status invalidParam(std::string_view condition, Caller caller = Caller::current());

}  // namespace qorm
