#include "platform/system/local_socket.h"

#include "platform/system/simulated_pc.h"

namespace platform {

std::string localSocketName(const std::string& name) {
    // The PC's folder itself may be longer than the name of a socket can be.
    return name + '-' + std::to_string(hash_value(simulatedPc()));
}

}  // namespace platform
