#pragma once

#include <QPointer>
#include <QThreadPool>
#include <QVideoSink>

#include "desktop/camera/camera_korva.h"
#include "desktop/common/property_owner.h"
#include "desktop/preview/frame_rate_meter.h"
#include "desktop/preview/preview_events.h"
#include "desktop/preview/preview_formats.h"
#include "desktop/preview/preview_memory.h"
#include "desktop/preview/preview_notice.h"
#include "desktop/preview/preview_record_session.h"
#include "desktop/preview/stream_questions.h"
#include "desktop/preview/video_recording.h"

namespace Webcam {

/// Shows the active camera's picture in the main window, or says why there is none. It decides when the
/// camera's stream is open and in which format, and follows a camera that other programs set up differently.
/// QML knows it as "Previewer".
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
    Q_PROPERTY(QString selectShowName READ selectShowName NOTIFY selectShowNameChanged)
    Q_PROPERTY(bool is4k READ is4k NOTIFY is4kChanged)
    Q_PROPERTY(bool is4kVertical READ is4kVertical NOTIFY is4kVerticalChanged)
    Q_PROPERTY(bool isVerticalResolution READ isVerticalResolution NOTIFY isVerticalResolutionChanged)
    Q_PROPERTY(bool enableHDR READ enableHDR NOTIFY enableHDRChanged)
    Q_PROPERTY(bool isVirtual READ isVirtual WRITE setVirtual NOTIFY isVirtualChanged)
    /// The service has been seen working with this camera since it last started.
    Q_PROPERTY(bool virtualStatus MEMBER virtualStatus_ NOTIFY virtualStatusChanged)
    /// The frame rate of the service's effects.
    Q_PROPERTY(int algFps MEMBER algFps_ NOTIFY algFpsChanged)

    Q_PROPERTY(Webcam::RecorderState recorderState READ recorderState NOTIFY recorderStateChanged)
    Q_PROPERTY(bool recorderIdle READ recorderIdle NOTIFY recorderStateChanged)
    Q_PROPERTY(QString recordingTime READ recordingTime NOTIFY recordingTimeChanged)
    Q_PROPERTY(bool muteRecording READ muteRecording WRITE setMuteRecording NOTIFY muteRecordingChanged)
    Q_PROPERTY(QStringList recordFormats READ recordFormats CONSTANT)
    Q_PROPERTY(int recordFormatIndex READ recordFormatIndex WRITE setRecordFormatIndex NOTIFY
                   recordFormatIndexChanged)

public:
    CameraPreviewer(PreviewMemory& memory, const AudioZeruzezera& microphones, QObject* parent = nullptr);
    ~CameraPreviewer() override;

    /// The active camera; null while there is none.
    const CameraKorva* camera() const { return camera_.get(); }
    PreviewState state() const { return state_; }
    bool previewing() const { return state_ == PreviewState::Previewing; }
    QVideoSink* videoSurface() const { return surface_; }
    /// Without a sink there is no preview; the first one opens it.
    void setVideoSurface(QVideoSink* surface);
    /// From the wish for a stream until its picture, or the reason for none.
    bool resolutionSwitching() const { return resolutionSwitching_; }
    /// The user has closed the preview of this camera.
    bool closedByUser() const { return closedByUser_; }
    /// The preview is closed because no picture came, or no more; openPreviewByUser() tries again.
    bool streamFailed() const { return streamFailed_ && state_ == PreviewState::PreviewClosed; }
    const QString& previewStreamMainDesc() const { return notice_.main; }
    const QString& previewStreamUseDesc() const { return notice_.use; }
    const QString& previewStreamUseDescArg() const { return notice_.useArgument; }
    const QString& toastDesc() const { return toastDesc_; }

    const QString& curFormat() const { return formats_.selectedFormat(); }
    void setCurFormat(const QString& name);
    QString selectShowName() const { return formats_.selectedShowName(); }
    bool is4k() const { return currentViewData().is4K(); }
    bool is4kVertical() const { return is4kVertical_; }
    bool isVerticalResolution() const { return isVerticalResolution_; }
    bool enableHDR() const { return enableHDR_; }

    /// The picture is the virtual camera's, with its effects, and not the camera's own.
    bool isVirtual() const { return isVirtual_; }
    void setVirtual(bool enable) { setVirtualImp(enable, false); }
    /// Remembers the choice for the camera and opens the other stream; a recording ends first.
    void setVirtualImp(bool enable, bool keepPresetSelection);
    /// Whether another program keeps the service from the camera.
    void setVirtualStreamOccupied(bool occupied);
    /// While the service may be the one that has the camera, a camera in use is no news for the user: the
    /// preview goes on opening.
    void setServiceMayHoldCamera(bool may);
    void setVirtualStatus(bool seen) { update(virtualStatus_, seen, &CameraPreviewer::virtualStatusChanged); }
    void setAlgFps(int fps) { update(algFps_, fps, &CameraPreviewer::algFpsChanged); }

