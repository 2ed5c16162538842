#pragma once

#include <QVariantMap>
#include <string>

namespace Webcam {

class CameraKorva;

/// Tells the usage statistics what happened to one camera.
class CameraEvents {
public:
    explicit CameraEvents(const CameraKorva& camera) : camera_(camera) {}

    void connected();
    void disconnected(const char* reason);
    /// Silent while a reset changes one setting after the other.
    void settingsAdjusted(bool reset);
    void toolbarSettingsAdjusted();
    void imageSettingsAdjusted(bool reset);
    void filterSwitched(int filter);
    /// By the user's own hand, or because it was in use when the camera came.
    void filterFinished(int filter, bool manual);
    void audioDirectionSwitched(int mode);
    void audioCaptureSwitched(int mode);

    void modeSwitched(int trigger, int old_mode, int new_mode);
    void trackingStarted(const std::string& kind, int people);
    void deskViewFinished(bool success, const std::string& operation, double value);

    void zoomed(const char* method, int from, int to);
    void joystickMoved(bool step, bool is_h5);
    void windowMoved();
    void positionReset(bool is_h5);

    /// An event of the camera's own: a JSON object with its name under "Name".
    void writtenByCamera(const std::string& json);

    /// Sends an event with the camera's serial number and model; `others` as for EventTracker::Report.
    void report(const char* event, QVariantMap properties, const QStringList& others = {});

private:
    QVariantMap settings() const;

    const CameraKorva& camera_;
};

}  // namespace Webcam
