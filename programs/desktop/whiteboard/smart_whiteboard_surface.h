#pragma once

#include <QPointer>
#include <QVideoSink>

#include "desktop/common/property_owner.h"
#include "desktop/whiteboard/smart_white_board.h"
#include "desktop/whiteboard/whiteboard_scan.h"

namespace Webcam {

class CameraKorva;
class CameraPreviewer;
class PlainPicture;
class VcamClient;

/// Sets the smart whiteboard up: it prepares the camera, scans the picture, and carries out what the user
/// chooses in the whiteboard's window. QML knows it as "SmartVideo".
///
///     Closed ─> Scanning ─> Choosing <─> Adjusting    boards are found; the user places the corners
///                  ^            │            │
///                  └─ Clearing <┴────────────┘        another scan begins when the service shows no board
///
/// The user may also adjust during a scan, and close the window in each stage. What is in use then stays:
/// smartWhiteBoardClicked(false) ends that.
class SmartWhiteboardSurface : public PropertyOwner {
    Q_OBJECT
    Q_PROPERTY(QVideoSink* videoSurface READ videoSurface WRITE setVideoSurface NOTIFY videoSurfaceChanged)
    /// The window is open.
    Q_PROPERTY(bool isSmartboard READ isSmartboard WRITE setIsSmartboard NOTIFY isSmartboardChanged)
    /// A scan is under way or about to begin.
    Q_PROPERTY(bool enableScanLine READ enableScanLine NOTIFY stageChanged)
    /// The user places the corners by hand.
    Q_PROPERTY(bool adjustSmartWhite READ adjustSmartWhite WRITE setAdjustSmartWhite NOTIFY stageChanged)
    /// The corner editor shows.
    Q_PROPERTY(bool smartWhiteAutobox READ adjustSmartWhite NOTIFY stageChanged)
    /// How many boards the last look has found; -1 before the first.
    Q_PROPERTY(int smartWhiteCount READ smartWhiteCount NOTIFY boardsChanged)
    /// The picture in which the boards were found.
    Q_PROPERTY(QUrl previewerFrameUrl READ previewerFrameUrl NOTIFY boardsChanged)
    /// The id of the board in use.
    Q_PROPERTY(int curUseID READ curUseID NOTIFY boardsChanged)
    Q_PROPERTY(bool landScreen READ landScreen NOTIFY landScreenChanged)
    Q_PROPERTY(bool showZoom MEMBER showZoom_ NOTIFY showZoomChanged)
    // No view reads this; its name is kept.
    Q_PROPERTY(bool startScan READ startScan NOTIFY stageChanged)

public:
    SmartWhiteboardSurface(CameraZeruzezera& cameras, CameraPreviewer& previewer, PlainPicture& plainPicture,
                           const VcamClient& service, const BoundCamera& boundCamera);

    [[nodiscard]] QVideoSink* videoSurface() const { return sink_; }
    void setVideoSurface(QVideoSink* sink) { sink_ = sink; }
    [[nodiscard]] bool isSmartboard() const { return stage_ != Stage::Closed; }
    void setIsSmartboard(bool open);
    [[nodiscard]] bool startScan() const { return stage_ == Stage::Scanning; }
    [[nodiscard]] bool enableScanLine() const { return startScan() || stage_ == Stage::Clearing; }
    [[nodiscard]] bool adjustSmartWhite() const { return stage_ == Stage::Adjusting; }
    void setAdjustSmartWhite(bool adjust);
    [[nodiscard]] int smartWhiteCount() const { return seen_ ? static_cast<int>(seen_->boards.size()) : -1; }
    [[nodiscard]] QUrl previewerFrameUrl() const { return seen_ ? seen_->thumbnail : QUrl(); }
    [[nodiscard]] int curUseID() const { return model_.selectedId(); }
    [[nodiscard]] bool landScreen() const;

    /// Another camera is active, to which the corners of the one before mean nothing.
    void forgetCorners() { corners_.clear(); }

    Q_INVOKABLE QAbstractItemModel* smartWhiteBoardSingleton() { return &model_; }
    /// Puts the camera into the smart whiteboard's mode and opens the window, or takes it out of that mode
    /// and brings its zoom back. Unless a preset asks, no preset counts as selected afterwards.
    Q_INVOKABLE void smartWhiteBoardClicked(bool enable, bool apply_preset = false);
    /// Another scan, which begins once the service has stopped showing the board.
    Q_INVOKABLE void rescanWhiteBoard();
    Q_INVOKABLE void selectSmartWhiteBoardTemplate(int i);
    /// The corners of a board in an area of this size; -1 means the first. Empty when the file hasn't them.
    Q_INVOKABLE QList<QPoint> getCurSmartWhitePoints(int i, int width, int height) const;
    /// Ends an adjustment: the points lie in an area of this size, and are stored as board `i`.
    Q_INVOKABLE void sendAndConvert(int i, QList<QPointF> points, int width, int height);
    /// Lets the service show no board.
    Q_INVOKABLE void closeVirtualSmartWhite();
    Q_INVOKABLE void resetZoom();
    Q_INVOKABLE void reportUseEvent() const { report("use"); }

signals:
    void videoSurfaceChanged();
    void isSmartboardChanged();
    void stageChanged();
    void boardsChanged();
    void landScreenChanged();
    void showZoomChanged();

private:
    using Self = SmartWhiteboardSurface;
    enum class Stage {
        Closed,
        Clearing,  ///< The service still shows the board of the scan before.
        Scanning,
        Choosing,  ///< The service shows one of the boards that were found, or the user's own.
        Adjusting,
    };

    void enter(Stage stage);
    void enterMode(CameraKorva& camera);
    void leaveMode(CameraKorva& camera);
    void scan();
    WhiteboardScan::Sources scanSources() const;
    void GetScanResult(const WhiteboardScan::Result& result);
    void onSmartWhiteBoardChanged(bool enable);
    /// For corners in the picture that the window shows.
    [[nodiscard]] RectanglesFile boardsFile() const;
    void setSeen(std::optional<WhiteboardScan::Result> seen);
    void report(const char* button) const;

    CameraZeruzezera& cameras_;
    CameraPreviewer& previewer_;
    PlainPicture& plainPicture_;
    SmartWhiteBoard model_;
    QPointer<QVideoSink> sink_;

    Stage stage_ = Stage::Closed;
    std::optional<WhiteboardScan::Result> seen_;  ///< By the last look at the picture.
    BoardCorners corners_;                        ///< Those that the user has chosen or placed last.
    bool showZoom_ = true;
    std::shared_ptr<void> plain_;  ///< Held while boards are looked for, or corners placed.
    WhiteboardScan scan_;
};

}  // namespace Webcam
