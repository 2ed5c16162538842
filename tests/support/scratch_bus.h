/*
 * Runs a D-Bus daemon of the test's own and lets the test act as the programs on it. ScratchBus
 * starts the daemon and points the environment to its socket; BusProgram connects through that
 * environment, so the ScratchBus has to come first. A BusProgram answers calls on its thread while
 * announce() sends from the caller's, with one lock around the connection they share. tellOne()
 * works on a connection that its caller brings.
 */
#pragma once

#include <functional>
#include <memory>
#include <mutex>
#include <optional>
#include <string>
#include <thread>

#include <poll.h>
#include <systemd/sd-bus.h>

#include "platform/system/process.h"
#include "support/eventually.h"
#include "support/scratch_pc.h"

/// A real PC of a test's own: what programs offer there over D-Bus, to the user or to the machine, the test
/// offers itself.
class ScratchBus {
public:
    explicit ScratchBus(const ScratchPc& pc) {
        pc.write(
            "bus.conf",
            "<busconfig><type>session</type><listen>unix:path=" + socket(pc).string() +
                "</listen><policy context='default'><allow send_destination='*'/><allow receive_sender='*'/>"
                "<allow own='*'/></policy></busconfig>");
        daemon_ = platform::ChildProcess::start(
            {"/usr/bin/dbus-daemon", {"--nofork", "--config-file=" + (pc.folder() / "bus.conf").string()}});
        // One daemon plays both the user's bus and the machine's. The variables must be set before
        // isThere() runs, because sd_bus_open_user() finds the socket through them.
        for (const char* name : kAddresses)
            setenv(name, ("unix:path=" + socket(pc).string()).c_str(), 1);
        unsetenv("SIMULATED_PC");
        if (!daemon_ || !eventually(isThere)) throw std::runtime_error("dbus-daemon doesn't start");
    }
    ~ScratchBus() {
        int code = 0;
        daemon_->kill();
        daemon_->wait(std::chrono::milliseconds(-1), code);
        for (const char* name : kAddresses)
            unsetenv(name);
    }
    ScratchBus(const ScratchBus&) = delete;
    ScratchBus& operator=(const ScratchBus&) = delete;

private:
    static constexpr const char* kAddresses[] = {"DBUS_SESSION_BUS_ADDRESS", "DBUS_SYSTEM_BUS_ADDRESS"};
    static std::filesystem::path socket(const ScratchPc& pc) { return pc.folder() / "bus"; }
    /// The socket's file comes a moment before anybody listens to it.
    static bool isThere() {
        sd_bus* bus = nullptr;
        const bool opened = sd_bus_open_user(&bus) >= 0;
        sd_bus_flush_close_unref(bus);
        return opened;
    }

    std::optional<platform::ChildProcess> daemon_;
};

/// Sends a signal to one connection only, whether it listens or not.
template <class... Arguments>
void tellOne(sd_bus* bus, const std::string& connection, const char* object, const char* interface,
             const char* signal, const char* types, Arguments... arguments) {
    sd_bus_message* message = nullptr;
    sd_bus_message_new_signal(bus, &message, object, interface, signal);
    sd_bus_message_append(message, types, arguments...);
    // With a destination the daemon delivers the signal without a match rule of the receiver. The
    // arguments must fit `types` as C varargs: "su" takes a const char* and a uint32_t.
    sd_bus_message_set_destination(message, connection.c_str());
    sd_bus_send(nullptr, message, nullptr);
    sd_bus_flush(bus);
    sd_bus_message_unref(message);
}

/// A program that offers something on the bus. It answers on a thread of its own.
class BusProgram {
public:
    /// Answers a call with sd_bus_reply_...
    using Answer = std::function<int(sd_bus_message* call, const std::string& method)>;

    BusProgram(const char* name, const char* object, Answer answer) : answer_(std::move(answer)) {
        sd_bus* bus = nullptr;
        sd_bus_open_user(&bus);
        bus_.reset(bus);
        const auto hand = [](sd_bus_message* call, void* self, sd_bus_error*) {
            return static_cast<BusProgram*>(self)->answer_(call, sd_bus_message_get_member(call));
        };
        // The object is registered before the name is requested, so whoever sees the name can
        // already call it. The bus keeps `this` as a plain pointer.
        if (sd_bus_add_object(bus, nullptr, object, hand, this) < 0 || sd_bus_request_name(bus, name, 0) < 0)
            throw std::runtime_error("the bus doesn't take the name " + std::string(name));
        thread_ = std::jthread([this, files = pollfd{.fd = sd_bus_get_fd(bus), .events = POLLIN}](
                                   const std::stop_token& stop) mutable {
            // Waiting messages are handled without a pause. Otherwise poll() waits a millisecond
            // at most, outside the lock, so that announce() gets its turn and a stop is soon
            // noticed.
            while (!stop.stop_requested())
                if (!process()) poll(&files, 1, 1);
        });
    }

    /// Tells everybody; `types` are D-Bus's letters for the arguments.
    template <class... Arguments>
    void announce(const char* object, const char* interface, const char* signal, const char* types,
                  Arguments... arguments) {
        const std::scoped_lock guard(lock_);
        sd_bus_emit_signal(bus_.get(), object, interface, signal, types, arguments...);
        sd_bus_flush(bus_.get());
    }

private:
    struct Close {
        void operator()(sd_bus* bus) const { sd_bus_flush_close_unref(bus); }
    };
    bool process() {
        // answer_ runs inside sd_bus_process() with this lock held, so an Answer must not call
        // announce() on the same program: the mutex isn't recursive and the thread would wait for
        // itself.
        const std::scoped_lock guard(lock_);
        return sd_bus_process(bus_.get(), nullptr) > 0;
    }

    const Answer answer_;
    std::mutex lock_;
    std::unique_ptr<sd_bus, Close> bus_;
    // Must stay the last member: it is destroyed first, and its destructor stops and joins the
    // thread while the bus, the lock and the answer still exist.
    std::jthread thread_;
};
