#pragma once

#include <QColor>
#include <QHash>

#include "desktop/overlays/model/overlay_item_model.h"

namespace Webcam {

/// What the views read of the overlays: whether they are on, which one is selected, and all about that one.
/// Nothing of the items is kept here, so nothing can be stale. QML knows it as "OverlayViewModel".
class OverlayViewModel : public QObject {
    Q_OBJECT
    Q_PROPERTY(bool enabled READ enabled NOTIFY enabledChanged)
    /// The preview's format allows overlays.
    Q_PROPERTY(bool overlayAvailable READ overlayAvailable NOTIFY overlayAvailableChanged)
    Q_PROPERTY(int selectedId READ selectedId NOTIFY selectedIdChanged)
    /// An OverlayKind, or 0.
    Q_PROPERTY(int selectedType READ selectedType NOTIFY selectedItemChanged)
    /// The place among the layers, 0 being the topmost.
    Q_PROPERTY(int selectedIndex READ selectedIndex NOTIFY selectedIndexChanged)
    Q_PROPERTY(int overlayCount READ itemCount NOTIFY overlayCountChanged)
    /// The user is busy in the list of overlays, and the toolbars keep out of the way.
    Q_PROPERTY(bool overlayListEditing READ overlayListEditing WRITE setOverlayListEditing NOTIFY
                   overlayListEditingChanged)

    Q_PROPERTY(bool selectedLocked READ selectedLocked NOTIFY selectedItemChanged)
    Q_PROPERTY(QString selectedContent READ selectedContent NOTIFY selectedItemChanged)
    Q_PROPERTY(QString selectedFontPath READ selectedFontPath NOTIFY selectedItemChanged)
    Q_PROPERTY(QString selectedFontFamily READ selectedFontFamily NOTIFY selectedItemChanged)
    Q_PROPERTY(int selectedFontSize READ selectedFontSize NOTIFY selectedItemChanged)
    Q_PROPERTY(bool selectedBold READ selectedBold NOTIFY selectedItemChanged)
    Q_PROPERTY(bool selectedItalic READ selectedItalic NOTIFY selectedItemChanged)
    Q_PROPERTY(bool selectedUnderline READ selectedUnderline NOTIFY selectedItemChanged)
    Q_PROPERTY(QColor selectedTextColor READ selectedTextColor NOTIFY selectedItemChanged)
    Q_PROPERTY(bool selectedVisible READ selectedVisible NOTIFY selectedItemChanged)
    Q_PROPERTY(bool selectedMirrorH READ selectedMirrorH NOTIFY selectedItemChanged)
    Q_PROPERTY(bool selectedMirrorV READ selectedMirrorV NOTIFY selectedItemChanged)
    Q_PROPERTY(bool selectedOverlayPaused READ selectedOverlayPaused NOTIFY selectedItemChanged)
    Q_PROPERTY(bool selectedOverlayLoop READ selectedOverlayLoop NOTIFY selectedItemChanged)
    Q_PROPERTY(bool selectedOverlayFinished READ selectedOverlayFinished NOTIFY selectedItemChanged)

    // No view reads these; their names are kept.
    Q_PROPERTY(Webcam::OverlayItemModel* itemModel READ itemModel CONSTANT)
    Q_PROPERTY(int itemCount READ itemCount NOTIFY itemCountChanged)
    Q_PROPERTY(QString storagePath READ storagePath NOTIFY storagePathChanged)
    Q_PROPERTY(double selectedCenterX READ selectedCenterX NOTIFY selectedItemChanged)
    Q_PROPERTY(double selectedCenterY READ selectedCenterY NOTIFY selectedItemChanged)
    Q_PROPERTY(double selectedWidth READ selectedWidth NOTIFY selectedItemChanged)
    Q_PROPERTY(double selectedHeight READ selectedHeight NOTIFY selectedItemChanged)
    Q_PROPERTY(double selectedScale READ selectedScale NOTIFY selectedItemChanged)
    Q_PROPERTY(double selectedOpacity READ selectedOpacity NOTIFY selectedItemChanged)

public:
    /// By id: whether a video has played to its end, as the service told it last.
    using FinishedStatus = QHash<int, bool>;

