#include "desktop/overlays/model/overlay_item_model.h"

#include <QFileInfo>
#include <limits>

#include "desktop/common/log.h"
#include "desktop/overlays/model/overlay_messages.h"
#include "foundation/files.h"
#include "foundation/text.h"
#include "vcam/overlay_scene_file.h"
#include "vcam/virtual_camera_message.pb.h"

namespace Webcam {
namespace {

using Item = OverlayItemData;

template <auto field>
QVariant valueOf(const Item& item) {
    return item.*field;
}

constexpr const char* kShapes[] = {"16_9", "9_16", "4_3", "3_4"};

struct Role {
    const char* name;
    QVariant (*value)(const Item&);
};

/// Numbered from Qt::UserRole.
constexpr Role kRoles[] = {
    {"overlayId", valueOf<&Item::id>},
    {"overlayType", [](const Item& item) { return QVariant(static_cast<int>(item.type)); }},
    {"overlayX", valueOf<&Item::x>},
    {"overlayY", valueOf<&Item::y>},
    {"overlayWidth", valueOf<&Item::width>},
    {"overlayHeight", valueOf<&Item::height>},
    {"overlayZIndex", valueOf<&Item::zIndex>},
    {"overlayRotation", valueOf<&Item::rotation>},
    {"overlayScale", valueOf<&Item::scale>},
    {"overlayOpacity", valueOf<&Item::opacity>},
    {"overlayLocked", valueOf<&Item::locked>},
    {"overlayVisible", valueOf<&Item::visible>},
    {"overlayMirrorH", valueOf<&Item::mirrorH>},
    {"overlayMirrorV", valueOf<&Item::mirrorV>},
    {"overlayPaused", valueOf<&Item::paused>},
    {"overlayNoLoop", valueOf<&Item::noLoop>},
    {"overlayName", valueOf<&Item::name>},
    {"overlayContent", valueOf<&Item::content>},
    {"overlayAnchorX", valueOf<&Item::anchorX>},
    {"overlayAnchorY", valueOf<&Item::anchorY>},
    {"overlayFontPath", valueOf<&Item::fontPath>},
    {"overlayFontSize", valueOf<&Item::fontSize>},
    {"overlayFontColor", valueOf<&Item::fontColor>},
    {"overlayFontStyle", valueOf<&Item::fontStyle>},
};

}  // namespace

int OverlayItemModel::rowCount(const QModelIndex& parent) const {
    return parent.isValid() ? 0 : static_cast<int>(items_.size());
}

QVariant OverlayItemModel::data(const QModelIndex& index, int role) const {
    if (!checkIndex(index, CheckIndexOption::IndexIsValid)) return {};
    const Item& item = items_[index.row()];
    if (role == Qt::DisplayRole) return item.name;
    const int number = role - Qt::UserRole;
    return number >= 0 && number < std::ssize(kRoles) ? kRoles[number].value(item) : QVariant();
}

QHash<int, QByteArray> OverlayItemModel::roleNames() const {
    QHash<int, QByteArray> names;
    for (int number = Qt::UserRole; const Role& role : kRoles)
        names.insert(number++, role.name);
    return names;
}

OverlayItemData OverlayItemModel::itemAt(int row) const {
    return row >= 0 && row < rowCount() ? items_[row] : Item();
}

int OverlayItemModel::findRow(int id) const {
    const auto found = std::ranges::find(items_, id, &Item::id);
    return found == items_.end() ? -1 : static_cast<int>(found - items_.begin());
}

void OverlayItemModel::reserveId(int id) {
    if (id < std::numeric_limits<int>::max()) nextId_ = std::max(nextId_, id + 1);
}

void OverlayItemModel::setItems(const OverlaySceneData& scene) {
    beginResetModel();
    items_ = scene.items;
    nextId_ = 1;
    for (const Item& item : items_)
        reserveId(item.id);
    endResetModel();
}

void OverlayItemModel::upsertItem(const OverlayItemData& item) {
    if (const int row = findRow(item.id); row >= 0) {
        items_[row] = item;
        return emit dataChanged(index(row), index(row));
    }
    beginInsertRows({}, rowCount(), rowCount());
    items_.push_back(item);
    reserveId(item.id);
    endInsertRows();
}

bool OverlayItemModel::removeItem(int id) {
    const int row = findRow(id);
    if (row < 0) return false;
    beginRemoveRows({}, row, row);
    items_.erase(items_.begin() + row);
    endRemoveRows();
    return true;
}

void OverlayItemModel::clearItems() {
    if (items_.empty()) return;
    beginRemoveRows({}, 0, rowCount() - 1);
    items_.clear();
    endRemoveRows();
}

// Scene files

void OverlayItemModel::setCamera(const QString& serial) {
    cameraKey_ = serial;
    if (serial.isEmpty()) {
        storagePath_.clear();
        emit storagePathChanged();
    } else {
        followStoragePath();
        LOG_I() << "buildStoragePath: " << storagePath_;
    }
    loadFromStorage();
}

void OverlayItemModel::setAspectRatio(const QString& word) {
    if (std::exchange(aspectRatio_, word) == word) return;
    followStoragePath();
    loadFromStorage();
}

void OverlayItemModel::followStoragePath() {
    const QString path = buildStoragePath(cameraKey_, aspectRatio_);
    if (std::exchange(storagePath_, path) != path) emit storagePathChanged();
}

bool OverlayItemModel::loadFromStorage() {
    const std::optional<OverlaySceneData> stored = deserializeFromFile(storagePath_);
    OverlaySceneData scene = stored.value_or(OverlaySceneData());
    const std::size_t storedItems = scene.items.size();
    if (dropMissingMediaItems(scene.items)) {
        if (std::ranges::count(scene.items, scene.selectedId, &Item::id) == 0) scene.selectedId = kNoOverlay;
        saveToStorage(scene);
        emit mediaDropped(static_cast<qsizetype>(storedItems - scene.items.size()));
    }
    sceneEnabled_ = scene.enabled;
    setItems(scene);
    emit sceneLoaded(scene.selectedId);
    return stored.has_value();
}

bool OverlayItemModel::saveToStorage(const OverlaySceneData& scene) const {
    return !storagePath_.isEmpty() && serializeToFile(storagePath_, scene);
}

void OverlayItemModel::writeEnabledToAllScenes(bool enabled) const {
    for (const char* const word : kShapes) {
        const QString path = buildStoragePath(cameraKey_, word);
        std::optional<OverlaySceneData> scene = deserializeFromFile(path);
        if (scene && std::exchange(scene->enabled, enabled) != enabled) serializeToFile(path, *scene);
    }
}

void OverlayItemModel::removeAllScenes(const QString& cameraKey) {
    std::error_code missing;
    for (const char* const word : kShapes)
        std::filesystem::remove(korva::vcam::OverlaySceneFile(cameraKey.toStdString(), word), missing);
}

QString OverlayItemModel::buildStoragePath(const QString& cameraKey, const QString& word) {
    const auto path = korva::vcam::OverlaySceneFile(cameraKey.toStdString(), word.toStdString());
    return QString::fromStdU16String(path.generic_u16string());
}

std::optional<OverlaySceneData> OverlayItemModel::deserializeFromFile(const QString& path) {
    using enum korva::vcam::OverlaySceneRead;
    if (!QFileInfo::exists(path)) return std::nullopt;
    OverlayScene message;
    const std::filesystem::path file = text::pathFromUtf8(path.toStdString());
    const auto result = korva::vcam::ReadOverlayScene(file, message);
    if (result == Ok) return fromProto(message);
    LOG_E() << (result == Damaged ? "deserialize overlay scene failed: "
                                  : "open overlay storage file failed: ")
            << path;
    files::putAside(file);
    return std::nullopt;
}

bool OverlayItemModel::serializeToFile(const QString& path, const OverlaySceneData& scene) {
    OverlayScene message;
    toProto(scene, message);
    const bool written = korva::vcam::WriteOverlayScene(text::pathFromUtf8(path.toStdString()), message);
    if (!written) LOG_E() << "serialize overlay scene failed: " << path;
    return written;
}

OverlaySortFilterProxyModel::OverlaySortFilterProxyModel(OverlayItemModel& items) : items_(items) {
    setSourceModel(&items);
    sort(0);
}

bool OverlaySortFilterProxyModel::lessThan(const QModelIndex& left, const QModelIndex& right) const {
    return liesAbove(items_.itemAt(left.row()), items_.itemAt(right.row()));
}

}  // namespace Webcam

#include "moc_overlay_item_model.cpp"
