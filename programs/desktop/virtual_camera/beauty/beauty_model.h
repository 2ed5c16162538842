#pragma once

#include <QStandardItemModel>

#include "desktop/virtual_camera/settings/bound_camera.h"

namespace Webcam {

/// What the lists of beauty filters and of beauty templates share: rows whose id is their number, of which
/// one or none is selected, each with strengths from 0 to 100. Every change is sent to the service at once.
class BeautyModel : public QStandardItemModel {
    Q_OBJECT
    /// -1 for none.
    Q_PROPERTY(int selectId READ selectId WRITE setSelectId NOTIFY selectIdChanged)
    /// Beauty can be chosen at the preview's size.
    Q_PROPERTY(bool enable READ enable WRITE setEnable NOTIFY enableChanged)

public:
    static constexpr int kNone = -1;

    [[nodiscard]] int selectId() const { return selectId_; }
    virtual void setSelectId(int id) = 0;
    [[nodiscard]] bool enable() const { return enable_; }
    void setEnable(bool enable);

    /// The id of the row that the service and the stored settings know by this name, or kNone.
    [[nodiscard]] int idOf(const std::string& name) const {
        return static_cast<int>(names_.indexOf(QString::fromStdString(name)));
    }

    /// Selects a row or none, and remembers that for the camera while the virtual camera is shown.
    void setSelectIdImp(int id, Marking marking);
    /// Sets a strength of the selected row; nothing without one.
    void setSelectIdInfoImp(int role, int value, Marking marking);

    /// Whether the preview shows the virtual camera. While it doesn't, none is selected: a call keeps its
    /// effect, and the camera its choice. Where beauty can't be chosen, it is off in the call too.
    void setShown(bool shown);

signals:
    void selectIdChanged();
    void enableChanged();

protected:
    struct Description {
        QStringList names;
        int selectedRole;
        std::string VirtualCamParam::*storedName;
    };
    BeautyModel(BoundCamera& camera, Description description);

    void appendItem(const QMap<int, QVariant>& roles);
    /// The selected row's name; empty for none.
    [[nodiscard]] QString selectedName() const { return names_.value(selectId_); }
    /// A strength of the selected row; -1 for none.
    [[nodiscard]] int selectedValue(int role) const;
    [[nodiscard]] bool shown() const { return shown_; }
    /// The id that the bound camera has stored.
    [[nodiscard]] int storedId() const;
    /// Takes the choice of the camera that was just bound.
    void selectStored();

    BoundCamera& camera_;

private:
    /// The roles of a row's strengths.
    [[nodiscard]] virtual QList<int> strengthRoles() const = 0;
    /// Sends a strength of the selected row to the service and tells it to the views.
    virtual void applyStrength(int role) = 0;
    virtual void sendNone() = 0;
    /// Puts the selected row's strengths into the camera's record.
    virtual void storeStrengths(VirtualCamParam& record) const = 0;
    virtual void saveFile() const = 0;

    void select(int id);
    void mark(int id);
    /// Puts the selection into the camera's record, and returns whether that changed it.
    [[nodiscard]] bool remember();

    const QStringList names_;
    const int selectedRole_;
    std::string VirtualCamParam::*const storedName_;
    int selectId_ = kNone;
    bool enable_ = false;
    bool shown_ = false;
};

}  // namespace Webcam
