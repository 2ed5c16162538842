#pragma once

#include <chrono>
#include <cstdint>
#include <filesystem>
#include <optional>
#include <string>
#include <string_view>
#include <vector>

/// Makes driver packages for USB devices and installs them in the system's driver store. Every call blocks.
///
/// On the simulated PC the store is the folder "driver_store". Failures can be ordered in facts.json by the
/// names of the calls: {"driverKitFailures": {"prepare": -1}}.
namespace platform::driver_kit {

/// The numbers are exit codes too.
enum class Result {
    Success = 0,
    InputOutput = -1,
    InvalidParameter = -2,
    NotFound = -5,
    NotSupported = -12,
    Cancelled = -14,  ///< The user didn't grant the rights of an administrator.
};
[[nodiscard]] std::string_view text(Result result);

enum class DriverType { WinUsb = 0, LibusbWin32 = 1, LibusbK = 2, UsbSerial = 3, Custom = 4 };

/// The kit's own messages of this level and above go to standard error.
enum class LogLevel { Debug = 0, Info = 1, Warning = 2, Error = 3, None = 4 };
void setLogLevel(LogLevel level);

struct Device {
    std::uint16_t vendorId = 0;
    std::uint16_t productId = 0;
    bool composite = false;
    std::uint8_t interfaceNumber = 0;
    std::string description;
    std::string deviceId;
    std::string hardwareId;
    std::string compatibleId;
};

/// Where a package's files lie.
struct Package {
    std::filesystem::path folder;
    std::string inf;  ///< The name of a file in that folder, which ends with ".inf".
};

/// The parent of progress bars and questions; 0 is none.
using Window = std::uintptr_t;
/// The window of this program's console, if it has one.
[[nodiscard]] Window consoleWindow();

struct PrepareOptions {
    DriverType type = DriverType::WinUsb;
    std::string vendorName;
    bool wcid = false;  ///< For every device that asks for this driver, not for one model.
};
/// Writes the package for the device; its folder is created.
[[nodiscard]] Result prepare(const Device& device, const Package& package, const PrepareOptions& options);

struct InstallOptions {
    Window window = 0;
    bool filter = false;  ///< Above the device's own driver; only libusb-win32 can do that.
    std::chrono::milliseconds pendingWait{0};  ///< For installations that are still running.
};
/// Installs a prepared package, also for a device that isn't plugged in.
[[nodiscard]] Result install(const Device& device, const Package& package, const InstallOptions& options);

struct CertificateOptions {
    Window window = 0;
    bool withoutPrompt = false;
};
/// Makes the certificate's owner a trusted publisher.
[[nodiscard]] Result installCertificate(const std::string& name, const CertificateOptions& options);

struct ListOptions {
    bool all = false;  ///< Also the devices that have a driver.
    bool hubs = false;
    bool trim = false;  ///< Descriptions lose the blanks at their end.
};
/// The USB devices that are plugged in; nothing when they can't be listed.
[[nodiscard]] std::optional<std::vector<Device>> list(const ListOptions& options);

/// Runs a program that installs drivers, from its own folder, and waits for its end. False when it can't, as
/// where the user refuses, or on a system whose programs install no drivers.
[[nodiscard]] bool runInstaller(const std::filesystem::path& program);

/// Lets the system carry out a section of an inf file, as "DefaultInstall 132 PATH". It tells no result.
void runInfSection(const std::filesystem::path& commandLine);

}  // namespace platform::driver_kit
