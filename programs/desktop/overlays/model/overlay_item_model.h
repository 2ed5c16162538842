#pragma once

#include <QAbstractListModel>
#include <QSortFilterProxyModel>
#include <optional>

#include "desktop/overlays/model/overlay_item_data.h"

namespace Webcam {

/// The overlays of one camera for one shape of its picture, in the order in which they were added, and the
/// scene file that they come from. Only loading writes that file unasked.
class OverlayItemModel : public QAbstractListModel {
    Q_OBJECT

public:
    [[nodiscard]] int rowCount(const QModelIndex& parent = {}) const override;
    [[nodiscard]] QVariant data(const QModelIndex& index, int role) const override;
    [[nodiscard]] QHash<int, QByteArray> roleNames() const override;

    [[nodiscard]] const std::vector<OverlayItemData>& items() const { return items_; }
    /// A default item for a row that isn't there.
    [[nodiscard]] OverlayItemData itemAt(int row) const;
    /// -1 when no item has this id.
    [[nodiscard]] int findRow(int id) const;
    [[nodiscard]] int nextId() const { return nextId_; }

    void setItems(const OverlaySceneData& scene);
    /// Takes the place of the item with its id, or is added.
    void upsertItem(const OverlayItemData& item);
    bool removeItem(int id);
    /// Their ids are not given out again until the next load.
    void clearItems();

    /// Loads the scene of the camera with this serial number; an empty one leaves the model without a file.
    void setCamera(const QString& serial);
    /// Loads the camera's scene for another shape: "16_9", "9_16", "4_3" or "3_4".
    void setAspectRatio(const QString& word);
    [[nodiscard]] const QString& cameraKey() const { return cameraKey_; }
    [[nodiscard]] const QString& aspectRatio() const { return aspectRatio_; }
    [[nodiscard]] const QString& storagePath() const { return storagePath_; }
    /// What the file that was loaded last said.
    [[nodiscard]] bool sceneEnabled() const { return sceneEnabled_; }

    /// Pictures and videos whose files are gone are dropped, from the scene file too. Without a readable
    /// scene file the model is empty.
    bool loadFromStorage();
    bool saveToStorage(const OverlaySceneData& scene) const;
    /// Into those of the camera's scene files that exist.
    void writeEnabledToAllScenes(bool enabled) const;
    /// Those of the camera with this serial number.
    static void removeAllScenes(const QString& cameraKey);

    /// Empty without a camera.
    [[nodiscard]] static QString buildStoragePath(const QString& cameraKey, const QString& word);
    /// Nothing for a missing file, and for a damaged one, which is put aside.
    [[nodiscard]] static std::optional<OverlaySceneData> deserializeFromFile(const QString& path);
    /// Replaces the file whole, since the service may be reading it. A failure is logged.
    static bool serializeToFile(const QString& path, const OverlaySceneData& scene);

signals:
    void storagePathChanged();
    /// After every attempt to load.
    void sceneLoaded(int selected_id);
    /// So many pictures and videos were dropped, since their files are gone.
    void mediaDropped(qsizetype count);

private:
    void followStoragePath();
    void reserveId(int id);

    std::vector<OverlayItemData> items_;
    int nextId_ = 1;
    QString cameraKey_;
    QString aspectRatio_ = QStringLiteral("16_9");
    QString storagePath_;
    bool sceneEnabled_ = false;
};

/// The same overlays with the topmost first.
class OverlaySortFilterProxyModel : public QSortFilterProxyModel {
public:
    explicit OverlaySortFilterProxyModel(OverlayItemModel& items);

protected:
    [[nodiscard]] bool lessThan(const QModelIndex& left, const QModelIndex& right) const override;

private:
    const OverlayItemModel& items_;
};

}  // namespace Webcam
