#pragma once

#include <QObject>
#include <QTimer>
#include <QVariantMap>
#include <string>

#include "desktop/camera/asker.h"
#include "desktop/camera/device/camera_link.h"

namespace Webcam {

class CameraLooks;
class CameraMonitor;
class CameraPicture;
class CameraReports;
class CameraSound;
class CameraSwitches;
class PanTiltZoom;
class PersonSelection;
class PresetPositions;
class VideoModes;

/// Listens to the parts of one camera, and tells the usage statistics what happened.
class CameraEvents : public QObject {
public:
    struct Parts {
        const CameraMonitor& monitor;
        const CameraPicture& picture;
        const CameraLooks& looks;
        const CameraSwitches& switches;
        const CameraSound& sound;
        const VideoModes& modes;
        const PanTiltZoom& ptz;
        const PersonSelection& people;
        const PresetPositions& positions;
        const CameraReports& reports;
    };
    CameraEvents(const CameraLink& link, const Parts& parts);

    // What only the features above know
    void disconnected(const char* reason);
    void settingsAdjusted(bool reset);
    void toolbarSettingsAdjusted();
    void remoteSettingsAdjusted();
    void remoteImageAdjusted(bool reset);
    void remoteTouchpadAdjusted(bool reset);
    /// By the user's own hand, or because it was in use when the camera came.
    void filterFinished(int filter, bool manual);
    /// A preset was added, updated or deleted; `count` are there now.
    void presetsChanged(const char* event, int count);
    /// The zoom in per cent.
    void zoomed(const char* method, int from, int to);

    /// Sends an event with the camera's serial number and model; `others` as for EventTracker::Report.
    void report(const char* event, QVariantMap properties, const QStringList& others = {});

private:
    void listenToDevice();
    void listenToPicture();
    void listenToSound();
    void listenToModes();
    void listenToMotion();

    QVariantMap settings() const;
    QVariantMap quickSettings() const;
    QVariantMap imageSettings() const;
    void connected();
    void imageSettingsAdjusted(bool reset);
    void deskViewFinished(bool success, const std::string& operation, double value);
    void joystickMoved(const char* method, Asker asker);
    void positionReset(Asker asker);

    const CameraLink& link_;
    const Parts parts_;

    // One event stands for all that the user tries within some seconds.
    QTimer imageBurst_;
    QTimer zoomBurst_;
    Asker zoomAsker_ = Asker::User;
    int zoomStart_ = 0;
};

}  // namespace Webcam
