#pragma once

#include <QStandardItemModel>

#include "desktop/camera/asker.h"
#include "desktop/camera_controls/active_camera.h"

namespace Webcam {

/// The colour filters that a camera computes itself, a row each, and which of them the active camera uses.
class ImgFilterManager : public QStandardItemModel {
    Q_OBJECT
    Q_PROPERTY(
        bool noUseFilterMode READ noUseFilterMode WRITE setNoUseFilterMode NOTIFY noUseFilterModeChanged)

public:
    enum Role { FilterId = Qt::UserRole, FilterName, FilterSelect, FilterSource, FilterVisible };

    ImgFilterManager();

    [[nodiscard]] QHash<int, QByteArray> roleNames() const override;
    /// One word for each filter, in the order of their ids.
    [[nodiscard]] static QStringList words();
    void setCamera(std::shared_ptr<CameraKorva> camera);

    [[nodiscard]] bool noUseFilterMode() const { return noFilter_; }
    void setNoUseFilterMode(bool none);
    /// The id of the filter in use; 0 is none.
    [[nodiscard]] int filterMode() const;
    /// False without a camera. When the camera refuses the filter, the one before is selected again.
    Q_INVOKABLE bool useFilter(int filter_id);

signals:
    void noUseFilterModeChanged();
    void filterModeChanged();

private:
    void InitFilter(int id, const QString& word, const QString& name);
    void select(int id);
    void showFilterInUse();

    ActiveCamera camera_;
    bool noFilter_ = true;
};

}  // namespace Webcam
