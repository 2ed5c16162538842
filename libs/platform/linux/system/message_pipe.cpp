#include "platform/system/message_pipe.h"

#include <algorithm>
#include <array>
#include <cerrno>
#include <optional>
#include <thread>
#include <tuple>

#include "platform/linux/system/pipe/connection.h"
#include "platform/linux/system/pipe/free_end.h"
#include "platform/linux/system/poll_for.h"

namespace platform {
namespace {

using namespace pipe;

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

}  // namespace

std::unique_ptr<PipeServerEnd> PipeServerEnd::create(const std::string& name, const AccessRule& /*access*/) {
    auto held = Pipe::create(name);
    if (!held) return nullptr;
    auto end = std::make_unique<ServerEnd>(std::move(*held));
    return end->isOffered() ? std::move(end) : nullptr;
}

std::unique_ptr<PipeAnswerer> PipeAnswerer::create(const std::string& name, int ends,
                                                   const AccessRule& /*access*/) {
    auto held = Pipe::create(name);
    if (!held) return nullptr;
    auto answerer = std::make_unique<Answerer>(std::move(*held), ends);
    return answerer->isOffered() ? std::move(answerer) : nullptr;
}

PipeClient::Opened PipeClient::open(const std::string& name) {
    if (std::optional<Descriptor> socket = pipe::takeFreeEnd(name)) {
        if (!*socket) return {PipeStatus::Failed, nullptr, errno};
        return {PipeStatus::Ok, std::make_unique<Client>(std::move(*socket))};
    }
    if (pipe::exists(name)) return {PipeStatus::Busy, nullptr, EBUSY};
    return {PipeStatus::NotFound, nullptr, ENOENT};
}

PipeStatus PipeClient::waitFree(const std::string& name, std::chrono::milliseconds time) {
    const auto end = std::chrono::steady_clock::now() + time;
    while (true) {
        if (!pipe::exists(name)) return PipeStatus::NotFound;
        if (pipe::hasFreeEnd(name)) return PipeStatus::Ok;
        if (std::chrono::steady_clock::now() >= end) return PipeStatus::TimedOut;
        std::this_thread::sleep_for(std::chrono::milliseconds(2));
    }
}

}  // namespace platform
