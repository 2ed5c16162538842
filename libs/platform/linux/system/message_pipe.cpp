#include "platform/system/message_pipe.h"

#include <algorithm>
#include <array>
#include <atomic>
#include <cerrno>
#include <cstdio>
#include <optional>
#include <thread>
#include <tuple>

#include <fcntl.h>
#include <linux/sockios.h>
#include <sys/eventfd.h>
#include <sys/ioctl.h>
#include <sys/socket.h>
#include <sys/stat.h>
#include <sys/un.h>

#include "platform/linux/system/descriptor.h"
#include "platform/linux/system/named_file.h"
#include "platform/linux/system/poll_for.h"

/// Each end that a client can take is a socket file in the pipe's folder. It has room for one client, who
/// takes the file away; so the files there are the free ends. The pipe itself exists as long as a server
/// holds its named file.
namespace platform {
namespace {

/// Ends the waits of other threads, from now on.
class Cancellation {
public:
    void request() const { eventfd_write(event_.get(), 1); }
    int descriptor() const { return event_.get(); }

private:
    Descriptor event_{eventfd(0, EFD_CLOEXEC | EFD_NONBLOCK)};
};

PipeResult failure(PipeStatus status, int error) {
    return {status, 0, error};
}

/// Waits until the socket is ready for the events.
PipeResult waitFor(int socket, short events, const Cancellation& cancellation,
                   std::chrono::milliseconds time) {
    std::array<pollfd, 2> both{{{cancellation.descriptor(), POLLIN, 0}, {socket, events, 0}}};
    const int ready = pollFor(both, time);
    if (ready < 0) return failure(PipeStatus::Failed, errno);
    if (ready == 0) return failure(PipeStatus::TimedOut, ETIMEDOUT);
    if (both[0].revents) return failure(PipeStatus::Cancelled, ECANCELED);
    return {PipeStatus::Ok};
}

/// One side of a connection. Each packet begins with a byte of its own, which tells an empty message from the
/// end.
class Connection {
public:
    explicit Connection(Descriptor socket) : socket_(std::move(socket)) {}
    Connection(const Connection&) = delete;
    Connection& operator=(const Connection&) = delete;

    int socket() const { return socket_.get(); }

    PipeResult read(std::span<std::byte> buffer, const Cancellation& cancellation,
                    std::chrono::milliseconds time) {
        while (!reading_) {
            const PipeResult received = receive();
            if (received) break;
            if (received.error != EAGAIN) return received;
            if (const PipeResult ready = waitFor(socket_.get(), POLLIN, cancellation, time); !ready)
                return ready;
        }
        const std::size_t size = std::min(buffer.size(), rest_.size());
        std::copy_n(rest_.begin(), size, buffer.begin());
        rest_ = rest_.subspan(size);
        reading_ = !rest_.empty();
        return {reading_ ? PipeStatus::MoreData : PipeStatus::Ok, size, reading_ ? EMSGSIZE : 0};
    }

    PipeResult write(std::span<const std::byte> message, const Cancellation& cancellation,
                     std::chrono::milliseconds time) {
        if (message.size() > kPipeMessageLimit) return failure(PipeStatus::TooLong, EMSGSIZE);
        std::byte mark{};
        std::array<iovec, 2> parts{{{&mark, 1}, {const_cast<std::byte*>(message.data()), message.size()}}};
        msghdr packet{};
        packet.msg_iov = parts.data();
        packet.msg_iovlen = parts.size();
        while (sendmsg(socket_.get(), &packet, MSG_NOSIGNAL | MSG_DONTWAIT) < 0) {
            if (errno == EPIPE || errno == ECONNRESET) return failure(PipeStatus::Closed, EPIPE);
            if (errno != EAGAIN && errno != EINTR) return failure(PipeStatus::Failed, errno);
            if (const PipeResult ready = waitFor(socket_.get(), POLLOUT, cancellation, time); !ready)
                return ready;
        }
        return {PipeStatus::Ok};
    }

