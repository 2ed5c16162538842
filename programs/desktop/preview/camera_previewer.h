#pragma once

#include <QPointer>
#include <QThreadPool>
#include <QVideoSink>

#include "desktop/common/property_owner.h"
#include "desktop/common/settings/virtual_cam_params.h"
#include "desktop/preview/frame_rate_meter.h"
#include "desktop/preview/preview_events.h"
#include "desktop/preview/preview_facts.h"
#include "desktop/preview/preview_notice.h"
#include "desktop/preview/stream_questions.h"
#include "desktop/preview/video_recording.h"
#include "uvc/camera_records.h"

namespace Webcam {

class CameraKorva;

/// What the preview asks of the virtual camera, a feature above it.
struct VirtualCameraAnswers {
    std::function<ServiceStatus()> service = [] { return ServiceStatus(); };
    std::function<bool()> installed = [] { return false; };
    /// The same after a look at this PC, from which others may have removed it.
    std::function<bool()> stillInstalled = installed;
};

/// Shows the active camera's picture in the main window, or says why there is none. Whatever happens,
/// follow() gathers PreviewFacts anew and opens or closes what is due. QML knows it as "Previewer".
class CameraPreviewer : public PropertyOwner {
    Q_OBJECT
    Q_PROPERTY(Webcam::PreviewState state READ state NOTIFY stateChanged)
    Q_PROPERTY(QVideoSink* videoSurface READ videoSurface WRITE setVideoSurface NOTIFY videoSurfaceChanged)
    Q_PROPERTY(bool resolutionSwitching READ resolutionSwitching NOTIFY resolutionSwitchingChanged)
    Q_PROPERTY(bool previewing READ previewing NOTIFY stateChanged)
    Q_PROPERTY(bool streamFailed READ streamFailed NOTIFY stateChanged)
    // Translation keys.
    Q_PROPERTY(QString previewStreamMainDesc READ previewStreamMainDesc NOTIFY previewStreamMainDescChanged)
    Q_PROPERTY(QString previewStreamUseDesc READ previewStreamUseDesc NOTIFY previewStreamUseDescChanged)
    Q_PROPERTY(
        QString previewStreamUseDescArg READ previewStreamUseDescArg NOTIFY previewStreamUseDescArgChanged)
    Q_PROPERTY(QString toastDesc READ toastDesc NOTIFY toastDescChanged)

    Q_PROPERTY(QString curFormat READ curFormat WRITE setCurFormat NOTIFY curFormatChanged)
    Q_PROPERTY(bool followsCall READ followsCall NOTIFY curFormatChanged)
    Q_PROPERTY(QString selectShowName READ selectShowName NOTIFY selectShowNameChanged)
    Q_PROPERTY(bool is4k READ is4k NOTIFY is4kChanged)
    Q_PROPERTY(bool is4kVertical READ is4kVertical NOTIFY is4kVerticalChanged)
    Q_PROPERTY(bool isVerticalResolution READ isVerticalResolution NOTIFY isVerticalResolutionChanged)
    Q_PROPERTY(bool enableHDR READ enableHDR NOTIFY enableHDRChanged)
    Q_PROPERTY(bool isVirtual READ isVirtual WRITE setVirtual NOTIFY isVirtualChanged)
    /// Somebody sees the virtual camera's effects: the user here, or others in a call.
    Q_PROPERTY(bool effectsSeen READ effectsSeen NOTIFY virtualPictureChanged)
    /// The service of the virtual camera runs. No view reads it; its name is kept.
    Q_PROPERTY(bool virtualStatus READ virtualStatus NOTIFY virtualStatusChanged)
    /// The frame rate of the service's effects.
    Q_PROPERTY(int algFps MEMBER algFps_ NOTIFY algFpsChanged)

    Q_PROPERTY(Webcam::RecorderState recorderState READ recorderState NOTIFY recorderStateChanged)
    Q_PROPERTY(bool recorderIdle READ recorderIdle NOTIFY recorderStateChanged)
    /// There is a recording to end. Once it has ended, the recorder isn't idle until the file is whole.
    Q_PROPERTY(bool recordingOn READ recordingOn NOTIFY recorderStateChanged)
    Q_PROPERTY(QString recordingTime READ recordingTime NOTIFY recordingTimeChanged)
    /// The PC was too slow for many pictures of the last recording.
    Q_PROPERTY(bool recordingStutters READ recordingStutters NOTIFY recordFinished)
    Q_PROPERTY(bool muteRecording READ muteRecording WRITE setMuteRecording NOTIFY muteRecordingChanged)
    Q_PROPERTY(QStringList recordFormats READ recordFormats CONSTANT)
    Q_PROPERTY(int recordFormatIndex READ recordFormatIndex WRITE setRecordFormatIndex NOTIFY
                   recordFormatIndexChanged)

public:
    /// Each camera's format and switches are kept in its record.
    CameraPreviewer(VirtualCamParams& records, const AudioZeruzezera& microphones, QObject* parent = nullptr);
    ~CameraPreviewer() override;

