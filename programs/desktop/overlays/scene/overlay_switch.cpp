#include "desktop/overlays/scene/overlay_switch.h"

#include "desktop/overlays/scene/live_scene.h"
#include "desktop/preview/camera_previewer.h"
#include "desktop/virtual_camera/settings/bound_camera.h"

namespace Webcam {

OverlaySwitch::OverlaySwitch(LiveScene& scene, CameraPreviewer& previewer, const BoundCamera& camera)
    : scene_(scene), previewer_(previewer), camera_(camera) {
    // A service that was just starting has missed what was changed after it read the scene file.
    connect(&previewer, &CameraPreviewer::previewStartedResync, this, [this] { scene_.resendAll(); });
}

void OverlaySwitch::setEnabled(bool enable) {
    if (enable == scene_.view().enabled()) return;
    scene_.setWanted(enable);
    if (enable) showVirtualCamera();
    if (enable != scene_.view().enabled()) follow();
    persistOverlayEnabled(enable);
    scene_.markMutated();
}

void OverlaySwitch::restore() {
    const VirtualCamParam* const record = scene_.model().cameraKey().isEmpty() ? nullptr : camera_.record();
    scene_.setWanted(record && (scene_.model().sceneEnabled() || record->overlay_enabled));
    follow();
    scene_.view().setSelectedId(kNoOverlay);
}

void OverlaySwitch::selectAndActivate(int id) {
    if (id > 0) {
        showVirtualCamera();
        setEnabled(true);
    }
    scene_.view().setSelectedId(id);
    const auto quiet = scene_.quietly();
    scene_.markMutated();
}

void OverlaySwitch::follow() {
    const VirtualPicture& picture = previewer_.virtualPicture();
    // Nobody misses overlays that aren't there, so such a wish ends with the picture.
    if (!picture.seen && scene_.items().empty()) scene_.setWanted(false);
    const bool on = scene_.wanted() && picture.seen;
    const bool available = !picture.format.is4K();
    OverlayViewModel& view = scene_.view();
    view.setEnabled(on);
    scene_.resendAll();
    view.setOverlayAvailable(available);
    if (!on || !available) view.setSelectedId(kNoOverlay);
    if (!available) view.setOverlayListEditing(false);
}

void OverlaySwitch::showVirtualCamera() {
    previewer_.setVirtualImp(true, /*keepPresetSelection=*/true);
}

void OverlaySwitch::persistOverlayEnabled(bool enabled) {
    scene_.model().writeEnabledToAllScenes(enabled);
    camera_.store(&VirtualCamParam::overlay_enabled, enabled);
}

}  // namespace Webcam