    /// The system doesn't tell when the peer has read everything, so this looks each millisecond.
    void flush(const Cancellation& cancellation, std::chrono::milliseconds time) const {
        constexpr std::chrono::milliseconds kLook{1};
        const auto end = std::chrono::steady_clock::now() + time;
        int unread = 0;
        while (ioctl(socket_.get(), SIOCOUTQ, &unread) == 0 && unread > 0) {
            if (time != kForEver && std::chrono::steady_clock::now() >= end) return;
            if (waitFor(socket_.get(), 0, cancellation, kLook).status != PipeStatus::TimedOut) return;
        }
    }

private:
    /// Takes the next packet if there is one. EAGAIN: not yet.
    PipeResult receive() {
        while (true) {
            const ssize_t size =
                recv(socket_.get(), packet_.data(), packet_.size(), MSG_DONTWAIT | MSG_TRUNC);
            if (size > static_cast<ssize_t>(packet_.size())) return failure(PipeStatus::TooLong, EMSGSIZE);
            if (size > 0) {
                rest_ = std::span(packet_).subspan(1, static_cast<std::size_t>(size) - 1);
                reading_ = true;
                return {PipeStatus::Ok};
            }
            if (size == 0) return failure(PipeStatus::Closed, EPIPE);
            // A peer that went without reading everything is told first; what it had sent comes after.
            if (errno != EINTR && errno != ECONNRESET) return failure(PipeStatus::Failed, errno);
        }
    }

    Descriptor socket_;
    std::array<std::byte, kPipeMessageLimit + 1> packet_;
    std::span<std::byte> rest_;  ///< What the reader hasn't had yet of the last packet.
    bool reading_ = false;
};

/// The address of a file in an open folder. It stays short however long the folder's path is.
sockaddr_un addressIn(const Descriptor& folder, const std::string& name) {
    sockaddr_un address{};
    address.sun_family = AF_UNIX;
    std::snprintf(address.sun_path, sizeof address.sun_path, "/proc/self/fd/%d/%s", folder.get(),
                  name.c_str());
    return address;
}

Descriptor newSocket() {
    return Descriptor(socket(AF_UNIX, SOCK_SEQPACKET | SOCK_CLOEXEC | SOCK_NONBLOCK, 0));
}

std::filesystem::path folderOfEnds(const std::string& pipe) {
    return namedObjectPath(pipe).concat(".ends");
}

/// What a server holds of a pipe.
class Pipe {
public:
    static std::optional<Pipe> create(const std::string& name) {
        const std::filesystem::path folder = folderOfEnds(name);
        auto file = NamedFile::createOrOpen(name, 1, [&](NamedFile&) {
            std::error_code ignored;
            std::filesystem::remove_all(folder, ignored);  // Ends of a server that died.
            std::filesystem::create_directory(folder, ignored);
        });
        if (!file) return std::nullopt;
        Descriptor opened(open(folder.c_str(), O_PATH | O_DIRECTORY | O_CLOEXEC));
        if (!opened) return std::nullopt;
        return Pipe{std::move(*file), std::move(opened)};
    }

    NamedFile file;
    Descriptor folder;
};

/// A free end of a pipe.
class FreeEnd {
public:
    static std::optional<FreeEnd> offer(const Pipe& pipe) {
        static std::atomic<int> count = 0;
        const std::string name = std::to_string(getpid()) + "-" + std::to_string(count++);
        const std::string hidden = "." + name;  // Clients see it when they can connect.
        const sockaddr_un address = addressIn(pipe.folder, hidden);
        FreeEnd end(pipe.folder.get(), name);
        const bool offered =
            end.socket_ &&
            bind(end.socket_.get(), reinterpret_cast<const sockaddr*>(&address), sizeof address) == 0 &&
            listen(end.socket_.get(), 0) == 0 &&  // 0: one client may wait.
            renameat(pipe.folder.get(), hidden.c_str(), pipe.folder.get(), name.c_str()) == 0;
        if (!offered) return std::nullopt;
        return end;
    }
    FreeEnd(FreeEnd&&) = default;
    FreeEnd& operator=(FreeEnd&&) = default;
    ~FreeEnd() {
        if (socket_) unlinkat(folder_, name_.c_str(), 0);
    }

