#pragma once

#include <QTimer>
#include <cstdint>
#include <string>

namespace Webcam {

class CameraKorva;

/// Moves the picture: by a gimbal or, on host cameras, by a window in the sensor's image, and by zoom.
/// Zoom is a factor in the user interface and per cent inside; the camera's angles are tenths of a degree.
class PanTiltZoom {
public:
    explicit PanTiltZoom(CameraKorva& camera);

    bool Init();

    /// Whether the present mode leaves them to the user.
    bool enablePanTilt() const;
    bool enableZoom() const;

    /// Turns at these speeds, from -1 to 1, until told otherwise; 0, 0 stops.
    void movePanTiltContinuous(double pan, double tilt, bool is_h5);
    /// Turns for a moment.
    void addPanTilt(double pan, double tilt, bool is_h5);
    void dragMovePanTilt(double pan, double tilt);
    void dragDropTransition();
    void MoveToPanTiltAbsolute(int pan_degrees, int tilt_degrees);
    void SetVideoModePosition(float yaw, float pitch);
    void resetPTZ(bool is_h5);

    double zoom() const { return zoom_ / 100.0; }
    int zoomPercent() const { return zoom_; }
    int minZoomPercent() const { return min_zoom_; }
    void setZoom(double factor);
    void zoomInByStep(double step) { stepZoom(static_cast<int>(step * 100)); }
    void zoomOutByStep(double step) { stepZoom(-static_cast<int>(step * 100)); }
    /// A preset that the camera applies itself set this zoom.
    void assumeZoom(int percent) { zoom_ = percent; }
    void zoomReported(int percent);
    /// The zoom to come back to after the smart whiteboard.
    int savedZoom() const { return saved_zoom_; }
    void setSavedZoom(int percent) { saved_zoom_ = percent; }

    double roll() const { return roll_; }
    double minRoll() const { return -10; }
    double maxRoll() const { return 10; }
    void setRoll(double degrees);

    /// How steeply a gimbal looks down in desk view, from 10 to 80.
    double pitch() const;
    void setPitch(double pitch, const std::string& operation);
    /// The same as an angle.
    float hostPitch() const { return host_pitch_; }
    void hostPitchReported(float angle);

    /// Where the window of a host camera lies, from 0 to 1. Stored one by one, sent together by setHostPTZ.
    double hostPTZX() const { return host_x_; }
    double hostPTZY() const { return host_y_; }
    void setHostPTZX(double x);
    void setHostPTZY(double y);
    void setHostPTZ();
    void hostPositionReported(std::uint16_t x, std::uint16_t y);

private:
    void sendPosition(int yaw, int pitch);
    void sendDrag(double pan, double tilt);
    void sendZoom(int percent);
    void stepZoom(int percent);
    void reportZoomLater(const char* reason);
    bool resetTrackedPosition();
    bool resetDeskPosition();

    CameraKorva& camera_;
    int min_zoom_ = 100;
    int zoom_ = 100;
    int saved_zoom_ = 100;
    double roll_ = 0;
    float host_pitch_ = 0;
    double host_x_ = 0.5;
    double host_y_ = 0.5;
    std::uint16_t sent_host_x_ = 0;
    std::uint16_t sent_host_y_ = 0;
    double drag_pan_ = 0;
    double drag_tilt_ = 0;

    // What came too soon after the last command waits here; the newest value goes out.
    QTimer late_move_;
    double late_pan_ = 0;
    double late_tilt_ = 0;
    QTimer late_zoom_;
    int late_zoom_percent_ = 0;
    QTimer stop_step_;

    QTimer report_zoom_;
    const char* zoom_reason_ = "";
    int zoom_start_ = 0;
};

}  // namespace Webcam
