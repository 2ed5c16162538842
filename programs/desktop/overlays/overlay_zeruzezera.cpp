/*
 * Carries out the edits of the overlays and reports many of them as usage events. An edit of one
 * overlay mostly hands LiveScene a function that changes the item, with the parameter type that it
 * concerns; new overlays go through addItemAndApply, which gives them their id, layer and name.
 * Files from the canvas functions are checked on a worker thread, and the work goes on later on
 * this object's own thread. Edits of several steps stand between beginInteractiveSession and
 * endInteractiveSession, which must stay paired. A camera is bound by shape first, then serial
 * number.
 */
#include "desktop/overlays/overlay_zeruzezera.h"

#include "desktop/camera/camera_korva.h"
#include "desktop/common/app_settings.h"
#include "desktop/common/event_tracker.h"
#include "desktop/common/kor_translator.h"
#include "desktop/overlays/content/overlay_fonts.h"
#include "desktop/overlays/content/overlay_helper.h"
#include "desktop/overlays/content/overlay_names.h"
#include "desktop/overlays/scene/playback_status.h"
#include "desktop/preview/camera_previewer.h"
#include "desktop/virtual_camera/virtual_camera_zeruzezera.h"
#include "foundation/log.h"
#include "media/text/font.h"
#include "vcam/virtual_camera_message.pb.h"

