#pragma once

#include <QStandardItemModel>

#include "desktop/common/property_changes.h"
#include "desktop/virtual_camera/effects/whole_picture.h"

namespace Webcam {

/// What the lists of beauty filters and of beauty templates share: rows whose id is their number, each with
/// strengths from 0 to 100, which a file keeps. Which one is selected follows from the camera's effects.
class BeautyModel : public QStandardItemModel {
    Q_OBJECT
    /// -1 for none.
    Q_PROPERTY(int selectId READ selectId WRITE setSelectId NOTIFY selectIdChanged)
    /// Beauty can be chosen at the preview's size.
    Q_PROPERTY(bool enable READ enable NOTIFY enableChanged)

public:
    static constexpr int kNone = -1;

    [[nodiscard]] int selectId() const { return selectId_; }
    virtual void setSelectId(int id) = 0;
    [[nodiscard]] bool enable() const { return enable_; }

    /// The id of the row that the service and the stored settings know by this name, or kNone.
    [[nodiscard]] int idOf(const std::string& name) const {
        return static_cast<int>(description_.names.indexOf(QString::fromStdString(name)));
    }

    /// Takes the strengths that are kept for the camera that was just bound.
    void followCamera();
    /// Takes what the camera's effects are now. While nobody sees the virtual camera's picture, none is
    /// selected.
    void followEffects(bool shown, bool enable);
    void resetStrengths();

signals:
    void selectIdChanged();
    void enableChanged();

protected:
    struct Strength {
        int role;
        const char* nameInFile;
        const char* nameInEvents;
        std::int32_t PictureEffects::*stored;
        std::vector<int> defaults;  ///< Of each row.
    };
    struct Description {
        QStringList names;  ///< Of each row.
        int selectedRole;
        std::string PictureEffects::*storedName;
        std::vector<Strength> strengths;
        QString file;  ///< With "%1" for the camera's serial number, if each has its own.
        const char* unknownIdInLog = nullptr;
    };
    BeautyModel(BoundCamera& camera, WholePicture& picture, Description description);

    void appendItem(const QMap<int, QVariant>& roles);
    void select(int id);
    /// Of the selected row; nothing without one.
    void setStrength(int role, int value);
    [[nodiscard]] const std::vector<Strength>& strengths() const { return description_.strengths; }
    /// The selected row's name; empty for none.
    [[nodiscard]] QString selectedName() const { return description_.names.value(selectId_); }
    /// A strength of the selected row; -1 for none.
    [[nodiscard]] int selectedValue(int role) const;

    BoundCamera& camera_;

private:
    [[nodiscard]] QString file() const;
    void takeDefaults();
    void takeStrengths(QStandardItem& row, const PictureEffects& effects);
    void saveFile() const;

    WholePicture& picture_;
    const Description description_;
    PropertyChanges properties_{*this};
    int selectId_ = kNone;
    bool enable_ = false;
};

}  // namespace Webcam
