#include "crash_handler/json_post.h"

#include <sstream>

#include <nlohmann/json.hpp>

#include "foundation/log.h"
#include "foundation/services_file.h"
#include "platform/system/http.h"

namespace crashpad {

std::string compactText(const nlohmann::json& value) {
    return value.dump(-1, ' ', false, nlohmann::json::error_handler_t::replace);
}

std::optional<std::string> postJson(const std::string& url, const std::string& json) {
    if (url.empty()) return std::nullopt;
    std::istringstream body(json);
    platform::http::Reply reply = platform::http::send({.url = url,
                                                        .headers = {{"Content-Type", "application/json"}},
                                                        .extraCaFile = services_file::extraCaFile()},
                                                       body);
    if (reply.succeeded()) return std::move(reply.body);
    LOG_E() << "Failed to execute HTTP request: status " << reply.status << ' ' << reply.transportMessage;
    return std::nullopt;
}

}  // namespace crashpad
