#include "desktop/virtual_camera/plain_picture.h"

#include <QPointer>

#include "desktop/preview/camera_previewer.h"
#include "desktop/virtual_camera/virtual_camera_zeruzezera.h"
#include "platform/system/clock.h"
#include "vcam/pipe_exchange.h"

namespace Webcam {
namespace {

using namespace std::chrono_literals;

constexpr auto kLongestWait = 5s;
/// The preview may have copied one picture before the pause, and shows it a moment later.
constexpr int kOldFrames = 1;

}  // namespace

PlainPicture::PlainPicture(VirtualCameraZeruzezera& effects, CameraPreviewer& previewer)
    : effects_(effects), previewer_(previewer) {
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
    limit_.start();
    renewal_.start();
    pause();
    const auto letGo = [this, request](void*) mutable {
        request.reset();
        endIfUnused();
    };
    return {request.get(), letGo};
}

void PlainPicture::renew() {
    if (renewal_.isActive()) pause();
}

void PlainPicture::pause() {
    if (!previewer_.isVirtual()) return onPaused();  // It shows the camera's own picture anyway.
    // The answer comes on another thread, maybe when this object is gone.
    effects_.PauseApplyEffect([&effects = effects_, self = QPointer<PlainPicture>(this)](bool paused) {
        const auto onPaused = [self] {
            if (self) self->onPaused();
        };
        if (paused) QMetaObject::invokeMethod(&effects, onPaused, Qt::QueuedConnection);
    });
}

void PlainPicture::onPaused() {
    if (limit_.isActive() && framesOnTheWay_ < 0) framesOnTheWay_ = previewer_.isVirtual() ? kOldFrames : 0;
}

void PlainPicture::onFrame(const QVideoFrame& frame) {
    if (framesOnTheWay_ < 0 || !frame.isValid()) return;
    if (framesOnTheWay_-- == 0) tell(frame);
}

void PlainPicture::tell(const QVideoFrame& first) {
    limit_.stop();
    framesOnTheWay_ = -1;
    // Who hears of it may let go at once, or ask anew.
    for (const auto& each : std::vector(requests_)) {
        Ready ready;
        if (const auto request = each.lock()) ready = std::exchange(*request, {});
        if (ready) ready(first);
    }
}

void PlainPicture::endIfUnused() {
    std::erase_if(requests_, [](const auto& request) { return request.expired(); });
    if (!requests_.empty() || !renewal_.isActive()) return;
    renewal_.stop();
    limit_.stop();
    framesOnTheWay_ = -1;
    effects_.endEffectPause();
}

}  // namespace Webcam
