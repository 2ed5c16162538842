/*
 * Runs simulated cameras in one process and, started again with another command, talks to those
 * that run. Serving reads the words, starts each camera under a serial number and port of its own,
 * applies the changes and then moves all cameras on in short steps until a signal ends it. The
 * other commands find a camera by its serial number in the cameras' folder, send it a script over
 * a link and print the answer. Offering the cameras over USB is left to a function of its own. The
 * exit code tells success, failure and wrong words apart.
 */
#include <cstdio>
#include <cstring>
#include <map>
#include <memory>
#include <set>
#include <string>
#include <vector>

#include <signal.h>

#include "camsim/camera.h"
#include "camsim/picture/film.h"
#include "camsim/server.h"
#include "camsim/usb/usb_front.h"
#include "foundation/number.h"

using namespace platform::simulated;

namespace {

enum Exit { kDone = 0, kFailed = 1, kWrongWords = 2 };

constexpr const char* kUsage = R"(camsim: simulated cameras for every program on this simulated PC

camsim run [--camera PID[:SERIAL[:FIRMWARE]]]... [KEY=VALUE]...
    Serves cameras until it is ended; prints "ready SERIAL" for each. PID: 4c01 4c02 4c03 4c04 4c05 4c06 (default).
    Each camera begins with the changes, which are those of "camsim set".
camsim usb
    Offers the running cameras as USB devices, over USB/IP on loopback; prints "ready PORT". See tests/guest/plug.
camsim unplug|plug SERIAL      pulls the camera out, or plugs it in again
camsim busy|free SERIAL        lets another program have its picture, or not
camsim state SERIAL            what the camera keeps, as JSON
camsim commands SERIAL         the writes that it received, one a line
camsim set SERIAL KEY=VALUE... changes the camera itself:
    scene=room|green|board|FILE  what it sees: the room, a person before a green screen, a whiteboard with its four
                               tags, or any picture or video, in a loop
    chroma=420|422             how much colour its JPEG pictures carry
    people=x,y,w,h;...         people that it sees, in fractions of the picture (default: those in the room)
    A7=01, zoom=200            a vendor control (hexadecimal) or a standard one, as if changed on the camera
    mode=N status=N            video mode, and the status that goes with modes 4 and 6
    privacy click streaming upgrading rotation gimbal correction_exceeded area_exception flag13 flag15
                               rotation also turns a gimbal: 1 and 3 on its side, 2 upside down
    event=TEXT firmware=TEXT   a record for the program; another firmware
    fail.NAME=1 hang.NAME=1 delay.NAME=MS length.NAME=N
                               NAME: a control as A2 or zoom, a unit (fail.B hang.B), usb1 to usb6, stream, microphone
    late.NAME=MS               delays the next answer only
    stale_mode one_format      A2 keeps telling the mode before; a single format, which several programs may open
    driver strict              0: its vendor's USB mode needs UsbDriverSetup; 1: takes only firmware images with their digest
    size=WxH usb_rate=N        another size of the running stream's pictures; the speed test's megabytes a second
    delay=MS                   each request takes so long, one after the other, as on a USB cable
    settling=MS                it refuses all requests for so long after each change of its mode
    clock=N                    its own waits pass N times as fast
)";

// An empty serial leaves the choice to start, which then takes the first free number of the model.
struct Wanted {
    const Model* model = nullptr;
    std::string serial;
    std::string firmware;
};

// The serial number becomes a file name in the cameras' folder, so a slash or a dot at the front
// is refused. At most 63 characters are allowed.
bool isSerial(const std::string& text) {
    return !text.empty() && text.size() < 64 && text[0] != '.' && text.find('/') == std::string::npos;
}

