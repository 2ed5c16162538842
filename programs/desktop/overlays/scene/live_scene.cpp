/*
 * Takes a change of an overlay from the model to the service and then to the file. mutateItem()
 * shows the path: the model first, then applyOverlayParam(), then markMutated(), which leads to
 * flush(). Messages about items pass only while wanted_ is set, and send() drops everything when
 * the model has no camera key. Ids withdrawn while wanted_ is unset wait for the next
 * pushAllToService().
 */
#include "desktop/overlays/scene/live_scene.h"

#include "desktop/overlays/model/overlay_messages.h"
#include "desktop/virtual_camera/settings/bound_camera.h"
#include "foundation/log.h"
#include "vcam/virtual_camera_message.pb.h"

namespace Webcam {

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

void LiveScene::send(ControlParamType aspect, const OverlayItemData* item) const {
    if (model_.cameraKey().isEmpty()) return;
    CameraControl control;
    control.set_type(USE_OVERLAY);
    control.set_param_type(aspect);
    control.set_open_vb(wanted_);
    if (item) toProto(*item, *control.mutable_overlay_item());
    camera_.send(std::move(control));
}

void LiveScene::applyOverlayParam(ControlParamType aspect, const OverlayItemData& item) {
    if (wanted_) send(aspect, &item);
}

void LiveScene::pushToService(const OverlayItemData& item) {
    applyOverlayParam(item.visible ? OVERLAY_CONTENT : OVERLAY_VISIBLE, item);
    // The font goes in a second message, and only for a text that is shown.
    if (item.visible && item.isText()) applyOverlayParam(OVERLAY_FONT_INFO, item);
}

void LiveScene::pushAllToService() {
    // The set is emptied before the loop, since withdraw() puts the id back into it while wanted_
    // is still false.
    for (const int id : std::exchange(withdrawnWhileOff_, {}))
        withdraw(id);
    for (const OverlayItemData& item : items())
        pushToService(item);
}

void LiveScene::withdraw(int id) {
    if (!wanted_) withdrawnWhileOff_.insert(id);
    applyOverlayParam(OVERLAY_VISIBLE, {.id = id, .visible = false});
}

void LiveScene::withdrawAll() {
    for (const OverlayItemData& item : items())
        withdraw(item.id);
}

void LiveScene::resendAll() {
    // This goes out even when wanted_ is false, and so tells the service of that; the items that
    // follow don't.
    send(None);
    pushAllToService();
}

// The file

void LiveScene::markMutated() {
    pendingSave_ = true;
    // One change by the user is enough: quiet changes later in the same session don't take the
    // mark away.
    pendingMutated_ = pendingMutated_ || !suppressMutated_;
    if (interactiveDepth_ == 0) flush();
}

void LiveScene::endInteractiveSession() {
    if (interactiveDepth_ > 0 && --interactiveDepth_ == 0) flush();
}

void LiveScene::flush() {
    // Each mark is cleared before its work starts, so that a change made by a listener sets it
    // anew.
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
