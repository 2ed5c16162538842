#pragma once

#include "desktop/overlays/model/overlay_item_data.h"

class OverlayItem;
class OverlayScene;

/// Overlays in the form that the scene files and the service have them. A font is named there by its file
/// alone, so that a scene outlives the folder in which the program is installed.
namespace Webcam {

void toProto(const OverlayItemData& item, OverlayItem& message);
void toProto(const OverlaySceneData& scene, OverlayScene& message);
[[nodiscard]] OverlayItemData fromProto(const OverlayItem& message);
[[nodiscard]] OverlaySceneData fromProto(const OverlayScene& message);

}  // namespace Webcam
