#pragma once

#include <cstdint>
#include <functional>
#include <optional>
#include <vector>

#include "desktop/camera/camera_part.h"

namespace Webcam {

class CameraMonitor;
class CameraSettings;

/// The camera's mode as the program knows it, with what belongs to single modes.
class VideoModes : public CameraPart {
    Q_OBJECT

public:
    /// Whom the camera follows when its tracking button is pressed, by the camera's numbers.
    enum TrackMode : int { OnePerson = 0, Everybody = 1 };
    Q_ENUM(TrackMode)
    enum FailedMode : int { WhiteBoardFailed = 1, DeskViewFailed = 2 };
    Q_ENUM(FailedMode)

    VideoModes(const CameraLink& link, CameraMonitor& monitor, CameraSettings& settings)
        : CameraPart(link), monitor_(monitor), settings_(settings) {}

    void Init();

    VideoMode mode() const { return mode_; }
    /// The mode that the camera was sent last, or is about to be sent; the one that it is in once it has
    /// reported.
    VideoMode wanted() const { return wanted_.value_or(mode_); }
    /// The mode when a mode button was last pressed.
    VideoMode previousVideoMode() const { return previousMode_; }
    void rememberAsPrevious() { previousMode_ = mode_; }
    /// The last report of the camera.
    const uvc::VideoModeAuxiliaryData& report() const { return report_; }
    /// Of the whiteboard that the camera shows; empty when it has left it.
    const std::vector<std::uint8_t>& whiteboardData() const { return whiteboardData_; }

    /// Sends a mode that differs from the wanted one. It counts when the camera has taken it. Without data, a
    /// whiteboard gets 36 zeros.
    void send(VideoMode mode, const std::vector<std::uint8_t>& whiteboard = {});
    /// A preset is about to send this mode past this part.
    void expect(VideoMode mode) { wanted_ = mode; }
    /// A preset has changed the mode: it counts as this one until the camera reports.
    void assume(VideoMode mode);
    /// Asks the camera instead of waiting for its next report.
    void updateVideoMode();
    /// Whom the next change of mode is put down to.
    void setAsker(Asker asker) { asker_ = asker; }

    // The steps of taking a report, in their order
    void takeReport(VideoMode mode, const uvc::VideoModeAuxiliaryData& report);
    void takeMode(VideoMode mode);
    void checkDeskView();

    /// How far the gimbal looks down in desk view, in tenths of a degree.
    float deskViewAngle() const { return deskViewAngle_; }
    /// It counts at once, and goes back when the camera refuses it.
    void sendDeskViewAngle(float angle, const std::function<void(bool taken)>& ended);
    /// The camera has this angle already.
    void assumeDeskViewAngle(float angle) {
        update(deskViewAngle_, angle, &VideoModes::deskViewAngleChanged);
    }
    /// Takes it from the last report.
    void rereadDeskViewAngle() { assumeDeskViewAngle(report_.hostpitch); }

    /// A TrackMode.
    int defaultTrackMode() const { return defaultTrackMode_; }
    void setDefaultTrackMode(int mode);
    /// The camera has it already, or is about to get it.
    void assumeDefaultTrackMode(int mode) {
        update(defaultTrackMode_, mode, &VideoModes::defaultTrackModeChanged);
    }
    /// 0 whiteboard, 1 smart whiteboard.
    int defaultWhiteBoardMode() const { return defaultWhiteBoardMode_; }
    void setDefaultWhiteBoardMode(int mode);
    /// Quarter turns.
    int cameraRotate() const { return cameraRotate_; }
    void setCameraRotate(int rotation) { update(cameraRotate_, rotation, &VideoModes::cameraRotateChanged); }

signals:
    /// The camera accepted this mode; `changed` follows when it counts.
    void sent(Webcam::VideoMode mode);
    /// The camera took neither this mode nor a later one, or not what belongs to its mode.
    void refused();
    void changed(Webcam::VideoMode before, Webcam::VideoMode now);
    void assumed();
    /// A change that the usage statistics hear of.
    void switched(Webcam::Asker asker, Webcam::VideoMode before, Webcam::VideoMode now);
    /// What was sent with a mode, or reported with one.
    void videoAuxdataChanged(Webcam::VideoMode mode, const uvc::VideoModeAuxiliaryData& report);

    void detectWhiteBoard();
    void enterWhiteBoardSuccess();
    void enterWhiteBoardFailedToast();
    /// With a FailedMode.
    void enterVideoModeFailed(int which);

    void deskViewAngleChanged();
    void defaultTrackModeChanged();
    void defaultWhiteBoardModeChanged();
    void cameraRotateChanged();

private:
    void taken(VideoMode mode, const uvc::VideoModeAuxiliaryData& data, Asker asker);
    void arrive(VideoMode mode);
    void enter(VideoMode mode);
    void enteringWhiteBoardFailed();

    CameraMonitor& monitor_;
    CameraSettings& settings_;
    VideoMode mode_ = VideoMode::Normal;
    std::optional<VideoMode> wanted_;
    VideoMode previousMode_ = VideoMode::Normal;
    Asker asker_ = Asker::Camera;
    int status_ = 0;
    uvc::VideoModeAuxiliaryData report_;
    std::vector<std::uint8_t> whiteboardData_ = std::vector<std::uint8_t>(36);
    bool enteringWhiteBoard_ = false;
    bool enteringDeskView_ = false;
    float deskViewAngle_ = report_.hostpitch;
    int defaultTrackMode_ = OnePerson;
    int defaultWhiteBoardMode_ = 0;
    int cameraRotate_ = 0;
};

}  // namespace Webcam
