#pragma once

#include <QObject>

#include "desktop/virtual_camera/effects/background_effect.h"

namespace Webcam {

/// Switches the background effect off while the camera shows a whiteboard or a desk, where no person is, and
/// brings it back afterwards. The service is told which effect that is: it hears sooner when the room is
/// back.
class EffectPause : public QObject {
    Q_OBJECT

public:
    enum class Paused { Nothing, Blur, Replacement };

    EffectPause(BoundCamera& camera, BackgroundEffect& effect, BackgroundTemplateManager& library)
        : camera_(camera), effect_(effect), library_(library) {}

    [[nodiscard]] Paused paused() const { return paused_; }

    void pause();
    void resume();
    /// The user has chosen no effect, or a preset, so the paused one doesn't come back.
    void forget();
    /// A background that the user has removed doesn't come back either.
    void forgetBackground(int id);
    /// The paused effect goes back into the camera's record, so that the next start has it. False without
    /// one.
    bool storePaused();
    /// The same before another camera is bound, and ends the pause.
    void leaveCamera();

signals:
    void pausedChanged();
    /// For a notice to the user; only of the first pause since the last resume.
    void blurPaused();
    void replacementPaused();

private:
    void setPaused(Paused paused);
    void tellService(ControlType comingBack) const;

    BoundCamera& camera_;
    BackgroundEffect& effect_;
    BackgroundTemplateManager& library_;
    Paused paused_ = Paused::Nothing;
    Background background_;  ///< The paused one.
    bool noticeGiven_ = false;
};

}  // namespace Webcam
