#include "desktop/overlays/scene/overlay_reports.h"

#include "desktop/overlays/content/overlay_names.h"
#include "desktop/virtual_camera/settings/bound_camera.h"

namespace Webcam {

void OverlayReports::added(OverlayKind::Type type) const {
    camera_.report("click_add_patch", {{"sticker_type", overlayTypeWord(type)}});
}

void OverlayReports::material(const QString& action) const {
    camera_.report("sticker_material_management", {{"action_type", action}});
}

void OverlayReports::reportByType(OverlayKind::Type type, const QString& action) const {
    if (type == OverlayKind::Other) return;
    const std::string event = overlayTypeWord(type) + std::string("_preview_management");
    camera_.report(event.c_str(), {{"action_type", action}});
}

QString overlayTypesForReport(std::span<const OverlayItemData> items) {
    QStringList words;
    for (const OverlayKind::Type type : {OverlayKind::Image, OverlayKind::Video, OverlayKind::Text})
        if (std::ranges::count(items, type, &OverlayItemData::type) > 0) words += overlayTypeWord(type);
    return items.empty() ? "none" : words.join(',');
}

}  // namespace Webcam
