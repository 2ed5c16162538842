/*
 * Tells a callback whether the desktop prefers a dark or a light look. `create` chooses between a
 * simulated fact and the settings portal on the user's bus. The portal's watch has a thread of its
 * own, which opens the connection, asks for the present value and then passes on changes until it
 * is stopped, so the callback runs on that thread.
 */
#include "platform/system/appearance.h"

#include <cstring>
#include <thread>

#include "platform/linux/system/bus.h"
#include "platform/simulated/system/fact_watch.h"
#include "platform/system/simulated_pc.h"
#include "platform/system/thread_name.h"

namespace platform {
namespace {

constexpr BusInterface kSettings{.program = "org.freedesktop.portal.Desktop",
                                 .object = "/org/freedesktop/portal/desktop",
                                 .name = "org.freedesktop.portal.Settings"};
constexpr char kAppearance[] = "org.freedesktop.appearance";
constexpr char kColors[] = "color-scheme";

/// A desktop may wrap the number more than once.
Appearance readAppearance(sd_bus_message* message) {
    constexpr std::uint32_t kPrefersDark = 1;
    const char* content = nullptr;
    // `content` is null for a plain number, which ends the loop: a number in two variants is
    // reached after two steps. Another kind of container cannot be entered as a variant, so the
    // read below fails and the answer is light.
    while (sd_bus_message_peek_type(message, nullptr, &content) > 0 && content)
        if (sd_bus_message_enter_container(message, SD_BUS_TYPE_VARIANT, content) < 0) break;
    std::uint32_t scheme = 0;
    return sd_bus_message_read(message, "u", &scheme) > 0 && scheme == kPrefersDark ? Appearance::Dark
                                                                                    : Appearance::Light;
}

class PortalWatch final : public AppearanceWatch {
public:
    explicit PortalWatch(std::function<void(Appearance)> onAppearance)
        : thread_([tell = std::move(onAppearance)](const std::stop_token& stop) {
              nameThisThread("appearance");
              Bus desktop(Bus::Reach::User);
              // Subscribed before the value is read, so that a change between the two is not lost.
              desktop.onSignal(kSettings, "SettingChanged", [&](sd_bus_message* change) {
                  const char *group = nullptr, *name = nullptr;
                  if (sd_bus_message_read(change, "ss", &group, &name) > 0 && !strcmp(group, kAppearance) &&
                      !strcmp(name, kColors))
                      tell(readAppearance(change));
              });
              // Without a bus or an answer the callback is still told once, namely light.
              desktop.call(
                  kSettings, "Read",
                  [&](sd_bus_message* answer) { tell(answer ? readAppearance(answer) : Appearance::Light); },
                  "ss", kAppearance, kColors);
              desktop.run(stop);
          }) {}

private:
    // Its destructor requests the stop and joins, so the watch must not be destroyed from within
    // its own callback.
    std::jthread thread_;
};

class SimulatedWatch final : public AppearanceWatch {
public:
    explicit SimulatedWatch(std::function<void(Appearance)> onAppearance)
        : dark_("dark", [tell = std::move(onAppearance)](const Json& dark) {
              tell(dark == true ? Appearance::Dark : Appearance::Light);
          }) {}

private:
    simulated::FactWatch dark_;
};

}  // namespace

std::unique_ptr<AppearanceWatch> AppearanceWatch::create(std::function<void(Appearance)> onAppearance) {
    if (simulatedPcIsNamed()) return std::make_unique<SimulatedWatch>(std::move(onAppearance));
    return std::make_unique<PortalWatch>(std::move(onAppearance));
}

}  // namespace platform
