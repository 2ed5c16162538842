/*
 * Answers the views' questions about the overlays by looking the selected id up in the item model
 * at each read, and tells them when to read again. A change of the model's rows or data enters a
 * chain, from notifyItems through notifySelection to notifySelectionMoved, each step emitting
 * signals of its own. The setters emit only when a value really changes, apart from
 * setFinishedStatus.
 */
#include "desktop/overlays/model/overlay_view_model.h"

#include <numeric>

#include "desktop/overlays/content/overlay_fonts.h"
#include "desktop/overlays/content/overlay_helper.h"
#include "media/text/font.h"

namespace Webcam {
namespace {

OverlayItemData nothingSelected() {
    return {
        .id = kNoOverlay, .x = 0.5, .y = 0.5, .visible = false, .fontSize = OverlayItemData::kUsualFontSize};
}

media::TextStyle styleOf(const OverlayItemData& item) {
    return media::TextStyle::fromOverlayFontStyle(item.fontStyle);
}

}  // namespace

OverlayViewModel::OverlayViewModel(OverlayItemModel& items) : items_(items) {
    connect(&items, &OverlayItemModel::modelReset, this, &OverlayViewModel::notifyItems);
    connect(&items, &OverlayItemModel::rowsInserted, this, &OverlayViewModel::notifyItems);
    connect(&items, &OverlayItemModel::rowsRemoved, this, &OverlayViewModel::notifyItems);
    connect(&items, &OverlayItemModel::dataChanged, this, &OverlayViewModel::notifyItems);
    connect(&items, &OverlayItemModel::storagePathChanged, this, &OverlayViewModel::storagePathChanged);
    connect(&items, &OverlayItemModel::sceneLoaded, this, &OverlayViewModel::setSelectedId);
}

std::optional<OverlayItemData> OverlayViewModel::itemById(int id) const {
    // Ids start at 1, so anything lower means no overlay and needs no search.
    const int row = id > 0 ? items_.findRow(id) : -1;
    return row < 0 ? std::nullopt : std::optional(items_.itemAt(row));
}

std::vector<int> OverlayViewModel::sortedRows() const {
    std::vector<int> rows(itemCount());
    std::iota(rows.begin(), rows.end(), 0);
    // The projection returns a reference, since each comparison would otherwise copy whole items.
    std::ranges::sort(
        rows, liesAbove, [this](int row) -> auto& { return items_.items()[row]; });
    return rows;
}

int OverlayViewModel::layerIndexOf(int id) const {
    const std::vector<int> rows = sortedRows();
    // An unknown id gives row -1, which is in no list. With the rows 2, 0, 1 from the top, the
    // item in row 0 has index 1.
    const auto found = std::ranges::find(rows, items_.findRow(id));
    return found == rows.end() ? -1 : static_cast<int>(found - rows.begin());
}

void OverlayViewModel::setEnabled(bool enabled) {
    if (std::exchange(enabled_, enabled) != enabled) emit enabledChanged();
}

void OverlayViewModel::setOverlayAvailable(bool available) {
    if (std::exchange(overlayAvailable_, available) != available) emit overlayAvailableChanged();
}

void OverlayViewModel::setOverlayListEditing(bool editing) {
    if (std::exchange(overlayListEditing_, editing) != editing) emit overlayListEditingChanged();
}

void OverlayViewModel::setFinishedStatus(const FinishedStatus& finished) {
    finished_ = finished;
    notifySelectionMoved();
}

void OverlayViewModel::setSelectedId(int id) {
    // The id is kept even if no item has it; selectedId() then reads as kNoOverlay.
    if (std::exchange(selectedId_, id) != id) notifySelection();
}

OverlayItemData OverlayViewModel::selected() const {
    return selectedItem().value_or(nothingSelected());
}

OverlayItemData OverlayViewModel::selectedText() const {
    const OverlayItemData item = selected();
    // Keeps a picture's file path from being read as the content of a text.
    return item.isText() ? item : nothingSelected();
}

QString OverlayViewModel::selectedFontFamily() const {
    return fontFamilyOfPath(selectedFontPath());
}

bool OverlayViewModel::selectedBold() const {
    return styleOf(selectedText()).bold;
}

bool OverlayViewModel::selectedItalic() const {
    return styleOf(selectedText()).italic;
}

bool OverlayViewModel::selectedUnderline() const {
    return styleOf(selectedText()).underline;
}

QColor OverlayViewModel::selectedTextColor() const {
    // A colour name that Qt can't parse gives an invalid QColor, which is shown as white.
    const QColor color(selectedText().fontColor);
    return color.isValid() ? color : QColor(Qt::white);
}

double OverlayViewModel::selectedOpacity() const {
    return clampUnit(selected().opacity);
}

void OverlayViewModel::notifyItems() {
    emit overlayCountChanged();
    emit itemCountChanged();
    // Removing the selected item changes what selectedId() reads, though selectedId_ stays, so the
    // selection is announced too.
    notifySelection();
}

void OverlayViewModel::notifySelection() {
    emit selectedIdChanged();
    notifySelectionMoved();
}

void OverlayViewModel::notifySelectionMoved() {
    emit selectedIndexChanged();
    emit selectedItemChanged();
}

}  // namespace Webcam

#include "moc_overlay_view_model.cpp"
