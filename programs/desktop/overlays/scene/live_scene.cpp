#include "desktop/overlays/scene/live_scene.h"

#include "desktop/overlays/model/overlay_messages.h"
#include "desktop/virtual_camera/service/vcam_client.h"
#include "foundation/log.h"
#include "vcam/virtual_camera_message.pb.h"

namespace Webcam {
namespace {

std::shared_ptr<CameraControl> newControl(ControlParamType aspect, bool enabled) {
    auto control = std::make_shared<CameraControl>();
    control->set_type(USE_OVERLAY);
    control->set_param_type(aspect);
    control->set_open_vb(enabled);
    return control;
}

}  // namespace

bool LiveScene::mutateItem(int id, const Change& change, ControlParamType aspect) {
    std::optional<OverlayItemData> item = view_.itemById(id);
    if (!item) return false;
    change(*item);
    model_.upsertItem(*item);
    applyOverlayParam(aspect, *item);
    markMutated();
    return true;
}

// The service

void LiveScene::applyOverlayParam(ControlParamType aspect, const OverlayItemData& item) {
    if (!view_.enabled()) return;
    const auto control = newControl(aspect, true);
    toProto(item, *control->mutable_overlay_item());
    client_.PushCameraControl(control);
}

void LiveScene::pushToService(const OverlayItemData& item) {
    applyOverlayParam(item.visible ? OVERLAY_CONTENT : OVERLAY_VISIBLE, item);
    if (item.visible && item.isText()) applyOverlayParam(OVERLAY_FONT_INFO, item);
}

void LiveScene::pushAllToService() {
    for (const int id : std::exchange(withdrawnWhileOff_, {}))
        withdraw(id);
    for (const OverlayItemData& item : items())
        pushToService(item);
}

void LiveScene::withdraw(int id) {
    if (!view_.enabled()) withdrawnWhileOff_.insert(id);
    applyOverlayParam(OVERLAY_VISIBLE, {.id = id, .visible = false});
}

void LiveScene::withdrawAll() {
    for (const OverlayItemData& item : items())
        withdraw(item.id);
}

void LiveScene::resendAll() {
    client_.PushCameraControl(newControl(None, view_.enabled()));
    pushAllToService();
}

// The file

void LiveScene::markMutated() {
    pendingSave_ = true;
    pendingMutated_ = pendingMutated_ || !suppressMutated_;
    if (interactiveDepth_ == 0) flush();
}

void LiveScene::endInteractiveSession() {
    if (interactiveDepth_ > 0 && --interactiveDepth_ == 0) flush();
}

void LiveScene::flush() {
    if (std::exchange(pendingSave_, false)) {
        LOG_I() << "overlays changed: " << items().size() << ", selected: " << view_.selectedId();
        saveSceneToFile();
    }
    if (std::exchange(pendingMutated_, false)) emit overlayMutated();
}

OverlaySceneData LiveScene::currentSceneData() const {
    return {.selectedId = view_.selectedId(), .items = items(), .enabled = wanted_};
}

bool LiveScene::saveSceneToFile(const QString& path) {
    const OverlaySceneData scene = currentSceneData();
    const bool saved =
        path.isEmpty() ? model_.saveToStorage(scene) : OverlayItemModel::serializeToFile(path, scene);
    if (saved) emit sceneSaved();
    return saved;
}

}  // namespace Webcam

#include "moc_live_scene.cpp"
