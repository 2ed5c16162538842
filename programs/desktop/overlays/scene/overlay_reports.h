#pragma once

#include <QString>
#include <span>

#include "desktop/overlays/model/overlay_item_data.h"

namespace Webcam {

class BoundCamera;

/// The usage events of the overlays.
class OverlayReports {
public:
    explicit OverlayReports(const BoundCamera& camera) : camera_(camera) {}

    void added(OverlayKind::Type type) const;
    /// What the user did in the list.
    void material(const QString& action) const;
    /// What the user did on the preview.
    void reportByType(OverlayKind::Type type, const QString& action) const;

private:
    const BoundCamera& camera_;
};

/// Such as "image,text", or "none".
[[nodiscard]] QString overlayTypesForReport(std::span<const OverlayItemData> items);

}  // namespace Webcam
