#include "cloudsim/services/services.h"

namespace {

/// The Base64 of "token=e30.eyJzdWIiOiJkZW1vIn0.&region=eu". That token is an unsigned one of the user
/// "demo".
constexpr char kSecret[] = "dG9rZW49ZTMwLmV5SnpkV0lpT2lKa1pXMXZJbjAuJnJlZ2lvbj1ldQ==";

Reply loginPage(const Request&) {
    const std::string callback = std::string(SIGN_IN_SCHEME "://login?secret=") + kSecret;
    return {.type = "text/html; charset=UTF-8",
            .body = "<!doctype html><title>Sign in</title><h1>Sign in</h1><p><a href=\"" + callback +
                    "\">Sign in as \"demo\"</a></p><p>If the browser knows no program for this link, run:</p>"
                    "<pre>build/bin/OstrelZeruzezera '" +
                    callback + "'</pre>"};
}

}  // namespace

Routes loginRoutes() {
    return {{"login", "GET", "/login", loginPage}};
}
