#pragma once

#include <optional>
#include <string_view>

#include "usb_driver/camera_driver.h"

namespace usb_driver {

/// What the command line of UsbDriverCli asks for.
struct CliSettings {
    kit::Device device = cameraDevice();
    kit::Package package = cameraPackage();
    kit::PrepareOptions preparation{.type = kDriverType};
    kit::InstallOptions installation;
    std::optional<std::string> certificate;
    kit::CertificateOptions certification;
    kit::LogLevel logLevel = kit::LogLevel::Warning;
    bool extractOnly = false;
    bool silent = false;
    bool help = false;
};

/// An option that isn't understood asks for help.
[[nodiscard]] CliSettings readCommandLine(int argc, char* argv[]);
[[nodiscard]] std::string_view usage();

}  // namespace usb_driver
