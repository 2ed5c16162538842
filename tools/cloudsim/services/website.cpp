/*
 * Answers GET requests below "/support/", with or without "/cn" in front, with one fixed page,
 * whatever the rest of the path is.
 */
#include "cloudsim/services/services.h"

namespace {

Reply supportPage(const Request&) {
    return {.type = "text/html; charset=UTF-8",
            .body =
                "<!doctype html><title>Support</title><h1>Support</h1>"
                "<p>This page stands in for the maker's website.</p>"};
}

}  // namespace

Routes websiteRoutes() {
    return {{"website", "GET", "(?:/cn)?/support/.*", supportPage}};
}
