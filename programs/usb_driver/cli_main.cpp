// Installs a USB driver by hand; without options that of the cameras. The exit code is the kit's last result.

#include <iostream>

#include "usb_driver/cli_settings.h"

using namespace usb_driver;

namespace {

kit::Result printed(kit::Result result, std::string_view indent = "  ") {
    std::cout << indent << kit::text(result) << std::endl;
    return result;
}

bool matches(const kit::Device& present, const kit::Device& wanted) {
    return present.vendorId == wanted.vendorId && present.productId == wanted.productId &&
           present.interfaceNumber == wanted.interfaceNumber && present.composite == wanted.composite;
}

/// On each matching device up to the first failure. Without any the driver waits in the store for one.
kit::Result installDrivers(const CliSettings& settings) {
    auto present = kit::list({.all = true, .hubs = true, .trim = true}).value_or(std::vector<kit::Device>());
    std::erase_if(present, [&](const kit::Device& device) { return !matches(device, settings.device); });
    if (present.empty())
        return printed(kit::install(settings.device, settings.package, settings.installation));

    kit::Device device = settings.device;
    for (const kit::Device& match : present) {
        device.deviceId = match.deviceId;
        device.hardwareId = match.hardwareId;
        std::cout << "  " << device.hardwareId << ": " << std::flush;
        const kit::Result result = printed(kit::install(device, settings.package, settings.installation), "");
        if (result != kit::Result::Success) return result;
    }
    return kit::Result::Success;
}

kit::Result run(const CliSettings& settings) {
    kit::setLogLevel(settings.logLevel);
    std::cout << "Extracting driver files..." << std::endl;
    const kit::Result prepared =
        printed(kit::prepare(settings.device, settings.package, settings.preparation));
    if (prepared != kit::Result::Success || settings.extractOnly) return prepared;

    if (settings.certificate) {
        std::cout << "Installing certificate '" << *settings.certificate << "' as a Trusted Publisher..."
                  << std::endl;
        printed(kit::installCertificate(*settings.certificate, settings.certification));
    }
    std::cout << "Installing driver(s)..." << std::endl;
    return installDrivers(settings);
}

}  // namespace

int main(int argc, char* argv[]) {
    const CliSettings settings = readCommandLine(argc, argv);
    if (settings.help) {
        std::cout << usage();
        return 0;
    }
    if (settings.silent) std::cout.setstate(std::ios::badbit);  // A stream in this state writes nothing.
    return static_cast<int>(run(settings));
}
