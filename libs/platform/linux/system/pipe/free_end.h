#pragma once

#include <optional>
#include <string>

#include "platform/linux/system/descriptor.h"
#include "platform/linux/system/named_file.h"

/// How clients find a message pipe. Each end that a client can take is a socket file in the pipe's folder. It
/// has room for one client, who takes the file away; so the files there are the free ends. The pipe itself
/// exists as long as a server holds its named file.
namespace platform::pipe {

/// What a server holds of a pipe.
struct Pipe {
    static std::optional<Pipe> create(const std::string& name);

    NamedFile file;
    Descriptor folder;
};

/// An end that a server offers.
class FreeEnd {
public:
    static std::optional<FreeEnd> offer(const Pipe& pipe);
    FreeEnd(FreeEnd&&) = default;
    FreeEnd& operator=(FreeEnd&&) = default;
    ~FreeEnd();

    /// Readable when a client waits.
    [[nodiscard]] int socket() const { return socket_.get(); }
    /// The connection to the client that waits. No other can have come after it, also not now.
    [[nodiscard]] Descriptor accept() const;

private:
    FreeEnd(int folder, std::string name);

    int folder_;
    std::string name_;
    Descriptor socket_;
};

// The client's side

[[nodiscard]] bool exists(const std::string& pipe);
[[nodiscard]] bool hasFreeEnd(const std::string& pipe);
/// Connects to a free end, which nobody else can take then. Nothing when there is none; an empty descriptor,
/// and errno tells why, when the system has no socket to give.
[[nodiscard]] std::optional<Descriptor> takeFreeEnd(const std::string& pipe);

}  // namespace platform::pipe
