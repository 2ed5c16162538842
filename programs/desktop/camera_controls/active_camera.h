#pragma once

#include <QObject>
#include <chrono>
#include <functional>
#include <memory>

#include "desktop/camera/device/series.h"

namespace Webcam {

class CameraKorva;
struct CameraLink;

/// The camera that a controller acts on. The list of cameras owns it; here it is kept alive only for a call.
class ActiveCamera {
public:
    /// Null without a camera.
    [[nodiscard]] std::shared_ptr<CameraKorva> lock() const { return camera_.lock(); }

    /// Takes another camera, or none. `listener` hears no signal of the one before any longer, and what was
    /// put off for that one is dropped.
    void replace(const std::shared_ptr<CameraKorva>& camera, const QObject& listener);

    /// Lives as long as this camera is the active one: what is connected to it ends with that.
    [[nodiscard]] const QObject* term() const { return term_.get(); }

    /// Runs `step` after the delay, if the camera still is the active one then.
    void later(std::chrono::milliseconds delay, std::function<void()> step) const;

    /// Leaves the requests to the camera's monitor. They go out whichever camera is active then, but `ended`
    /// hears of it only if this one still is.
    void perform(Series series) const;
    /// Asks the camera for something, possibly after it was told something. `then` hears as `ended` above
    /// does, and gets null from a camera that refuses to the last.
    template <class Answer>
    void fetch(const QString& name, const std::function<bool(const CameraLink&, Answer&)>& request,
               const std::function<void(const Answer*)>& then) const {
        const auto answer = std::make_shared<Answer>();
        performStep(
            name, [=](const CameraLink& camera) { return request(camera, *answer); },
            [=](const QStringList& refused) { then(refused.isEmpty() ? answer.get() : nullptr); });
    }

    /// Calls a function of one of the camera's parts, as in tell(ptz, &PanTiltZoom::setZoom, 2.0). Without a
    /// camera nothing happens.
    template <class Part, class Function, class... Arguments>
    void tell(Part& (*part)(CameraKorva&), Function function, const Arguments&... arguments) const {
        if (const auto camera = lock()) std::invoke(function, part(*camera), arguments...);
    }

    /// Reads a value from one of the camera's parts; `otherwise` without a camera.
    template <class Part, class Function, class Value>
    [[nodiscard]] Value ask(Part& (*part)(CameraKorva&), Function function, Value otherwise) const {
        const auto camera = lock();
        return camera ? Value(std::invoke(function, part(*camera))) : otherwise;
    }

private:
    void performStep(const QString& name, const std::function<bool(const CameraLink&)>& request,
                     const std::function<void(const QStringList& refused)>& ended) const;

    std::weak_ptr<CameraKorva> camera_;
    std::unique_ptr<QObject> term_;
};

}  // namespace Webcam
