/*
 * Shares one pause of the effects among all who ask for plain pictures. request() returns a
 * pointer whose deleter ends the pause once the last holder has let go; until then renewal_
 * repeats it. Meanwhile onFrame() looks for the first plain picture, and tell() passes it on, or
 * an invalid one when limit_ runs out.
 */
#include "desktop/virtual_camera/plain_picture.h"

#include "desktop/preview/camera_previewer.h"
#include "desktop/virtual_camera/virtual_camera_zeruzezera.h"
#include "platform/system/clock.h"
#include "vcam/pipe_exchange.h"

namespace Webcam {
namespace {

using namespace std::chrono_literals;

constexpr auto kLongestWait = 5s;

}  // namespace

PlainPicture::PlainPicture(VirtualCameraZeruzezera& effects, CameraPreviewer& previewer)
    : effects_(effects), previewer_(previewer) {
    // At a third of the longest pause, a renewal that comes late or gets lost doesn't yet end it.
    renewal_.setInterval(korva::vcam::kLongestEffectPause / 3);
    renewal_.callOnTimeout(this, &PlainPicture::pause);
    limit_.setSingleShot(true);
    limit_.setInterval(
        std::chrono::duration_cast<std::chrono::milliseconds>(platform::clock::onMachine(kLongestWait)));
    limit_.callOnTimeout(this, [this] { tell({}); });
    connect(&previewer, &CameraPreviewer::updateVideoFrame, this, &PlainPicture::onFrame);
}

std::shared_ptr<void> PlainPicture::request(Ready ready) {
    auto request = std::make_shared<Ready>(std::move(ready));
    requests_.push_back(request);
    // This also restarts the wait of earlier requests that have no picture yet.
    limit_.start();
    renewal_.start();
    previewer_.stream().showPlain(true);
    pause();
    const auto letGo = [this, request](void*) mutable {
        // requests_ holds weak pointers, and this was what kept the callback alive. It must go
        // first, or endIfUnused() would still count the request.
        request.reset();
        endIfUnused();
    };
    return {request.get(), letGo};
}

void PlainPicture::pause() {
    // Else it shows the camera's own picture anyway.
    if (previewer_.isVirtual()) effects_.PauseApplyEffect();
}

void PlainPicture::onFrame(const QVideoFrame& frame) {
    if (!frame.isValid() || !limit_.isActive()) return;
    if (const QVideoFrame plain = previewer_.stream().plainFrame(); plain.isValid()) tell(plain);
}

void PlainPicture::tell(const QVideoFrame& first) {
    limit_.stop();
    // Who hears of it may let go at once, or ask anew.
    for (const auto& each : std::vector(requests_)) {
        Ready ready;
        // Taking the callback out before the call means that each request is answered once, even
        // if the callback leads back here.
        if (const auto request = each.lock()) ready = std::exchange(*request, {});
        if (ready) ready(first);
    }
}

void PlainPicture::endIfUnused() {
    std::erase_if(requests_, [](const auto& request) { return request.expired(); });
    if (!requests_.empty() || !renewal_.isActive()) return;
    renewal_.stop();
    limit_.stop();
    previewer_.stream().showPlain(false);
    effects_.endEffectPause();
}

}  // namespace Webcam
