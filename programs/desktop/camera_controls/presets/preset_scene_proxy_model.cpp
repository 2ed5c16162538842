/*
 * Sorts the preset list by creation time, newest first, and looks up the default preset's row in
 * that order, passing on the list's toUpdateModel as the sign that this row may have changed.
 */
#include "desktop/camera_controls/presets/preset_scene_proxy_model.h"

#include "desktop/camera_controls/presets/preset_list.h"

namespace Webcam {

PresetSceneProxyModel::PresetSceneProxyModel(PresetList& presets) {
    setSourceModel(&presets);
    setSortRole(PresetList::CreateTime);
    sort(0, Qt::DescendingOrder);
    connect(&presets, &PresetList::toUpdateModel, this, &PresetSceneProxyModel::defaultRowChanged);
}

int PresetSceneProxyModel::defaultRow() const {
    for (int row = 0; row < rowCount(); ++row)
        if (index(row, 0).data(PresetList::Default).toBool()) return row;
    return -1;
}

}  // namespace Webcam

#include "moc_preset_scene_proxy_model.cpp"
