#pragma once

#include <functional>
#include <list>
#include <memory>
#include <stop_token>

#include <systemd/sd-bus.h>

namespace platform {

/// What another program offers on the bus.
struct BusInterface {
    const char* program;
    const char* object;
    const char* name;
};

/// A connection to the programs that offer something over D-Bus. Belongs to one thread, and calls back in
/// `run`. Where there is no such bus, nobody answers.
class Bus {
public:
    enum class Reach { User, Machine };  ///< The user's desktop, or the machine's services.
    explicit Bus(Reach reach);

    using Handler = std::function<void(sd_bus_message*)>;
    /// Only for those that the named program itself has sent.
    void onSignal(const BusInterface& of, const char* signal, Handler handler);
    /// `types` are D-Bus's letters for the arguments. `onAnswer` gets nullptr when the call fails. The user
    /// may be asked for a password first.
    template <class... Arguments>
    void call(const BusInterface& of, const char* method, Handler onAnswer, const char* types,
              Arguments... arguments) {
        if (!bus_) return onAnswer(nullptr);
        sd_bus_call_method_async(bus_.get(), nullptr, of.program, of.object, of.name, method, handOver,
                                 &handlers_.emplace_back(std::move(onAnswer)), types, arguments...);
    }

    /// Until the stop, or the end of the connection.
    void run(const std::stop_token& stop);

private:
    static int handOver(sd_bus_message* message, void* handler, sd_bus_error* error);

    struct Close {
        void operator()(sd_bus* bus) const { sd_bus_flush_close_unref(bus); }
    };
    std::list<Handler> handlers_;  ///< The connection knows their addresses.
    std::unique_ptr<sd_bus, Close> bus_;
};

}  // namespace platform
