/*
 * Sends single commands to the virtual camera's service over its pipes, or reads its current
 * picture from the shared frame block. `run` picks the command and checks the number of words;
 * each command returns an exit code. `control` and `resolution` fill in a request and leave the
 * exchange to `send`, whereas `beat` and `status` do their own. Wrong words come back as a code of
 * their own, for which `main` prints the usage.
 */
#include <chrono>
#include <cstdio>
#include <optional>
#include <string>
#include <string_view>
#include <vector>

#include <google/protobuf/util/json_util.h>

#include "foundation/number.h"
#include "foundation/text.h"
#include "platform/system/clock.h"
#include "platform/system/process.h"
#include "vcam/frame_block.h"
#include "vcam/picture_file.h"
#include "vcam/pipe_exchange.h"
#include "vcam/virtual_camera_message.pb.h"
#include "vcam/virtual_camera_mode.h"

using namespace korva::vcam;
using namespace std::chrono_literals;

namespace {

enum Exit { kDone = 0, kFailed = 1, kWrongWords = 2 };

constexpr const char* kUsage = R"(vcamctl: a client of the virtual camera's service

vcamctl beat                keeps the service alive, as a video application does; waits for it where there is none
vcamctl status              the service's state, as JSON
vcamctl control TYPE [PARAM_TYPE [PARAM [RESERVED]]]
                            one control as the desktop program sends it, as in
                            control USE_BACKGROUND_BLUR ADJUST_BLUR_RADIUS 40
                            control USE_OVERLAY None 1
vcamctl resolution W H FPS  another picture size; returns with its first picture
vcamctl frame OUT.png       the picture that video applications get
)";

using Words = std::vector<std::string>;

// Returns the exit code, so that callers can report and leave in one statement. The length is
// passed along because a `string_view` needn't end in a null character.
int fail(std::string_view reason) {
    std::fprintf(stderr, "vcamctl: %.*s\n", static_cast<int>(reason.size()), reason.data());
    return kFailed;
}

CameraMessageRequest newRequest(MessageType type) {
    CameraMessageRequest request;
    request.set_type(type);
    request.set_pid(std::to_string(platform::ownProcessId()));
    return request;
}

// Runs until the process is ended from outside. Only changes are printed: `heard` starts as false,
// so a service that is absent from the start causes no message until it has answered once.
int beat() {
    bool heard = false;
    while (true) {
        CameraMessageResponse reply;
        const bool answered = static_cast<bool>(Exchange(kControlPipe, newRequest(HEART_BEAT), reply));
        if (answered != heard) {
            std::puts(answered ? "the service answers" : "the service is gone");
            // Into a pipe or file, output is buffered in blocks, and as this loop never ends, a
            // reader would otherwise wait long for the line.
            std::fflush(stdout);
        }
        heard = answered;
        // Tries ten times as often while nobody answers, so that a service that starts is noticed
        // soon.
        platform::clock::sleep(answered ? 1000ms : 100ms);
    }
}

int status() {
    CameraMessageResponse reply;
    if (const auto result = Exchange(kStatusPipe, newRequest(QUERY_CAMERA), reply); !result)
        return fail(result.text());
    if (!reply.has_status()) return fail("The service gave no status");
    google::protobuf::util::JsonPrintOptions options;
    options.add_whitespace = true;
    // Otherwise fields that hold 0 or false could be left out of the JSON, and a reader couldn't
    // tell them from unknown ones.
    options.always_print_primitive_fields = true;
    options.preserve_proto_field_names = true;
    std::string json;
    if (!google::protobuf::util::MessageToJsonString(reply.status(), &json, options).ok())
        return fail("No JSON");
    std::fputs(json.c_str(), stdout);
    return kDone;
}

