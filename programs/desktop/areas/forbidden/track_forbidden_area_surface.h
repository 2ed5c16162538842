#pragma once

#include <QPointer>
#include <QThreadPool>
#include <QUrl>
#include <QVideoSink>

#include "desktop/areas/forbidden/track_forbidden_area_model.h"
#include "desktop/areas/sweep/panorama_sweep.h"
#include "desktop/camera_controls/active_camera.h"
#include "desktop/common/property_owner.h"

namespace Webcam {

class CameraPreviewer;

/// The editor of the areas in which a camera's tracking pauses; the user knows them as pause areas. They are
/// drawn in the live picture and shown on a panorama of the room. The camera gets them when the editor
/// closes. QML knows it as "TrackForbiddenAreaSurface".
class TrackForbiddenAreaSurface : public PropertyOwner {
    Q_OBJECT
    Q_PROPERTY(QVideoSink* videoSurface READ videoSurface WRITE setVideoSurface NOTIFY videoSurfaceChanged)
    /// The editor is open.
    Q_PROPERTY(
        bool enterSettingPage READ enterSettingPage WRITE setEnterSettingPage NOTIFY enterSettingPageChanged)
    /// The active camera heeds its areas.
    Q_PROPERTY(bool enableForbiddenArea READ enableForbiddenArea WRITE setEnableForbiddenArea NOTIFY
                   enableForbiddenAreaChanged)
    Q_PROPERTY(int trackForboddenCurCount READ trackForboddenCurCount NOTIFY trackForboddenCurCountChanged)
    /// Whether the camera has room for another area.
    Q_PROPERTY(bool canAdd READ canAdd NOTIFY trackForboddenCurCountChanged)
    /// The area that was added or looked for last; -1 is none.
    Q_PROPERTY(int trackForboddenCurID MEMBER currentId_ NOTIFY trackForboddenCurIDChanged)
    /// The pixels in which areas are drawn.
    Q_PROPERTY(QSize previewSize READ previewSize NOTIFY previewResChanged)
    Q_PROPERTY(PanoImageState panoImageState READ panoImageState NOTIFY panoImageStateChanged)
    /// How far the sweep is, from 0 to 1.
    Q_PROPERTY(double panoProgress READ panoProgress NOTIFY panoProgressChanged)
    /// Empty while there is no panorama.
    Q_PROPERTY(QUrl panoImageUrl READ panoImageUrl NOTIFY panoImageUrlChanged)
    /// The left edge of the window on the panorama that shows where the camera looks, from 0 to 420. Writing
    /// it turns the camera.
    Q_PROPERTY(float moveSelectPanoImage READ moveSelectPanoImage WRITE setMoveSelectPanoImage NOTIFY
                   moveSelectPanoImageChanged)

public:
    /// Fail is only told; then the state is that of the stored panorama again.
    enum PanoImageState { None, Start, Scan, Genernate, Success, Fail };
    Q_ENUM(PanoImageState)

    explicit TrackForbiddenAreaSurface(CameraPreviewer& previewer);

    [[nodiscard]] QVideoSink* videoSurface() const { return sink_; }
    void setVideoSurface(QVideoSink* sink) { sink_ = sink; }
    [[nodiscard]] bool enterSettingPage() const { return open_; }
    void setEnterSettingPage(bool open);
    [[nodiscard]] bool enableForbiddenArea() const;
    void setEnableForbiddenArea(bool enable);
    [[nodiscard]] int trackForboddenCurCount() const { return model_.areaCount(); }
    [[nodiscard]] bool canAdd() const { return model_.areaCount() < ForbiddenArea::kMost; }
    [[nodiscard]] QSize previewSize() const { return model_.previewSize(); }
    [[nodiscard]] PanoImageState panoImageState() const { return state_; }
    [[nodiscard]] double panoProgress() const { return progress_; }
    [[nodiscard]] const QUrl& panoImageUrl() const { return panoImageUrl_; }
    [[nodiscard]] float moveSelectPanoImage() const { return selector_; }
    void setMoveSelectPanoImage(float x);

