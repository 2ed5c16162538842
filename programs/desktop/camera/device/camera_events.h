#pragma once

#include <QObject>
#include <QTimer>
#include <string>

#include "desktop/camera/asker.h"
#include "desktop/camera/device/camera_link.h"
#include "desktop/camera/device/camera_properties.h"
#include "desktop/camera/settings/camera_setting.h"

namespace Webcam {

class CameraMonitor;
class CameraReports;
class PresetPositions;

/// Listens to the parts of one camera, and tells the usage statistics what happened.
class CameraEvents : public QObject {
public:
    struct Parts : CameraProperties::Parts {
        const CameraMonitor& monitor;
        const PresetPositions& positions;
        const CameraReports& reports;
    };
    CameraEvents(const CameraLink& link, const Parts& parts);

    // What only the features above know
    void settingsAdjusted(bool reset);
    void remoteSettingsAdjusted();
    void remoteImageAdjusted(bool reset);
    void remoteTouchpadAdjusted(bool reset);
    /// The user has chosen a filter (`manual`), or the camera came with one.
    void filterFinished(int filter, bool manual);
    /// A preset was added, updated or deleted; `count` are there now.
    void presetsChanged(const char* event, int count);

    /// Sends an event with the camera's serial number and model; `others` as for EventTracker::Report.
    void report(const char* event, EventProperties properties, const QStringList& others = {});
    /// With all of the camera's settings too.
    void reportWithBasicBlock(const char* event, EventProperties properties, const QStringList& others = {});

private:
    void listenToDevice();
    void listenToPicture();
    void listenToModes();
    void listenToMotion();

    using Settings = EventProperties (CameraProperties::*)() const;
    void reportSettings(const char* event, const char* key, Settings settings, EventProperties properties);
    void settingTaken(CameraSetting setting, Asker asker);
    void connected();
    void disconnected(const char* reason);
    /// The zoom in per cent.
    void zoomed(Asker asker, int from, int to);
    void imageSettingsAdjusted(bool reset);
    void deskViewFinished(bool success, const std::string& operation, double value);
    void joystickMoved(const char* method, Asker asker);
    void positionReset(Asker asker);

    const CameraLink& link_;
    const Parts parts_;
    const CameraProperties properties_{link_, parts_};

    // One event stands for all that the user tries within some seconds.
    QTimer imageBurst_;
    QTimer zoomBurst_;
    Asker zoomAsker_ = Asker::User;
    int zoomStart_ = 0;
};

}  // namespace Webcam
