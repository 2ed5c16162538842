/*
 * Turns mouse gestures and toolbar input into changes of the overlays. press() takes a copy of the
 * item and starts a gesture, drag() moves it on and sends its state at intervals, and release()
 * sends the final state and closes the interactive session. Changes go out through overlays_ and
 * come back through the view model's signal, which refreshes selected_; the gesture works from
 * held_, the item as it was when pressed. Positions and sizes are exchanged as fractions of the
 * picture, so most operations need a picture that isn't empty.
 */
#include "desktop/overlays/editor/overlay_editor.h"

#include "desktop/overlays/content/overlay_fonts.h"
#include "desktop/overlays/overlay_zeruzezera.h"

namespace Webcam {
namespace {

using namespace std::chrono_literals;
using Kind = OverlayGesture::Kind;

// During a drag at most some 50 updates a second go out.
constexpr auto kSyncInterval = 20ms;
/// A text may be this many times as wide, or as high, as the picture.
constexpr double kMaxTextOverlayFrameMultiple = 2;

Kind kindOf(OverlayEditor::Grip grip) {
    return grip == OverlayEditor::Body     ? Kind::Move
           : grip == OverlayEditor::Corner ? Kind::Resize
                                           : Kind::Rotate;
}

const char* usageActionOf(Kind kind) {
    return kind == Kind::Move ? "move" : kind == Kind::Resize ? "scale" : "rotate";
}

}  // namespace

OverlayEditor::OverlayEditor(OverlayZeruzezera& overlays)
    : overlays_(overlays), view_(*overlays.viewModel()) {
    sync_.setSingleShot(true);
    sync_.setTimerType(Qt::PreciseTimer);
    sync_.setInterval(kSyncInterval);
    // The gesture is there whenever this fires, because release() empties gesture_ and stops the
    // timer in one go.
    sync_.callOnTimeout(this, [this] { sendGesture(*gesture_, Sending::OnTheWay); });
    connect(&view_, &OverlayViewModel::selectedItemChanged, this, &OverlayEditor::onSelectedItemChanged);
    connect(view_.itemModel(), &OverlayItemModel::rowsInserted, this,
            [this](const QModelIndex&, int row) { measureNewText(row); });
    // In another scene the id means another overlay, which the end of a gesture must not move.
    connect(view_.itemModel(), &OverlayItemModel::modelAboutToBeReset, this,
            [this] { held_.id = kNoOverlay; });
}

void OverlayEditor::setPicture(QSizeF size) {
    if (size == picture_) return;
    // Must come before the new size is stored: the gesture's frame was measured in the old
    // picture, and its end is divided by picture_.
    release();
    picture_ = size;
    overlays_.setOverlayCanvasSize(size.width(), size.height());
    emit pictureChanged();
    emit selectionChanged();
}

int OverlayEditor::selectedRotation() const {
    return signedRotation(selected_.rotation);
}

QRectF OverlayEditor::selectionExtent() const {
    return overlayUtils::selectionExtent(selected_, picture_);
}

QVariantList OverlayEditor::fontCatalog() const {
    return overlayFontCatalog();
}

// Divides by the picture's size, so that mustn't be empty. press() and keepTextVisible() turn an
// empty one away, and setPicture() ends a running gesture before it changes the size.
QPointF OverlayEditor::centreAsFraction(const overlayUtils::Frame& frame) const {
    return {frame.box.center().x() / picture_.width(), frame.box.center().y() / picture_.height()};
}

// The mouse

void OverlayEditor::press(int id, Grip grip, QPointF pointer) {
    // Ends a gesture that is still running. The item is looked up afterwards, so that it includes
    // what that gesture's final update changed.
    release();
    const std::optional<OverlayItemData> item = view_.itemById(id);
    if (!item || item->locked || !view_.overlayAvailable() || picture_.isEmpty()) return;
    overlays_.beginInteractiveSession();
    // Selecting comes before the gesture exists, because the change of selection may call
    // release(), which would end a gesture that had already begun.
    if (id != view_.selectedId()) overlays_.selectOverlay(id);
    held_ = *item;
    gesture_.emplace(OverlayGesture::Start{
        .kind = kindOf(grip),
        .frame = overlayUtils::restFrame(held_, picture_),
        .pointer = pointer,
        .picture = picture_,
        .largestFrame = picture_ * (held_.isText() ? kMaxTextOverlayFrameMultiple : 1)});
    emit heldFrameChanged();
    emit heldIdChanged();
}

void OverlayEditor::drag(QPointF pointer) {
    if (!gesture_) return;
    gesture_->follow(pointer, std::chrono::steady_clock::now());
    emit heldFrameChanged();
    // A running timer isn't restarted, since that would put off the update for as long as the
    // pointer keeps moving. When it fires it sends the latest state, and the moves in between are
    // merged.
    if (gesture_->changedAnything() && !sync_.isActive()) sync_.start();
}

void OverlayEditor::release() {
    // Emptied before anything is sent: the updates below can lead back here through
    // onSelectedItemChanged(), and that inner call then finds nothing to end.
    const std::optional<OverlayGesture> ended = std::exchange(gesture_, std::nullopt);
    if (!ended) return;
    sync_.stop();
    // A mere click sends no change and reports no action, but its session is still closed.
    if (ended->changedAnything()) {
        sendGesture(*ended, Sending::Final);
        overlays_.reportPreviewManagement(held_.id, usageActionOf(ended->kind()));
    }
    overlays_.endInteractiveSession();
    emit heldIdChanged();
}

// Works from the item as pressed and not from its present state, so repeated updates don't add up:
// a width of 0.2 at a scale of 1.5 is sent as 0.3 each time.
void OverlayEditor::sendGesture(const OverlayGesture& gesture, Sending sending) {
    const QPointF centre = centreAsFraction(gesture.frame());
    const double scale = gesture.scale();
    const double rotation = gesture.frame().rotation;
    if (held_.isText()) {
        // Only the end of a resize commits; a text that was moved or turned is sent without it
        // even at the end.
        const bool commit = sending == Sending::Final && gesture.kind() == Kind::Resize;
        overlays_.updateOverlayTransform(held_.id, centre.x(), centre.y(), scale, rotation, commit,
                                         picture_.width(), picture_.height());
        return;
    }
    // Not the frame's size: the frame of a thin banner is higher than the banner, whose shape must stay.
    overlays_.updateOverlayPosition(held_.id, centre.x(), centre.y());
    overlays_.updateOverlaySize(held_.id, held_.width * scale, held_.height * scale);
    overlays_.updateOverlayRotation(held_.id, rotation);
}

// What follows from other changes

void OverlayEditor::onSelectedItemChanged() {
    // Without a selection this is a default item, so selected_ can be read at any time.
    const OverlayItemData before = std::exchange(selected_, view_.selectedItem().value_or(OverlayItemData()));
    emit selectionChanged();
    // A gesture ends when its overlay is hidden or no longer the selected one. Without a gesture
    // the call does nothing.
    if (selected_.id != held_.id || !selected_.visible) release();
    // The ids are compared so that selecting another overlay of a different size isn't taken for a
    // resize.
    const bool resized =
        before.id == selected_.id && (before.width != selected_.width || before.height != selected_.height);
    // Put off to the event loop, so the position isn't changed from within the signal that reports
    // the size.
    if (resized && selected_.isText()) QTimer::singleShot(0, this, &OverlayEditor::keepTextVisible);
}

void OverlayEditor::measureNewText(int row) {
    const OverlayItemData item = view_.itemModel()->itemAt(row);
    if (!item.isText() || item.hasSize() || picture_.isEmpty()) return;
    // Waits until the insertion is over. The id is captured instead of the row, which may have
    // shifted by then.
    QTimer::singleShot(0, this, [this, id = item.id] {
        overlays_.refreshTextOverlaySize(id, picture_.width(), picture_.height());
    });
}

/// A text at the picture's edge may have shrunk out of it.
void OverlayEditor::keepTextVisible() {
    constexpr double kNoticeable = 0.5;
    // During a gesture the pointer decides the position, and a correction would work against it.
    if (gesture_ || !selected_.isText() || !selected_.visible || picture_.isEmpty()) return;
    const overlayUtils::Frame frame = overlayUtils::restFrame(selected_, picture_);
    const overlayUtils::Frame clamped = overlayUtils::clampRotatedRectToVisibleArea(frame, picture_);
    const QPointF shift = clamped.box.center() - frame.box.center();
    // Shifts under half a unit on both axes are left alone, so rounding alone doesn't cause a
    // write.
    if (std::abs(shift.x()) < kNoticeable && std::abs(shift.y()) < kNoticeable) return;
    const QPointF centre = centreAsFraction(clamped);
    overlays_.updateOverlayPosition(selected_.id, centre.x(), centre.y());
}

// The toolbars

void OverlayEditor::applyRotation(int degrees) {
    // Brings the toolbar's signed angle into the range from 0 to 359: -90 becomes 270, and both
    // -180 and 180 become 180. Input beyond the half turn is clamped, so 200 also gives 180.
    const int rotation = (std::clamp(degrees, -180, 180) + 360) % 360;
    if (overlays_.updateOverlayRotation(selected_.id, rotation))
        overlays_.reportPreviewManagement(selected_.id, "rotate");
}

void OverlayEditor::fitToPicture() {
    // Dividing both sides by the larger one keeps their ratio and makes the larger fill the
    // picture: 0.2 x 0.5 becomes 0.4 x 1. An item without a size fills it both ways. It is also
    // centred and set upright.
    const double larger = std::max(selected_.width, selected_.height);
    const QSizeF size =
        selected_.hasSize() ? QSizeF(selected_.width, selected_.height) / larger : QSizeF(1, 1);
    overlays_.beginInteractiveSession();
    overlays_.updateOverlayGeometry(selected_.id, 0.5, 0.5, size.width(), size.height(), 0);
    overlays_.endInteractiveSession();
    overlays_.reportPreviewManagement(selected_.id, "proportional_scale");
}

void OverlayEditor::applyStyle(const QVariantMap& style) {
    if (selected_.isText())
        overlays_.updateOverlayStyle(selected_.id, style, picture_.width(), picture_.height());
}

void OverlayEditor::applyFontSize(int size) {
    size = std::clamp(size, minOverlayFontSize(), maxOverlayFontSize());
    if (size != view_.selectedFontSize()) applyStyle({{"fontSize", size}});
}

// Returns the text that holds afterwards, which is the old one if the new text is refused. Whether
// a longer text fits is found by trying: it is written, the resulting size is looked at, and the
// old text is put back if that is too large. Text over the permitted length is cut and then
// handled like any other.
QString OverlayEditor::applyText(const QString& typed) {
    constexpr double kTolerance = 0.0001;
    const QString before = view_.selectedContent();
    const QString text = cutToContentLength(typed);
    if (text != typed) emit limitReached("overlay_max_chars_reached");
    if (text == before || !selected_.isText()) return before;

    // How far the larger side is over the limit, negative while there is room: 2.1 gives 0.1. It
    // reads selected_ at each call, so writeText() must have brought the new size back through
    // onSelectedItemChanged() before it is called again.
    const auto excess = [this] {
        return std::max(selected_.width, selected_.height) - kMaxTextOverlayFrameMultiple;
    };
    // A shorter text is accepted even above the limit, so the user can delete a way out. Any other
    // needs room left beforehand: at exactly 2 the excess is 0, and it is refused without a try.
    if (text.size() < before.size() || excess() < -kTolerance) {
        writeText(text);
        // Only a text that grew in length can be taken back; one of the same length stays,
        // whatever its new size.
        if (text.size() <= before.size() || excess() <= kTolerance) return text;
        writeText(before);
    }
    emit limitReached("overlay_text_size_limit_reached");
    return before;
}

void OverlayEditor::writeText(const QString& text) {
    overlays_.updateOverlayContent(selected_.id, text, picture_.width(), picture_.height());
}

}  // namespace Webcam

#include "moc_overlay_editor.cpp"
