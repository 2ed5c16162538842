#pragma once

#include <QPointer>
#include <QTimer>
#include <QVideoSink>

#include "desktop/camera/motion/video_mode.h"
#include "desktop/common/property_owner.h"
#include "desktop/whiteboard/smart_white_board.h"
#include "desktop/whiteboard/whiteboard_scan.h"

namespace Webcam {

class CameraKorva;
class CameraPreviewer;
class PlainPicture;

/// Sets the smart whiteboard up: it prepares the camera, scans the picture, and carries out what the user
/// chooses in the whiteboard's window. QML knows it as "SmartVideo".
///
/// To enter, call smartWhiteBoardClicked(true) and set isSmartboard. Clearing isSmartboard only closes the
/// window, and the board stays in use; smartWhiteBoardClicked(false) ends that.
class SmartWhiteboardSurface : public PropertyOwner {
    Q_OBJECT
    Q_PROPERTY(QVideoSink* videoSurface READ videoSurface WRITE setVideoSurface NOTIFY videoSurfaceChanged)
    /// The window is open.
    Q_PROPERTY(bool isSmartboard READ isSmartboard WRITE setIsSmartboard NOTIFY isSmartboardChanged)
    Q_PROPERTY(bool startScan MEMBER startScan_ WRITE setStartScan NOTIFY startScanChanged)
    /// How many boards the last look has found; -1 before the first.
    Q_PROPERTY(int smartWhiteCount MEMBER count_ WRITE setSmartWhiteCount NOTIFY smartWhiteCountChanged)
    /// The corner editor shows.
    Q_PROPERTY(bool smartWhiteAutobox MEMBER autobox_ NOTIFY smartWhiteAutoboxChanged)
    /// The user places the corners by hand.
    Q_PROPERTY(
        bool adjustSmartWhite MEMBER adjusting_ WRITE setAdjustSmartWhite NOTIFY adjustSmartWhiteChanged)
    Q_PROPERTY(bool showZoom MEMBER showZoom_ NOTIFY showZoomChanged)
    Q_PROPERTY(bool landScreen MEMBER landScreen_ WRITE setLandScreen NOTIFY landScreenChanged)
    /// The picture in which the boards were found.
    Q_PROPERTY(QUrl previewerFrameUrl MEMBER frameUrl_ NOTIFY previewerFrameUrlChanged)
    /// The id of the board in use.
    Q_PROPERTY(int curUseID MEMBER curUseID_ NOTIFY curUseIDChanged)
    /// A scan is under way or about to begin.
    Q_PROPERTY(bool enableScanLine MEMBER scanLine_ NOTIFY enableScanLineChanged)

public:
    SmartWhiteboardSurface(CameraZeruzezera& cameras, CameraPreviewer& previewer, PlainPicture& plainPicture,
                           VcamClient& service);

    [[nodiscard]] QVideoSink* videoSurface() const { return sink_; }
    void setVideoSurface(QVideoSink* sink) { sink_ = sink; }
    [[nodiscard]] bool isSmartboard() const { return open_; }
    void setIsSmartboard(bool open);
    void setStartScan(bool start);
    void setSmartWhiteCount(int count);
    void setAdjustSmartWhite(bool adjust);
    void setLandScreen(bool landscape) { update(landScreen_, landscape, &Self::landScreenChanged); }

    /// Lets the service show the board that is selected in the active camera's file.
    void showStoredBoard();
    /// Lets the service show the plain picture again.
    void DisableVirtualSmartWhite() { model_.StartSmartWhiteBoard(false); }
    /// The camera has begun to mirror its picture, or has ceased to, while a board is in use.
    void mirrorBoards(bool across, bool vertically);
    /// Another camera is active, to which the corners of the one before mean nothing.
    void forgetCorners() { corners_.clear(); }

    Q_INVOKABLE QAbstractItemModel* smartWhiteBoardSingleton() { return &model_; }
    /// Puts the camera into the smart whiteboard's mode and starts the scan, or takes it out of that mode and
    /// brings its zoom back. Unless a preset asks, no preset counts as selected afterwards.
    Q_INVOKABLE void smartWhiteBoardClicked(bool enable, bool apply_preset = false);
    Q_INVOKABLE void selectSmartWhiteBoardTemplate(int i);
    /// The corners of a board in an area of this size; -1 means the first. Empty when the file hasn't them.
    Q_INVOKABLE QList<QPoint> getCurSmartWhitePoints(int i, int width, int height) const;
    /// After an adjustment the points lie in an area of this size, and are stored as board `i`.
    Q_INVOKABLE void sendAndConvert(int i, QList<QPointF> points, int width, int height);
    Q_INVOKABLE void closeVirtualSmartWhite();
    Q_INVOKABLE void resetZoom();
    Q_INVOKABLE void reportUseEvent() const { report("use"); }
    Q_INVOKABLE void reportCustomSetEvent() const { report("frame"); }

public slots:
    /// An invalid frame ends the picture.
    void onProcessVideoFrame(const QVideoFrame& frame);
    /// The scan begins once the service has stopped showing the board, since it needs the plain picture.
    void rescanWhiteBoard();
    void SmartWhiteBoardPoints(int i, const QList<QPointF>& points);
    /// Whether the service shows a board.
    void onSmartWhiteBoardChanged(bool enable);

signals:
    void videoSurfaceChanged();
    void isSmartboardChanged();
    void startScanChanged();
    void smartWhiteCountChanged();
    void smartWhiteAutoboxChanged();
    void adjustSmartWhiteChanged();
    void showZoomChanged();
    void landScreenChanged();
    void previewerFrameUrlChanged();
    void curUseIDChanged();
    void enableScanLineChanged();

private:
    using Self = SmartWhiteboardSurface;

    void enterMode(CameraKorva& camera);
    void leaveMode(CameraKorva& camera);
    void ForceSetSmartWhiteMode(VideoMode mode) const;
    void endSetUp();
    WhiteboardScan::Sources scanSources() const;
    void GetScanResult(const WhiteboardScan::Result& result);
    void OnRescanTimer();
    void ShowBlackFrame();
    void report(const char* button) const;

    CameraZeruzezera& cameras_;
    CameraPreviewer& previewer_;
    PlainPicture& plainPicture_;
    SmartWhiteBoard model_;
    QPointer<QVideoSink> sink_;

    bool open_ = false;
    bool startScan_ = false;
    int count_ = -1;
    bool autobox_ = false;
    bool adjusting_ = false;
    bool showZoom_ = true;
    bool landScreen_ = true;
    QUrl frameUrl_;
    int curUseID_ = 0;
    bool scanLine_ = false;

    bool pointsAdjusted_ = false;  ///< From the start of an adjustment until its corners are stored.
    bool virtual_notify_smart_whiteBoard_status_ = false;
    BoardCorners corners_;  ///< Those that the user has chosen or placed last.
    QTimer rescan_;
    std::shared_ptr<void> plain_;  ///< Held while boards are looked for, or corners placed.
    WhiteboardScan scan_;
};

}  // namespace Webcam