std::optional<Wanted> readCamera(const std::string& text) {
    const std::size_t serialAt = text.find(':');
    const std::size_t firmwareAt = serialAt == std::string::npos ? serialAt : text.find(':', serialAt + 1);
    const auto productId = text::number<std::uint16_t>(text.substr(0, serialAt), 16);
    Wanted wanted{.model = productId ? findModel(*productId) : nullptr};
    if (!wanted.model) return std::nullopt;
    wanted.firmware = wanted.model->firmware;
    if (serialAt != std::string::npos) {
        // In "4c03:X1:v2" the colons are at 4 and 7, so 7 - 4 - 1 = 2 characters are taken;
        // without a second colon, all the rest.
        wanted.serial = text.substr(serialAt + 1,
                                    firmwareAt == std::string::npos ? firmwareAt : firmwareAt - serialAt - 1);
        if (!wanted.serial.empty() && !isSerial(wanted.serial)) return std::nullopt;
    }
    if (firmwareAt != std::string::npos) wanted.firmware = text.substr(firmwareAt + 1);
    return wanted;
}

// The server is built on the camera, so the camera lives on the heap, where its address survives
// moving this into the vector. The order of the members matters too: the server, declared last, is
// destroyed first.
struct Running {
    std::unique_ptr<Camera> camera;
    std::unique_ptr<Server> server;
};

/// Gives the camera the first serial number of its model that is free, unless it has one.
std::optional<Running> start(const Wanted& wanted, int port) {
    constexpr int kMostOfAModel = 1000;
    // Tries 0001, 0002 and so on behind the start of the model's serial numbers. A serial that was
    // asked for gets a single attempt, as another round would only try the same one.
    for (int i = 1; i <= kMostOfAModel; ++i) {
        char number[16];
        std::snprintf(number, sizeof number, "%04d", i);
        const bool named = !wanted.serial.empty();
        const std::string serial = named ? wanted.serial : std::string(wanted.model->serialStart) + number;
        // The serial number is claimed before the camera is built; an empty descriptor means that
        // this one can't be had.
        if (Descriptor announced = announce(serial)) {
            Running running{.camera = std::make_unique<Camera>(*wanted.model, serial, wanted.firmware, port)};
            running.server = std::make_unique<Server>(*running.camera, std::move(announced));
            return running;
        }
        if (named) break;
    }
    return std::nullopt;
}

// Changes may stand before, between or after the cameras and apply to each of them, because they
// are only collected here. The list begins with "set" to have the form of a script, without the
// serial number that the command line has there.
int run(const std::vector<std::string>& words) {
    std::vector<Wanted> wanted;
    std::vector<std::string> changes{"set"};
    for (std::size_t i = 0; i < words.size(); ++i) {
        if (words[i].find('=') != std::string::npos) {
            changes.push_back(words[i]);
            continue;
        }
        // Taking the next word here also keeps it from being tested for an equals sign.
        const auto camera =
            words[i] == "--camera" && i + 1 < words.size() ? readCamera(words[++i]) : std::nullopt;
        if (!camera) {
            std::fprintf(stderr, "camsim: can't understand %s\n%s", words[i].c_str(), kUsage);
            return kWrongWords;
        }
        wanted.push_back(*camera);
    }
    if (wanted.empty()) wanted.push_back(*readCamera("4c06"));

    // Blocked, the signals wait until sigtimedwait below takes them instead of ending the process,
    // so the cameras can be withdrawn. This comes before the cameras start because new threads
    // inherit the mask.
    sigset_t ends;
    sigemptyset(&ends);
    for (const int signal : {SIGINT, SIGTERM, SIGHUP})
        sigaddset(&ends, signal);
    pthread_sigmask(SIG_BLOCK, &ends, nullptr);

    // Held from looking up the used ports until all cameras here have started, so that a second
    // process doing the same can't choose the same ports.
    Descriptor portsLock = lockPorts();
    std::set<int> ports;
    for (const CameraDescription& camera : describeCameras())
        ports.insert(camera.port);
    std::vector<Running> cameras;
    int port = 0;
    for (const Wanted& one : wanted) {
        // If 0 and 2 are in use, the first camera gets 1 and the second 3. The increment in the
        // call below keeps this process from giving a port out twice.
        while (ports.contains(port))
            ++port;
        auto running = start(one, port++);
        if (!running) {
            std::fprintf(stderr, "camsim: a camera %s runs already, or %s can't be written\n",
                         one.serial.c_str(), camerasFolder().c_str());
            return kFailed;
        }
        // The changes come before the "ready" line, so whoever waits for that line finds the
        // camera already changed.
        if (const ScriptResult result = running->camera->run(changes); !result.done) {
            std::fputs(result.output.c_str(), stderr);
            return kFailed;
        }
        std::printf("ready %s\n", running->camera->serial().c_str());
        // Output into a pipe is buffered, and the reader would otherwise wait for a line that
        // isn't sent.
        std::fflush(stdout);
        cameras.push_back(std::move(*running));
    }
    portsLock.reset();
    constexpr timespec kStep{.tv_sec = 0, .tv_nsec = 5'000'000};
    // A timeout gives -1, so the cameras advance about every 5 milliseconds; a signal gives its
    // positive number and ends the loop.
    while (sigtimedwait(&ends, nullptr, &kStep) < 0) {
        for (const Running& running : cameras)
            running.camera->advance();
    }
    for (const Running& running : cameras)
        withdraw(running.camera->serial());
    return kDone;
}

