#include "foundation/event_service.h"

#include <chrono>

#include <nlohmann/json.hpp>

namespace event_service {

std::int64_t Event::nowMs() {
    using namespace std::chrono;
    return floor<milliseconds>(system_clock::now()).time_since_epoch().count();
}

std::string endpointAt(const std::string& origin) {
    if (origin.empty()) return {};
    return origin + (origin.ends_with('/') ? "" : "/") + "v2/event/json";
}

std::string document(const Sender& sender, std::span<const Event> events) {
    using Json = nlohmann::json;
    Json list = Json::array();
    for (const Event& event : events)
        list.push_back(
            {{"event", event.name}, {"local_time_ms", event.localTimeMs}, {"params", event.params}});
    const Json whole{
        {"events", std::move(list)},
        {"header", {{"app_channel", sender.appChannel}, {"app_id", sender.appId}, {"custom", sender.custom}}},
        {"user", {{"user_unique_id", sender.userUniqueId}, {"user_unique_id_type", "shushu_distinct_id"}}},
    };
    return whole.dump(-1, ' ', false, Json::error_handler_t::replace);
}

}  // namespace event_service
