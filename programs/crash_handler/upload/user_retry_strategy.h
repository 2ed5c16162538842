#pragma once

#include "diagnostics/storage/oss_client.h"

namespace crashpad {

/// Tries again after failures that may pass, with a pause that doubles each time: 10 times and a minute at
/// most, whatever is asked for.
class UserRetryStrategy final : public oss::RetryStrategy {
public:
    UserRetryStrategy(std::chrono::milliseconds firstPause, int mostRetries);

    bool shouldRetry(const oss::OssError& error, int retries) const override;
    std::chrono::milliseconds pause(const oss::OssError& error, int retries) const override;

private:
    std::chrono::milliseconds firstPause_;
    int mostRetries_;
};

}  // namespace crashpad
