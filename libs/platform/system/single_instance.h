#pragma once

#include <chrono>
#include <functional>
#include <memory>
#include <string>
#include <system_error>
#include <thread>

#include "platform/system/message_pipe.h"
#include "platform/system/named_mutex.h"
#include "platform/system/shared_memory.h"

namespace platform {

/// What became of a message to the primary.
enum class Delivery {
    Taken,
    NoAnswer,  ///< The primary hangs: it hasn't dealt with the message in time, but may still do so.
    Failed,
};

/// Of all processes that hold one of a name, the first is the primary; the others can send it messages. A
/// primary that crashed is in nobody's way. To be made and destroyed in one thread.
class SingleInstance {
public:
    explicit SingleInstance(const std::string& name);
    ~SingleInstance();

    bool isPrimary() const { return primary_; }
    /// Why this process can't even find out whether it is the first, as on a full disk; no error when it can.
    std::error_code failure() const { return failure_; }
    /// Waits until the primary has ended and takes its place; returns isPrimary().
    bool takeOver(std::chrono::milliseconds time);

    /// Hands a message of up to kPipeMessageLimit bytes to the primary, and waits until it has dealt with it.
    Delivery send(const std::string& message, std::chrono::milliseconds time) const;
    /// Ends the primary's process at once, and its place is free for whoever takes over. False when it isn't
    /// there or answers after all: it may have been ended and started again since.
    bool endPrimary() const;
    /// Primary only: calls with each message, also those that came before, in a thread of this object. The
    /// sender waits for the call's end.
    bool receive(std::function<void(std::string)> onMessage);

private:
    std::string name_;
    std::optional<NamedMutex> place_;
    std::optional<SharedMemory> process_;  ///< Primary only: holds its id.
    std::error_code failure_;
    bool primary_ = false;
    std::unique_ptr<PipeServerEnd> pipe_;
    std::jthread receiver_;
};

}  // namespace platform
