#pragma once

#include <QAbstractListModel>
#include <memory>
#include <optional>
#include <vector>

#include "desktop/areas/forbidden/forbidden_area.h"

namespace Webcam {

class PanoramaMap;

/// A camera's forbidden areas while they are being edited, one a row, each with its places in the editor's
/// live picture and on its panorama. Rectangles are in the pixels of these two. An id that no area has
/// changes nothing.
class TrackFirboiddenAreaModel : public QAbstractListModel {
    Q_OBJECT

public:
    using Records = std::vector<uvc::UVCForbiddenArea>;
    enum Role {
        Id = Qt::UserRole,
        PreviewRect,        ///< As it was drawn.
        PreviewRectSecond,  ///< Where that part of the room is in the picture now.
        PanoRect,
        Working,
        Selected,  ///< The area is shown in the live picture.
        PanoVisible
    };

    [[nodiscard]] int rowCount(const QModelIndex& parent = {}) const override;
    [[nodiscard]] QVariant data(const QModelIndex& index, int role) const override;
    [[nodiscard]] QHash<int, QByteArray> roleNames() const override;

    /// Replaces all rows. The camera's empty slots make none.
    void LoadFromCamera(const Records& records);
    /// Until something is edited these are the loaded records themselves.
    [[nodiscard]] Records ToCameraRecords() const;
    [[nodiscard]] bool edited() const { return !unedited_; }

    void setForm(const PictureForm& form);
    /// Without a map the places on the panorama are estimated.
    void setMap(std::shared_ptr<PanoramaMap> map);
    /// The gimbal looks there now.
    void UpdateSecondRects(GimbalAngles angles);

    /// The new area's id; nothing when there are six already, or the rectangle is not in the picture.
    std::optional<int> AddArea(QRect rect, GimbalAngles angles);
    void UpdateArea(int id, QRect rect, GimbalAngles angles);
    void DeleteArea(int id);
    void ClearAreas();
    void SetWorking(int id, bool working);
    /// Returns where the gimbal looked when the area was drawn.
    std::optional<GimbalAngles> SelectArea(int id);

    [[nodiscard]] int areaCount() const { return static_cast<int>(items_.size()); }
    [[nodiscard]] QSize previewSize() const;

private:
    struct ForbiddenAreaItem {
        ForbiddenArea area;
        bool selected = true;
        QRect panoRect;
    };

    /// Null when no area has the id.
    [[nodiscard]] ForbiddenAreaItem* find(int id);
    [[nodiscard]] int rowOf(const ForbiddenAreaItem& item) const;
    [[nodiscard]] ForbiddenAreaItem itemOf(const ForbiddenArea& area) const;
    void placeAll();
    void tellChanged(const ForbiddenAreaItem& item);
    void tellAllChanged(const QList<int>& roles = {});

    std::vector<ForbiddenAreaItem> items_;
    std::optional<Records> unedited_ = Records();  ///< What was loaded; nothing after the first edit.
    PictureForm form_;
    std::shared_ptr<PanoramaMap> map_;
    GimbalAngles angles_;
};

}  // namespace Webcam