    explicit OverlayViewModel(OverlayItemModel& items);

    [[nodiscard]] OverlayItemModel* itemModel() const { return &items_; }
    [[nodiscard]] int itemCount() const { return items_.rowCount(); }
    [[nodiscard]] QString storagePath() const { return items_.storagePath(); }
    [[nodiscard]] std::optional<OverlayItemData> itemById(int id) const;
    /// The model's rows with the topmost first.
    [[nodiscard]] std::vector<int> sortedRows() const;
    /// -1 when no item has this id.
    [[nodiscard]] int layerIndexOf(int id) const;

    [[nodiscard]] bool enabled() const { return enabled_; }
    void setEnabled(bool enabled);
    [[nodiscard]] bool overlayAvailable() const { return overlayAvailable_; }
    void setOverlayAvailable(bool available);
    [[nodiscard]] bool overlayListEditing() const { return overlayListEditing_; }
    void setOverlayListEditing(bool editing);

    [[nodiscard]] bool finishedById(int id) const { return finished_.value(id); }
    [[nodiscard]] const FinishedStatus& finishedStatus() const { return finished_; }
    void setFinishedStatus(const FinishedStatus& finished);

    [[nodiscard]] std::optional<OverlayItemData> selectedItem() const { return itemById(selectedId_); }
    [[nodiscard]] int selectedId() const { return selected().id; }
    void setSelectedId(int id);
    [[nodiscard]] int selectedType() const { return selectedItem() ? selected().type : 0; }
    [[nodiscard]] int selectedIndex() const { return layerIndexOf(selectedId_); }
    [[nodiscard]] bool selectedLocked() const { return selected().locked; }
    [[nodiscard]] QString selectedContent() const { return selectedText().content; }
    [[nodiscard]] double selectedCenterX() const { return selected().x; }
    [[nodiscard]] double selectedCenterY() const { return selected().y; }
    [[nodiscard]] double selectedWidth() const { return selected().width; }
    [[nodiscard]] double selectedHeight() const { return selected().height; }
    [[nodiscard]] double selectedScale() const { return selected().scale > 0 ? selected().scale : 1; }
    [[nodiscard]] QString selectedFontPath() const { return selectedText().fontPath; }
    [[nodiscard]] QString selectedFontFamily() const;
    [[nodiscard]] int selectedFontSize() const { return selectedText().wholeFontSize(); }
    [[nodiscard]] bool selectedBold() const;
    [[nodiscard]] bool selectedItalic() const;
    [[nodiscard]] bool selectedUnderline() const;
    [[nodiscard]] QColor selectedTextColor() const;
    [[nodiscard]] double selectedOpacity() const;
    [[nodiscard]] bool selectedVisible() const { return selected().visible; }
    [[nodiscard]] bool selectedMirrorH() const { return selected().mirrorH; }
    [[nodiscard]] bool selectedMirrorV() const { return selected().mirrorV; }
    [[nodiscard]] bool selectedOverlayPaused() const { return selected().isVideo() && selected().paused; }
    [[nodiscard]] bool selectedOverlayLoop() const { return selected().isVideo() && !selected().noLoop; }
    [[nodiscard]] bool selectedOverlayFinished() const {
        return selected().isVideo() && finishedById(selectedId_);
    }

signals:
    void enabledChanged();
    void overlayAvailableChanged();
    void selectedIdChanged();
    void selectedIndexChanged();
    void overlayCountChanged();
    void itemCountChanged();
    void storagePathChanged();
    void selectedItemChanged();
    void overlayListEditingChanged();

private:
    // Without such a selection, an item with the values that the views show then.
    [[nodiscard]] OverlayItemData selected() const;
    [[nodiscard]] OverlayItemData selectedText() const;

    void notifyItems();
    void notifySelection();
    void notifySelectionMoved();

    OverlayItemModel& items_;
    bool enabled_ = false;
    bool overlayAvailable_ = true;
    bool overlayListEditing_ = false;
    int selectedId_ = kNoOverlay;  ///< It may name an item that isn't there.
    FinishedStatus finished_;
};

}  // namespace Webcam