int send(const CameraMessageRequest& request) {
    CameraMessageResponse reply;
    if (const auto result = Exchange(kControlPipe, request, reply); !result) return fail(result.text());
    // A completed exchange isn't enough: the reply must also be of the kind that answers a
    // control.
    if (reply.type() != CONTROL_REPLY) return fail("The service gave no answer");
    // The end of a client is answered without a code.
    return reply.has_error_code() && reply.error_code() != CODE_SUCCESS ? fail("The service refused") : kDone;
}

int control(const Words& words) {
    // Words that weren't given read as empty, so the optional ones need no checks of their own
    // below.
    const auto word = [&](std::size_t at) { return at < words.size() ? words[at] : std::string(); };
    ControlType type{};
    ControlParamType paramType = None;
    if (!ControlType_Parse(word(0), &type)) return kWrongWords;
    // Without a second word the type stays `None`; a second word that is given has to be a known
    // name.
    if (words.size() > 1 && !ControlParamType_Parse(word(1), &paramType)) return kWrongWords;

    CameraMessageRequest request = newRequest(CONTROL);
    CameraControl& control = *request.mutable_control_type();
    control.set_type(type);
    // Only an overlay can set this flag: "USE_OVERLAY None 1" makes it true, while a 1 after any
    // other control type travels just as the parameter.
    control.set_open_vb(type == USE_OVERLAY && word(2) == "1");
    control.set_res_width(0);
    control.set_res_height(0);
    control.set_frame_rate(0);
    control.set_param_type(paramType);
    control.set_param(word(2));
    control.set_reserved(word(3));
    control.set_reserved2("");
    return send(request);
}

int resolution(const Words& words) {
    // `run` has made sure of three words. One that isn't a number leads to the usage text, before
    // anything is sent.
    const auto width = text::number<int>(words[0]);
    const auto height = text::number<int>(words[1]);
    const auto rate = text::number<float>(words[2]);
    if (!width || !height || !rate) return kWrongWords;
    CameraMessageRequest request = newRequest(CONTROL);
    CameraControl& control = *request.mutable_control_type();
    control.set_type(CHANGE_RESOLUTION);
    control.set_res_width(*width);
    control.set_res_height(*height);
    control.set_frame_rate(*rate);
    return send(request);
}

int frame(const std::string& path) {
    auto reader = FrameBlockReader::open();
    if (!reader) return fail("The service is not running");
    int width = 0;
    int height = 0;
    std::vector<std::byte> picture;
    // The callback copies what it needs into variables outside, since the decoding to PNG happens
    // after `read` has returned.
    const bool read = reader->read(2000ms, [&](std::span<const std::byte> block) {
        float rate = 0;
        const int mode = std::to_integer<int>(block[frame_block::kModeAt]);
        // The block names its mode by an index, from which width and height follow. An unknown
        // index leaves `picture` empty, which is reported below as no picture.
        if (GetVirtualCameraModeByIndex(mode, width, height, rate))
            picture.assign(block.begin(), block.begin() + std::ptrdiff_t{2} * width * height);
    });
    if (!read) return fail("Somebody else keeps the picture locked");
    if (picture.empty()) return fail("There is no picture");
    return saveYuy2AsPng(picture, width, height, text::pathFromUtf8(path)) ? kDone
                                                                           : fail("Can't write " + path);
}

// The counts tested here are what lets the commands index their words directly. A known command
// with a wrong count ends like an unknown one.
int run(const std::string& command, const Words& words) {
    if (command == "beat" && words.empty()) return beat();
    if (command == "status" && words.empty()) return status();
    if (command == "control" && !words.empty() && words.size() <= 4) return control(words);
    if (command == "resolution" && words.size() == 3) return resolution(words);
    if (command == "frame" && words.size() == 1) return frame(words[0]);
    return kWrongWords;
}

}  // namespace

int main(int count, char** arguments) {
    const Words words(arguments + 1, arguments + count);
    // The test for no words must come first, as both `words[0]` and `begin() + 1` need at least
    // one.
    const int result = words.empty() ? kWrongWords : run(words[0], {words.begin() + 1, words.end()});
    if (result == kWrongWords) std::fputs(kUsage, stderr);
    return result;
}
