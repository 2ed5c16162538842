/*
 * Takes crash reports: 401 without "sentry_key" in the query, 400 without a form, otherwise a
 * numbered receipt from "report-1" on. The counter is atomic because reports may come at once.
 */
#include <atomic>

#include "cloudsim/services/services.h"

namespace {

Reply takeReport(const Request& request) {
    static std::atomic<int> count = 0;
    if (!request.query.contains("sentry_key")) return {.status = 401, .type = "text/plain", .body = "no key"};
    if (request.form.empty()) return {.status = 400, .type = "text/plain", .body = "no form"};
    return {.type = "text/plain", .body = "report-" + std::to_string(++count)};
}

}  // namespace

Routes crashRoutes() {
    return {{"crashes", "POST", R"(/api/\d+/minidump/)", takeReport}};
}
