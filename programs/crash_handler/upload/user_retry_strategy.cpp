#include "crash_handler/upload/user_retry_strategy.h"

#include <algorithm>

namespace crashpad {
namespace {

constexpr int kMostRetries = 10;
constexpr std::chrono::milliseconds kLongestPause = std::chrono::minutes(1);

/// libcurl's numbers for: no connection, a partial reply, a failed write, a time-out, no reply, and a failure
/// to send and to receive.
constexpr std::array kPassingTransportErrors{7, 18, 23, 28, 52, 55, 56};

}  // namespace

UserRetryStrategy::UserRetryStrategy(std::chrono::milliseconds firstPause, int mostRetries)
    : firstPause_(firstPause), mostRetries_(std::min(mostRetries, kMostRetries)) {}

bool UserRetryStrategy::shouldRetry(const oss::OssError& error, int retries) const {
    if (retries >= mostRetries_) return false;
    if (error.status == 403) return error.message.find("RequestTimeTooSkewed") != std::string::npos;
    if (error.status >= 500 && error.status <= 598) return true;
    return std::ranges::count(kPassingTransportErrors, error.status - oss::kTransportFailure) > 0;
}

std::chrono::milliseconds UserRetryStrategy::pause(const oss::OssError&, int retries) const {
    return std::min(firstPause_ * (1 << std::min(retries, kMostRetries)), kLongestPause);
}

}  // namespace crashpad
