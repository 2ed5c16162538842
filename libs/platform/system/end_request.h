#pragma once

#include <functional>
#include <memory>

namespace platform {

/// While it lives, a request from outside to end this process (shutdown, logout, Ctrl+C) doesn't end it but
/// is told, once, on a thread of its own, so that the process can save its work. The same request a second
/// time ends the process at once. One at a time in a process.
class EndRequestWatch {
public:
    [[nodiscard]] static std::unique_ptr<EndRequestWatch> create(std::function<void()> onRequest);
    virtual ~EndRequestWatch() = default;
};

}  // namespace platform
