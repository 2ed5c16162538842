/*
 * Holds the areas being edited and tells the views of each change to them. An edit changes items_
 * and empties unedited_, which decides whether ToCameraRecords() returns the loaded records or
 * builds new ones from the rows. The place on the panorama is stored in each row, so it is
 * computed again when the area, the form or the map changes. The place in the live picture is
 * computed from angles_ whenever it is read.
 */
#include "desktop/areas/forbidden/track_forbidden_area_model.h"

#include "desktop/areas/forbidden/area_places.h"

namespace Webcam {

int TrackFirboiddenAreaModel::rowCount(const QModelIndex& parent) const {
    return parent.isValid() ? 0 : areaCount();
}

QVariant TrackFirboiddenAreaModel::data(const QModelIndex& index, int role) const {
    if (!checkIndex(index, CheckIndexOption::IndexIsValid)) return {};
    const ForbiddenAreaItem& item = items_[static_cast<std::size_t>(index.row())];
    switch (role) {
        case Id:
            return item.area.id();
        case PreviewRect:
            return item.area.rectIn(previewSize());
        case PreviewRectSecond:
            return ComputeSecondRect(item.area, angles_, form_);
        case PanoRect:
            return item.panoRect;
        case Working:
            return item.area.working();
        case Selected:
            return item.selected;
        case PanoVisible:
            return !item.panoRect.isEmpty();
        default:
            return {};
    }
}

QHash<int, QByteArray> TrackFirboiddenAreaModel::roleNames() const {
    return {{Id, "id"},
            {PreviewRect, "previewRect"},
            {PreviewRectSecond, "previewRectSecond"},
            {PanoRect, "panoRect"},
            {Working, "working"},
            {Selected, "selected"},
            {PanoVisible, "panoVisible"}};
}

QSize TrackFirboiddenAreaModel::previewSize() const {
    return previewSizeFor(form_);
}

// The camera's records

void TrackFirboiddenAreaModel::LoadFromCamera(const Records& records) {
    beginResetModel();
    items_.clear();
    for (const uvc::UVCForbiddenArea& record : records) {
        const ForbiddenArea area(record);
        // An empty slot has no width or no height. Areas beyond kMost get no row either.
        if (!area.rect().isEmpty() && areaCount() < ForbiddenArea::kMost) items_.push_back(itemOf(area));
    }
    // Keeps the skipped records too, so that an unedited list goes back whole.
    unedited_ = records;
    endResetModel();
}

TrackFirboiddenAreaModel::Records TrackFirboiddenAreaModel::ToCameraRecords() const {
    if (unedited_) return *unedited_;
    // After an edit only the rows count: the camera's empty slots are left out.
    Records records;
    for (const ForbiddenAreaItem& item : items_)
        records.push_back(item.area.record());
    return records;
}

// Places

void TrackFirboiddenAreaModel::setForm(const PictureForm& form) {
    form_ = form;
    placeAll();
}

void TrackFirboiddenAreaModel::setMap(std::shared_ptr<PanoramaMap> map) {
    map_ = std::move(map);
    placeAll();
}

void TrackFirboiddenAreaModel::placeAll() {
    for (ForbiddenAreaItem& item : items_)
        item.panoRect = PanoRectFromArea(item.area, form_, map_.get());
    tellAllChanged();
}

void TrackFirboiddenAreaModel::UpdateSecondRects(GimbalAngles angles) {
    // The exchange yields the former angles, so the views hear only of a real movement.
    if (std::exchange(angles_, angles) != angles) tellAllChanged({PreviewRectSecond});
}

TrackFirboiddenAreaModel::ForbiddenAreaItem TrackFirboiddenAreaModel::itemOf(
    const ForbiddenArea& area) const {
    return {.area = area, .panoRect = PanoRectFromArea(area, form_, map_.get())};
}

// Editing

std::optional<int> TrackFirboiddenAreaModel::AddArea(QRect rect, GimbalAngles angles) {
    // Cuts off what lies outside: in a preview 530 wide, x = 500 with a width of 60 keeps a width
    // of 30. place() needs a rectangle inside the picture.
    rect &= QRect({}, previewSize());
    if (rect.isEmpty() || areaCount() == ForbiddenArea::kMost) return std::nullopt;
    // Takes the lowest free id: beside 1, 2 and 4 the new area becomes 3.
    int id = 1;
    while (find(id))
        ++id;
    ForbiddenArea area(id);
    area.place(rect, previewSize(), angles);
    // With these angles as the current ones, the new row's second rectangle starts exactly where
    // it was drawn.
    UpdateSecondRects(angles);
    beginInsertRows({}, areaCount(), areaCount());
    items_.push_back(itemOf(area));
    unedited_.reset();
    endInsertRows();
    return id;
}

void TrackFirboiddenAreaModel::UpdateArea(int id, QRect rect, GimbalAngles angles) {
    // The gimbal looks there even if the edit itself is dropped below, so this comes first.
    UpdateSecondRects(angles);
    rect &= QRect({}, previewSize());
    ForbiddenAreaItem* const item = find(id);
    if (!item || rect.isEmpty()) return;
    item->area.place(rect, previewSize(), angles);
    item->panoRect = PanoRectFromArea(item->area, form_, map_.get());
    unedited_.reset();
    tellChanged(*item);
}

void TrackFirboiddenAreaModel::DeleteArea(int id) {
    const ForbiddenAreaItem* const item = find(id);
    if (!item) return;
    // The row must be known before the erasure, as it is worked out from the item's address.
    const int row = rowOf(*item);
    beginRemoveRows({}, row, row);
    items_.erase(items_.begin() + row);
    unedited_.reset();
    endRemoveRows();
}

void TrackFirboiddenAreaModel::ClearAreas() {
    beginResetModel();
    items_.clear();
    unedited_.reset();
    endResetModel();
}

void TrackFirboiddenAreaModel::SetWorking(int id, bool working) {
    ForbiddenAreaItem* const item = find(id);
    if (!item) return;
    item->area.setWorking(working);
    unedited_.reset();
    tellChanged(*item);
}

std::optional<GimbalAngles> TrackFirboiddenAreaModel::SelectArea(int id) {
    ForbiddenAreaItem* const item = find(id);
    if (!item) return std::nullopt;
    // Selection isn't part of the camera's record, so unedited_ stays.
    item->selected = true;
    tellChanged(*item);
    return item->area.angles();
}

// Rows

TrackFirboiddenAreaModel::ForbiddenAreaItem* TrackFirboiddenAreaModel::find(int id) {
    const auto found = std::ranges::find(items_, id, [](const auto& item) { return item.area.id(); });
    return found == items_.end() ? nullptr : &*found;
}

// The item must be an element of items_ itself, not a copy, since its row is its distance from the
// first element.
int TrackFirboiddenAreaModel::rowOf(const ForbiddenAreaItem& item) const {
    return static_cast<int>(&item - items_.data());
}

void TrackFirboiddenAreaModel::tellChanged(const ForbiddenAreaItem& item) {
    emit dataChanged(index(rowOf(item)), index(rowOf(item)));
}

void TrackFirboiddenAreaModel::tellAllChanged(const QList<int>& roles) {
    // Without rows there is no first or last index to name.
    if (!items_.empty()) emit dataChanged(index(0), index(areaCount() - 1), roles);
}

}  // namespace Webcam

#include "moc_track_forbidden_area_model.cpp"
