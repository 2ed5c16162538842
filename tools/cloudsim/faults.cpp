/*
 * Turns the settings for failures, replies, delay and rate into what happens to one request.
 * Faults::nextOf() reads them and uses up one turn of a counted failure, so it must run once per
 * request; answer() then works from that copy alone. A "cut" gets the usual answer here, and
 * breaksOff() reports it.
 */
#include "cloudsim/faults.h"

#include <mutex>

#include "cloudsim/store.h"
#include "foundation/log.h"
#include "foundation/number.h"

namespace {

// A service's own setting wins over the one for all. Reading and counting down both use this, so
// the count returns to the key it came from.
std::string keyOf(const std::string& kind, const std::string& service) {
    return store::setting(kind + "." + service) ? kind + "." + service : kind + ".all";
}

std::string ordered(const std::string& kind, const std::string& service) {
    return store::setting(keyOf(kind, service)).value_or("");
}

/// "503*2" gives "503" and leaves "503*1".
std::string takeFailure(const std::string& service) {
    static std::mutex mutex;
    const std::lock_guard lock(mutex);
    const std::string order = ordered("fail", service);
    const std::size_t star = order.find('*');
    if (star == std::string::npos) return order;
    const std::string failure = order.substr(0, star);
    // "503*1" leaves 0, which empties the setting; an unreadable count is taken as 1.
    const int left = text::number<int>(order.substr(star + 1)).value_or(1) - 1;
    if (!store::set(keyOf("fail", service), left > 0 ? failure + "*" + std::to_string(left) : ""))
        LOG_W() << "can't count the failures of " << service;
    return failure;
}

}  // namespace

Faults Faults::nextOf(const std::string& service) {
    return {.failure = takeFailure(service),
            .body = ordered("reply", service),
            .delay = std::chrono::milliseconds(text::number<int>(ordered("delay", service)).value_or(0)),
            .bytesPerSecond = text::number<std::size_t>(ordered("rate", service)).value_or(0)};
}

Reply Faults::answer(const Route& route, const Request& request) const {
    if (hangs()) return {.status = 504};
    if (failure == "garbage") return {.body = "\xff\xfe{\"code\": [<html>\x01"};
    if (const auto status = text::number<int>(failure))
        return {.status = *status, .type = "text/plain", .body = body.empty() ? "ordered to fail" : body};
    return body.empty() ? route.answer(request) : Reply{.body = body};
}
