#pragma once

#include "desktop/virtual_camera/beauty/beauty_model.h"

namespace Webcam {

/// The six make-up filters, each with one strength, which one file keeps for all cameras. QML knows this list
/// as "BeautyInfo".
class BeautyInfoRoleViewModel : public BeautyModel {
    Q_OBJECT
    /// -1 while no filter is selected.
    Q_PROPERTY(
        int selectIdStrength READ selectIdStrength WRITE setSelectIdStrength NOTIFY selectIdStrengthChanged)

public:
    enum Role { Id = Qt::UserRole, Strength, LocalSource, Name, Selected };

    BeautyInfoRoleViewModel(BoundCamera& camera, WholePicture& picture);

    [[nodiscard]] QHash<int, QByteArray> roleNames() const override;

    void setSelectId(int id) override;
    [[nodiscard]] int selectIdStrength() const { return selectedValue(Strength); }
    void setSelectIdStrength(int strength);

signals:
    void selectIdStrengthChanged();
};

}  // namespace Webcam
