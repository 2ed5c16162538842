#pragma once

#include <QObject>
#include <QSize>

#include "desktop/overlays/content/text_measurer.h"
#include "desktop/overlays/model/overlay_item_data.h"

namespace Webcam {

class CameraPreviewer;
class LiveScene;

/// "16_9", "9_16", "4_3" or "3_4".
[[nodiscard]] QString overlayAspectWord(int width, int height);

/// Overlays are stored in fractions of the picture, but texts and files have sizes in pixels. Those count on
/// an output canvas, of which there is one for each shape of the picture, as there is one scene. This class
/// follows the preview's shape and gives items their sizes.
class OverlayCanvas : public QObject {
public:
    OverlayCanvas(LiveScene& scene, const CameraPreviewer& previewer);

    // Of the preview's format
    [[nodiscard]] QString aspectWord() const;
    [[nodiscard]] QSize overlayCanvasSize() const;

    /// The size of the picture on the screen. Items without a size get one as soon as it has the scene's
    /// shape.
    void setOverlayCanvasSize(QSizeF onScreen);
    /// Gives a text the size in which the service draws it. An empty one gets a box that can be grabbed in a
    /// picture that is `shownWidth` pixels wide. False when that changes nothing.
    bool measureAndWriteSize(int id, double shownWidth);
    /// Gives a picture or video the usual width and its file's shape. False, with nothing changed, when the
    /// file doesn't tell its size.
    bool giveUsualSize(OverlayItemData& media) const;

private:
    void onAspectRatioChanged();
    void changeScene(const QString& word);
    [[nodiscard]] bool sceneHasPreviewsShape() const;
    void fitUnsizedItems();
    void remeasureTextItems();
    [[nodiscard]] std::optional<QSizeF> boxOf(const OverlayItemData& text, double shownWidth);
    void writeSize(int id, QSizeF size);

    LiveScene& scene_;
    const CameraPreviewer& previewer_;
    TextMeasurer measurer_;
    QSizeF onScreen_{0, 0};
    QSize lastCanvasSize_;  ///< The texts were measured for this output canvas.
};

}  // namespace Webcam
