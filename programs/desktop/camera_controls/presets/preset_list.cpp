/*
 * Keeps the presets in a vector whose order is the row order, and finds them by id with linear
 * searches. The protected methods are the only ones that change it, and they wrap each change of
 * rows in the begin and end calls that Qt requires. Signals go out after the change, so listeners
 * already read the new state. References and iterators into the vector don't survive an insertion
 * or removal.
 */
#include "desktop/camera_controls/presets/preset_list.h"

#include <QDateTime>
#include <QFileInfo>
#include <QUrl>
#include <algorithm>

namespace Webcam {
namespace {

/// Earlier versions named presets "Position 3". A name that isn't a number counts as 0.
int numberIn(const QString& name) {
    // "Position 3" splits into an empty part and "3", which gives 3. "7" has no second part, so
    // the whole name is used and gives 7. "Desk" gives 0.
    return name.split(PresetList::tr("Position ")).value(1, name).toInt();
}

/// The fragment lets a view load a picture anew that has changed under its name. While there is no picture,
/// the tile stays empty.
QUrl sourceOf(const QString& thumbnail) {
    // These have no file on disk whose time could be read, so they get no fragment.
    if (thumbnail.isEmpty() || thumbnail.startsWith("qrc:")) return QUrl(thumbnail);
    QUrl source = QUrl::fromLocalFile(thumbnail);
    source.setFragment(QString::number(QFileInfo(thumbnail).lastModified().toMSecsSinceEpoch()));
    return source;
}

}  // namespace

int PresetList::rowCount(const QModelIndex& parent) const {
    // Qt asks lists for children as it does trees; a row has none.
    return parent.isValid() ? 0 : static_cast<int>(presets_.size());
}

QVariant PresetList::data(const QModelIndex& index, int role) const {
    if (!index.isValid() || index.row() >= rowCount()) return kNone;
    const PresetSceneInfo& preset = presets_[index.row()];
    switch (role) {
        case Id:
            return preset.id;
        case Selected:
            return preset.selected;
        case Visible:
            return preset.visible;
        case Renamed:
            return preset.renamed;
        case Valid:
            return preset.valid;
        case Source:
            return sourceOf(preset.thumbnail);
        case CreateTime:
            return qint64{preset.create_time};
        case Default:
            return preset.is_default;
        // Name ends here, and so does any role that isn't listed, such as Qt::DisplayRole.
        default:
            return preset.name;
    }
}

QHash<int, QByteArray> PresetList::roleNames() const {
    return {{Id, "dataId"},           {Name, "dataName"},       {Selected, "dataSelected"},
            {Visible, "dataVisible"}, {Renamed, "dataRenamed"}, {Valid, "dataValid"},
            {Source, "dataSource"},   {Default, "dataDefault"}};
}

const PresetSceneInfo& PresetList::itemById(int id) const {
    // Static, so that the returned reference stays valid after the call.
    static const PresetSceneInfo empty;
    const auto found = std::ranges::find(presets_, id, &PresetSceneInfo::id);
    return found == presets_.end() ? empty : *found;
}

int PresetList::presetIdAtDisplayIndex(int displayIndex) const {
    if (displayIndex < 0 || displayIndex >= rowCount()) return kNone;
    // Sorts a copy, since the rows must keep their order. Creation times 30, 10 and 20 make
    // display index 0 the second row; equal times keep the row order.
    std::vector<PresetSceneInfo> byAge = presets_;
    std::ranges::stable_sort(byAge, {}, &PresetSceneInfo::create_time);
    return byAge[displayIndex].id;
}

int PresetList::nextDefaultNameNumber() const {
    std::vector<int> numbers;
    for (const PresetSceneInfo& preset : presets_)
        numbers.push_back(numberIn(preset.name));
    std::ranges::sort(numbers);
    int next = 1;
    // Names 1, 2 and 4 raise `next` to 3, where 4 stops the loop. Every number passed is below
    // `next` and the rest are above it, so no preset has the result, even with duplicates or zeros
    // among the names.
    for (const int number : numbers) {
        if (next < number) break;
        ++next;
    }
    return next;
}

int PresetList::getSelectId() const {
    const auto found = std::ranges::find_if(presets_, &PresetSceneInfo::selected);
    return found == presets_.end() ? kNone : found->id;
}

bool PresetList::isFilterEqual(int pre_index, int index) const {
    const PresetSceneInfo& one = itemById(pre_index);
    const PresetSceneInfo& other = itemById(index);
    // Unknown ids give the empty record, so they never count as equal.
    return one.valid && other.valid && one.image_filter_mode == other.image_filter_mode;
}

std::optional<int> PresetList::freeId() const {
    // Ids 0, 1 and 3 give 2. This needs the empty record's id to lie outside 0 to kMost - 1, or a
    // gap would look taken.
    for (int id = 0; id < kMost; ++id)
        if (itemById(id).id != id) return id;
    return std::nullopt;
}

int PresetList::lastWith(bool PresetSceneInfo::*flag) const {
    const auto found = std::find_if(presets_.rbegin(), presets_.rend(), std::mem_fn(flag));
    return found == presets_.rend() ? kNone : found->id;
}

/// Rows that stay where they are keep their tiles, also when their presets have changed.
void PresetList::replaceAll(std::vector<PresetSceneInfo> presets) {
    // The same ids in another order are not the same rows, and cause a reset.
    const bool sameRows =
        std::ranges::equal(presets_, presets, {}, &PresetSceneInfo::id, &PresetSceneInfo::id);
    if (!sameRows) beginResetModel();
    presets_ = std::move(presets);
    if (!sameRows) {
        endResetModel();
    } else if (!presets_.empty()) {
        emit dataChanged(index(0), index(rowCount() - 1));
    }
    emit toUpdateModel();
    emit presetSceneCountChanged();
}

void PresetList::put(const PresetSceneInfo& preset) {
    const auto place = std::ranges::find(presets_, preset.id, &PresetSceneInfo::id);
    // Taken before push_back() invalidates `place`. For a new preset it equals the old size, which
    // is the row it will get.
    const int row = static_cast<int>(place - presets_.begin());
    if (place == presets_.end()) {
        beginInsertRows({}, row, row);
        presets_.push_back(preset);
        endInsertRows();
        emit presetSceneCountChanged();
    } else {
        *place = preset;
        emit dataChanged(index(row), index(row));
    }
    emit toUpdateModel();
}

void PresetList::remove(int id) {
    const auto place = std::ranges::find(presets_, id, &PresetSceneInfo::id);
    // An unknown id is ignored without any signal.
    if (place == presets_.end()) return;
    const int row = static_cast<int>(place - presets_.begin());
    beginRemoveRows({}, row, row);
    presets_.erase(place);
    endRemoveRows();
    emit toUpdateModel();
    emit presetSceneCountChanged();
}

// An id that no preset has, such as kNone, clears the flag everywhere. toUpdateModel() stays
// silent, so views learn of this only through dataChanged().
void PresetList::markOnly(int id, bool PresetSceneInfo::*flag, Role role) {
    for (PresetSceneInfo& preset : presets_)
        preset.*flag = preset.id == id;
    if (!presets_.empty()) emit dataChanged(index(0), index(rowCount() - 1), {role});
}

}  // namespace Webcam

#include "moc_preset_list.cpp"