    int socket() const { return socket_.get(); }

    /// The connection to the client that waits. No other can have come after it, also not now.
    Descriptor accept() const {
        shutdown(socket_.get(), SHUT_RDWR);
        return Descriptor(accept4(socket_.get(), nullptr, nullptr, SOCK_CLOEXEC));
    }

private:
    FreeEnd(int folder, std::string name) : folder_(folder), name_(std::move(name)), socket_(newSocket()) {}

    int folder_;
    std::string name_;
    Descriptor socket_;
};

class ServerEnd final : public PipeServerEnd {
public:
    explicit ServerEnd(Pipe pipe) : pipe_(std::move(pipe)), free_(FreeEnd::offer(pipe_)) {}

    bool isOffered() const { return free_.has_value(); }

    PipeResult accept() override {
        if (connection_) return {PipeStatus::Ok};
        if (!free_) free_ = FreeEnd::offer(pipe_);
        if (!free_) return failure(PipeStatus::Failed, errno);
        if (const PipeResult ready = waitFor(free_->socket(), POLLIN, cancellation_, kForEver); !ready)
            return ready;
        Descriptor client = free_->accept();
        const int error = errno;
        free_.reset();
        if (!client) return failure(PipeStatus::Failed, error);
        connection_.emplace(std::move(client));
        return {PipeStatus::Ok};
    }

    PipeResult read(std::span<std::byte> buffer, std::chrono::milliseconds time) override {
        return connection_ ? connection_->read(buffer, cancellation_, time)
                           : failure(PipeStatus::Closed, ENOTCONN);
    }
    PipeResult write(std::span<const std::byte> message, std::chrono::milliseconds time) override {
        return connection_ ? connection_->write(message, cancellation_, time)
                           : failure(PipeStatus::Closed, ENOTCONN);
    }
    void flush(std::chrono::milliseconds time) override {
        if (connection_) connection_->flush(cancellation_, time);
    }
    void disconnect() override { connection_.reset(); }
    void cancel() override { cancellation_.request(); }

private:
    Pipe pipe_;
    Cancellation cancellation_;
    std::optional<FreeEnd> free_;
    std::optional<Connection> connection_;
};

class Answerer final : public PipeAnswerer {
public:
    Answerer(Pipe pipe, int ends) : pipe_(std::move(pipe)), ends_(static_cast<std::size_t>(ends)) {
        offerEnds();
    }

    bool isOffered() const { return ends_.back().free.has_value(); }

    void run(const Answer& answer) override {
        std::vector<pollfd> waits;
        while (true) {
            waits.assign(1, {stop_.descriptor(), POLLIN, 0});
            for (const End& end : ends_)
                waits.push_back({end.socket(), POLLIN, 0});
            if (pollFor(waits, timeUntilRoomIsMade()) < 0) return;
            if (waits[0].revents) return;
            for (std::size_t i = 0; i < ends_.size(); ++i) {
                if (waits[i + 1].revents) ends_[i].goOn(answer, stop_);
            }
            if (timeUntilRoomIsMade().count() == 0) longestSilent().connection.reset();
            offerEnds();
        }
    }
    void stop() override { stop_.request(); }

private:
    struct End {
        std::optional<FreeEnd> free;
        std::optional<Connection> connection;
        std::chrono::steady_clock::time_point connectedAt;

        int socket() const { return free ? free->socket() : connection ? connection->socket() : -1; }

        void goOn(const Answer& answer, const Cancellation& stop) {
            if (free) {
                Descriptor client = free->accept();
                free.reset();
                if (client) connection.emplace(std::move(client));
                connectedAt = std::chrono::steady_clock::now();
                return;
            }
            std::array<std::byte, kPipeMessageLimit> message;
            const PipeResult read = connection->read(message, stop, std::chrono::milliseconds(0));
            if (read.status == PipeStatus::TimedOut) return;
            // The answer stays readable for the client after the connection's end.
            if (read && read.size > 0)
                std::ignore =
                    connection->write(answer(std::span(message).first(read.size)), stop, kPipeSilence);
            connection.reset();
        }
    };

