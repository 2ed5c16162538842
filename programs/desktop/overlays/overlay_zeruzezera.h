#pragma once

#include <QThreadPool>
#include <QVariantMap>

#include "desktop/overlays/content/media_limits.h"
#include "desktop/overlays/scene/live_scene.h"
#include "desktop/overlays/scene/overlay_canvas.h"
#include "desktop/overlays/scene/overlay_presets.h"
#include "desktop/overlays/scene/overlay_reports.h"
#include "desktop/overlays/scene/overlay_switch.h"

namespace Webcam {

class CameraKorva;
class VirtualCameraZeruzezera;

/// All that can be done with the overlays of the active camera. Units are those of OverlayItemData. An
/// operation answers false, or kNoOverlay, for an unknown id and for a file that is refused.
/// `content_pixel_w` is the picture's width on the screen, by which an empty text gets its box; the height
/// that follows it counts for nothing. QML knows this object as "OverlayZeruzezera".
class OverlayZeruzezera : public QObject {
    Q_OBJECT
    /// The topmost overlay comes first.
    Q_PROPERTY(QAbstractItemModel* sortedItemModel READ sortedItemModel CONSTANT)

    // No view reads this; its name is kept.
    Q_PROPERTY(Webcam::OverlayViewModel* viewModel READ viewModel CONSTANT)

public:
    OverlayZeruzezera(VirtualCameraZeruzezera& effects, CameraPreviewer& previewer,
                      PresetSceneManager& presets);

    [[nodiscard]] OverlayViewModel* viewModel() { return &view_; }
    [[nodiscard]] QAbstractItemModel* sortedItemModel() { return &sorted_; }
    [[nodiscard]] bool isEnabled() const { return view_.enabled(); }
    [[nodiscard]] int itemCount() const { return view_.itemCount(); }

    /// The effects and the preview have this camera already, or there is none.
    void setCamera(const CameraKorva* camera);
    void reloadStorageForVirtualCameraReady();
    /// This camera, perhaps not the active one, goes back to its factory settings, as its record has already.
    void reset(const CameraKorva& camera);

    // The scene
    Q_INVOKABLE void setEnabled(bool enable) { power_.setEnabled(enable); }
    /// An id below 1 selects nothing.
    Q_INVOKABLE bool selectOverlay(int id);
    /// Between these two every change reaches the service, but the scene file is written only once.
    Q_INVOKABLE void beginInteractiveSession() { scene_.beginInteractiveSession(); }
    Q_INVOKABLE void endInteractiveSession() { scene_.endInteractiveSession(); }
    Q_INVOKABLE void setOverlayCanvasSize(double width, double height) {
        canvas_.setOverlayCanvasSize({width, height});
    }

    // Adding switches overlays on, and the new one is the topmost and selected.
    /// These two add it when its file is read, which nobody has to wait for. They give it the usual width and
    /// the file's shape; the size passed serves where that is unknown.
    Q_INVOKABLE void addImageOverlayToCanvas(const QString& image_path, float x, float y, float width,
                                             float height);
    Q_INVOKABLE void addVideoOverlayToCanvas(const QString& video_path, float x, float y, float width,
                                             float height);
    Q_INVOKABLE int addDefaultTextOverlay();
    Q_INVOKABLE int duplicateOverlay(int id);

    Q_INVOKABLE bool removeOverlay(int id);
    /// Returns how many there were.
    Q_INVOKABLE int clearAllOverlays();

    // Place and size
    Q_INVOKABLE bool updateOverlayPosition(int id, float x, float y);
    Q_INVOKABLE bool updateOverlaySize(int id, float width, float height);
    Q_INVOKABLE bool updateOverlayRotation(int id, float rotation);
    Q_INVOKABLE bool updateOverlayGeometry(int id, double center_x, double center_y, double width,
                                           double height, double rotation_deg);
    Q_INVOKABLE bool updateOverlayTransform(int id, float x, float y, float scale, float rotation);
    /// For texts only. With `commit` the scale goes into the font size, so that the text is drawn sharp.
    Q_INVOKABLE bool updateOverlayTransform(int id, double center_x, double center_y, double scale,
                                            double rotation_deg, bool commit, double content_pixel_w = 0,
                                            double content_pixel_h = 0);
    /// False too when the box has the text's size already.
    Q_INVOKABLE bool refreshTextOverlaySize(int id, double content_pixel_w, double content_pixel_h);

    // Content and look
    /// A picture or video takes the new file when that is read. It keeps its width and gets the file's shape.
    Q_INVOKABLE bool updateOverlayContent(int id, const QString& content);
    /// For texts only: the text is cut to its greatest length and measured.
    Q_INVOKABLE bool updateOverlayContent(int id, const QString& content, double content_pixel_w,
                                          double content_pixel_h);
    Q_INVOKABLE bool updateOverlayName(int id, const QString& name);
    /// Any of "fontFamily", "fontSize", "bold", "italic", "underline" and "textColor".
    Q_INVOKABLE bool updateOverlayStyle(int id, const QVariantMap& style, double content_pixel_w = 0,
                                        double content_pixel_h = 0);
    Q_INVOKABLE bool updateOverlayLocked(int id, bool locked);
    Q_INVOKABLE bool updateOverlayVisible(int id, bool visible);
    Q_INVOKABLE bool toggleOverlayMirrorH(int id) { return updateOverlayMirrorH(id, !itemOf(id).mirrorH); }
    Q_INVOKABLE bool toggleOverlayMirrorV(int id) { return updateOverlayMirrorV(id, !itemOf(id).mirrorV); }

