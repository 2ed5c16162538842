#pragma once

#include "desktop/virtual_camera/beauty/beauty_model.h"

namespace Webcam {

/// The three beauty templates, each with its whitening, smoothing and clarity, which a file keeps for each
/// camera. QML knows this list as "BeautyTemplateInfo".
class BeautyTemplateInfoRoleViewModel : public BeautyModel {
    Q_OBJECT
    // Of the selected template; -1 while there is none.
    Q_PROPERTY(int selectIdWhitening READ selectIdWhitening WRITE setSelectIdWhitening NOTIFY
                   selectIdWhiteningChanged)
    Q_PROPERTY(int selectIdSmooth READ selectIdSmooth WRITE setSelectIdSmooth NOTIFY selectIdSmoothChanged)
    Q_PROPERTY(int selectIdClear READ selectIdClear WRITE setSelectIdClear NOTIFY selectIdClearChanged)
    /// The selected template differs from its defaults.
    Q_PROPERTY(bool hasChanges READ hasChanges NOTIFY hasChangesChanged)
    // The roles, for getDefaultValue().
    Q_PROPERTY(int RoleWhitening READ roleWhitening CONSTANT)
    Q_PROPERTY(int RoleSmooth READ roleSmooth CONSTANT)
    Q_PROPERTY(int RoleClear READ roleClear CONSTANT)

public:
    enum Role { Id = Qt::UserRole, RoleWhitening, RoleSmooth, RoleClear, LocalSource, Name, Selected };
    static int roleWhitening() { return RoleWhitening; }
    static int roleSmooth() { return RoleSmooth; }
    static int roleClear() { return RoleClear; }

    BeautyTemplateInfoRoleViewModel(BoundCamera& camera, WholePicture& picture);

    [[nodiscard]] QHash<int, QByteArray> roleNames() const override;

    void setSelectId(int id) override;
    [[nodiscard]] int selectIdWhitening() const { return selectedValue(RoleWhitening); }
    void setSelectIdWhitening(int value) { setByUser(RoleWhitening, value); }
    [[nodiscard]] int selectIdSmooth() const { return selectedValue(RoleSmooth); }
    void setSelectIdSmooth(int value) { setByUser(RoleSmooth, value); }
    [[nodiscard]] int selectIdClear() const { return selectedValue(RoleClear); }
    void setSelectIdClear(int value) { setByUser(RoleClear, value); }
    [[nodiscard]] bool hasChanges() const;

    /// 0 for a role that is no strength, and for an unknown template.
    Q_INVOKABLE int getDefaultValue(int role, int templateId) const;
    Q_INVOKABLE void resetCurrentTemplate();

    /// What usage events tell of the selected template.
    [[nodiscard]] QVariantMap usageProperties() const;

signals:
    void selectIdWhiteningChanged();
    void selectIdSmoothChanged();
    void selectIdClearChanged();
    void hasChangesChanged();

private:
    void setByUser(int role, int value);
};

}  // namespace Webcam
