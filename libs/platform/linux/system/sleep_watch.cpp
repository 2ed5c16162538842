#include "platform/system/sleep_watch.h"

#include <thread>

#include <fcntl.h>

#include "platform/linux/system/bus.h"
#include "platform/linux/system/descriptor.h"
#include "platform/simulated/system/fact_watch.h"
#include "platform/system/simulated_pc.h"
#include "platform/system/thread_name.h"

namespace platform {
namespace {

constexpr BusInterface kSignIn{.program = "org.freedesktop.login1",
                               .object = "/org/freedesktop/login1",
                               .name = "org.freedesktop.login1.Manager"};

/// The machine waits before it goes to sleep while such a file is open.
Descriptor takeDelay(sd_bus_message* answer) {
    int file = -1;
    if (!answer || sd_bus_message_read(answer, "h", &file) <= 0) return {};
    return Descriptor(fcntl(file, F_DUPFD_CLOEXEC, 0));  // The message closes its own.
}

class SystemWatch final : public SleepWatch {
public:
    explicit SystemWatch(SleepHandlers handlers)
        : thread_([handlers = std::move(handlers)](const std::stop_token& stop) {
              nameThisThread("sleep");
              Bus machine(Bus::Reach::Machine);
              Descriptor delay;
              const auto askForDelay = [&] {
                  machine.call(
                      kSignIn, "Inhibit", [&](sd_bus_message* answer) { delay = takeDelay(answer); }, "ssss",
                      "sleep", "Korvel", "Recordings are finished first", "delay");
              };
              machine.onSignal(kSignIn, "PrepareForSleep", [&](sd_bus_message* signal) {
                  int sleeps = 0;
                  if (sd_bus_message_read(signal, "b", &sleeps) <= 0) return;
                  (sleeps ? handlers.beforeSleep : handlers.afterWaking)();
                  delay.reset();
                  if (!sleeps) askForDelay();
              });
              askForDelay();
              machine.run(stop);
          }) {}

private:
    std::jthread thread_;
};

class SimulatedWatch final : public SleepWatch {
public:
    explicit SimulatedWatch(SleepHandlers handlers)
        : asleep_("asleep", [handlers = std::move(handlers), slept = false](const Json& asleep) mutable {
              if (std::exchange(slept, asleep == true) != slept)
                  (slept ? handlers.beforeSleep : handlers.afterWaking)();
          }) {}

private:
    simulated::FactWatch asleep_;
};

}  // namespace

std::unique_ptr<SleepWatch> SleepWatch::create(SleepHandlers handlers) {
    if (simulatedPcIsNamed()) return std::make_unique<SimulatedWatch>(std::move(handlers));
    return std::make_unique<SystemWatch>(std::move(handlers));
}

}  // namespace platform
