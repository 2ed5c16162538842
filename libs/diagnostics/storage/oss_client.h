#pragma once

#include <chrono>
#include <filesystem>
#include <istream>
#include <optional>
#include <stop_token>

#include "diagnostics/storage/oss_upload_param.h"

/// The object storage that takes the archives of logs.
namespace oss {

/// The status of a put that got no reply is this plus libcurl's error number.
inline constexpr int kTransportFailure = 200000;

struct OssError {
    int status = 0;  ///< 0 when nothing was sent.
    std::string code;
    std::string message;
};

/// Both calls get the error of the last try, and the number of retries made so far.
class RetryStrategy {
public:
    virtual ~RetryStrategy() = default;
    [[nodiscard]] virtual bool shouldRetry(const OssError& error, int retries) const = 0;
    [[nodiscard]] virtual std::chrono::milliseconds pause(const OssError& error, int retries) const = 0;
};

struct ClientConfiguration {
    const RetryStrategy* retryStrategy = nullptr;  ///< Null: one try.
    std::filesystem::path extraCaFile;
};

/// Stores the content under the credential's bucket and key, always over HTTPS with a verified certificate.
/// Blocks until that is done, nothing has moved for 30 s, or a stop is requested. Nothing on success.
[[nodiscard]] std::optional<OssError> PutObject(const OssUploadParam& credential, std::istream& content,
                                                const ClientConfiguration& configuration,
                                                const std::stop_token& stop = {});

}  // namespace oss
