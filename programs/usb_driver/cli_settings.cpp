#include "usb_driver/cli_settings.h"

#include <cstdlib>

#include "platform/system/command_line.h"

namespace usb_driver {
namespace {

namespace command_line = platform::command_line;
using command_line::Value;
using Text = const std::optional<std::string>&;

/// The leading digits count; "0x" makes them hexadecimal, and "0" octal.
template <class Number>
Number number(Text text) {
    return static_cast<Number>(std::strtoull(text->c_str(), nullptr, 0));
}

void setInterface(CliSettings& settings, Text value) {
    settings.device.composite = true;
    settings.device.interfaceNumber = number<std::uint8_t>(value);
}

void setSilent(CliSettings& settings, Text) {
    settings.silent = true;
    settings.logLevel = kit::LogLevel::None;
}

void setWindow(CliSettings& settings, Text value) {
    settings.installation.window = value ? number<kit::Window>(value) : kit::consoleWindow();
    settings.certification.window = settings.installation.window;
}

void setTimeout(CliSettings& settings, Text value) {
    settings.installation.pendingWait = std::chrono::milliseconds(number<std::uint32_t>(value));
}

struct Rule {
    command_line::Option option;
    void (*apply)(CliSettings&, Text);
};
constexpr Rule kRules[] = {
    {{"name", 'n', Value::Required}, [](CliSettings& s, Text value) { s.device.description = *value; }},
    {{"inf", 'f', Value::Required}, [](CliSettings& s, Text value) { s.package.inf = *value; }},
    {{"manufacturer", 'm', Value::Required},
     [](CliSettings& s, Text value) { s.preparation.vendorName = *value; }},
    {{"vid", 'v', Value::Required},
     [](CliSettings& s, Text value) { s.device.vendorId = number<std::uint16_t>(value); }},
    {{"pid", 'p', Value::Required},
     [](CliSettings& s, Text value) { s.device.productId = number<std::uint16_t>(value); }},
    {{"iid", 'i', Value::Required}, setInterface},
    {{"type", 't', Value::Required},
     [](CliSettings& s, Text value) { s.preparation.type = number<kit::DriverType>(value); }},
    {{"filter"}, [](CliSettings& s, Text) { s.installation.filter = true; }},
    {{"wcid"}, [](CliSettings& s, Text) { s.preparation.wcid = true; }},
    {{"dest", 'd', Value::Required}, [](CliSettings& s, Text value) { s.package.folder = *value; }},
    {{"cert", 'c', Value::Required}, [](CliSettings& s, Text value) { s.certificate = value; }},
    {{"extract", 'x'}, [](CliSettings& s, Text) { s.extractOnly = true; }},
    {{"silent", 's'}, setSilent},
    {{"stealth-cert"}, [](CliSettings& s, Text) { s.certification.withoutPrompt = true; }},
    {{"progressbar", 'b', Value::Optional}, setWindow},
    {{"log", 'l', Value::Required},
     [](CliSettings& s, Text value) { s.logLevel = number<kit::LogLevel>(value); }},
    {{"timeout", 'o', Value::Required}, setTimeout},
    {{"help", 'h'}, [](CliSettings& s, Text) { s.help = true; }},
};

}  // namespace

CliSettings readCommandLine(int argc, char* argv[]) {
    std::vector<command_line::Option> known;
    for (const Rule& rule : kRules)
        known.push_back(rule.option);
    const auto options = command_line::parse(argc, argv, known);
    if (!options) return {.help = true};
    CliSettings settings;
    for (const command_line::Given& given : *options)
        kRules[given.option].apply(settings, given.value);
    return settings;
}

std::string_view usage() {
    return R"(
-n, --name <name>          set the device name
-f, --inf <name>           set the inf name
-m, --manufacturer <name>  set the manufacturer name
-v, --vid <id>             set the vendor ID (VID, use 0x prefix for hex)
-p, --pid <id>             set the product ID (PID, use 0x prefix for hex)
-i, --iid <id>             set the interface ID (MI)
-t, --type <driver_type>   set the driver to install
                           (0=WinUSB, 1=libusb-win32, 2=libusbK, 3=usbser, 4=custom)
-w, --wcid                 use a WCID driver instead of a device-specific
                           one (WinUSB, libusb-win32 or libusbK only)
    --filter               use the libusb-win32 filter driver (requires -t1)
-d, --dest <dir>           set the extraction directory
-x, --extract              extract files only (don't install)
-c, --cert <certname>      install certificate <certname> from the
                           embedded user files as a trusted publisher
    --stealth-cert         installs certificate above without prompting
-s, --silent               silent mode
-b, --progressbar=[HWND]   display a progress bar during install
                           an optional HWND can be specified
-o, --timeout              set a timeout (in ms) to wait for any pending installations
-l, --log                  set log level (0=debug, 4=none)
-h, --help                 display usage

)";
}

}  // namespace usb_driver
