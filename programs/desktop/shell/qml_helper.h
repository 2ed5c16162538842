#pragma once

#include <QColor>
#include <QElapsedTimer>
#include <QObject>
#include <QRect>
#include <functional>

#include "desktop/common/single.h"

Q_MOC_INCLUDE("desktop/camera/camera_korva.h")

namespace Webcam {

class CameraKorva;

/// The event loop ends with this code when the program is to start again.
inline constexpr int kRestartExitCode = 711;

/// What goes on that leaving the program would interrupt.
struct RunningWork {
    bool preview = false;
    bool recording = false;
    int meetingState = 0;  ///< As AiRecordingEnums::MeetingState.
    int meetingUploads = 0;
    bool unsavedScripts = false;
};

/// Actions of the whole program that views need and no feature owns.
class QmlHelper : public QObject, public Single<QmlHelper> {
    Q_OBJECT
    Q_PROPERTY(QRect aiRecordPosition READ aiRecordPosition NOTIFY aiRecordPositionChanged)

public:
    explicit QmlHelper(std::function<RunningWork()> work) : work_(std::move(work)) {}

    /// Place of the meeting-record button in the main window, for a bubble that points at it.
    QRect aiRecordPosition() const { return aiRecordPosition_; }
    /// Without a size, the item's own.
    Q_INVOKABLE void setAiRecordPosition(QObject* item, int width, int height);

    /// Tells that the user leaves; the caller then ends the program.
    Q_INVOKABLE void quitApp(const QString& reason);
    Q_INVOKABLE bool appExitNeedsRecordingConfirm() const;
    /// Which question to ask first: 0 video recording, 1 meeting recording, 2 paused, 3 meetings being
    /// uploaded, 4 scripts that the disk doesn't take.
    Q_INVOKABLE int appExitRecordingConfirmType() const;
    Q_INVOKABLE void restartApp();
    Q_INVOKABLE void restartRoot();  ///< Restarts the computer.

    /// To be called after the language setting has changed.
    Q_INVOKABLE void languageChangedApp();
    Q_INVOKABLE QString getUrlBySystemRegion() const;
    Q_INVOKABLE QString getCustomerServiceUrl() const;
    /// Opens the users' community, and the support page of a camera's model or, without one, that of all.
    Q_INVOKABLE void openCommunity() const;
    Q_INVOKABLE void openHelp(Webcam::CameraKorva* camera) const;
    Q_INVOKABLE QString getSupportMail() const;
    Q_INVOKABLE void openSupportMail() const;
    Q_INVOKABLE QStringList getLogDateDirectories(int maxCount = 30) const;
    Q_INVOKABLE void copyToClipboard(const QString& text) const;
    Q_INVOKABLE void openLegalNotice() const;
    /// Keeps a window out of shared and recorded pictures of the screen, except for developers.
    Q_INVOKABLE bool setWindowCaptureProtected(QObject* window, bool enabled) const;

    Q_INVOKABLE void reportGestureGuideVisibleChangeEvent(bool visible);
    Q_INVOKABLE void reportShowAboutCollectionWinEvent(bool isAbout);
    Q_INVOKABLE void reportWhetherAllowDataCollectionEvent(bool isAbout, bool allow);
    Q_INVOKABLE void reportGreenScreenToggleClickEvent(bool on);
    Q_INVOKABLE void reportGreenScreenConfirmEvent(bool confirm);
    Q_INVOKABLE void reportGreenScreenSettingClickEvent();
    Q_INVOKABLE void reportGreenScreenColorSelectEvent(const QColor& color);
    Q_INVOKABLE void reportGreenScreenPipetteClickEvent();

signals:
    void aiRecordPositionChanged();
    void languageChanged(const QString& local);

private:
    std::function<RunningWork()> work_;
    QRect aiRecordPosition_{0, 0, 0, 0};
    QElapsedTimer gestureGuideShown_;
};

}  // namespace Webcam
