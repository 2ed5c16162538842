#pragma once

#include <cstdint>
#include <stop_token>
#include <string>
#include <vector>

namespace platform {

/// Whether other machines on the network reach ports of this PC.
struct NetworkAccess {
    enum State {
        Open,
        Closed,  ///< letIn() can open them.
        ByHand   ///< Only an administrator can, with the command. Perhaps he has already.
    };
    State state = Open;
    std::string command = {};  ///< Empty while the ports are open.

    bool operator==(const NetworkAccess&) const = default;
};

/// Asks the firewall, if one runs, about these TCP ports. Both functions wait for its answer, or for the
/// stop.
[[nodiscard]] NetworkAccess networkAccess(const std::vector<std::uint16_t>& ports,
                                          const std::stop_token& stop);
/// Opens the ports for a day. The user may be asked for a password first; when he refuses, it takes the
/// command.
[[nodiscard]] NetworkAccess letIn(const std::vector<std::uint16_t>& ports, const std::stop_token& stop);

}  // namespace platform