    RecorderState recorderState() const { return recording_.state(); }
    bool recorderIdle() const { return recorderState() == RecorderState::Idle; }
    QString recordingTime() const { return recording_.time(); }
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
    PreviewRecordSession& session() { return session_; }

    /// Before a reset of the camera's settings: from here to resetPreviewer() the picture stays as it is.
    void ResetPreviewerSettings();

    Q_INVOKABLE
    void resetPreviewer();
    Q_INVOKABLE
    void startPreview();
    /// At the program's end, with `close_app`, it returns when a running recording is saved.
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
    Q_INVOKABLE
    void switchHorizontalVertical();
    /// Saves the picture as a photo.
    Q_INVOKABLE
    void capturePic();
    /// Opens the folder that a notice names in the user's file browser.
    Q_INVOKABLE
    void showFolder(const QString& folder) const;

    Q_INVOKABLE
    void startRecording() { recording_.start(); }
    Q_INVOKABLE
    void stopRecording(Webcam::PreviewRecordEnums::FinishRecordReason reason = FinishRecordReason::Default) {
        recording_.stop(reason);
    }
    Q_INVOKABLE
    void pauseRecording() { recording_.pause(); }
    Q_INVOKABLE
    void continueRecording() { recording_.resume(); }

public slots:
    /// The active camera is another one, or gone.
    void setCamera(const std::shared_ptr<Webcam::CameraKorva>& camera);
    /// Without its main window the program leaves the camera to others.
    void setMainWindowShown(bool shown);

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
    /// The camera's own stream is asked for; what needs the virtual one has to end.
    void virtualStreamDeclined();
    void virtualStatusChanged();
    void algFpsChanged();
    /// Sent by the view in which the user left the virtual stream, so that it doesn't come back by itself.
    void preventRepeateOpen();
    void enableHDRChanged();
    void promptFPSToLow();

private:
    static constexpr int kVirtualRate = 30;  ///< The virtual camera's highest.

    void followStreams();
    void followAnswers();
    void followRecording();
    void prepareTimers();

    void followCamera();
    void tellCamera();
    void setState(PreviewState state);
    void onPreviewStartedResync();
    void openStream();
    void giveUpStream();
    void reopenLostStream();
    void describe(const QStringList& otherPrograms);
    void endRecording(FinishRecordReason reason);
    void showFrame(const QVideoFrame& frame);
    void followHdr();
    void onPhotoTaken(const QString& folder, const std::optional<QString>& file);

    FormatCaps formatCaps(const ViewData& wanted) const;
    void offerFormats(const ViewData& wanted, bool streams);
    void offerFormatsAnew();
    void tellFormat();
    void setVertical(bool vertical);
    void noteOrientation(const ViewData& format);
    void followAudioMode(const ViewData& format);
    void checkStreamFormat();
    void followStream(ViewData format);

    PreviewMemory& memory_;
    std::shared_ptr<CameraKorva> camera_;
    PreviewState state_ = PreviewState::PreviewNull;
    QPointer<QVideoSink> surface_;
    PreviewNotice notice_;
    QString toastDesc_;
    bool mainWindowShown_ = true;
    bool closedByUser_ = false;
    bool openedForFeature_ = false;  ///< By openVirtualCamera(), until the preview is closed.
    bool resetting_ = false;
    bool resolutionSwitching_ = false;
    bool streamFailed_ = false;
    bool restartAfterRecording_ = false;  ///< The stream is opened anew once the recording is saved.

    PreviewFormat formats_;
    ScreenProxyModel landscapeFormats_{formats_, true};
    ScreenProxyModel uprightFormats_{formats_, false};
    ViewData streamed_;  ///< The camera's format, as far as the user knows.
    bool isVirtual_ = false;
    bool virtualStatus_ = false;
    bool serviceMayHoldCamera_ = false;
    int algFps_ = 0;
    bool is4kVertical_ = false;
    bool isVerticalResolution_ = false;
    bool enableHDR_ = false;
    FrameRateMeter frameRate_;

    QTimer opening_;      ///< Limits the wait for the first frame.
    QTimer streamCheck_;  ///< For cameras that don't tell when their format changes.
    QTimer accessCheck_;  ///< Runs while the user keeps the preview closed.
    VideoRecording recording_;
    PreviewRecordSession session_{recording_.recorder()};
    StreamQuestions questions_{helpers_};
    PreviewEvents events_;
    QThreadPool helpers_;  ///< For what may take long. Last, so that all its work ends before the rest does.
};

}  // namespace Webcam