    Q_INVOKABLE QAbstractItemModel* trackFirboiddenSingleton() { return &model_; }
    /// Of an area that reaches out of the tracking area it only tells, by forbiddenAreaExeceed().
    Q_INVOKABLE void addForiddenArea(QRect rect);
    Q_INVOKABLE void addForiddenAreaIgnoreFailed(QRect rect);
    Q_INVOKABLE void updateForiddenArea(int id, QRect rect);
    Q_INVOKABLE void deleteForbiddenArea(int id) { model_.DeleteArea(id); }
    Q_INVOKABLE void clearAllForbiddenArea() { model_.ClearAreas(); }
    Q_INVOKABLE void useForiddenArea(int id, bool enabled) { model_.SetWorking(id, enabled); }
    /// Turns the camera to where the area was drawn.
    Q_INVOKABLE void selectedForiddenArea(int id);
    /// While the user drags the window on the panorama, the camera's reports don't move it.
    Q_INVOKABLE void setDragActive(bool enable) { dragging_ = enable; }

    Q_INVOKABLE void startPanoImageGenerate();
    Q_INVOKABLE void stopPanoImageGenerate();
    /// Deletes the panorama that belongs to the preview's format.
    Q_INVOKABLE void delPanoImageGenerate();

    /// An open editor is closed first, on the camera on which it was opened. Null is no camera.
    void onCameraChanged(std::shared_ptr<CameraKorva> camera);
    /// The picture has been turned or mirrored. That ends a sweep, whose pictures wouldn't fit together.
    void onPictureChanged();
    /// An invalid frame ends the picture.
    void onProcessVideoFrame(const QVideoFrame& frame);
    void onGetPTZFromCamera(GimbalAngles angles);
    /// Returns when a cancelled sweep commands its camera no longer, which gets its areas then.
    void waitForSweep() { sweep_.cancelAndWait(); }

signals:
    void videoSurfaceChanged();
    void enterSettingPageChanged();
    void enableForbiddenAreaChanged();
    void trackForboddenCurCountChanged();
    void trackForboddenCurIDChanged();
    void previewResChanged();
    void panoImageStateChanged();
    void panoProgressChanged();
    void panoImageUrlChanged();
    void moveSelectPanoImageChanged();
    void forbiddenAreaExeceed(QRect rect);
    /// The camera didn't do what the user asked for.
    void refused();

private:
    using Self = TrackForbiddenAreaSurface;

    void openEditor();
    void closeEditor();
    void loadAreas();
    void FinishExitSettingPage(CameraKorva& camera,
                               const std::optional<TrackFirboiddenAreaModel::Records>& areas, bool edited,
                               bool enabled);
    void edit(const std::function<void(GimbalAngles now)>& change);
    void showStoredPanorama();
    void showPanorama(const QUrl& picture, std::shared_ptr<PanoramaMap> map);
    void onSweepFinished(bool stored);
    void follow(GimbalAngles angles);
    void turn(const std::function<GimbalAngles(GimbalAngles now)>& target);
    [[nodiscard]] PanoramaFiles files() const;

    CameraPreviewer& previewer_;
    ActiveCamera camera_;  ///< None unless the active camera has forbidden areas.
    QPointer<QVideoSink> sink_;
    TrackFirboiddenAreaModel model_;
    PictureForm form_;  ///< While the editor is open.
    bool open_ = false;
    bool areasLoaded_ = false;  ///< Without that, sending the model would wipe the camera's areas.
    bool dragging_ = false;
    int currentId_ = -1;
    float selector_ = 0;
    PanoImageState state_ = None;
    double progress_ = 0;
    QUrl panoImageUrl_;
    /// Counts what the strip was asked to show, so that maps that come too late are dropped.
    int showings_ = 0;
    QThreadPool mapReader_;
    PanoramaSweep sweep_;
};

}  // namespace Webcam
