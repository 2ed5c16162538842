/*
 * Ties delayed steps and answers to the time in which one camera is the active one. The object in
 * term_ marks that time: later uses it as the timer's context, and perform checks it before
 * passing on an answer.
 */
#include "desktop/camera_controls/active_camera.h"

#include <QPointer>
#include <QTimer>

#include "desktop/camera/camera_korva.h"
#include "desktop/camera/device/camera_link.h"
#include "desktop/camera/device/camera_monitor.h"

namespace Webcam {

void ActiveCamera::replace(const std::shared_ptr<CameraKorva>& camera, const QObject& listener) {
    if (const auto before = lock()) before->disconnect(&listener);
    camera_ = camera;
    // Destroying the old object cancels the timers waiting on it and empties the pointers that
    // perform handed out. This happens even if the same camera is set again.
    term_ = std::make_unique<QObject>();
}

void ActiveCamera::later(std::chrono::milliseconds delay, std::function<void()> step) const {
    QTimer::singleShot(delay, Qt::PreciseTimer, term_.get(), std::move(step));
}

void ActiveCamera::perform(Series series) const {
    const auto camera = lock();
    if (!camera) return;
    series.ended = [term = QPointer(term_.get()),
                    ended = std::move(series.ended)](const QStringList& refused) {
        if (term) ended(refused);
    };
    camera->monitor().perform(std::move(series));
}

void ActiveCamera::performStep(const QString& name, const std::function<bool(const CameraLink&)>& request,
                               const std::function<void(const QStringList&)>& ended) const {
    if (const auto camera = lock())
        perform(
            {.steps = {{name, [request, &link = camera->link()] { return request(link); }}}, .ended = ended});
}

}  // namespace Webcam
