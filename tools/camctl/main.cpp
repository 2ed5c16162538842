// Cameras on the command line: for tests, and to see the camera library work.
#include <algorithm>
#include <array>
#include <cstdio>
#include <memory>

#include "camctl/commands.h"
#include "foundation/log.h"

using namespace camctl;

namespace {

// The numbers are the fewest and most words after the name. main checks them, so commands can
// index up to the fewest without asking. For record, FILE --seconds N makes 3, and three options
// of two words each make 9.
constexpr std::array kCommands = {
    Command{"get", "get [CONTROL]", 0, 1, getControls},
    Command{"set", "set CONTROL VALUE|auto", 2, 2, setControl},
    Command{"raw", "raw A|B|C SELECTOR [HEX]", 2, 3, sendRaw},
    Command{"upgrade", "upgrade IMAGE", 1, 1, upgradeFirmware},
    Command{"logs", "logs DIR", 1, 1, fetchLogs},
    Command{"record", "record FILE --seconds N [--size WxH] [--fps F] [--mic NAME|none]", 3, 9, record},
    Command{"photo", "photo FILE.jpg", 1, 1, takePhoto},
};

Result showUsage() {
    // list is written out here because it isn't in the table: it needs no chosen camera.
    std::fputs("usage: camctl [-c SERIAL] COMMAND\n  list\n", stderr);
    for (const Command& command : kCommands)
        std::fprintf(stderr, "  %s\n", command.usage);
    return kWrongWords;
}

void printCamera(std::FILE* out, Camera& camera) {
    uvc::UVCDeviceInfo device;
    camera.extend.GetDeviceInfo(device);
    // Fields are separated by tabs, and an unknown firmware version shows as "?". The temporary
    // string from serial lives until the call has ended, so its pointer stays valid.
    std::fprintf(out, "%s\t%s\t%04x:%04x\t%s\t%s\n", camera.serial().c_str(),
                 camera.info.friendly_name.c_str(), camera.info.vid, camera.info.pid,
                 device.firmware_version.empty() ? "?" : device.firmware_version.c_str(),
                 camera.info.display_name.c_str());
}

Result listCameras(std::FILE* out) {
    const auto cameras = connectedCameras();
    for (const auto& info : cameras) {
        Camera camera(info);
        printCamera(out, camera);
    }
    return cameras.empty() ? fail(kFailed, "no camera is connected") : kDone;
}

/// The camera of this serial number; without one the only camera.
std::unique_ptr<Camera> choose(const std::string& serial) {
    const auto cameras = connectedCameras();
    if (cameras.empty()) {
        fail(kFailed, "no camera is connected");
        return nullptr;
    }
    // A lone camera is taken without asking for its serial number.
    if (serial.empty() && cameras.size() == 1) return std::make_unique<Camera>(cameras.front());
    for (const auto& info : cameras) {
        auto camera = std::make_unique<Camera>(info);
        // With several cameras and no serial number nothing matches here, which leads to the
        // message and the list below.
        if (!serial.empty() && camera->serial() == serial) return camera;
    }
    fail(kFailed, serial.empty() ? "several cameras are connected, choose one with -c SERIAL:"
                                 : "no camera " + serial + " is connected, only:");
    // Goes to standard error, so that standard output holds nothing but a command's own result.
    listCameras(stderr);
    return nullptr;
}

}  // namespace

int main(int argc, char** argv) {
    qelog::SetLowestLevel(qelog::Level::Error);
    const std::vector<std::string> all(argv + 1, argv + argc);
    // A view into all, which therefore has to live until the command has finished.
    Words words(all);
    std::string serial;
    // Needs two words, so a lone "-c" is looked up as a command and ends in the usage text.
    if (words.size() > 1 && words[0] == "-c") {
        serial = words[1];
        words = words.subspan(2);
    }
    if (words.empty()) return showUsage();
    // With further words, list goes on to the table, isn't found there and ends in the usage text.
    if (words[0] == "list" && words.size() == 1) return listCameras(stdout);

    const auto command =
        std::ranges::find_if(kCommands, [&](const Command& c) { return words[0] == c.name; });
    words = words.subspan(1);
    // The test for end comes first, since the other two read from the entry. The name has been cut
    // off already, so the size counts the words after it.
    if (command == kCommands.end() || words.size() < command->fewest || words.size() > command->most) {
        return showUsage();
    }
    const auto camera = choose(serial);
    // choose has already said why there is no camera.
    return camera ? command->run(*camera, words) : kFailed;
}