namespace Webcam {
namespace {

using Self = OverlayZeruzezera;
using Item = OverlayItemData;

/// Twelve pixels each way on the usual canvas.
constexpr QPointF kCopyOffset(0.00625, 0.011111111);
/// A line of a new text, so that both can be read.
constexpr QPointF kNextPlace = kCopyOffset * 6;

/// The keys of a style, and what the usage events call them.
constexpr std::pair<const char*, const char*> kStyleActions[] = {
    {"fontFamily", "font"}, {"fontSize", "font_size"},  {"bold", "bold"},
    {"italic", "italic"},   {"underline", "underline"}, {"textColor", "font_color"}};

Item mediaItem(OverlayKind::Type type, const QString& file, float x, float y, float width, float height,
               bool visible = true) {
    return {.type = type,
            .x = x,
            .y = y,
            .width = width,
            .height = height,
            .visible = visible,
            .content = OverlayHelper::localFilePath(file)};
}

int nextZIndex(const std::vector<Item>& items) {
    if (items.empty()) return 0;
    const int highest = std::ranges::max(items, {}, &Item::zIndex).zIndex;
    // Layers 0, 4 and 2 give 5. At the largest int the new overlay shares the top number, since
    // one more would overflow.
    return highest < std::numeric_limits<int>::max() ? highest + 1 : highest;
}

/// The wanted place, or the next ones down the picture while other overlays lie there.
std::pair<float, float> freePlace(float x, float y, const std::vector<Item>& items) {
    constexpr int kPlaces = 7;  // Then the picture ends.
    for (int i = 0; i < kPlaces; ++i) {
        // With a text already at 0.5, 0.5 the first place is taken, and the next is about 0.5375,
        // 0.5667. The seventh lies at a height of 0.9.
        const QPointF place = QPointF(x, y) + i * kNextPlace;
        const auto covers = [&](const Item& item) {
            // A place counts as taken only if an overlay's centre is within half a step of it both
            // across and down. The size of the overlay plays no part.
            return std::abs(item.x - place.x()) < kNextPlace.x() / 2 &&
                   std::abs(item.y - place.y()) < kNextPlace.y() / 2;
        };
        if (std::ranges::none_of(items, covers))
            return {static_cast<float>(place.x()), static_cast<float>(place.y())};
    }
    // When all the places are taken, the new overlay lies on top of another at the wanted one.
    return {x, y};
}

float usableScale(double scale) {
    // Zero, a negative number or a value that finiteOrZero turns into zero falls back to 1, so
    // that no text is scaled to nothing.
    return finiteOrZero(scale) > 0 ? static_cast<float>(scale) : 1;
}

void applyStyle(const QVariantMap& style, Item& text) {
    const auto before = media::TextStyle::fromOverlayFontStyle(text.fontStyle);
    // A key that is missing from the style keeps the flag that the text has already, so a caller
    // can send bold alone without losing italic.
    text.fontStyle = composeFontStyle(style.value("bold", before.bold).toBool(),
                                      style.value("italic", before.italic).toBool(),
                                      style.value("underline", before.underline).toBool());
    text.fontColor = colorNameFromVariant(style["textColor"], text.fontColor);
    // A value that can't be read as a number converts to 0, and so becomes size 1.
    if (style.contains("fontSize"))
        text.fontSize = static_cast<float>(std::max(style["fontSize"].toInt(), 1));
    if (style.contains("fontFamily"))
        text.fontPath = OverlayHelper::fontPathForName(style["fontFamily"].toString().trimmed());
    // This also gives a font to a text that had none, even if the style names no family.
    if (text.fontPath.isEmpty()) text.fontPath = defaultFontPath();
}

}  // namespace

OverlayZeruzezera::OverlayZeruzezera(VirtualCameraZeruzezera& effects, CameraPreviewer& previewer,
                                     PresetSceneManager& presets)
    : scene_(effects.boundCamera()),
      power_(scene_, previewer, effects.boundCamera()),
      canvas_(scene_, previewer),
      presets_(scene_, power_, presets),
      reports_(effects.boundCamera()) {
    reader_.setObjectName("overlay files");
    // With one thread the files are checked one after another, so overlays are added in the order
    // in which their files were asked for, and get their ids and layers in that order.
    reader_.setMaxThreadCount(1);
    connect(&previewer, &CameraPreviewer::virtualPictureChanged, this, [this] {
        canvas_.follow();
        power_.follow();
    });
    connect(&scene_.model(), &OverlayItemModel::mediaDropped, this, &Self::overlayMediaMissing);
    connect(&scene_, &LiveScene::sceneSaved, this, &Self::sceneSaved);
    connect(&scene_, &LiveScene::overlayMutated, this, &Self::overlayMutated);
    connect(this, &Self::overlayItemRemoved, &presets_, &OverlayPresets::onOverlayItemRemoved);
    connect(&effects.client(), &VcamClient::updateOverlayStatus, this, &Self::updateOverlayStatus);
    connect(&view_, &OverlayViewModel::enabledChanged, this, &Self::provideUsage);
    // The view model emits this signal on every change of the items, not just of their number, so
    // the reported types stay current as well.
    connect(&view_, &OverlayViewModel::itemCountChanged, this, &Self::provideUsage);
    // The signals tell only of later changes, so the starting values are handed over here.
    provideUsage();
}

// The scene

void OverlayZeruzezera::setCamera(const CameraKorva* camera) {
    // Without a camera the serial number is empty, and the model is left without a scene file.
    bind(camera ? camera->serialNum() : QString());
}

void OverlayZeruzezera::reloadStorageForVirtualCameraReady() {
    // A copy, because cameraKey() refers to the model's own field, and bind passes the serial
    // number back to that same model.
    const QString serial = scene_.model().cameraKey();
    if (serial.isEmpty()) return;
    LOG_I() << "[Overlay] reload storage after virtual camera ready";
    bind(serial);
}

void OverlayZeruzezera::reset(const CameraKorva& camera) {
    // The files go first, or bind below would load the old scene again. For a camera that isn't
    // the bound one, nothing more is needed.
    OverlayItemModel::removeAllScenes(camera.serialNum());
    if (camera.serialNum() != scene_.model().cameraKey()) return;
    scene_.withdrawAll();
    bind(camera.serialNum());
}

void OverlayZeruzezera::bind(const QString& serial) {
    // The path of a scene file depends on both the serial number and the shape. The other way
    // round, the new camera's scene would first be loaded for the old shape.
    scene_.model().setAspectRatio(canvas_.aspectWord());
    scene_.model().setCamera(serial);
    power_.restore();
}

bool OverlayZeruzezera::selectOverlay(int id) {
    // An id of 0 or less is a wish to select nothing, and succeeds. Only a positive id that no
    // item has is refused.
    if (id > 0 && !view_.itemById(id)) return false;
    power_.selectAndActivate(id > 0 ? id : kNoOverlay);
    return true;
}

bool OverlayZeruzezera::loadScene(const QString& file_path) {
    OverlayItemModel& model = scene_.model();
    // An empty path means the bound camera's own file. It is read before anything is withdrawn, so
    // a missing or damaged file leaves the present scene as it is.
    const auto stored =
        OverlayItemModel::deserializeFromFile(file_path.isEmpty() ? model.storagePath() : file_path);
    if (!stored) return false;
    scene_.withdrawAll();
    if (file_path.isEmpty()) {
        // The model reads its file again itself, since this way also drops media whose files are
        // gone, and its sceneLoaded signal sets the selection.
        model.loadFromStorage();
    } else {
        model.setItems(*stored);
        // No load of the model takes place here, so the selection has to be set by hand.
        view_.setSelectedId(stored->selectedId);
    }
    scene_.pushAllToService();
    // A loaded scene with overlays is switched on whatever its own enabled flag says; an empty one
    // leaves the switch alone.
    if (itemCount() > 0) setEnabled(true);
    emit sceneLoaded();
    return true;
}

// Adding and removing

void OverlayZeruzezera::readFile(OverlayKind::Type type, const QString& file,
                                 const std::function<void(QSize)>& goOn) {
    // Runs the check on the worker and calls goOn on this object's thread, and only for an
    // accepted file. The caller returns before that, so whatever goOn uses must be captured by
    // value, and the scene may have changed meanwhile.
    reader_.start([=, this] {
        // The captured check is worked out here, while the lambda is being made, which is on the
        // worker. Its body runs later, where signals may be emitted and the scene may be changed.
        const auto finish = [=, this, check = checkMedia(type, file)] {
            if (accepts(type, check.refusal)) goOn(check.size);
        };
        // With this object as the context, a call still waiting is dropped when the object is
        // destroyed.
        QMetaObject::invokeMethod(this, finish, Qt::QueuedConnection);
    });
}

// Tells whether a file may be used, and emits the signal that fits the reason if it may not. A
// limit on the frame rate can concern only videos, so that case has a single signal.
bool OverlayZeruzezera::accepts(OverlayKind::Type type, MediaRefusal refusal) {
    const bool video = type == OverlayKind::Video;
    switch (refusal) {
        case MediaRefusal::None:
            return true;
        case MediaRefusal::Resolution:
            // Only the chosen branch of the conditional is evaluated, so exactly one of the two
            // signals goes out.
            emit(video ? overlayVideoResolutionExceeded() : overlayImageResolutionExceeded());
            break;
        case MediaRefusal::FrameRate:
            emit overlayVideoFrameRateExceeded();
            break;
        case MediaRefusal::FileSize:
            emit(video ? overlayVideoFileSizeExceeded() : overlayImageFileSizeExceeded());
            break;
        case MediaRefusal::Undecodable:
            emit(video ? overlayVideoDecodableExceeded() : overlayImageDecodableExceeded());
            break;
    }
    return false;
}

int OverlayZeruzezera::addMedia(const Item& media) {
    // The id has to be returned at once, so the check runs on the calling thread here, unlike in
    // addToCanvas, and a large file holds the caller up.
    const MediaCheck check = checkMedia(media.type, media.content);
    return accepts(media.type, check.refusal) ? addItemAndApply(media) : kNoOverlay;
}

// The id and the layer that came with the item are overwritten, so a copy of an existing overlay
// can be passed as it is. A name is kept unless it is empty. The item enters the model before its
// parameters are applied and before it is selected, since selecting works by id.
int OverlayZeruzezera::addItemAndApply(Item item) {
    setEnabled(true);
    item.id = scene_.model().nextId();
    item.zIndex = nextZIndex(scene_.items());
    if (item.name.isEmpty()) item.name = defaultItemName(item.type, scene_.items());
    scene_.model().upsertItem(item);
    scene_.applyOverlayParam(OVERLAY_CONTENT, item);
    scene_.applyOverlayParam(OVERLAY_Z_INDEX, item);
    if (item.isText()) scene_.applyOverlayParam(OVERLAY_FONT_INFO, item);
    beginInteractiveSession();
    scene_.markMutated();
    power_.selectAndActivate(item.id);
    endInteractiveSession();
    return item.id;
}

void OverlayZeruzezera::addToCanvas(const Item& media) {
    readFile(media.type, media.content, [this, media](QSize pixels) {
        Item item = media;
        // The place is sought only now, after the check, when the files asked for earlier are
        // already in the scene. Several pictures dropped at one point thus fan out instead of
        // covering each other.
        std::tie(item.x, item.y) = freePlace(item.x, item.y, scene_.items());
        canvas_.giveUsualSize(item, pixels);
        addItemAndApply(item);
        reports_.added(item.type);
    });
}

int OverlayZeruzezera::addImageOverlay(const QString& image_path, float x, float y, float width, float height,
                                       bool initially_visible) {
    return addMedia(mediaItem(OverlayKind::Image, image_path, x, y, width, height, initially_visible));
}

int OverlayZeruzezera::addVideoOverlay(const QString& video_path, float x, float y, float width, float height,
                                       bool initially_visible) {
    return addMedia(mediaItem(OverlayKind::Video, video_path, x, y, width, height, initially_visible));
}

void OverlayZeruzezera::addImageOverlayToCanvas(const QString& image_path, float x, float y, float width,
                                                float height) {
    addToCanvas(mediaItem(OverlayKind::Image, image_path, x, y, width, height));
}

void OverlayZeruzezera::addVideoOverlayToCanvas(const QString& video_path, float x, float y, float width,
                                                float height) {
    addToCanvas(mediaItem(OverlayKind::Video, video_path, x, y, width, height));
}

int OverlayZeruzezera::addTextOverlay(const QString& text, float x, float y, float width, float height,
                                      const QString& font_path, float font_size, const QString& font_color,
                                      int font_style, bool initially_visible) {
    return addItemAndApply({.type = OverlayKind::Text,
                            .x = x,
                            .y = y,
                            .width = width,
                            .height = height,
                            .visible = initially_visible,
                            .content = text,
                            .fontPath = font_path,
                            .fontSize = font_size,
                            .fontColor = font_color,
                            .fontStyle = normalizeFontStyle(font_style)});
}

int OverlayZeruzezera::addDefaultTextOverlay() {
    const QString font = OverlayHelper::fontPathForName(AppSettings::instance()->getOverlayTextFontFamily());
    // The centre, or the next free place below it, so that pressing the button again doesn't hide
    // the text before.
    const auto [x, y] = freePlace(0.5F, 0.5F, scene_.items());
    const int id = addTextOverlay(KorTranslator::instance()->translateText("text"), x, y, 0, 0, font,
                                  Item::kUsualFontSize, "#FFFFFF", 0);
    reports_.added(OverlayKind::Text);
    emit textAdded();
    return id;
}

int OverlayZeruzezera::duplicateOverlay(int id) {
    std::optional<Item> copy = view_.itemById(id);
    if (!copy || copy->type == OverlayKind::Other) return kNoOverlay;
    // The name must be set here, because addItemAndApply names only items without one and the copy
    // still has the original's.
    copy->name = copyItemName(*copy, scene_.items());
    // A copy of an overlay at 0.5 lies at 0.50625. At the edge the clamp holds it inside the
    // picture, so there the two may coincide.
    copy->x = static_cast<float>(clampUnit(copy->x + kCopyOffset.x()));
    copy->y = static_cast<float>(clampUnit(copy->y + kCopyOffset.y()));
    copy->paused = false;
    const int copyId = addItemAndApply(*copy);
    if (copy->isVideo())
        reportPreviewManagement(copyId, copy->noLoop ? "loop_playback_off" : "loop_playback_on");
    reports_.material("copy");
    return copyId;
}

bool OverlayZeruzezera::removeOverlay(int id) {
    // Removal from the model comes first, as its result tells whether the id exists. For an
    // unknown one nothing is withdrawn, emitted or reported.
    if (!scene_.model().removeItem(id)) return false;
    scene_.withdraw(id);
    scene_.markMutated();
    emit overlayItemRemoved(id);
    reports_.material("delete");
    return true;
}

int OverlayZeruzezera::clearAllOverlays() {
    const int count = itemCount();
    scene_.withdrawAll();
    // The loop runs over a copy, because a slot may change the items while the signals go out.
    for (const Item& item : std::vector(scene_.items()))
        emit overlayItemRemoved(item.id);
    scene_.model().clearItems();
    view_.setSelectedId(kNoOverlay);
    scene_.markMutated();
    // Clearing an empty scene is no action of note, so it isn't reported, though the rest runs all
    // the same.
    if (count > 0) reports_.material("clear");
    return count;
}

// Place and size

template <class T>
bool OverlayZeruzezera::set(int id, T Item::*field, T value, ControlParamType aspect) {
    // T is deduced from both the field and the value, so they must have exactly the same type. A
    // double for a float field doesn't compile, which is why callers convert first.
    return scene_.mutateItem(
        id, [&](Item& item) { item.*field = value; }, aspect);
}

bool OverlayZeruzezera::updateOverlayPosition(int id, float x, float y) {
    const auto move = [&](Item& item) { std::tie(item.x, item.y) = std::tie(x, y); };
    return scene_.mutateItem(id, move, OVERLAY_POSITION);
}

bool OverlayZeruzezera::updateOverlaySize(int id, float width, float height) {
    const auto resize = [&](Item& item) { std::tie(item.width, item.height) = std::tie(width, height); };
    return scene_.mutateItem(id, resize, OVERLAY_SIZE);
}

bool OverlayZeruzezera::updateOverlayRotation(int id, float rotation) {
    return set(id, &Item::rotation, rotation, OVERLAY_ROTATION);
}

bool OverlayZeruzezera::updateOverlayScale(int id, float scale) {
    return set(id, &Item::scale, scale, OVERLAY_SCALE);
}

bool OverlayZeruzezera::updateOverlayAnchor(int id, float anchor_x, float anchor_y) {
    const auto anchor = [&](Item& item) {
        std::tie(item.anchorX, item.anchorY) = std::tie(anchor_x, anchor_y);
    };
    return scene_.mutateItem(id, anchor, OVERLAY_ANCHOR_X);
}

bool OverlayZeruzezera::updateOverlayGeometry(int id, double center_x, double center_y, double width,
                                              double height, double rotation_deg) {
    // The three edits run in turn and stop at the first that fails, as with an unknown id. The
    // centre is only made finite, not held within the picture, so an overlay may stick out; the
    // size is limited.
    return updateOverlayPosition(id, finiteOrZero(center_x), finiteOrZero(center_y)) &&
           updateOverlaySize(id, clampUnit(width), clampUnit(height)) &&
           updateOverlayRotation(id, OverlayHelper::normalizedRotation(rotation_deg));
}

bool OverlayZeruzezera::updateOverlayTransform(int id, float x, float y, float scale, float rotation) {
    const auto transform = [&](Item& item) {
        std::tie(item.x, item.y, item.scale, item.rotation) = std::tie(x, y, scale, rotation);
    };
    return scene_.mutateItem(id, transform, OVERLAY_POSITION);
}

bool OverlayZeruzezera::updateOverlayTransform(int id, double center_x, double center_y, double scale,
                                               double rotation_deg, bool commit, double content_pixel_w,
                                               double) {
    if (!itemOf(id).isText()) return false;
    const auto x = static_cast<float>(finiteOrZero(center_x));
    const auto y = static_cast<float>(finiteOrZero(center_y));
    const auto rotation = static_cast<float>(OverlayHelper::normalizedRotation(rotation_deg));
    // While the user is still dragging, only the scale changes and the font size stays. The commit
    // below turns the scale into a font size and then measures the text anew.
    if (!commit) return updateOverlayTransform(id, x, y, usableScale(scale), rotation);
    commitTextScale(id, x, y, usableScale(scale), rotation);
    canvas_.measureAndWriteSize(id, content_pixel_w);
    return true;
}

bool OverlayZeruzezera::commitTextScale(int id, float x, float y, float scale, float rotation) {
    const auto commit = [&](Item& item) {
        std::tie(item.x, item.y, item.rotation) = std::tie(x, y, rotation);
        // Size 40 at scale 1.5 becomes 60, and a result that rounds to 0 becomes 1. The scale must
        // go back to 1 in the same change, or the text would be enlarged twice.
        item.fontSize = std::max(std::round(item.fontSize * usableScale(scale)), 1.0F);
        item.scale = 1;
    };
    return scene_.mutateItem(id, commit, OVERLAY_FONT_INFO);
}

bool OverlayZeruzezera::refreshTextOverlaySize(int id, double content_pixel_w, double) {
    return canvas_.measureAndWriteSize(id, content_pixel_w);
}

// Content and look

bool OverlayZeruzezera::updateOverlayContent(int id, const QString& content) {
    const std::optional<Item> item = view_.itemById(id);
    // Only pictures and videos name a file that has to be checked; the content of the others is
    // set directly.
    if (!item || !item->isMedia()) return set(id, &Item::content, content, OVERLAY_CONTENT);
    const QString path = OverlayHelper::localFilePath(content);
    if (path.isEmpty()) {
        emit overlayMediaPathExceeded();
        return false;
    }
    // True means that the check has begun, not that the file was replaced. The item is captured as
    // it is now, so that replaceFile can tell whether the overlay is still the same.
    readFile(item->type, path, [=, this](QSize pixels) { replaceFile(*item, path, pixels); });
    return true;
}

void OverlayZeruzezera::replaceFile(const Item& media, const QString& file, QSize pixels) {
    // Another scene may have come meanwhile, in which the id means another overlay.
    if (itemOf(media.id).content != media.content) return;
    const auto replace = [&](Item& item) {
        item.content = file;
        OverlayHelper::fitItemToMedia(pixels, canvas_.overlayCanvasSize(), item);
    };
    reportOnPreview(scene_.mutateItem(media.id, replace, OVERLAY_CONTENT), media.id,
                    media.isVideo() ? "replace_video" : "replace_image");
}

bool OverlayZeruzezera::updateOverlayContent(int id, const QString& content, double content_pixel_w, double) {
    if (!itemOf(id).isText()) return false;
    beginInteractiveSession();
    // This is the overload with two parameters. The content has to be in place before the
    // measuring, because the new size depends on it.
    updateOverlayContent(id, cutToContentLength(content));
    canvas_.measureAndWriteSize(id, content_pixel_w);
    endInteractiveSession();
    return true;
}

bool OverlayZeruzezera::updateOverlayName(int id, const QString& name) {
    std::optional<Item> item = view_.itemById(id);
    if (!item) return false;
    item->name = name;
    scene_.model().upsertItem(*item);  // The service has no use for names.
    scene_.markMutated();
    reports_.material("rename");
    return true;
}

bool OverlayZeruzezera::updateOverlayStyle(int id, const QVariantMap& style, double content_pixel_w, double) {
    // Returning before the session begins keeps it from being left open.
    if (!view_.itemById(id)) return false;
    beginInteractiveSession();
    if (itemOf(id).scale != 1) updateOverlayScale(id, 1);
    scene_.mutateItem(
        id, [&](Item& text) { applyStyle(style, text); }, OVERLAY_FONT_INFO);
    // True if the colour is the sole key, and for an empty style too, as 0 equals 0. A colour
    // doesn't change the room that the text takes, so measuring can be left out.
    const bool onlyColor = style.size() == style.count("textColor");
    if (!onlyColor) canvas_.measureAndWriteSize(id, content_pixel_w);
    endInteractiveSession();
    AppSettings::instance()->setOverlayTextFontFamily(style["fontFamily"].toString());
    // One event for each key present: a style with bold and fontSize reports both "bold" and
    // "font_size".
    for (const auto& [key, action] : kStyleActions)
        if (style.contains(key)) reports_.reportByType(OverlayKind::Text, action);
    return true;
}

bool OverlayZeruzezera::updateOverlayFontInfo(int id, const QString& font_path, float font_size,
                                              const QString& font_color, int font_style) {
    const auto setFont = [&](Item& item) {
        std::tie(item.fontPath, item.fontSize, item.fontColor) = std::tie(font_path, font_size, font_color);
        item.fontStyle = normalizeFontStyle(font_style);
    };
    return scene_.mutateItem(id, setFont, OVERLAY_FONT_INFO);
}

bool OverlayZeruzezera::updateOverlayOpacity(int id, float opacity) {
    return set(id, &Item::opacity, opacity, OVERLAY_CONTENT);
}

bool OverlayZeruzezera::setOverlayOpacity(int id, double opacity) {
    return updateOverlayOpacity(id, static_cast<float>(clampUnit(opacity)));
}

bool OverlayZeruzezera::updateOverlayLocked(int id, bool locked) {
    return reportInList(set(id, &Item::locked, locked, OVERLAY_LOCKED), locked ? "lock" : "unlock");
}

bool OverlayZeruzezera::updateOverlayVisible(int id, bool visible) {
    return reportInList(set(id, &Item::visible, visible, OVERLAY_VISIBLE), visible ? "show" : "hide");
}

bool OverlayZeruzezera::updateOverlayMirrorH(int id, bool mirror) {
    return reportOnPreview(set(id, &Item::mirrorH, mirror, OVERLAY_CONTENT), id, "flip_horizontal");
}

bool OverlayZeruzezera::updateOverlayMirrorV(int id, bool mirror) {
    return reportOnPreview(set(id, &Item::mirrorV, mirror, OVERLAY_CONTENT), id, "flip_vertical");
}

// Videos

bool OverlayZeruzezera::updateOverlayPaused(int id, bool paused) {
    const Item item = itemOf(id);
    // For anything but a video the present value is written back, so the flag doesn't change.
    return set(id, &Item::paused, item.isVideo() ? paused : item.paused, OVERLAY_CONTENT);
}

bool OverlayZeruzezera::updateOverlayLoop(int id, bool loop) {
    const Item item = itemOf(id);
    if (!set(id, &Item::noLoop, item.isVideo() ? !loop : item.noLoop, OVERLAY_CONTENT)) return false;
    reports_.reportByType(OverlayKind::Video, loop ? "loop_playback_on" : "loop_playback_off");
    return true;
}

bool OverlayZeruzezera::toggleOverlayPaused(int id) {
    const Item item = itemOf(id);
    // The item was copied before the change, so a paused one reports "play". For a picture the
    // right side of && never runs, and nothing is reported.
    return reportOnPreview(item.isVideo() && updateOverlayPaused(id, !item.paused), id,
                           item.paused ? "play" : "pause");
}

bool OverlayZeruzezera::toggleOverlayLoop(int id) {
    const Item item = itemOf(id);
    // The flag is stored the other way round, so passing noLoop as the new loop value toggles it:
    // true asks for looping, which sets noLoop to false.
    return item.isVideo() && updateOverlayLoop(id, item.noLoop);
}

void OverlayZeruzezera::updateOverlayStatus(const QString& status_json) {
    const auto statuses = readPlaybackStatus(status_json);
    if (!statuses) return;
    const auto quiet = scene_.quietly();  // The user has edited nothing, so the preset in use stays.
    OverlayViewModel::FinishedStatus finished;
    for (const PlaybackStatus& status : *statuses) {
        finished[status.id] = status.finished;
        // Only a video that has just finished is paused. If each status paused it again, the user
        // could not start it while the service still calls it finished. The comparison needs the
        // earlier status, so the view gets the new one only after the loop.
        if (!status.finished || overlayFinished(status.id)) continue;
        LOG_I() << "overlay finished: " << status.id;
        updateOverlayPaused(status.id, true);
    }
    // setFinishedStatus notifies the views without comparing, so a repeated status ends here.
    if (finished == view_.finishedStatus()) return;
    view_.setFinishedStatus(finished);
    emit overlayRuntimeStatusChanged();
}

// Layers

bool OverlayZeruzezera::updateOverlayZIndex(int id, int z_index) {
    return set(id, &Item::zIndex, z_index, OVERLAY_Z_INDEX);
}

bool OverlayZeruzezera::moveOverlayLayer(int id, int target_index) {
    const int from = view_.layerIndexOf(id);
    if (from < 0) return false;
    // An id that was found means at least one overlay, so the upper bound is never below 0, as
    // std::clamp requires. With five overlays, a target of 9 becomes 4.
    const int to = std::clamp(target_index, 0, itemCount() - 1);
    if (to != from) reorderLayers(from, to);
    return true;
}

/// Numbers all layers anew, from 0 at the bottom.
void OverlayZeruzezera::reorderLayers(int from, int to) {
    QList<int> rows;
    std::ranges::copy(view_.sortedRows(), std::back_inserter(rows));
    rows.move(from, to);
    beginInteractiveSession();
    for (int zIndex = itemCount(); const int row : rows) {
        const Item item = scene_.model().itemAt(row);
        // The number goes down for every row, but only layers whose number differs are updated.
        // Layers 9, 4, 1 from the top, with the lowest moved to the top, become 2 for that one,
        // then 1 and 0. The rows stay valid meanwhile, since the model keeps its items in the
        // order of adding.
        if (item.zIndex != --zIndex) updateOverlayZIndex(item.id, zIndex);
    }
    endInteractiveSession();
}

bool OverlayZeruzezera::moveOverlayUp(int id) {
    const int index = view_.layerIndexOf(id);
    // The test refuses both the topmost overlay, at 0, and an unknown id, at -1.
    return reportInList(index > 0 && moveOverlayLayer(id, index - 1), "move_up");
}

bool OverlayZeruzezera::moveOverlayDown(int id) {
    const int index = view_.layerIndexOf(id);
    // An unknown id passes the first test with its -1 if there are overlays, and is then refused
    // by moveOverlayLayer.
    return reportInList(index < itemCount() - 1 && moveOverlayLayer(id, index + 1), "move_down");
}

bool OverlayZeruzezera::moveOverlayToTop(int id) {
    return reportInList(moveOverlayLayer(id, 0), "top");
}

bool OverlayZeruzezera::moveOverlayToBottom(int id) {
    return reportInList(moveOverlayLayer(id, itemCount() - 1), "bottom");
}

bool OverlayZeruzezera::bringOverlayToFront(int id) {
    return reportOnPreview(moveOverlayLayer(id, 0), id, "bring_to_front");
}

bool OverlayZeruzezera::sendOverlayToBack(int id) {
    return reportOnPreview(moveOverlayLayer(id, itemCount() - 1), id, "send_to_back");
}

// Usage events

void OverlayZeruzezera::reportPreviewManagement(int id, const QString& action_type) {
    // The kind is looked up by id, so the overlay must still exist when the event is reported;
    // otherwise there is none.
    if (const auto item = view_.itemById(id)) reports_.reportByType(item->type, action_type);
}

bool OverlayZeruzezera::reportInList(bool done, const char* action) const {
    // The edit has already run as the argument of this call. Its result is passed through, so a
    // caller can return it in one statement.
    if (done) reports_.material(action);
    return done;
}

bool OverlayZeruzezera::reportOnPreview(bool done, int id, const char* action) {
    if (done) reportPreviewManagement(id, action);
    return done;
}

/// The event of a camera's connection tells these.
void OverlayZeruzezera::provideUsage() const {
    EventTracker& events = *EventTracker::instance();
    events.Provide("sticker_count", itemCount());
    events.Provide("sticker_switch", isEnabled() ? "on" : "off");
    events.Provide("sticker_type", overlayTypesForReport(scene_.items()));
}

}  // namespace Webcam

#include "moc_overlay_zeruzezera.cpp"
