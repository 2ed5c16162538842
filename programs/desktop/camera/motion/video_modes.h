#pragma once

#include <QElapsedTimer>
#include <QTimer>
#include <cstdint>
#include <vector>

#include "desktop/camera/motion/video_mode.h"
#include "uvc/camera_records.h"

namespace Webcam {

class CameraKorva;

/// The camera's mode as the program knows it, the buttons that change it, and the report that the camera
/// gives of itself every second.
class VideoModes {
public:
    explicit VideoModes(CameraKorva& camera);

    void Init();

    VideoMode mode() const { return mode_; }
    /// The mode when a mode button was last pressed.
    VideoMode previousVideoMode() const { return previous_mode_; }
    /// The last report of the camera.
    const uvc::VideoModeAuxiliaryData& report() const { return report_; }
    /// Of the whiteboard that the camera shows; empty when it has left it.
    const std::vector<std::uint8_t>& whiteboardData() const { return whiteboard_data_; }

    /// Sends a mode that differs from the present one. Without data, a whiteboard gets 36 zeros.
    void send(VideoMode mode, const std::vector<std::uint8_t>& whiteboard = {});
    /// A preset changed the mode past this object: it counts as this one until the camera reports.
    void assume(VideoMode mode);
    /// Asks the camera instead of waiting for its next report.
    void updateVideoMode();
    /// What the next change of mode is put down to, a CameraKorva::TriggerType.
    void setTrigger(int reason) { trigger_ = reason; }

    void autoTrackClicked(int reason);
    void autoFramingClicked(int reason);
    void whiteBoardClicked(int reason);
    void overheadShotClicked(int reason);
    void deskViewClicked(int reason);

    /// Tracking was asked for, and nobody is followed yet.
    bool modeChangePending() const { return track_start_pending_; }
    void cancelTrackStart();

    /// A report that reached the GUI thread. A stale one was asked for before the last change.
    void reported(VideoMode mode, const uvc::VideoModeAuxiliaryData& report, bool stale);

    /// 0 follow one person, 1 frame everybody.
    int defaultTrackMode() const { return default_track_mode_; }
    void setDefaultTrackMode(int mode);
    /// 0 whiteboard, 1 smart whiteboard.
    int defaultWhiteBoardMode() const { return default_whiteboard_mode_; }
    void setDefaultWhiteBoardMode(int mode);

    /// The camera moved by hand: a failed check of the gimbal may be told again.
    void movedByHand() { gimbal_failure_told_ = false; }

    int cameraClicked() const { return camera_clicked_; }
    void setCameraClicked(int clicked);
    /// Quarter turns.
    int cameraRotate() const { return camera_rotate_; }
    void setCameraRotate(int rotation);
    bool audioDeviceValid() const { return audio_device_valid_; }
    bool uacStreaming() const { return uac_streaming_; }

private:
    void modeButton(VideoMode button, int reason, bool leave_tracking);
    void retryTrackStart();
    void startOrLeaveTracking();

    void takeWhiteBoardStatus(const uvc::VideoModeAuxiliaryData& report);
    void enteringWhiteBoardFailed();
    void enteringDeskViewFailed();
    void takeReport(VideoMode mode, const uvc::VideoModeAuxiliaryData& report, bool stale);
    bool takeConnection(const uvc::VideoModeAuxiliaryData& report);
    void takeState(const uvc::VideoModeAuxiliaryData& report);
    void takeMode(VideoMode mode, bool tell);
    void emitModeSignals();
    void noteDefaultTrackMode(int mode);

    CameraKorva& camera_;
    VideoMode mode_ = VideoMode::Normal;
    VideoMode previous_mode_ = VideoMode::Normal;
    int trigger_ = 0;
    int status_ = 0;
    uvc::VideoModeAuxiliaryData report_;
    std::vector<std::uint8_t> whiteboard_data_ = std::vector<std::uint8_t>(36);

    bool track_start_pending_ = false;
    QTimer track_retry_;
    int track_retries_left_ = 0;
    bool entering_whiteboard_ = false;
    bool entering_desk_view_ = false;

    int default_track_mode_ = 0;
    int default_whiteboard_mode_ = 0;
    int camera_clicked_ = 0;
    int camera_rotate_ = 0;
    bool audio_device_valid_ = true;
    bool uac_streaming_ = false;
    bool track_area_exception_ = false;
    QElapsedTimer since_first_report_;
    bool gimbal_failure_told_ = false;
    bool connection_told_ = false;
    QTimer fetch_events_;
};

}  // namespace Webcam
