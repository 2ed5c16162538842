#include "platform/devices/microphone_access.h"

#include "platform/simulated/system/facts.h"

namespace platform {

/// Outside of sandboxes Linux refuses nobody; what the sound server says is the answer.
std::string microphoneRefusal() {
    return simulatedFact<std::string>("microphoneRefusal");
}

}  // namespace platform
