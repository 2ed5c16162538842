#pragma once

#include <chrono>
#include <string>

#include "cloudsim/route.h"

/// What `cloudsim set` has ordered to go wrong with one request.
struct Faults {
    /// Reads the settings of this service, and counts the request against a fault that is ordered only so
    /// often.
    static Faults nextOf(const std::string& service);

    /// The service's own answer, or what is ordered in its place.
    [[nodiscard]] Reply answer(const Route& route, const Request& request) const;
    [[nodiscard]] bool hangs() const { return failure == "hang"; }
    [[nodiscard]] bool breaksOff() const { return failure == "cut"; }

    std::string failure;
    std::string body;  ///< Not empty: takes the place of the answer's.
    std::chrono::milliseconds delay{};
    std::size_t bytesPerSecond = 0;  ///< 0: as fast as it goes.
};
