#pragma once

#include <cstdint>
#include <span>
#include <string>

/// The form in which the analytics service takes events, from the desktop program and from the crash handler.
namespace event_service {

struct Sender {
    std::string appChannel;
    std::string appId;
    std::string custom;  ///< A JSON object that accompanies every event.
    std::string userUniqueId;
};

struct Event {
    std::string name;
    std::string params;                  ///< JSON, which stands in the document as a text.
    std::int64_t localTimeMs = nowMs();  ///< Since 1970.

    [[nodiscard]] static std::int64_t nowMs();
};

/// Where the service with this origin takes documents; empty without an origin.
[[nodiscard]] std::string endpointAt(const std::string& origin);
/// The body of one request. Bytes that are no UTF-8 are replaced.
[[nodiscard]] std::string document(const Sender& sender, std::span<const Event> events);

}  // namespace event_service
