/*
 * Serves as the crash handler's end of the link: it accepts processes of the same user and turns
 * their messages into dump requests. `next` polls the listener and all clients together and
 * returns when one asks for a dump or when nobody is left to wait for. The asking process waits
 * until its request is destroyed or its patience ends.
 */
#include <vector>

#include "platform/linux/system/crash/dump_message.h"
#include "platform/linux/system/crash/take_snapshot.h"
#include "platform/linux/system/poll_for.h"
#include "platform/system/crash_link.h"

namespace platform::crash {
namespace {

class WaitingProcess final : public DumpRequest {
public:
    // A duplicate of the socket keeps the answer possible even if the client is forgotten while
    // the request is still held.
    WaitingProcess(const Descriptor& connection, ProcessSnapshot snapshot)
        : connection_(dup(connection.get())), snapshot_(std::move(snapshot)) {}
    // Sends the one byte that lets the process go on, so a request must live until its dump is
    // finished.
    ~WaitingProcess() override { send(connection_.get(), "", 1, MSG_NOSIGNAL | MSG_DONTWAIT); }

    const ProcessSnapshot& snapshot() const override { return snapshot_; }

private:
    const Descriptor connection_;
    const ProcessSnapshot snapshot_;
};

class LinuxExceptionServer final : public ExceptionServer {
public:
    explicit LinuxExceptionServer(Descriptor listener) : listener_(std::move(listener)) {}

    std::unique_ptr<DumpRequest> next() override {
        while (true) {
            // The listener comes first, so place 3 in this list is client 2. The list is built
            // anew in each round because clients come and go.
            std::vector<pollfd> watched{{listener_.get(), POLLIN, 0}};
            for (const Client& client : clients_)
                watched.push_back({client.connection.get(), POLLIN, 0});
            if (pollFor(watched, waitingTime()) <= 0) return nullptr;
            const auto ready = std::ranges::find_if(watched, &pollfd::revents);
            if (ready == watched.begin()) {
                acceptClient();
            } else if (auto request = hear(clients_.begin() + (ready - watched.begin() - 1))) {
                return request;
            }
        }
    }

private:
    struct Client {
        Descriptor connection;
        pid_t process;
    };

    // Waits without limit while there are clients, and 30 seconds for the first one. After the
    // last has left it is 0, which still takes in a connection that is already queued.
    std::chrono::milliseconds waitingTime() const {
        if (!clients_.empty()) return std::chrono::milliseconds(-1);
        return hadClient_ ? std::chrono::seconds(0) : kPatience;
    }

    void acceptClient() {
        Descriptor connection(accept4(listener_.get(), nullptr, nullptr, SOCK_CLOEXEC));
        const std::optional<pid_t> process = trustedPeer(connection);
        if (!process) return;
        clients_.push_back({std::move(connection), *process});
        hadClient_ = true;
    }

    /// Forgets a client that is gone, or that sends anything but a request.
    std::unique_ptr<DumpRequest> hear(std::vector<Client>::iterator client) {
        const auto message = std::make_unique<DumpMessage>();
        // `MSG_TRUNC` returns the full length even of a message that is too long, so only the
        // exact size passes. A closed connection gives 0.
        if (recv(client->connection.get(), message.get(), sizeof *message, MSG_TRUNC) == sizeof *message)
            return std::make_unique<WaitingProcess>(client->connection,
                                                    takeSnapshot(client->process, *message));
        clients_.erase(client);
        return nullptr;
    }

    const Descriptor listener_;
    std::vector<Client> clients_;
    bool hadClient_ = false;
};

}  // namespace

std::unique_ptr<ExceptionServer> ExceptionServer::create(const std::string& handlerName) {
    // In a session of its own, the handler is not reached by signals from the terminal of the
    // program that started it.
    setsid();
    Descriptor listener = newSocket();
    const sockaddr_un address = addressOf(handlerName);
    // Fails also when another handler already listens under this name.
    if (bind(listener.get(), reinterpret_cast<const sockaddr*>(&address), sizeof address) != 0 ||
        listen(listener.get(), SOMAXCONN) != 0)
        return nullptr;
    return std::make_unique<LinuxExceptionServer>(std::move(listener));
}

}  // namespace platform::crash
