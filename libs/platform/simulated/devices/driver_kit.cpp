/*
 * Prepares and installs drivers for the simulated PC. prepare() writes an inf, and install() reads
 * it back, takes the hardware id and the service from two of its lines and records them in the
 * driver store. For cameras that need a driver, list() learns from that record, through
 * hasUsbDriver(), whether they still lack one. The facts of the PC can order prepare(), install(),
 * installCertificate() and list() to fail before they do anything else. The two that install check
 * what they were given first, ask for elevation next and change the store last.
 */
#include "platform/devices/driver_kit.h"

#include <algorithm>
#include <array>
#include <cstdio>
#include <fstream>
#include <sstream>

#include "platform/simulated/devices/camera_link.h"
#include "platform/simulated/devices/camera_usb.h"
#include "platform/simulated/devices/driver_store.h"
#include "platform/simulated/system/facts.h"
#include "platform/system/process.h"
#include "platform/system/simulated_pc.h"

namespace platform::driver_kit {
namespace {

namespace store = simulated::driver_store;

/// By DriverType.
constexpr std::array<const char*, 5> kServices{"WinUSB", "libusb0", "libusbK", "usbser", "custom"};
// How the two lines of an inf begin that say what it installs, and for which devices.
constexpr std::string_view kDeviceLine = "%DeviceName% = USB_Install, ";
// infFor() writes these beginnings and install() searches for them, so an inf written with one
// wording isn't understood after the wording changes.
constexpr std::string_view kServiceLine = "AddService = ";

LogLevel logLevel = LogLevel::Warning;

void log(LogLevel level, const std::string& message) {
    if (level >= logLevel) std::cerr << "driver kit: " << message << '\n';
}

Result fail(Result result, const std::string& why) {
    log(LogLevel::Error, why);
    return result;
}

// An entry such as {"install": n} in the fact makes install() return the result with the number n
// at once. Without an entry for the call, or with one that is no integer, the answer is Success
// and the call goes on.
Result orderedResult(const char* call) {
    const Json failures = simulatedFact("driverKitFailures");
    const auto code = failures.find(call);
    return code != failures.end() && code->is_number_integer() ? Result{code->get<int>()} : Result::Success;
}

/// Each change of the system asks the user for the rights of an administrator.
bool mayChangeTheSystem() {
    return !simulatedFact<bool>("refusesElevation");
}

// Line breaks and tabs are refused like the other control characters. The letters are taken as
// unsigned, since bytes of UTF-8 above 127 could otherwise be negative and count as below a space.
bool isOneLine(std::string_view text) {
    return std::ranges::none_of(text, [](unsigned char letter) { return letter < ' '; });
}

bool isInfName(const std::string& name) {
    return name.ends_with(".inf") && isOneLine(name) && name.find_first_of("/\\") == std::string::npos;
}

// Within the quotes a quote mark and a percent sign are doubled: 5% "A" becomes "5%% ""A""". Line
// breaks pass unchanged, so prepare() has to refuse them beforehand.
std::string infString(std::string_view text) {
    std::string quoted = "\"";
    for (const char letter : text)
        quoted.append(letter == '"' || letter == '%' ? 2 : 1, letter);
    return quoted + '"';
}

// Interface 2 of a composite device gives "USB\VID_4255&PID_1234&MI_02"; other devices get the id
// without the last part.
std::string hardwareIdOf(const Device& device) {
    char interface[8] = "";
    if (device.composite) std::snprintf(interface, sizeof interface, "&MI_%02X", device.interfaceNumber);
    return store::hardwareIdOf(device.vendorId, device.productId) + interface;
}

std::string infFor(const Device& device, const PrepareOptions& options) {
    // The type is an index into the table, and at() throws beyond its end; prepare() checks the
    // range before it calls this.
    const std::string service = kServices.at(static_cast<std::size_t>(options.type));
    std::ostringstream inf;
    // With wcid the inf names a compatible id such as "USB\MS_COMP_WinUSB" in place of the
    // device's own id. The device's and the vendor's name stand only under [Strings], where
    // infString() quotes them, and the other sections refer to them between percent signs.
    inf << "[Version]\nSignature = \"$Windows NT$\"\nClass = USBDevice\nProvider = %VendorName%\n\n"
        << "[Manufacturer]\n%VendorName% = Devices, NTamd64\n\n"
        << "[Devices.NTamd64]\n"
        << kDeviceLine << (options.wcid ? "USB\\MS_COMP_" + service : hardwareIdOf(device)) << "\n\n"
        << "[USB_Install.Services]\n"
        << kServiceLine << service << "\n\n"
        << "[Strings]\nDeviceName = " << infString(device.description) << '\n'
        << "VendorName = "
        << infString(options.vendorName.empty() ? "(Undefined Vendor)" : options.vendorName) << '\n';
    return inf.str();
}

/// The rest of the line that begins so; empty without one.
std::string valueIn(const std::string& inf, std::string_view beginning) {
    std::istringstream lines(inf);
    for (std::string line; std::getline(lines, line);)
        if (line.starts_with(beginning)) return line.substr(beginning.size());
    return {};
}

// The serial at the end of the device id tells cameras apart, since all of them share one vendor
// id and product id here.
Device vendorModeOf(const simulated::CameraDescription& camera) {
    const std::string id = store::hardwareIdOf(simulated::kUsbVendor, simulated::kUsbProduct);
    return {.vendorId = simulated::kUsbVendor,
            .productId = simulated::kUsbProduct,
            .description = camera.friendlyName,
            .deviceId = id + '\\' + camera.serial,
            .hardwareId = id + "&REV_0000"};
}

}  // namespace

std::string_view text(Result result) {
    switch (result) {
        case Result::Success:
            return "Success";
        case Result::InputOutput:
            return "A file can't be read or written";
        case Result::InvalidParameter:
            return "Invalid parameter";
        case Result::NotFound:
            return "Not found";
        case Result::NotSupported:
            return "Not supported";
        case Result::Cancelled:
            return "Cancelled by the user";
    }
    // Reached for numbers without a name, which orderedResult() can take from the facts.
    return "Unknown error";
}

void setLogLevel(LogLevel level) {
    logLevel = level;
}

Window consoleWindow() {
    return 0;
}

// Everything is checked before the first write, so a refused request leaves neither folder nor
// file. No elevation is asked for, as the driver store isn't touched here.
Result prepare(const Device& device, const Package& package, const PrepareOptions& options) {
    if (const Result ordered = orderedResult("prepare"); ordered != Result::Success) return ordered;
    if (!isInfName(package.inf))
        return fail(Result::InvalidParameter, "the inf needs a plain name that ends with .inf");
    // A line break in a name would begin a new line of the inf, which install() reads line by
    // line. Joining the names checks both at once.
    if (!isOneLine(device.description + options.vendorName))
        return fail(Result::InvalidParameter, "a name holds a control character");
    if (options.type < DriverType::WinUsb || options.type > DriverType::Custom)
        return fail(Result::InvalidParameter, "there is no such type of driver");
    // Relies on the order of the types: the first three, up to libusbK, have a WCID form, while
    // usbser and custom have none.
    if (options.wcid && options.type > DriverType::LibusbK)
        return fail(Result::NotSupported, "this driver has no WCID form");

    const std::filesystem::path file = package.folder / package.inf;
    std::error_code failureShowsBelow;
    std::filesystem::create_directories(package.folder, failureShowsBelow);
    // A folder that couldn't be created shows here, as the file can't be opened then. The flush
    // brings write errors, such as a full disk, into the stream's state before it is tested.
    if (!(std::ofstream(file) << infFor(device, options) << std::flush))
        return fail(Result::InputOutput, "can't write " + file.string());
    log(LogLevel::Info, "wrote " + file.string());
    return Result::Success;
}

Result install(const Device& device, const Package& package, const InstallOptions& options) {
    if (const Result ordered = orderedResult("install"); ordered != Result::Success) return ordered;
    std::ostringstream inf;
    // A refused name or an unreadable file leaves the text empty. Both values are then empty too,
    // and the call ends with NotFound below.
    if (isInfName(package.inf)) inf << std::ifstream(package.folder / package.inf).rdbuf();
    const store::Driver driver{.hardwareId = valueIn(inf.str(), kDeviceLine),
                               .service = valueIn(inf.str(), kServiceLine),
                               .filter = options.filter};
    if (driver.hardwareId.empty()) return fail(Result::NotFound, "no package was prepared as " + package.inf);
    // The options don't carry the type, so it is told from the service in the inf, which is
    // "libusb0" for libusb-win32.
    if (driver.filter && driver.service != kServices[static_cast<std::size_t>(DriverType::LibusbWin32)])
        return fail(Result::NotSupported, "only libusb-win32 can be a filter");
    // Asked only when the package has proved usable, so a wrong argument gets its own error even
    // where elevation is refused.
    if (!mayChangeTheSystem()) return Result::Cancelled;
    if (!store::add(package.inf, inf.str(), driver))
        return fail(Result::InputOutput, "can't write the driver store");
    // A failed or cancelled installation leaves no such line, because this comes after the store
    // has taken the driver.
    store::log("install " + package.inf + " device=" + device.deviceId + " window=" +
               std::to_string(options.window) + " wait=" + std::to_string(options.pendingWait.count()));
    log(LogLevel::Info, "installed " + driver.service + " for " + driver.hardwareId);
    return Result::Success;
}

Result installCertificate(const std::string& name, const CertificateOptions& options) {
    if (const Result ordered = orderedResult("installCertificate"); ordered != Result::Success)
        return ordered;
    // The store keeps one name per line, so a line break would turn one certificate into two.
    if (name.empty() || !isOneLine(name))
        return fail(Result::InvalidParameter, "that is no certificate's name");
    if (!mayChangeTheSystem()) return Result::Cancelled;
    if (!store::trust(name)) return fail(Result::InputOutput, "can't write the driver store");
    store::log("certificate " + name + " window=" + std::to_string(options.window) +
               (options.withoutPrompt ? " prompt=0" : " prompt=1"));
    return Result::Success;
}

/// The simulated bus has no hubs, and shows only the cameras that are in their vendor's mode.
std::optional<std::vector<Device>> list(const ListOptions& options) {
    // No value means that the listing failed; an empty list means that no camera matched.
    if (orderedResult("list") != Result::Success) return std::nullopt;
    std::vector<Device> devices;
    // Unless options.all is set, a camera leaves the list as soon as it has a driver.
    for (const simulated::CameraDescription& camera : simulated::describeCameras())
        if (camera.usb && (options.all || !simulated::hasUsbDriver(camera)))
            devices.push_back(vendorModeOf(camera));
    return devices;
}

// Starts a real process, unlike the rest of the kit, and therefore only where a simulated PC is
// named. A failed start and an exit code other than 0 give false, as a refused elevation does.
bool runInstaller(const std::filesystem::path& program) {
    if (!simulatedPcIsNamed() || !mayChangeTheSystem()) return false;
    auto installer = ChildProcess::start({.program = program, .workingFolder = program.parent_path()});
    int exitCode = 0;
    // exitCode begins as 0, which would look like success, so it counts only once the wait has
    // ended with Exited.
    return installer && installer->wait(std::chrono::milliseconds(-1), exitCode) == ProcessWait::Exited &&
           exitCode == 0;
}

// Nothing is run; the command line in "setup.log" is the only effect.
void runInfSection(const std::filesystem::path& commandLine) {
    store::log(commandLine.string());
}

}  // namespace platform::driver_kit