    /// The active camera; null while there is none.
    const CameraKorva* camera() const { return camera_.get(); }
    PreviewState state() const { return state_; }
    bool previewing() const { return state_ == PreviewState::Previewing; }
    QVideoSink* videoSurface() const { return surface_; }
    /// Without a sink the camera is free for others, unless it is being recorded.
    void setVideoSurface(QVideoSink* surface);
    /// From the wish for a stream until its picture, or the reason for none.
    bool resolutionSwitching() const { return opening_.isActive(); }
    /// The user has closed the preview of this camera.
    bool closedByUser() const { return record_ && record_->previewSwitch; }
    /// The preview is closed because no picture came, or no more; openPreviewByUser() tries again.
    bool streamFailed() const { return streamFailed_ && state_ == PreviewState::PreviewClosed; }
    const QString& previewStreamMainDesc() const { return notice_.main; }
    const QString& previewStreamUseDesc() const { return notice_.use; }
    const QString& previewStreamUseDescArg() const { return notice_.useArgument; }
    const QString& toastDesc() const { return toastDesc_; }

    const QString& curFormat() const { return formats_.selectedFormat(); }
    /// In a call the video application chooses the format; the user's own comes back after it.
    void setCurFormat(const QString& name);
    bool followsCall() const { return own_.callsFormat; }
    QString selectShowName() const { return formats_.selectedShowName(); }
    bool is4k() const { return currentViewData().is4K(); }
    bool is4kVertical() const { return curFormat() == "2176x3840P30"; }
    bool isVerticalResolution() const { return isVerticalResolution_; }
    bool enableHDR() const { return enableHDR_; }

    /// The picture is the virtual camera's, with its effects, and not the camera's own.
    bool isVirtual() const { return isVirtual_; }
    void setVirtual(bool enable) { setVirtualImp(enable, false); }
    const VirtualPicture& virtualPicture() const { return virtualPicture_; }
    bool effectsSeen() const { return virtualPicture_.seen; }
    /// Remembers the choice for the camera and opens the other stream; a recording ends first.
    void setVirtualImp(bool enable, bool keepPresetSelection);
    void setVirtualCamera(const VirtualCameraAnswers& answers) { virtualCamera_ = answers; }
    /// There is a new status, about once a second.
    void followService();
    bool virtualStatus() const { return virtualStatus_; }
    void setAlgFps(int fps) { update(algFps_, fps, &CameraPreviewer::algFpsChanged); }

    VideoRecording& recording() { return recording_; }
    RecorderState recorderState() const { return recording_.state(); }
    bool recorderIdle() const { return recorderState() == RecorderState::Idle; }
    bool recordingOn() const { return recording_.isActive(); }
    QString recordingTime() const { return recording_.time(); }
    Q_INVOKABLE
    QString takeCutOffRecording() { return recording_.takeCutOff(); }
    bool recordingStutters() const { return recording_.stutters(); }
    bool muteRecording() const { return recording_.mute(); }
    void setMuteRecording(bool mute) { recording_.setMute(mute); }
    QStringList recordFormats() const { return {"avi", "mp4"}; }
    /// -1 while the settings name another one.
    int recordFormatIndex() const;
    void setRecordFormatIndex(int index);

    /// The format that the preview opens.
    ViewData currentViewData() const { return formats_.selectedData(); }
    PreviewFormat& formats() { return formats_; }
    ScreenProxyModel& landscapeFormats() { return landscapeFormats_; }
    ScreenProxyModel& uprightFormats() { return uprightFormats_; }
    /// Its latest frame may be asked for on any thread.
    Previewer& stream() { return stream_; }
    /// Writes a small JPEG of the picture and returns its path; empty on failure.
    QString GenerateThumbnails(const QString& path) const;

    /// Before a reset of the camera's settings. There is no picture from here to resetPreviewer().
    void ResetPreviewerSettings();

    Q_INVOKABLE
    void resetPreviewer();
    /// Tries again to open a stream that has failed or was closed.
    Q_INVOKABLE
    void startPreview();
    /// Until startPreview(), or until another stream is due. At the program's end, with `close_app`, it
    /// returns when a running recording is saved.
    Q_INVOKABLE
    void closePreview(bool close_app = false);
    /// The user's own choice is remembered for the camera.
    Q_INVOKABLE
    void openPreviewByUser();
    Q_INVOKABLE
    void closePreviewByUser();
    /// Opens the preview once, also one that the user closed or that has no window, for a feature of the
    /// virtual camera. False when no camera is free for that.
    Q_INVOKABLE
    bool openVirtualCamera();
    /// That feature has ended.
    void closeVirtualCamera();
    Q_INVOKABLE
    void switchHorizontalVertical();
    /// Turns the stored format upright, for a camera that is about to restart in its vertical mode.
    Q_INVOKABLE
    void saveCurrentFormatWithVertical();
    /// Saves the picture as a photo.
    Q_INVOKABLE
    void capturePic();
    /// Opens the folder that a notice names in the user's file browser.
    Q_INVOKABLE
    void showFolder(const QString& folder) const;

