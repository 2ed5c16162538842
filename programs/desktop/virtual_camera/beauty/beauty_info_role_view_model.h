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

    explicit BeautyInfoRoleViewModel(BoundCamera& camera);

    [[nodiscard]] QHash<int, QByteArray> roleNames() const override;

    void setSelectId(int id) override;
    [[nodiscard]] int selectIdStrength() const { return selectedValue(Strength); }
    void setSelectIdStrength(int strength);

    /// Takes the choice of the camera that was just bound.
    void followCamera();
    void resetAllFilters();

signals:
    void selectIdStrengthChanged();

private:
    [[nodiscard]] QList<int> strengthRoles() const override { return {Strength}; }
    void applyStrength(int role) override;
    void sendNone() override;
    void storeStrengths(VirtualCamParam& record) const override;
    void saveFile() const override;
    void loadFile();

    const QString file_;
};

}  // namespace Webcam
