#pragma once

#include <QTimer>
#include <chrono>
#include <cstdint>
#include <string>

#include "desktop/camera/camera_part.h"

namespace Webcam {

class CameraMonitor;
class CameraSettings;
class VideoModes;

/// Moves the picture: by a gimbal or, on host cameras, by a window in the sensor's image, and by zoom.
/// Zoom is a factor in the user interface and per cent inside; the camera's angles are tenths of a degree.
class PanTiltZoom : public CameraPart {
    Q_OBJECT

public:
    PanTiltZoom(const CameraLink& link, CameraMonitor& monitor, const CameraSettings& settings,
                VideoModes& modes);

    /// Reads the zoom; false when the camera didn't tell it.
    [[nodiscard]] bool Init();

    /// Whether the present mode leaves them to the user.
    bool enablePanTilt() const;
    bool enableZoom() const;

    /// Turns at these speeds, from -1 to 1, until told otherwise; 0, 0 stops.
    void movePanTiltContinuous(double pan, double tilt, Asker asker = Asker::User);
    /// Turns for a moment.
    void addPanTilt(double pan, double tilt, Asker asker = Asker::User);
    void dragMovePanTilt(double pan, double tilt);
    void dragDropTransition();
    /// For the program's end: returns when a turning gimbal is told to stand. The monitor ends with that.
    void stopAndWait();
    void MoveToPanTiltAbsolute(int panDegrees, int tiltDegrees);
    void SetVideoModePosition(float yaw, float pitch);
    void resetPTZ(Asker asker = Asker::User);
    /// The zoom was set past this part, by a reset.
    void adoptZoom(int percent);

    /// The camera reports that its gimbal failed its check. The user is told once, and again after moving it.
    void gimbalCheckFailed();
    void movedByHand() { gimbalFailureTold_ = false; }

    double zoom() const { return zoom_ / 100.0; }
    int zoomPercent() const { return zoom_; }
    int minZoomPercent() const { return minZoom_; }
    int maxZoomPercent() const { return maxZoom_; }
    void setZoom(double factor);
    void zoomInByStep(double step) { stepZoom(static_cast<int>(step * 100)); }
    void zoomOutByStep(double step) { stepZoom(-static_cast<int>(step * 100)); }
    /// A preset that the camera applies itself set this zoom.
    void assumeZoom(int percent) { zoom_ = percent; }
    void zoomReported(int percent);
    /// The zoom to come back to after the smart whiteboard.
    int savedZoom() const { return savedZoom_; }
    void setSavedZoom(int percent) { savedZoom_ = percent; }

    /// How steeply a gimbal looks down in desk view, from 10 to 80.
    double pitch() const;
    void setPitch(double pitch, const std::string& operation = "adjustment");
    /// The same as an angle.
    float hostPitch() const;

    /// Where the window of a host camera lies, from 0 to 1. Stored one by one, sent together by setHostPTZ.
    double hostPTZX() const { return hostX_; }
    double hostPTZY() const { return hostY_; }
    void setHostPTZX(double x);
    void setHostPTZY(double y);
    void setHostPTZ();
    void hostPositionReported(std::uint16_t x, std::uint16_t y);

signals:
    void zoomChanged();
    void appZoomChanged(int zoom, Webcam::VideoMode mode, bool aiZoom);
    void cameraZoomChanged(int zoom, Webcam::VideoMode mode, bool aiZoom, bool autoFraming,
                           const uvc::VideoModeAuxiliaryData& report);
    void hostPTZXChanged();
    void hostPTZYChanged();
    void hostPTZChanged();
    void useHostPresetChanged();
    void gimbalFailed();

    // For the usage statistics
    /// The zoom is about to change from this value.
    void zoomBegins(Webcam::Asker asker, int percent);
    void turned(Webcam::Asker asker);
    void stepped(Webcam::Asker asker);
    void windowMoved();
    void positionReset(Webcam::Asker asker);
    void pitchSent(bool accepted, const std::string& operation, double pitch);

private:
    /// Fast inputs share one command in that time.
    static constexpr std::chrono::milliseconds kPace{100};
    class Pace {
    public:
        [[nodiscard]] bool tooSoon() const { return Clock::now() - last_ <= kPace; }
        void note() { last_ = Clock::now(); }

    private:
        using Clock = std::chrono::steady_clock;
        Clock::time_point last_ = Clock::now() - std::chrono::hours(1);
    };

    void sendPosition(int yaw, int pitch);
    void sendDrag(double pan, double tilt);
    void sendZoom(int percent);
    void stepZoom(int percent);
    bool resetTrackedPosition();
    void resetDeskPosition(Asker asker);
    void noteReset(Asker asker);

    CameraMonitor& monitor_;
    const CameraSettings& settings_;
    VideoModes& modes_;
    bool gimbalFailureTold_ = false;
    int minZoom_ = 100;
    int maxZoom_ = 400;
    int zoom_ = 100;
    int savedZoom_ = 100;
    double hostX_ = 0.5;
    double hostY_ = 0.5;
    std::uint16_t sentHostX_ = 0;
    std::uint16_t sentHostY_ = 0;
    double dragPan_ = 0;
    double dragTilt_ = 0;

    Pace movePace_;
    Pace zoomPace_;
    Pace dragPace_;
    // What came too soon after the last command waits here; the newest value goes out.
    QTimer lateMove_;
    double latePan_ = 0;
    double lateTilt_ = 0;
    QTimer lateZoom_;
    int lateZoomPercent_ = 0;
    QTimer stopStep_;
    bool stepWaits_ = false;  ///< The camera has yet to get it.
};

}  // namespace Webcam
