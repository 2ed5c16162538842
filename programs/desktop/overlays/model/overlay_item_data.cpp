#include "desktop/overlays/model/overlay_item_data.h"

#include <QFileInfo>

#include "desktop/common/log.h"
#include "desktop/overlays/content/overlay_helper.h"

namespace Webcam {

int OverlayItemData::wholeFontSize() const {
    constexpr float kLargest = 1e6;  // A file may hold a number that no int can.
    return fontSize > 0 ? static_cast<int>(std::min(fontSize, kLargest)) : kUsualFontSize;
}

bool liesAbove(const OverlayItemData& one, const OverlayItemData& other) {
    return one.zIndex != other.zIndex ? one.zIndex > other.zIndex : one.id < other.id;
}

bool dropMissingMediaItems(std::vector<OverlayItemData>& items) {
    const auto isMissing = [](const OverlayItemData& item) {
        if (!item.isMedia() || QFileInfo::exists(OverlayHelper::localFilePath(item.content))) return false;
        LOG_I() << "overlay media missing, drop item id=" << item.id << " type=" << item.type;
        return true;
    };
    return std::erase_if(items, isMissing) > 0;
}

OverlaySceneData resetSceneGeometry(OverlaySceneData scene) {
    scene.selectedId = kNoOverlay;
    for (OverlayItemData& item : scene.items) {
        item.x = item.y = item.anchorX = item.anchorY = 0.5;
        item.width = item.height = item.rotation = 0;
        item.scale = 1;
    }
    return scene;
}

}  // namespace Webcam

#include "moc_overlay_item_data.cpp"
