#pragma once

#include <chrono>
#include <filesystem>
#include <istream>
#include <stop_token>
#include <string>
#include <string_view>
#include <utility>
#include <vector>

/// HTTP and HTTPS for programs without Qt. The server's certificate is always verified.
namespace platform::http {

enum class Method { Post, Put };

struct Request {
    Method method = Method::Post;
    std::string url;
    std::vector<std::pair<std::string, std::string>> headers;
    /// For the whole exchange; zero is no limit.
    std::chrono::milliseconds timeout = std::chrono::seconds(15);
    /// For connecting, and for any stretch in which nothing moves; zero is no limit.
    std::chrono::milliseconds stallTimeout{0};
    /// Certificates to trust beside the system's; may be empty.
    std::filesystem::path extraCaFile;
};

struct Reply {
    int transportError = 0;  ///< libcurl's number; 0 when a whole reply came.
    std::string transportMessage;
    int status = 0;
    std::string body;  ///< Also with a status that tells of a failure.

    [[nodiscard]] bool succeeded() const { return transportError == 0 && status / 100 == 2; }
};

/// Sends the whole stream, from its start, and waits for the reply; a stop ends the wait at once.
/// Redirections are not followed, and a reply of more than a MiB is a failure. Any number of threads may call
/// it.
[[nodiscard]] Reply send(const Request& request, std::istream& body, const std::stop_token& stop = {});

/// Text made fit to be a part of an address. Letters, digits, "-._~" and the characters of `kept` stay.
[[nodiscard]] std::string escaped(std::string_view text, std::string_view kept = {});

}  // namespace platform::http
