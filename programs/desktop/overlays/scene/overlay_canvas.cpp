/*
 * Gives overlays their size as fractions of a nominal canvas, and changes the scene when the
 * picture gets another shape. follow() reacts to the picture's format and setOverlayCanvasSize()
 * to the size on the screen; both lead to the passes that fit items without a size and measure
 * texts again. Texts are measured at once, while the pixel size of a picture or video is read on
 * the thread of reader_ and comes back through the event loop. Both ways end in writeSize(), which
 * goes through LiveScene.
 */
#include "desktop/overlays/scene/overlay_canvas.h"

#include <QFileInfo>

#include "desktop/overlays/content/media_probes.h"
#include "desktop/overlays/content/overlay_fonts.h"
#include "desktop/overlays/content/overlay_helper.h"
#include "desktop/overlays/scene/live_scene.h"
#include "desktop/preview/camera_previewer.h"
#include "foundation/log.h"
#include "vcam/overlay_scene_file.h"
#include "vcam/virtual_camera_message.pb.h"

namespace Webcam {
namespace {

QSize canvasOf(const QString& word) {
    static const QHash<QString, QSize> canvases{
        {"9_16", {1080, 1920}}, {"4_3", {1920, 1440}}, {"3_4", {1440, 1920}}};
    // Any other word, "16_9" among them, gets 1920x1080.
    return canvases.value(word, {1920, 1080});
}

bool haveOneShape(QSizeF onScreen, QSizeF canvas) {
    constexpr double kTolerance = 0.1;
    const double expected = canvas.width() / canvas.height();
    // The ratios may differ by a tenth. Against 1920x1080, 1000x600 gives 1.667 / 1.778 = 0.94 and
    // passes, while 800x600 gives 0.75 and doesn't. The test for an empty size comes first, as it
    // keeps a height of 0 out of the division.
    return !onScreen.isEmpty() && std::abs(onScreen.width() / onScreen.height() / expected - 1) <= kTolerance;
}

}  // namespace

QString overlayAspectWord(int width, int height) {
    // A format without a size would pass for 9:16.
    if (width <= 0 || height <= 0) return "16_9";
    return QString::fromStdString(korva::vcam::GetOverlayAspectName(width, height));
}

OverlayCanvas::OverlayCanvas(LiveScene& scene, const CameraPreviewer& previewer)
    : scene_(scene), previewer_(previewer) {
    reader_.setObjectName("overlay sizes");
    // With one thread the files are read one after another, and clear() can still drop those that
    // wait.
    reader_.setMaxThreadCount(1);
}

QString OverlayCanvas::aspectWord() const {
    const ViewData& format = previewer_.virtualPicture().format;
    return overlayAspectWord(format.width, format.height);
}

QSize OverlayCanvas::overlayCanvasSize() const {
    return canvasOf(aspectWord());
}

void OverlayCanvas::follow() {
    const QString word = aspectWord();
    OverlayItemModel& model = scene_.model();
    // Without a camera there is no scene to save or withdraw, so only the shape is noted.
    if (model.cameraKey().isEmpty()) return model.setAspectRatio(word);
    word == model.aspectRatio() ? remeasureTextItems() : changeScene(word);
}

/// A shape that has no scene yet starts with the items of the one before.
void OverlayCanvas::changeScene(const QString& word) {
    OverlayItemModel& model = scene_.model();
    const auto quiet = scene_.quietly();
    const OverlaySceneData before = scene_.currentSceneData();
    // A file for a shape without overlays would keep that shape from being started this way later.
    if (!before.items.empty()) scene_.saveSceneToFile();
    // This has to come before the new shape is set, while the model still holds the items that the
    // service knows.
    scene_.withdrawAll();
    model.setAspectRatio(word);
    if (!before.items.empty() && !QFileInfo::exists(model.storagePath())) {
        model.setItems(resetSceneGeometry(before));
        scene_.saveSceneToFile();
    }
    scene_.view().setSelectedId(kNoOverlay);
    fitUnsizedItems();
}

void OverlayCanvas::setOverlayCanvasSize(QSizeF onScreen) {
    onScreen = {clampNonNegative(onScreen.width()), clampNonNegative(onScreen.height())};
    // The new size is stored even when it is empty; fitUnsizedItems() then does nothing until a
    // real one arrives.
    const bool changed = std::exchange(onScreen_, onScreen) != onScreen;
    if (onScreen.isEmpty()) return;
    fitUnsizedItems();
    if (changed) remeasureTextItems();
}

/// The views hear of a new shape before its scene is loaded.
bool OverlayCanvas::sceneHasPicturesShape() const {
    return scene_.model().aspectRatio() == aspectWord();
}

bool OverlayCanvas::giveUsualSize(OverlayItemData& media, QSize pixels) const {
    if (pixels.isEmpty()) return false;
    media.width = 0;
    return OverlayHelper::fitItemToMedia(pixels, overlayCanvasSize(), media);
}

void OverlayCanvas::fitUnsizedItems() {
    // The size on the screen may still be that of the former shape, and the box of an empty text
    // would be worked out from it.
    if (!sceneHasPicturesShape() || !haveOneShape(onScreen_, overlayCanvasSize())) return;
    const auto quiet = scene_.quietly();
    reader_.clear();  // What is still waiting there is asked for again.
    // The loop runs over a copy, because writing a size changes the model's own items.
    for (const OverlayItemData& item : std::vector(scene_.items())) {
        if (item.hasSize()) continue;
        if (item.isText()) {
            measureAndWriteSize(item.id, onScreen_.width());
        } else {
            fitToFile(item);
        }
    }
}

void OverlayCanvas::fitToFile(const OverlayItemData& media) {
    reader_.start([this, media] {
        // The file is read here, on the pool's thread, as the capture is made. The body runs later
        // on this object's thread, where the scene may be touched.
        const auto fit = [this, media, pixels = OverlayHelper::mediaPixelSize(media)] {
            std::optional<OverlayItemData> item = scene_.view().itemById(media.id);
            // Another scene may have come meanwhile, in which the id means another overlay.
            if (!item || item->content != media.content || item->hasSize() || !sceneHasPicturesShape())
                return;
            if (!giveUsualSize(*item, pixels)) return;
            // The caller's own quiet guard has ended by the time this runs.
            const auto quiet = scene_.quietly();
            writeSize(item->id, {item->width, item->height});
        };
        QMetaObject::invokeMethod(this, fit, Qt::QueuedConnection);
    });
}

void OverlayCanvas::remeasureTextItems() {
    const QSize canvas = overlayCanvasSize();
    // The shape is tested first, so that lastCanvasSize_ isn't updated while the scene lags
    // behind; the later call would then find nothing changed and skip the texts.
    if (!sceneHasPicturesShape() || std::exchange(lastCanvasSize_, canvas) == canvas) return;
    const auto quiet = scene_.quietly();
    for (const OverlayItemData& item : std::vector(scene_.items()))
        if (item.isText()) measureAndWriteSize(item.id, onScreen_.width());
}

bool OverlayCanvas::measureAndWriteSize(int id, double shownWidth) {
    constexpr double kSameSize = 0.0001;
    const QSize canvas = overlayCanvasSize();
    LOG_I() << "measureAndWriteSize id=" << id << " frame=" << canvas.width() << "x" << canvas.height();
    const std::optional<OverlayItemData> item = scene_.view().itemById(id);
    const std::optional<QSizeF> box = item && item->isText() ? boxOf(*item, shownWidth) : std::nullopt;
    if (!box) return false;
    // The tolerance is about 0.2 pixel on a width of 1920, so a change of one whole pixel (0.0005)
    // is still written, but rounding to float is not.
    if (std::abs(box->width() - item->width) < kSameSize &&
        std::abs(box->height() - item->height) < kSameSize)
        return false;
    writeSize(id, *box);
    return true;
}

std::optional<QSizeF> OverlayCanvas::boxOf(const OverlayItemData& text, double shownWidth) {
    constexpr double kEmptyWidth = 24;
    const QSizeF canvas = overlayCanvasSize();
    const QString font = text.fontPath.isEmpty() ? defaultFontPath() : text.fontPath;
    const auto measure = [&](const QString& words) {
        return measurer_.Measure(words, font, text.wholeFontSize(), text.fontStyle).value_or(QSize());
    };
    // The box is a fraction of the canvas: 480x108 pixels on 1920x1080 become 0.25 by 0.1.
    if (const QSize size = measure(text.content); !size.isEmpty())
        return QSizeF(size.width() / canvas.width(), size.height() / canvas.height());
    // An empty text has no size of its own, so a space lends it the height of a line.
    const int lineHeight = measure(" ").height();
    if (lineHeight < 1) return std::nullopt;
    // The width is 24 pixels as seen on the screen: 0.025 when the picture is shown 960 wide.
    // Without a shown width the canvas serves, which gives 24 / 1920 = 0.0125.
    return QSizeF(kEmptyWidth / (shownWidth > 0 ? shownWidth : canvas.width()), lineHeight / canvas.height());
}

void OverlayCanvas::writeSize(int id, QSizeF size) {
    const auto resize = [size](OverlayItemData& item) {
        item.width = static_cast<float>(size.width());
        item.height = static_cast<float>(size.height());
    };
    // The item is looked up again by its id, so only the two size fields of its present state
    // change.
    scene_.mutateItem(id, resize, OVERLAY_SIZE);
}

}  // namespace Webcam