    Q_INVOKABLE
    void startRecording() { recording_.start(isVirtual_); }
    Q_INVOKABLE
    void stopRecording(Webcam::PreviewRecordEnums::FinishRecordReason reason = FinishRecordReason::Default) {
        recording_.stop(reason);
    }
    Q_INVOKABLE
    void pauseRecording() { recording_.pause(); }
    Q_INVOKABLE
    void continueRecording() { recording_.resume(isVirtual_); }

public slots:
    /// Opens or closes the stream if another one is due than before, and tells what has changed.
    void follow();
    /// This camera will be the active one when it is read. Its picture needn't wait for that.
    void expectCamera(const Webcam::CameraLink& camera);
    /// The active camera is another one, or gone.
    void setCamera(const std::shared_ptr<Webcam::CameraKorva>& camera);

signals:
    /// Each frame that is shown; an invalid one when the picture ends.
    void updateVideoFrame(const QVideoFrame& frame);
    void cameraChanged();
    void stateChanged();
    void videoSurfaceChanged();
    void resolutionSwitchingChanged();
    /// The first picture of a stream has come.
    void previewStartedResync();
    /// The pictures have stopped coming, and the preview is closed for it.
    void streamLocked();
    void previewStreamUseDescChanged();
    void previewStreamUseDescArgChanged();
    void previewStreamMainDescChanged();
    void toastDescChanged();
    void curFormatChanged();
    void selectShowNameChanged();
    void isVerticalResolutionChanged();
    void is4kChanged();
    void is4kVerticalChanged();
    /// The user wants 4K. The picture is still the one before.
    void ultraHdChosen();
    void horizontalCorrectionCloseToast();
    void vertical4k30SupportAudioMode(const QString& str);
    void captureFinished(bool success);
    void recorderStateChanged();
    void recordingTimeChanged();
    void muteRecordingChanged();
    void recordFormatIndexChanged();
    void recordFinished(bool success);
    void recordErrorOccurred(const QString& errStr);
    void isVirtualChanged();
    void virtualPictureChanged();
    /// The camera's own stream is asked for; what needs the virtual one has to end.
    void virtualStreamDeclined();
    void virtualStatusChanged();
    void algFpsChanged();
    /// The user has left the virtual stream, so it doesn't come back by itself while the service runs.
    void preventRepeateOpen();
    /// The virtual camera has fewer frames a second than these, which the user has chosen.
    void closeHighFrameToast(const QString& str);
    void enableHDRChanged();
    /// toastDesc() says which format, that the user has chosen, has no HDR.
    void hdrUnavailable();
    void promptFPSToLow();

private:
    void followStreams();
    void followRecording();

    PreviewFacts facts() const;
    void followEffects();
    void followFormat();
    void open(const CaptureParams& due, const std::optional<CaptureParams>& before);
    void close();
    void giveUpStream();
    void onStreamLost();
    void setState(PreviewState state);
    void tellState();
    void describe(const QStringList& otherPrograms);
    void showFrame(const QVideoFrame& frame);
    void followHdr();
    void onPhotoTaken(const QString& folder, const std::optional<QString>& file);

    void followCamera();
    void forgetFormat();
    void tellCamera();
    void offerFormats(const ViewData& wanted, bool streams);
    void offerFormatsAnew();
    ViewData chosenFormat() const;
    void warnOfRate();
    void takeDueFormat();
    void tellFormat();
    void setVertical(bool vertical);
    void followAudioMode(const ViewData& format);
    void followStream(const ViewData& format);

    VirtualCamParams& records_;
    std::shared_ptr<CameraKorva> camera_;
    // Known before the camera itself, while that is being read.
    uvc::UVCCameraInfo device_;
    std::shared_ptr<VirtualCamParam> record_;
    VirtualCameraAnswers virtualCamera_;
    PreviewMemory own_;
    /// What was due when a stream was last opened or closed. It may have ended since.
    std::optional<CaptureParams> followed_;
    PreviewState state_ = PreviewState::PreviewNull;
    bool isVirtual_ = false;
    bool virtualStatus_ = false;
    bool hadEffects_ = false;
    VirtualPicture virtualPicture_;
    bool streamFailed_ = false;
    QPointer<QVideoSink> surface_;
    PreviewNotice notice_;
    QString toastDesc_;

    PreviewFormat formats_;
    ScreenProxyModel landscapeFormats_{formats_, true};
    ScreenProxyModel uprightFormats_{formats_, false};
    ViewData streamed_;  ///< What the camera told last.
    int algFps_ = 0;
    bool isVerticalResolution_ = false;
    bool enableHDR_ = false;
    FrameRateMeter frameRate_;

    QTimer opening_;  ///< Limits the wait for the first frame.
    VideoRecording recording_;
    Previewer stream_{recording_.checks()};
    StreamQuestions questions_{helpers_};
    PreviewEvents events_;
    QThreadPool helpers_;  ///< For what may take long. Last, so that all its work ends before the rest does.
};

}  // namespace Webcam
