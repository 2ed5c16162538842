#include "desktop/overlays/scene/overlay_switch.h"

#include "desktop/overlays/scene/live_scene.h"
#include "desktop/preview/camera_previewer.h"
#include "desktop/virtual_camera/settings/bound_camera.h"

namespace Webcam {

OverlaySwitch::OverlaySwitch(LiveScene& scene, CameraPreviewer& previewer, const BoundCamera& camera)
    : scene_(scene), previewer_(previewer), camera_(camera) {
    connect(&previewer, &CameraPreviewer::isVirtualChanged, this, &OverlaySwitch::onPreviewerVirtualChanged);
    connect(&previewer, &CameraPreviewer::is4kChanged, this, &OverlaySwitch::updateAvailability);
    // A service that was just starting has missed what was changed after it read the scene file.
    connect(&previewer, &CameraPreviewer::previewStartedResync, this, [this] {
        if (scene_.view().enabled()) scene_.resendAll();
    });
}

void OverlaySwitch::setEnabled(bool enable) {
    if (enable == scene_.view().enabled()) return;
    scene_.setAutoDisabled(false);
    if (enable) showVirtualCamera();
    setEnabledInternal(enable);
    persistOverlayEnabled(enable);
    scene_.markMutated();
}

void OverlaySwitch::restore() {
    const VirtualCamParam* const record = scene_.model().cameraKey().isEmpty() ? nullptr : camera_.record();
    const bool wanted = record && (scene_.model().sceneEnabled() || record->overlay_enabled);
    const bool on = wanted && record->use_virtual;
    scene_.setAutoDisabled(false);
    if (on == scene_.view().enabled()) {
        scene_.pushAllToService();
    } else {
        if (on) showVirtualCamera();
        setEnabledInternal(on);
    }
    scene_.setAutoDisabled(wanted && !on);
    scene_.view().setSelectedId(kNoOverlay);
    updateAvailability();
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

void OverlaySwitch::setEnabledInternal(bool enable) {
    scene_.view().setEnabled(enable);
    scene_.sendOverlayEnabled();
    if (enable) {
        scene_.pushAllToService();
    } else {
        scene_.view().setSelectedId(kNoOverlay);
    }
}

void OverlaySwitch::showVirtualCamera() {
    if (!previewer_.isVirtual()) previewer_.setVirtualImp(true, /*keepPresetSelection=*/true);
}

void OverlaySwitch::persistOverlayEnabled(bool enabled) {
    scene_.model().writeEnabledToAllScenes(enabled);
    camera_.store(&VirtualCamParam::overlay_enabled, enabled);
}

void OverlaySwitch::onPreviewerVirtualChanged() {
    const bool isVirtual = previewer_.isVirtual();
    const bool follows =
        isVirtual ? scene_.autoDisabled() && !scene_.items().empty() : scene_.view().enabled();
    if (!follows) return;
    scene_.setAutoDisabled(!isVirtual);
    setEnabledInternal(isVirtual);
}

void OverlaySwitch::updateAvailability() {
    OverlayViewModel& view = scene_.view();
    view.setOverlayAvailable(!previewer_.is4k());
    if (view.overlayAvailable()) return;
    view.setSelectedId(kNoOverlay);
    view.setOverlayListEditing(false);
}

}  // namespace Webcam
