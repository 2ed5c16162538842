#pragma once

#include "image/failure.h"

namespace qorm::elasticflow {

/// Logs "[FILE:LINE] -- qorm error : STATUS" with the caller's place, and returns the status.
inline Status loggedWithPlace(Status status, Caller caller = Caller::current()) {
    const std::string_view path = caller.file_name();
    LOG_E() << "[" << path.substr(path.find_last_of("/\\") + 1) << ":" << caller.line()
            << "] -- qorm error : " << status;
    return status;
}

}  // namespace qorm::elasticflow
