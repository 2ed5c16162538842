#include "desktop/camera_controls/active_camera.h"

#include <QTimer>

#include "desktop/camera/camera_korva.h"

namespace Webcam {

void ActiveCamera::replace(const std::shared_ptr<CameraKorva>& camera, const QObject& listener) {
    if (const auto before = lock()) before->disconnect(&listener);
    camera_ = camera;
    term_ = std::make_unique<QObject>();
}

void ActiveCamera::later(std::chrono::milliseconds delay, std::function<void()> step) const {
    QTimer::singleShot(delay, Qt::PreciseTimer, term_.get(), std::move(step));
}

}  // namespace Webcam
