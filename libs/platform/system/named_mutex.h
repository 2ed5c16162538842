#pragma once

#include <chrono>
#include <memory>
#include <optional>
#include <string>

#include "platform/system/access_rule.h"

namespace platform {

enum class MutexLock { Acquired, AcquiredAbandoned, TimedOut, Failed };

/// A mutex that processes share by its name. The name exists exactly as long as some process holds an object
/// of it, also after a crash. A thread owns the lock: only it can unlock, and it can't lock twice. When a
/// call gives nothing, errno tells why.
class NamedMutex {
public:
    /// Creates the mutex, or opens the one that exists.
    [[nodiscard]] static std::optional<NamedMutex> create(const std::string& name,
                                                          const AccessRule& access = {});
    /// The same, and the calling thread has locked it from the start, unless it existed already.
    [[nodiscard]] static std::optional<NamedMutex> createLocked(const std::string& name,
                                                                const AccessRule& access = {});
    /// Nothing when nobody holds one of this name.
    [[nodiscard]] static std::optional<NamedMutex> open(const std::string& name);

    NamedMutex(NamedMutex&&) noexcept;
    NamedMutex& operator=(NamedMutex&&) noexcept;
    ~NamedMutex();

    /// Whether somebody had created it before.
    bool existedAlready() const;
    /// Waits for ever with a negative time. "Abandoned" tells that the last owner died with the mutex locked.
    [[nodiscard]] MutexLock lock(std::chrono::milliseconds time = std::chrono::milliseconds(-1));
    void unlock();

private:
    struct State;
    explicit NamedMutex(std::unique_ptr<State> state);
    std::unique_ptr<State> state_;
};

}  // namespace platform
