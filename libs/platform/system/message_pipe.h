#pragma once

#include <chrono>
#include <cstddef>
#include <functional>
#include <memory>
#include <span>
#include <string>
#include <vector>

#include "platform/system/access_rule.h"

namespace platform {

/// Local pipes that carry whole messages, also empty ones.

inline constexpr std::size_t kPipeMessageLimit = 8192;

enum class PipeStatus {
    Ok,
    MoreData,  ///< The message is longer than the buffer; the next read continues it.
    Busy,      ///< The pipe exists, but no end of it is free.
    Closed,    ///< The peer has closed the connection.
    TooLong,   ///< Longer than a message may be; nothing was sent.
    TimedOut,
    Cancelled,
    NotFound,  ///< No server has made a pipe of this name.
    Failed,
};

struct [[nodiscard]] PipeResult {
    PipeStatus status = PipeStatus::Failed;
    std::size_t size = 0;  ///< Bytes read.
    int error = 0;         ///< The system's error number, for the log.

    explicit operator bool() const { return status == PipeStatus::Ok; }
};

inline constexpr std::chrono::milliseconds kForEver{-1};
/// How long a client that says nothing may keep an end that another one could need.
inline constexpr std::chrono::milliseconds kPipeSilence{2000};

/// One end of a pipe that a server offers: it serves one client at a time, with calls that block. Any number
/// of ends of one name may serve at once.
class PipeServerEnd {
public:
    [[nodiscard]] static std::unique_ptr<PipeServerEnd> create(const std::string& name,
                                                               const AccessRule& access = {});
    virtual ~PipeServerEnd() = default;

    /// Waits for a client; one that is there already counts.
    virtual PipeResult accept() = 0;
    virtual PipeResult read(std::span<std::byte> buffer, std::chrono::milliseconds time = kForEver) = 0;
    /// Waits only for a client that has left many messages unread.
    virtual PipeResult write(std::span<const std::byte> message,
                             std::chrono::milliseconds time = kForEver) = 0;
    /// Returns when the client has read everything, or is gone, or the time is up.
    virtual void flush(std::chrono::milliseconds time = kForEver) = 0;
    /// Ends the connection; the end can accept the next client.
    virtual void disconnect() = 0;
    /// Ends the wait of another thread in this object and refuses all later ones.
    virtual void cancel() = 0;
};

/// A pipe with a fixed number of ends that one thread serves: each client sends one message and gets one
/// answer, which it can read in peace before its end is free again. When no end is free, a client that has
/// been silent for kPipeSilence loses its own.
class PipeAnswerer {
public:
    /// Gives the answer to a message.
    using Answer = std::function<std::vector<std::byte>(std::span<const std::byte> message)>;

    [[nodiscard]] static std::unique_ptr<PipeAnswerer> create(const std::string& name, int ends,
                                                              const AccessRule& access = {});
    virtual ~PipeAnswerer() = default;

    /// Serves until stop() is called from any thread, which may also happen before.
    virtual void run(const Answer& answer) = 0;
    virtual void stop() = 0;
};

/// The client's side of one connection.
class PipeClient {
public:
    struct Opened {
        PipeStatus status;
        std::unique_ptr<PipeClient> client;  ///< Set with Ok only.
        int error = 0;
    };
    [[nodiscard]] static Opened open(const std::string& name);
    /// Waits until an end of the pipe is free: Ok, TimedOut or NotFound.
    [[nodiscard]] static PipeStatus waitFree(const std::string& name, std::chrono::milliseconds time);

    virtual ~PipeClient() = default;

    virtual PipeResult write(std::span<const std::byte> message) = 0;
    virtual PipeResult read(std::span<std::byte> buffer, std::chrono::milliseconds time = kForEver) = 0;
    /// Ends the wait of another thread in read().
    virtual void cancel() = 0;
};

}  // namespace platform
