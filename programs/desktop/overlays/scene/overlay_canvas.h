#pragma once

#include <QObject>
#include <QSize>
#include <QThreadPool>

#include "desktop/overlays/content/text_measurer.h"
#include "desktop/overlays/model/overlay_item_data.h"

namespace Webcam {

class CameraPreviewer;
class LiveScene;

/// "16_9", "9_16", "4_3" or "3_4".
[[nodiscard]] QString overlayAspectWord(int width, int height);

/// Overlays are stored in fractions of the picture, but texts and files have sizes in pixels. Those count on
/// an output canvas, of which there is one for each shape of the picture, as there is one scene. This class
/// follows the virtual camera's picture and gives items their sizes.
class OverlayCanvas : public QObject {
public:
    OverlayCanvas(LiveScene& scene, const CameraPreviewer& previewer);

    /// The virtual camera's picture is another one: takes the scene of its shape.
    void follow();

    // Of the virtual camera's picture
    [[nodiscard]] QString aspectWord() const;
    [[nodiscard]] QSize overlayCanvasSize() const;

    /// The size of the picture on the screen. Items without a size get one as soon as it has the scene's
    /// shape.
    void setOverlayCanvasSize(QSizeF onScreen);
    /// Gives a text the size in which the service draws it. An empty one gets a box that can be grabbed in a
    /// picture that is `shownWidth` pixels wide. False when that changes nothing.
    bool measureAndWriteSize(int id, double shownWidth);
    /// Gives a picture or video the usual width and the shape of its file, which has so many pixels. False,
    /// with nothing changed, when they aren't known.
    bool giveUsualSize(OverlayItemData& media, QSize pixels) const;

private:
    void changeScene(const QString& word);
    [[nodiscard]] bool sceneHasPicturesShape() const;
    void fitUnsizedItems();
    /// Reads the picture's or video's file, which nobody has to wait for.
    void fitToFile(const OverlayItemData& media);
    void remeasureTextItems();
    [[nodiscard]] std::optional<QSizeF> boxOf(const OverlayItemData& text, double shownWidth);
    void writeSize(int id, QSizeF size);

    LiveScene& scene_;
    const CameraPreviewer& previewer_;
    TextMeasurer measurer_;
    QSizeF onScreen_{0, 0};
    QSize lastCanvasSize_;  ///< The texts were measured for this output canvas.
    QThreadPool reader_;    ///< Last, so that its work ends before the rest does.
};

}  // namespace Webcam
