#pragma once

#include <QAbstractListModel>
#include <optional>
#include <vector>

#include "desktop/camera/presets/preset_scene.h"

namespace Webcam {

/// Presets as a list for views, in the order in which they were added. Every `index` is a preset's id, not
/// its row.
class PresetList : public QAbstractListModel {
    Q_OBJECT
    Q_PROPERTY(int presetSceneCount READ presetSceneCount NOTIFY presetSceneCountChanged)

public:
    static constexpr int kNone = -1;
    static constexpr int kMost = 10;
    enum Role { Id = Qt::UserRole, Name, Selected, Visible, Renamed, Valid, Source, CreateTime, Default };

    [[nodiscard]] int rowCount(const QModelIndex& parent = {}) const override;
    [[nodiscard]] QVariant data(const QModelIndex& index, int role) const override;
    [[nodiscard]] QHash<int, QByteArray> roleNames() const override;

    [[nodiscard]] const std::vector<PresetSceneInfo>& presets() const { return presets_; }
    [[nodiscard]] int presetSceneCount() const { return rowCount(); }
    /// An empty record, which isn't valid, when there is no such preset.
    [[nodiscard]] const PresetSceneInfo& itemById(int id) const;
    /// The preset that is `displayIndex` places younger than the oldest; kNone when there are fewer.
    [[nodiscard]] int presetIdAtDisplayIndex(int displayIndex) const;
    /// The first gap among the numbers that presets have as names, else one more than there are presets.
    [[nodiscard]] int nextDefaultNameNumber() const;

    /// The preset in use, or kNone.
    Q_INVOKABLE int getSelectId() const;
    Q_INVOKABLE bool isFilterEqual(int pre_index, int index) const;

public slots:
    QVariant name(int index) const { return itemById(index).name; }

signals:
    /// A preset has changed, come or gone. The one in use alone is no change.
    void toUpdateModel();
    void presetSceneCountChanged();

protected:
    [[nodiscard]] std::optional<int> freeId() const;
    /// The last preset with this flag, or kNone.
    [[nodiscard]] int lastWith(bool PresetSceneInfo::*flag) const;

    void replaceAll(std::vector<PresetSceneInfo> presets);
    /// Takes the place of the preset with its id, or is added.
    void put(const PresetSceneInfo& preset);
    void remove(int id);
    /// Gives the flag to this preset and takes it from all others.
    void markOnly(int id, bool PresetSceneInfo::*flag, Role role);

private:
    std::vector<PresetSceneInfo> presets_;
};

}  // namespace Webcam