    End& longestSilent() { return *std::ranges::min_element(ends_, {}, &End::connectedAt); }

    /// While every end is taken, the time until a silent client has to give way.
    std::chrono::milliseconds timeUntilRoomIsMade() {
        if (std::ranges::any_of(ends_, [](const End& end) { return !end.connection; })) return kForEver;
        const auto left = longestSilent().connectedAt + kPipeSilence - std::chrono::steady_clock::now();
        return std::max(std::chrono::ceil<std::chrono::milliseconds>(left), std::chrono::milliseconds(0));
    }

    void offerEnds() {
        for (End& end : ends_) {
            if (!end.free && !end.connection) end.free = FreeEnd::offer(pipe_);
        }
    }

    Pipe pipe_;
    Cancellation stop_;
    std::vector<End> ends_;
};

class Client final : public PipeClient {
public:
    explicit Client(Descriptor socket) : connection_(std::move(socket)) {}

    PipeResult write(std::span<const std::byte> message) override {
        return connection_.write(message, cancellation_, kForEver);
    }
    PipeResult read(std::span<std::byte> buffer, std::chrono::milliseconds time) override {
        return connection_.read(buffer, cancellation_, time);
    }
    void cancel() override { cancellation_.request(); }

private:
    Connection connection_;
    Cancellation cancellation_;
};

std::vector<std::string> freeEnds(const std::string& pipe) {
    std::vector<std::string> names;
    std::error_code error;
    for (std::filesystem::directory_iterator entry(folderOfEnds(pipe), error), last; !error && entry != last;
         entry.increment(error)) {
        std::string name = entry->path().filename();
        if (!name.starts_with('.')) names.push_back(std::move(name));
    }
    return names;
}

bool pipeExists(const std::string& name) {
    return NamedFile::open(name, 1).has_value();
}

}  // namespace

std::unique_ptr<PipeServerEnd> PipeServerEnd::create(const std::string& name, const AccessRule& /*access*/) {
    auto pipe = Pipe::create(name);
    if (!pipe) return nullptr;
    auto end = std::make_unique<ServerEnd>(std::move(*pipe));
    return end->isOffered() ? std::move(end) : nullptr;
}

std::unique_ptr<PipeAnswerer> PipeAnswerer::create(const std::string& name, int ends,
                                                   const AccessRule& /*access*/) {
    auto pipe = Pipe::create(name);
    if (!pipe) return nullptr;
    auto answerer = std::make_unique<Answerer>(std::move(*pipe), ends);
    return answerer->isOffered() ? std::move(answerer) : nullptr;
}

PipeClient::Opened PipeClient::open(const std::string& name) {
    const Descriptor folder(::open(folderOfEnds(name).c_str(), O_PATH | O_DIRECTORY | O_CLOEXEC));
    for (const std::string& end : freeEnds(name)) {
        Descriptor socket = newSocket();
        if (!socket) return {PipeStatus::Failed, nullptr, errno};
        const sockaddr_un address = addressIn(folder, end);
        if (connect(socket.get(), reinterpret_cast<const sockaddr*>(&address), sizeof address) < 0) continue;
        unlinkat(folder.get(), end.c_str(), 0);  // It is taken.
        return {PipeStatus::Ok, std::make_unique<Client>(std::move(socket))};
    }
    if (pipeExists(name)) return {PipeStatus::Busy, nullptr, EBUSY};
    return {PipeStatus::NotFound, nullptr, ENOENT};
}

PipeStatus PipeClient::waitFree(const std::string& name, std::chrono::milliseconds time) {
    const auto end = std::chrono::steady_clock::now() + time;
    while (true) {
        if (!pipeExists(name)) return PipeStatus::NotFound;
        if (!freeEnds(name).empty()) return PipeStatus::Ok;
        if (std::chrono::steady_clock::now() >= end) return PipeStatus::TimedOut;
        std::this_thread::sleep_for(std::chrono::milliseconds(2));
    }
}

}  // namespace platform
