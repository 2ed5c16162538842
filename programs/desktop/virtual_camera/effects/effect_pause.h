#pragma once

#include <QObject>

#include "desktop/virtual_camera/effects/background_effect.h"

namespace Webcam {

/// Lets the background effect rest while the camera shows a whiteboard or a desk, where no person is. The
/// record keeps the effect: a preset that is saved now has it, and so has whatever starts before the room is
/// back. The service hides the room again by itself, since it hears sooner of its return.
class EffectPause : public QObject {
    Q_OBJECT

public:
    EffectPause(BoundCamera& camera, BackgroundEffect& effect, BackgroundTemplateManager& library)
        : camera_(camera), effect_(effect), library_(library) {}

    [[nodiscard]] bool paused() const { return paused_; }

    void pause();
    void resume();
    /// The user wants no effect any more.
    void dropEffect();
    /// Another effect, or another camera's, takes the place of the paused one.
    void end();

signals:
    void pausedChanged();
    /// For a notice to the user; only of the first pause since the last resume.
    void blurPaused();
    void replacementPaused();

private:
    void setPaused(bool paused);

    BoundCamera& camera_;
    BackgroundEffect& effect_;
    BackgroundTemplateManager& library_;
    bool paused_ = false;
    bool noticeGiven_ = false;
};

}  // namespace Webcam
