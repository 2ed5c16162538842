#pragma once

#include <QSize>
#include <QStringList>
#include <QTimer>
#include <optional>
#include <vector>

#include "desktop/camera_controls/active_camera.h"
#include "desktop/camera_controls/curve/control_point.h"
#include "desktop/camera_controls/curve/spline.h"

namespace Webcam {

/// The editor of the active camera's tone curve: it keeps the curve in that camera's file and sends it to the
/// camera. Views give positions in pixels of their canvas, and read them from 0 to 1.
class SplineManager : public QObject {
    Q_OBJECT

public:
    SplineManager();

    void setCamera(std::shared_ptr<CameraKorva> camera);
    /// Reads the active camera's curve anew and sends it.
    void init();
    /// Makes this the active camera's curve. `ended` hears whether the camera took it.
    void ApplyExposureCurve(
        const CurvePoints& points, const std::function<void(bool taken)>& ended = [](bool) {});
    /// A camera's stored curve, or the neutral one.
    [[nodiscard]] static CurvePoints LoadExposureCurve(const CameraKorva& camera);
    /// Stores the neutral curve for the camera with this serial number; the editor doesn't change.
    static void ResetControlCurve(const QString& name);
    /// How often the user has changed a curve here.
    [[nodiscard]] unsigned edits() const { return edits_; }
    /// x and y of each control point, for the usage statistics.
    [[nodiscard]] QStringList ControlPointTexts() const;

    Q_INVOKABLE QList<Webcam::ControlPoint*> getControlPoint() const;
    Q_INVOKABLE QList<Webcam::ControlPoint*> getLinePoint();
    /// Enough of the line to draw it, which costs a view far less than an object for each point.
    Q_INVOKABLE QList<QPointF> outline() const;
    /// The two ends move only up and down. Camera and file follow every 30 ms, and at finishMove().
    Q_INVOKABLE void controlPointMoved(int index, float x, float y);
    Q_INVOKABLE void finishMove();
    /// Until this is known, nothing can be added or moved.
    Q_INVOKABLE void updateCoordinateAxisSize(int w, int h);
    /// Returns the new point's index, or -1 when it would lie on another point or beyond an end.
    Q_INVOKABLE int addControlPoint(float x, float y);
    /// The two ends stay.
    Q_INVOKABLE void delControlPoint(int index);
    Q_INVOKABLE void resetControlPoint();

signals:
    void pointChanged();

private:
    using PointObjects = std::vector<std::unique_ptr<ControlPoint>>;

    [[nodiscard]] QPointF fromCanvas(float x, float y) const;
    [[nodiscard]] int pointCount() const { return static_cast<int>(controlPoints_.size()); }
    void replacePoints(const CurvePoints& points);
    void RebuildLinePoints();
    void SetCurveToCamera(const std::function<void(bool taken)>& ended = [](bool) {});
    void sendAndStore(const std::function<void(bool taken)>& ended = [](bool) {});
    void edited();

    ActiveCamera camera_;
    std::optional<Spline> spline_;
    CurvePoints line_;
    PointObjects controlPoints_;
    PointObjects linePoints_;  ///< Made when first asked for, and used again for each later line.
    QSize canvas_;
    QTimer sendTimer_;
    bool pendingSend_ = false;
    unsigned edits_ = 0;
};

}  // namespace Webcam
