#pragma once

#include <QObject>
#include <chrono>
#include <functional>
#include <memory>

namespace Webcam {

class CameraKorva;

/// The camera that a controller acts on. The list of cameras owns it; here it is kept alive only for a call.
class ActiveCamera {
public:
    /// Null without a camera.
    [[nodiscard]] std::shared_ptr<CameraKorva> lock() const { return camera_.lock(); }

    /// Takes another camera, or none. `listener` hears no signal of the one before any longer, and what was
    /// put off for that one is dropped.
    void replace(const std::shared_ptr<CameraKorva>& camera, const QObject& listener);

    /// Runs `step` after the delay, if the camera still is the active one then.
    void later(std::chrono::milliseconds delay, std::function<void()> step) const;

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
    std::weak_ptr<CameraKorva> camera_;
    std::unique_ptr<QObject> term_;  ///< Lives as long as this camera is the active one.
};

}  // namespace Webcam
