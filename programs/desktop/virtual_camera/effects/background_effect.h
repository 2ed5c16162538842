#pragma once

#include <QObject>

#include "desktop/virtual_camera/settings/bound_camera.h"

namespace Webcam {

class BackgroundTemplateManager;
class ChromaKey;

/// A background of the library: its id and its file.
struct Background {
    int id = -1;
    QString path;
};

/// What happens behind the person: nothing, a blur, or a replacement by a picture or a video. Switching one
/// on switches the other off. Without a camera nothing changes.
class BackgroundEffect : public QObject {
    Q_OBJECT

public:
    BackgroundEffect(BoundCamera& camera, BackgroundTemplateManager& library, ChromaKey& chromaKey)
        : camera_(camera), library_(library), chromaKey_(chromaKey) {}

    /// Switching on only prepares the record: the blur reaches the service with the mode that is set next.
    void setEnableBlurredImp(bool on, Marking marking);
    /// Always sends, also an unchanged mode.
    void setBlurredModeImp(int mode, Marking marking);
    void setBlurRadiusImp(BlurMode mode, int radius, Marking marking);
    void enableSpot(bool on);
    /// Switches the blur on in the mode that the camera has stored.
    void startBlur();

    /// A background whose file is gone switches the replacement off.
    void replace(const Background& background, Marking marking);
    /// Other backgrounds than the one with this id keep their marks in the library; -1 clears all.
    void stopReplacing(Marking marking, int id = -1);
    /// The background that the camera has stored.
    [[nodiscard]] Background stored() const;
    /// Most built-in pictures have another file for upright output.
    void setVertical(bool vertical);

    /// Ends the blur and the replacement.
    void switchOff(Marking marking);
    /// Sends the effect that the camera has stored.
    void restore(Marking marking);
    /// The effect that the camera has, as the service calls it.
    [[nodiscard]] ControlType type() const;
    /// Sends only that; the service still knows its settings.
    void sendType() const;

    // These change a flag of the record and send nothing.
    void setIsBlurred(bool on);
    void setIsBackReplace(bool on);
    void setUseSpot(bool on);
    void setNoEffectChosen(bool none);

    /// What usage events tell of the background of the camera with this record.
    [[nodiscard]] QVariantMap usageProperties(const VirtualCamParam& record) const;
    /// The usage event that tells all about the background; `action` is what the user did to the library.
    void reportBackground(const QString& action = {}) const;

signals:
    void isBlurredChanged();
    void blurredModeChanged();
    void blurRadiusChanged(Webcam::BlurMode mode);
    void spotTypeChanged();
    void isBackReplaceChanged();
    void useVirtualParamChanged();
    void backgroundTemplateChanged();

private:
    void sendBackground(const QString& file);
    void finishReplacement(Marking marking);

    BoundCamera& camera_;
    BackgroundTemplateManager& library_;
    ChromaKey& chromaKey_;
    bool vertical_ = false;
};

}  // namespace Webcam
