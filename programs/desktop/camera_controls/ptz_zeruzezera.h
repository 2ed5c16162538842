#pragma once

#include <QObject>

#include "desktop/camera/asker.h"
#include "desktop/camera_controls/active_camera.h"

namespace Webcam {

/// Pan, tilt, roll and zoom of whichever camera is active. It keeps no values; without a camera it answers
/// with fixed ones and does nothing. Speeds go from -1 to 1, positive to the right and upwards.
class PtzZeruzezera : public QObject {
    Q_OBJECT
    /// A factor from 1 to 4.
    Q_PROPERTY(double zoom READ zoom WRITE setZoom NOTIFY zoomChanged)
    /// The middle of a host camera's window in its whole view, from 0 to 1. setHostPTZ() sends both.
    Q_PROPERTY(double hostPTZX READ hostPTZX WRITE setHostPTZX NOTIFY hostPTZXChanged)
    Q_PROPERTY(double hostPTZY READ hostPTZY WRITE setHostPTZY NOTIFY hostPTZYChanged)
    /// How steeply the camera looks down at the desk, from 10 to 80.
    Q_PROPERTY(double pitch READ pitch WRITE setPitch NOTIFY pitchChanged)
    Q_PROPERTY(double roll READ roll WRITE setRoll NOTIFY rollChanged)
    Q_PROPERTY(double minRoll READ minRoll NOTIFY rollChanged)
    Q_PROPERTY(double maxRoll READ maxRoll NOTIFY rollChanged)
    Q_PROPERTY(bool enablePanTilt READ enablePanTilt NOTIFY enablePanTiltChanged)
    Q_PROPERTY(bool enableZoom READ enableZoom NOTIFY enableZoomChanged)

public:
    /// A gimbal that is still turning stops when its camera ceases to be the active one.
    void setCamera(std::shared_ptr<CameraKorva> camera);
    /// For the program's end: returns when a turning gimbal is told to stand.
    void stopAndWait();

    [[nodiscard]] double zoom() const;
    [[nodiscard]] double hostPTZX() const;
    [[nodiscard]] double hostPTZY() const;
    [[nodiscard]] double pitch() const;
    [[nodiscard]] double roll() const;
    [[nodiscard]] double minRoll() const;
    [[nodiscard]] double maxRoll() const;
    [[nodiscard]] bool enablePanTilt() const;
    [[nodiscard]] bool enableZoom() const;

    Q_INVOKABLE void setZoom(double zoom);
    Q_INVOKABLE void setHostPTZX(double x);
    Q_INVOKABLE void setHostPTZY(double y);
    Q_INVOKABLE void setPitch(double v);
    Q_INVOKABLE void setRoll(double value);
    Q_INVOKABLE void reduceZoom(double reduce_v);
    Q_INVOKABLE void addZoom(double add_v);
    Q_INVOKABLE void dragMovePanTilt(double pan_offset, double tilt_offset);
    /// Ends a drag.
    Q_INVOKABLE void dragDropTransition();
    Q_INVOKABLE void setHostPTZ();

    /// Turns until told otherwise; 0, 0 stops.
    Q_INVOKABLE void movePanTilt(double pan_speed, double tilt_speed, Webcam::Asker asker = Asker::User);
    /// Turns for a moment.
    Q_INVOKABLE void addPanTilt(double pan, double tilt, Webcam::Asker asker = Asker::User);
    Q_INVOKABLE void resetPTZ(Webcam::Asker asker = Asker::User);

    // No view calls this; its name is kept.
    /// Turns to a place, in degrees.
    Q_INVOKABLE void setPanTilt(int pan, int tilt);

signals:
    void zoomChanged();
    void hostPTZXChanged();
    void hostPTZYChanged();
    void pitchChanged();
    void rollChanged();
    void enablePanTiltChanged();
    void enableZoomChanged();

private:
    ActiveCamera camera_;
    bool turning_ = false;
    bool dragging_ = false;
};

}  // namespace Webcam
