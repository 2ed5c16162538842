#pragma once

#include <QTimer>
#include <QVariantList>

#include "desktop/overlays/content/overlay_names.h"
#include "desktop/overlays/editor/overlay_gesture.h"

namespace Webcam {

class OverlayViewModel;
class OverlayZeruzezera;

/// What the mouse on the preview, and the toolbars beside the selected overlay, do to the overlays. Points
/// are in pixels from the top left corner of the picture. QML knows this object as "OverlayEditor".
class OverlayEditor : public QObject {
    Q_OBJECT
    /// The picture's size on the screen; its view writes it.
    Q_PROPERTY(QSizeF picture READ picture WRITE setPicture NOTIFY pictureChanged)
    /// The overlay that the mouse holds, or -1. Its frame is `heldBox`, turned by `heldRotation`.
    Q_PROPERTY(int heldId READ heldId NOTIFY heldIdChanged)
    Q_PROPERTY(QRectF heldBox READ heldBox NOTIFY heldFrameChanged)
    Q_PROPERTY(double heldRotation READ heldRotation NOTIFY heldFrameChanged)
    /// In whole degrees from -180 to 180.
    Q_PROPERTY(int selectedRotation READ selectedRotation NOTIFY selectionChanged)
    Q_PROPERTY(QRectF selectionExtent READ selectionExtent NOTIFY selectionChanged)
    Q_PROPERTY(QVariantList fontCatalog READ fontCatalog CONSTANT)
    Q_PROPERTY(int minOverlayFontSize READ minOverlayFontSize CONSTANT)
    Q_PROPERTY(int maxOverlayFontSize READ maxOverlayFontSize CONSTANT)
    Q_PROPERTY(int maxOverlayContentLength READ maxOverlayContentLength CONSTANT)

public:
    /// Where a frame is grabbed.
    enum Grip { Body, Corner, RotateHandle };
    Q_ENUM(Grip)

    explicit OverlayEditor(OverlayZeruzezera& overlays);

    [[nodiscard]] QSizeF picture() const { return picture_; }
    void setPicture(QSizeF size);
    [[nodiscard]] int heldId() const { return gesture_ ? held_.id : kNoOverlay; }
    [[nodiscard]] QRectF heldBox() const { return gesture_ ? gesture_->frame().box : QRectF(); }
    [[nodiscard]] double heldRotation() const { return gesture_ ? gesture_->frame().rotation : 0; }
    [[nodiscard]] int selectedRotation() const;
    [[nodiscard]] QRectF selectionExtent() const;
    [[nodiscard]] QVariantList fontCatalog() const;
    [[nodiscard]] static int minOverlayFontSize() { return 10; }
    [[nodiscard]] static int maxOverlayFontSize() { return 1000; }
    [[nodiscard]] static int maxOverlayContentLength() { return kMaxOverlayContentLength; }

    // For bindings, which must name all that the result depends on: see overlay_utils.h.
    Q_INVOKABLE QRectF restBox(const QRectF& place, QSizeF picture) const {
        return overlayUtils::restBox(place, picture);
    }
    Q_INVOKABLE int signedRotation(double degrees) const {
        return qRound(overlayUtils::signedRotation(degrees));
    }
    Q_INVOKABLE QPointF placeToolbar(QSizeF toolbar, const QRectF& extent, const QRectF& host) const {
        return overlayUtils::placeToolbar(toolbar, extent, picture_, host);
    }

    // The mouse
    /// Selects the overlay and holds it, unless it is locked.
    Q_INVOKABLE void press(int id, Webcam::OverlayEditor::Grip grip, QPointF pointer);
    Q_INVOKABLE void drag(QPointF pointer);
    /// Does nothing when no overlay is held.
    Q_INVOKABLE void release();

    // The toolbars, for the selected overlay
    Q_INVOKABLE void applyRotation(int degrees);
    /// Upright, in the middle, and as large as the picture allows.
    Q_INVOKABLE void fitToPicture();
    Q_INVOKABLE void applyStyle(const QVariantMap& style);
    Q_INVOKABLE void applyFontSize(int size);
    /// Returns the text that the overlay has afterwards, which is another one when a limit was reached.
    Q_INVOKABLE QString applyText(const QString& typed);

signals:
    void pictureChanged();
    void heldIdChanged();
    void heldFrameChanged();
    void selectionChanged();
    /// `notice` is the key of the text that the user reads.
    void limitReached(const QString& notice);

private:
    enum class Sending { OnTheWay, Final };

    void sendGesture(const OverlayGesture& gesture, Sending sending);
    void onSelectedItemChanged();
    void measureNewText(int row);
    void keepTextVisible();
    void writeText(const QString& text);
    [[nodiscard]] QPointF centreAsFraction(const overlayUtils::Frame& frame) const;

    OverlayZeruzezera& overlays_;
    OverlayViewModel& view_;
    QSizeF picture_{0, 0};
    std::optional<OverlayGesture> gesture_;
    OverlayItemData held_;      ///< As it was at the press.
    OverlayItemData selected_;  ///< As it was seen last.
    QTimer sync_;               ///< Limits how often a gesture is sent.
};

}  // namespace Webcam