/// The camera runs in another folder, so a scene's file is named to it by its whole path. False when the file
/// shows nothing.
bool completeScene(std::string& word) {
    // Words other than a scene, and scenes that are built in, pass unchanged. The word is
    // rewritten even when the file turns out to be unreadable, so the message in tell names the
    // whole path.
    const std::string key = "scene=";
    if (!word.starts_with(key) || Footage::isBuiltIn(word.substr(key.size()))) return true;
    std::error_code error;
    const std::filesystem::path file = std::filesystem::absolute(word.substr(key.size()), error);
    word = key + file.string();
    return !error && Film::kindOf(file) != Film::Kind::Unreadable;
}

// Needs the command in words[0] and the serial number in words[1], which main has made sure of.
// All scenes are checked before the link is used, so one bad file means that none of the changes
// are made.
int tell(std::vector<std::string> words) {
    for (std::string& word : words) {
        if (completeScene(word)) continue;
        std::fprintf(stderr, "camsim: can't set %s: no picture or video\n", word.c_str());
        return kFailed;
    }
    Link link = Link::connect(camerasFolder() / words[1], std::chrono::minutes(1));
    if (!isSerial(words[1]) || !link) {
        std::fprintf(stderr, "camsim: no camera %s runs\n", words[1].c_str());
        return kFailed;
    }
    // The serial number is left out, and a zero byte separates the words, so that they may contain
    // spaces: "set SERIAL zoom=200 mode=1" is sent as set, zoom=200 and mode=1.
    std::string text = words[0];
    for (std::size_t i = 2; i < words.size(); ++i)
        text += '\0' + words[i];
    Head head{.call = Call::Script};
    if (!link.ask(head, std::as_bytes(std::span(text)))) return kFailed;
    // By now ask has put the answer into head, whose size is the length of the text still to be
    // read from the link.
    std::string output(head.size, '\0');
    if (!link.read(std::as_writable_bytes(std::span(output)))) return kFailed;
    std::fputs(output.c_str(), head.result == 0 ? stdout : stderr);
    return head.result == 0 ? kDone : kFailed;
}

}  // namespace

// Each command is accepted only with its right number of words, and "set" needs at least one
// change. Everything else, also no words at all, prints the usage and ends with 2.
int main(int count, char* arguments[]) {
    const std::vector<std::string> words(arguments + 1, arguments + count);
    if (!words.empty() && words[0] == "run") return run({words.begin() + 1, words.end()});
    if (words.size() == 1 && words[0] == "usb") return offerCamerasOverUsb() ? kDone : kFailed;
    const std::set<std::string> plain{"unplug", "plug", "busy", "free", "state", "commands"};
    if (words.size() == 2 && plain.contains(words[0])) return tell(words);
    if (words.size() >= 3 && words[0] == "set") return tell(words);
    std::fputs(kUsage, stderr);
    return kWrongWords;
}
