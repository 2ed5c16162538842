#include "platform/linux/devices/portal_screenshot.h"

#include <charconv>
#include <filesystem>
#include <string_view>

#include <png.h>

#include "platform/linux/system/bus.h"

namespace platform::screens {
namespace {

constexpr char kPortal[] = "org.freedesktop.portal.Desktop";
constexpr BusInterface kScreenshots{.program = kPortal,
                                    .object = "/org/freedesktop/portal/desktop",
                                    .name = "org.freedesktop.portal.Screenshot"};
/// Each has an object of its own. Only who has asked hears it.
constexpr BusInterface kRequests{
    .program = kPortal, .object = nullptr, .name = "org.freedesktop.portal.Request"};

/// The address of the picture's file; empty when there is none.
std::string readAddress(sd_bus_message* response) {
    std::uint32_t refusal = 0;
    if (sd_bus_message_read(response, "u", &refusal) <= 0 || refusal) return {};
    sd_bus_message_enter_container(response, SD_BUS_TYPE_ARRAY, "{sv}");
    while (sd_bus_message_enter_container(response, SD_BUS_TYPE_DICT_ENTRY, "sv") > 0) {
        const char *name = "", *address = "";
        sd_bus_message_read(response, "s", &name);
        if (name == std::string_view("uri")) {
            sd_bus_message_read(response, "v", "s", &address);
            return address;
        }
        sd_bus_message_skip(response, "v");
        sd_bus_message_exit_container(response);
    }
    return {};
}

std::string askForAddress(const std::stop_token& stop) {
    std::string address;
    std::stop_source answered;
    const std::stop_callback onStop(stop, [&] { answered.request_stop(); });
    Bus user(Bus::Reach::User);
    user.onSignal(kRequests, "Response", [&](sd_bus_message* response) {
        address = readAddress(response);
        answered.request_stop();
    });
    const auto onRequest = [&](sd_bus_message* request) {
        if (!request) answered.request_stop();
    };
    user.call(kScreenshots, "Screenshot", onRequest, "sa{sv}", "", 0);
    user.run(answered.get_token());
    return address;
}

/// In an address, bytes may stand as "%C3".
std::filesystem::path toPath(std::string_view address) {
    constexpr std::string_view kFile = "file://";
    if (!address.starts_with(kFile)) return {};
    std::string path;
    for (std::size_t i = kFile.size(); i < address.size(); ++i) {
        auto byte = static_cast<unsigned char>(address[i]);
        if (byte == '%' && i + 2 < address.size()) {
            std::from_chars(&address[i + 1], &address[i + 1] + 2, byte, 16);
            i += 2;
        }
        path += static_cast<char>(byte);
    }
    return path;
}

std::optional<Picture> readPng(const std::filesystem::path& file) {
    png_image png{.version = PNG_IMAGE_VERSION};
    if (!png_image_begin_read_from_file(&png, file.c_str())) return std::nullopt;
    png.format = PNG_FORMAT_BGRA;
    Picture picture{.width = static_cast<int>(png.width), .height = static_cast<int>(png.height)};
    picture.pixels.resize(static_cast<std::size_t>(png.width) * png.height);
    if (!png_image_finish_read(&png, nullptr, picture.pixels.data(), 0, nullptr)) return std::nullopt;
    return picture;
}

}  // namespace

std::optional<Picture> portalScreenshot(const std::stop_token& stop) {
    const std::filesystem::path file = toPath(askForAddress(stop));
    auto picture = readPng(file);
    std::error_code ignored;
    if (picture) std::filesystem::remove(file, ignored);  // It lies among the user's own pictures.
    return picture;
}

}  // namespace platform::screens
