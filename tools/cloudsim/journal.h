#pragma once

#include <mutex>

#include "cloudsim/route.h"

/// The list of what came, which `cloudsim requests` prints. Bodies lie in files beside it. Any thread may
/// add.
class Journal {
public:
    /// Forgets the requests of the run before.
    Journal();

    void add(const Request& request, const std::string& service, bool toTestServer, int status);

private:
    std::mutex mutex_;  ///< Guards the count and the list's file.
    int count_ = 0;
};
