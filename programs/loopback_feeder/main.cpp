// VcamFeeder: opens the virtual camera as a video application would, and writes its pictures into the
// loopback device, which is all that Linux's applications see. It stays until its user signs out, but has the
// virtual camera open only while somebody reads the device.
#include <algorithm>
#include <cerrno>
#include <functional>
#include <system_error>

#include "foundation/log.h"
#include "loopback_feeder/placeholder.h"
#include "platform/devices/loopback_camera.h"
#include "platform/devices/video_stream.h"
#include "platform/system/clock.h"
#include "platform/system/end_request.h"
#include "platform/system/single_instance.h"
#include "platform/system/thread_name.h"
#include "platform/system/user_presence.h"
#include "vcam/feeder_control.h"
#include "vcam/virtual_camera_mode.h"

using namespace korva::vcam;
using platform::LoopbackCamera;

namespace {

enum Exit { kDone = 0, kFailed = 1 };

/// The device has one mode for all applications. This one is what video calls send.
constexpr LoopbackCamera::Mode kMode{.width = 1280, .height = 720, .rate = 30};

/// Browsers give up a camera that is silent for ten seconds.
constexpr std::chrono::seconds kPlaceholderPause{1};

/// A stop of its own, which the outer one brings too.
class InnerStop {
public:
    explicit InnerStop(const std::stop_token& outer) : onOuter_(outer, [this] { source_.request_stop(); }) {}

    void request() { source_.request_stop(); }
    [[nodiscard]] std::stop_token token() const { return source_.get_token(); }

private:
    std::stop_source source_;
    std::stop_callback<std::function<void()>> onOuter_;
};

/// The end of the wait brings the stop.
std::jthread stopAfter(void (*wait)(const std::stop_token&), InnerStop& stop) {
    return std::jthread([wait, &stop](const std::stop_token& over) {
        platform::nameThisThread("presence");
        wait(over);
        stop.request();
    });
}

/// Null when the virtual camera doesn't open. Another program's picture brings the stop.
std::unique_ptr<platform::VideoStream> streamInto(LoopbackCamera& loopback, InnerStop& stop) {
    const auto devices = platform::listVideoStreamDevices();
    const auto device = std::ranges::find(devices, kVirtualCameraName, &platform::VideoStreamDevice::name);
    if (device == devices.end()) return nullptr;
    platform::VideoStreamConfig config{.name = device->name,
                                       .path = device->path,
                                       .width = kMode.width,
                                       .height = kMode.height,
                                       .frameInterval = 10'000'000 / kMode.rate,
                                       .format = platform::VideoFormat::YUY2};
    const auto write = [&](auto picture, auto, auto) {
        if (loopback.hasOtherWriter()) stop.request();
        if (!stop.token().stop_requested()) std::ignore = loopback.write(picture);
    };
    auto stream = platform::VideoStream::create();
    const bool runs = stream->configure(config, write, {}) && stream->connect() &&
                      stream->start() == platform::VideoStreamStart::Success;
    return runs ? std::move(stream) : nullptr;
}

void feedReaders(LoopbackCamera& loopback, const std::stop_token& stop) {
    InnerStop feeding(stop);
    const auto stream = streamInto(loopback, feeding);
    if (!stream) LOG_E() << "the virtual camera doesn't open";
    loopback.waitUntilUnread(feeding.token());
}

/// Feeds one call. False once another user has come to the screen.
bool feedPresentUser(LoopbackCamera& loopback, const std::stop_token& stop) {
    InnerStop presence(stop);
    const std::jthread watch = stopAfter(platform::waitUntilUserIsAway, presence);
    if (loopback.waitForReader(presence.token())) {
        if (!LoopbackCamera::otherUser().empty())
            platform::clock::sleep(kPlaceholderPause, presence.token());
        else if (!loopback.waitWhileOthersWrite(presence.token()))
            feedReaders(loopback, presence.token());
    }
    return !presence.token().stop_requested();
}

/// A new reader begins with the last picture, which must not be one of the call before, or another program's.
/// Who is away leaves the device to the user at the screen, but only once his own call has ended, since it
/// would show that one. Until he is back it shows nobody, also while a login screen is in front.
Exit feed(LoopbackCamera& loopback, const std::stop_token& stop) {
    const std::vector<std::byte> placeholder = readPlaceholder(kMode.width, kMode.height);
    for (bool present = true; loopback.write(placeholder);) {
        if (stop.stop_requested()) return kDone;
        if (present) {
            present = feedPresentUser(loopback, stop);
        } else if (loopback.isReadByUser()) {
            platform::clock::sleep(kPlaceholderPause, stop);
            present = platform::userIsPresent();
        } else {
            return kDone;
        }
    }
    const int error = errno;
    LOG_E() << "the loopback device takes no picture: " << std::generic_category().message(error);
    return kFailed;
}

Exit feedWhilePresent(const std::stop_token& stop) {
    while (platform::waitUntilUserIsPresent(stop)) {
        const auto loopback = LoopbackCamera::open(kVirtualCameraName, kMode);
        const int error = errno;
        if (loopback) {
            if (feed(*loopback, stop) == kFailed) return kFailed;
        } else if (error == EBUSY) {
            platform::clock::sleep(kPlaceholderPause, stop);
        } else {
            LOG_E() << "the loopback device doesn't open: " << std::generic_category().message(error);
            return kFailed;
        }
    }
    return kDone;
}

}  // namespace

int main() {
    std::stop_source stop;
    const auto end = platform::EndRequestWatch::create([&] { stop.request_stop(); });
    platform::SingleInstance instance(feeder::kInstanceName);
    if (!instance.isPrimary()) return kDone;
    instance.receive([&](const std::string&) { stop.request_stop(); });

    if (LoopbackCamera::state(kVirtualCameraName) != LoopbackCamera::State::Present) {
        LOG_E() << feeder::kWhatToInstall;
        return kFailed;
    }
    // The programs of a closed login go on, and this one would keep the device from the next user.
    InnerStop signOut(stop.get_token());
    const std::jthread watch = stopAfter(platform::waitUntilUserSignsOut, signOut);
    return feedWhilePresent(signOut.token());
}
