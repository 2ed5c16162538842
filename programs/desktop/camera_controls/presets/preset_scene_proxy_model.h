#pragma once

#include <QSortFilterProxyModel>

namespace Webcam {

class PresetList;

/// The presets as the panel shows them: the newest first.
class PresetSceneProxyModel : public QSortFilterProxyModel {
    Q_OBJECT
    /// The row of the default preset; -1 without one.
    Q_PROPERTY(int defaultRow READ defaultRow NOTIFY defaultRowChanged)

public:
    explicit PresetSceneProxyModel(PresetList& presets);

    [[nodiscard]] int defaultRow() const;

signals:
    void defaultRowChanged();
};

}  // namespace Webcam