    // Videos
    Q_INVOKABLE bool toggleOverlayPaused(int id);
    Q_INVOKABLE bool toggleOverlayLoop(int id);

    // Layers; the index 0 is the topmost.
    Q_INVOKABLE bool moveOverlayLayer(int id, int target_index);
    // From the list
    Q_INVOKABLE bool moveOverlayUp(int id);
    Q_INVOKABLE bool moveOverlayDown(int id);
    Q_INVOKABLE bool moveOverlayToTop(int id);
    Q_INVOKABLE bool moveOverlayToBottom(int id);
    // From the toolbars
    Q_INVOKABLE bool bringOverlayToFront(int id);
    Q_INVOKABLE bool sendOverlayToBack(int id);

    Q_INVOKABLE void reportPreviewManagement(int id, const QString& action_type);

    // No view calls these; their names are kept.
    /// Without a path these two take the scene's own file.
    Q_INVOKABLE bool loadScene(const QString& file_path = {});
    Q_INVOKABLE bool saveScene(const QString& file_path = {}) { return scene_.saveSceneToFile(file_path); }
    Q_INVOKABLE int addImageOverlay(const QString& image_path, float x, float y, float width, float height,
                                    bool initially_visible = true);
    Q_INVOKABLE int addVideoOverlay(const QString& video_path, float x, float y, float width, float height,
                                    bool initially_visible = true);
    Q_INVOKABLE int addTextOverlay(const QString& text, float x, float y, float width, float height,
                                   const QString& font_path, float font_size, const QString& font_color,
                                   int font_style, bool initially_visible = true);
    Q_INVOKABLE void clearOverlays() { clearAllOverlays(); }
    Q_INVOKABLE bool updateOverlayScale(int id, float scale);
    Q_INVOKABLE bool updateOverlayAnchor(int id, float anchor_x, float anchor_y);
    Q_INVOKABLE bool commitTextScale(int id, float x, float y, float scale, float rotation);
    Q_INVOKABLE bool updateOverlayFontInfo(int id, const QString& font_path, float font_size,
                                           const QString& font_color, int font_style);
    Q_INVOKABLE bool updateOverlayOpacity(int id, float opacity);
    /// The same, kept within 0 and 1.
    Q_INVOKABLE bool setOverlayOpacity(int id, double opacity);
    Q_INVOKABLE bool updateOverlayMirrorH(int id, bool mirror);
    Q_INVOKABLE bool updateOverlayMirrorV(int id, bool mirror);
    Q_INVOKABLE bool updateOverlayPaused(int id, bool paused);
    Q_INVOKABLE bool updateOverlayLoop(int id, bool loop);
    Q_INVOKABLE bool overlayFinished(int id) const { return view_.finishedById(id); }
    Q_INVOKABLE bool updateOverlayZIndex(int id, int z_index);

public slots:
    /// A video that has played to its end counts as paused from then on.
    void updateOverlayStatus(const QString& status_json);

signals:
    // Why a file was refused
    void overlayVideoResolutionExceeded();
    void overlayVideoFileSizeExceeded();
    void overlayVideoFrameRateExceeded();
    void overlayVideoDecodableExceeded();
    void overlayImageResolutionExceeded();
    void overlayImageFileSizeExceeded();
    void overlayImageDecodableExceeded();
    void overlayMediaPathExceeded();
    /// So many overlays are gone, since their files are.
    void overlayMediaMissing(qsizetype count);

    /// The user has added a text, and will want to type it.
    void textAdded();
    void sceneLoaded();
    void sceneSaved();
    /// Another set of videos has played to its end.
    void overlayRuntimeStatusChanged();
    /// The user has changed the scene.
    void overlayMutated();
    void overlayItemRemoved(int id);

private:
    /// A default item for an unknown id.
    [[nodiscard]] OverlayItemData itemOf(int id) const {
        return view_.itemById(id).value_or(OverlayItemData());
    }
    void bind(const QString& serial);
    /// Goes on with the file's size in pixels, unless the file is refused.
    void readFile(OverlayKind::Type type, const QString& file, const std::function<void(QSize)>& goOn);
    [[nodiscard]] bool accepts(OverlayKind::Type type, MediaRefusal refusal);
    int addMedia(const OverlayItemData& media);
    int addItemAndApply(OverlayItemData item);
    void addToCanvas(const OverlayItemData& media);
    void replaceFile(const OverlayItemData& media, const QString& file, QSize pixels);
    void reorderLayers(int from, int to);
    /// Sets one field of an item.
    template <class T>
    bool set(int id, T OverlayItemData::*field, T value, ControlParamType aspect);
    // Both send the usage event when the operation was `done`, and return that.
    bool reportInList(bool done, const char* action) const;
    bool reportOnPreview(bool done, int id, const char* action);
    void provideUsage() const;

    LiveScene scene_;
    OverlayViewModel& view_ = scene_.view();
    OverlaySortFilterProxyModel sorted_{scene_.model()};
    OverlaySwitch power_;
    OverlayCanvas canvas_;
    OverlayPresets presets_;
    OverlayReports reports_;
    /// Reads files one at a time, so that overlays come in the order of the user's choice.
    QThreadPool reader_;
};

}  // namespace Webcam
