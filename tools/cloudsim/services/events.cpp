/*
 * Accepts a posted JSON object that has a member "events" and answers 400 to anything else, broken
 * JSON included.
 */
#include "cloudsim/services/envelope.h"
#include "cloudsim/services/services.h"

namespace {

Reply takeEvents(const Request& request) {
    const auto document = nlohmann::json::parse(request.body, nullptr, false);
    return document.contains("events") ? envelope({}) : Reply{.status = 400};
}

}  // namespace

Routes eventRoutes() {
    return {{"events", "POST", "/v2/event/json", takeEvents}};
}
