/*
 * Finds the microphones that the described cameras name, and opens one over a link to its camera's
 * socket. The link on which open() asked for the microphone then becomes the stream itself: read()
 * takes one message after another from it, a head and then its samples, and reports Gone once the
 * link fails.
 */
#include "platform/simulated/devices/camera_microphone.h"

#include <poll.h>

#include "platform/simulated/devices/camera_link.h"

namespace platform::simulated {
namespace {

class LinkedMicrophone final : public CameraMicrophone {
public:
    explicit LinkedMicrophone(Link link) : link_(std::move(link)) {}

    Read read(std::vector<std::int16_t>& samples, std::int64_t& time, int waitMilliseconds) override {
        pollfd arrival{.fd = link_.descriptor(), .events = POLLIN};
        // What is already pending in the link is taken without a wait. A timeout and an error of
        // poll() both count as Nothing.
        if (!link_.pending() && ::poll(&arrival, 1, waitMilliseconds) <= 0) return Read::Nothing;
        Head head;
        if (!link_.receive(head)) return Read::Gone;
        // The size counts bytes: 1920 of them make 960 samples, which is 10 ms of stereo.
        samples.resize(head.size / sizeof(std::int16_t));
        time = head.times[0];
        return link_.read(std::as_writable_bytes(std::span(samples))) ? Read::Samples : Read::Gone;
    }

private:
    Link link_;
};

}  // namespace

std::vector<CameraMicrophoneEntry> listCameraMicrophones() {
    std::vector<CameraMicrophoneEntry> microphones;
    for (const CameraDescription& camera : describeCameras()) {
        if (!camera.microphone.empty())
            microphones.push_back(
                {.name = camera.microphone, .id = camera.serial, .camera = camera.displayName});
    }
    return microphones;
}

std::unique_ptr<CameraMicrophone> CameraMicrophone::open(const std::string& id, int channels) {
    // The id serves as one file name in the cameras' folder, so an empty one or one with a slash
    // is refused.
    if (id.empty() || id.find('/') != std::string::npos) return nullptr;
    Link link = Link::connect(camerasFolder() / id);
    Head head{.call = Call::Microphone, .numbers = {channels}};
    if (!link || !link.ask(head) || head.result != 0) return nullptr;
    return std::make_unique<LinkedMicrophone>(std::move(link));
}

}  // namespace platform::simulated
