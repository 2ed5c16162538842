/*
 * Starts the feeder program, ends it, and enters it in or removes it from the programs that run at
 * sign-in. A running feeder is reached through the instance name alone, and failures to start, end
 * or register it are logged, not returned.
 */
#include "vcam/feeder_control.h"

#include "foundation/log.h"
#include "platform/system/autostart.h"
#include "platform/system/folders.h"
#include "platform/system/process.h"
#include "platform/system/single_instance.h"
#include "vcam/virtual_camera_mode.h"

namespace korva::vcam::feeder {
namespace {

std::filesystem::path program() {
    return platform::folders::program() / "VcamFeeder";
}

void end() {
    constexpr std::chrono::seconds kTime{15};
    platform::SingleInstance instance(kInstanceName);
    // Being primary means that no feeder holds the name, so there is nothing to end. Otherwise the
    // message must be taken and the name then be given up.
    if (!instance.isPrimary() &&
        !(instance.send("end", kTime) == platform::Delivery::Taken && instance.takeOver(kTime)))
        LOG_E() << "the feeder doesn't end";
}

}  // namespace

void start() {
    if (!platform::startDetached({.program = program(), .withConsole = false}))
        LOG_E() << "failed to start " << program();
}

void install() {
    end();  // It may be an older version's.
    if (!platform::autostart::add(kVirtualCameraName, program()))
        LOG_E()
            << "the virtual camera will be missing after the next sign-in, until the desktop program starts";
    start();
}

void uninstall() {
    platform::autostart::remove(kVirtualCameraName);
    end();
}

}  // namespace korva::vcam::feeder
