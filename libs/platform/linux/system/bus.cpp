/*
 * Connects to D-Bus and hands signals and answers to the handlers given to `onSignal` and `call`.
 * Handlers are kept in a list because the connection holds raw pointers to them, and a list never
 * moves its elements. `run` then alternates between processing messages and waiting for the
 * socket, a due timeout or the stop.
 */
#include "platform/linux/system/bus.h"

#include <string_view>

#include "platform/linux/system/stoppable_wait.h"

namespace platform {
namespace {

/// How long the connection can wait before it gives up a call that nobody answers.
std::chrono::milliseconds patience(sd_bus* bus) {
    using namespace std::chrono;
    std::uint64_t end = 0;
    // The end is a point on the monotonic clock in microseconds, which is what `steady_clock`
    // counts on Linux.
    if (sd_bus_get_timeout(bus, &end) <= 0 || end == UINT64_MAX) return StoppableWait::kForEver;
    const auto left = microseconds(end) - steady_clock::now().time_since_epoch();
    // Rounded up, so that the wait does not end just before the timeout and spin: 1200
    // microseconds become 2 milliseconds. A time already past becomes 0.
    return std::max(ceil<milliseconds>(left), milliseconds(0));
}

/// Any account can send a signal straight to this connection. The bus's own filter lets it pass.
bool isSentBy(const char* program, sd_bus_message* signal) {
    sd_bus_creds* found = nullptr;
    if (sd_bus_get_name_creds(sd_bus_message_get_bus(signal), program, SD_BUS_CREDS_UNIQUE_NAME, &found) < 0)
        return false;
    const std::unique_ptr<sd_bus_creds, decltype(&sd_bus_creds_unref)> owner(found, sd_bus_creds_unref);
    const char* name = nullptr;
    const char* const sender = sd_bus_message_get_sender(signal);
    // The sender is a unique name such as `:1.42`, so it is compared with the unique name of the
    // program's present owner.
    return sender && sd_bus_creds_get_unique_name(owner.get(), &name) >= 0 &&
           std::string_view(name) == sender;
}

}  // namespace

Bus::Bus(Reach reach) {
    sd_bus* bus = nullptr;
    (reach == Reach::User ? sd_bus_open_user : sd_bus_open_system)(&bus);
    bus_.reset(bus);
    if (bus && reach == Reach::Machine) {
        // The service may ask for a password before it answers, hence the longer timeout for
        // calls.
        sd_bus_set_allow_interactive_authorization(bus, 1);
        constexpr std::chrono::minutes kForPassword{5};
        sd_bus_set_method_call_timeout(bus, std::chrono::microseconds(kForPassword).count());
    }
}

void Bus::onSignal(const BusInterface& of, const char* signal, Handler handler) {
    if (!bus_) return;
    // Only the pointer to the program's name is kept, so that text must outlive the connection.
    Handler& checked =
        handlers_.emplace_back([program = of.program, handler = std::move(handler)](sd_bus_message* message) {
            if (isSentBy(program, message)) handler(message);
        });
    sd_bus_match_signal(bus_.get(), nullptr, of.program, of.object, of.name, signal, handOver, &checked);
}

int Bus::handOver(sd_bus_message* message, void* handler, sd_bus_error* /*error*/) {
    const bool failed = sd_bus_message_is_method_error(message, nullptr) > 0;
    (*static_cast<Handler*>(handler))(failed ? nullptr : message);
    return 0;
}

void Bus::run(const std::stop_token& stop) {
    const StoppableWait wait(stop);
    while (bus_ && !stop.stop_requested()) {
        const int progress = sd_bus_process(bus_.get(), nullptr);
        if (progress < 0) return;
        // Waits only once nothing is left to process, since messages already read into the queue
        // would not make the socket readable again.
        if (progress == 0) (void)wait.untilReadable(sd_bus_get_fd(bus_.get()), patience(bus_.get()));
    }
}

}  // namespace platform
