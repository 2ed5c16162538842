/*
 * Connects the effect settings to one camera: reads and changes its record in the parameter file,
 * and queues commands for the service. bind() sets the record, and send() lets a command through
 * only while that record is also the one the service was last told to open. What a call keeps from
 * before comes from the client's status and is combined with the record when it is read.
 */
#include "desktop/virtual_camera/settings/bound_camera.h"

#include "desktop/camera/camera_korva.h"
#include "desktop/camera/device/camera_events.h"
#include "desktop/common/json_list.h"
#include "vcam/virtual_camera_message.pb.h"

namespace Webcam {

void BoundCamera::bind(const std::shared_ptr<CameraKorva>& camera) {
    camera_ = camera;
    record_ = camera ? store_.GetParam(camera->devicePath(), camera->serialNum()) : nullptr;
    if (!camera || !camera->can(Capability::VirtualCamera)) return;
    // Must precede send(), which drops commands while the two records differ. For a camera the
    // service can't open, served_ stays with the one before: after A and then such a B, commands
    // for B go nowhere.
    served_ = record_;
    send(SWITCH_DEVICE, None);
}

void BoundCamera::confirm(bool chosenByUser) const {
    // standsIn() becomes false at once, without waiting for the next status.
    client_.leaveCamera();
    send(SWITCH_DEVICE, chosenByUser ? CHOSEN_BY_USER : None);
}

const VirtualCamParam& BoundCamera::values() const {
    // Static, because the function returns a reference that must outlive the call.
    static const VirtualCamParam withoutCamera{.use_virtual = true,
                                               .blur_radius_gpu = 75,
                                               .previewSwitch = true,
                                               .similarity = 40,
                                               .smoothness = 8,
                                               .background_chosen = 1};
    return record_ ? *record_ : withoutCamera;
}

bool BoundCamera::standsIn() const {
    const auto& kept = client_.status().keptCameras;
    return record_ && !kept.empty() && !isSame(kept.front(), {.name = record_->name, .sn = record_->sn});
}

korva::vcam::Background BoundCamera::background() const {
    return hidden(store_.backgroundOf(values()), client_.status().keptBlur);
}

void BoundCamera::chooseBackground(const korva::vcam::Background& background, int idInLibrary) const {
    // The window shows what only the call has hidden, and goes on when that becomes the camera's own.
    const bool isKept = client_.status().keptBlur > 0 && !store_.backgroundOf(*record_).hidesRoom();
    // isKept has to be worked out before the next lines change the record and clear keptBlur. With
    // keptBlur 50 and a record that doesn't hide the room, choosing a background that does turns
    // use_virtual on; no choice here turns it off.
    record_->use_virtual |= isKept && background.hidesRoom();
    store_.chooseBackground(*record_, background);
    record_->blackground_replace_id = idInLibrary;
    client_.leaveBackground();
    save();  // A service that starts now reads it.
}

void BoundCamera::saveListSoon(const QString& file, const QJsonArray& list) const {
    // The job holds its own copies, so the caller may change or drop the list before it is
    // written.
    store_.writer().post(file, [file, list] { writeJsonList(file, list); });
}

void BoundCamera::send(ControlType type, ControlParamType what, const std::string& param,
                       const std::string& reserved) const {
    CameraControl control;
    control.set_type(type);
    control.set_param_type(what);
    control.set_param(param);
    control.set_reserved(reserved);
    send(std::move(control));
}

void BoundCamera::send(CameraControl control) const {
    // Both overloads pass through this check, so no caller has to test for a camera first.
    if (!record_ || record_ != served_) return;
    control.set_device_name(record_->name);
    client_.PushCameraControl(std::make_shared<CameraControl>(std::move(control)));
}

void BoundCamera::finishChange(Marking marking) const {
    // The camera is held weakly and may be gone by now; then there is no preset to unselect.
    if (const auto bound = camera(); bound && marking.byUser) emit bound->presetSceneCancelSelected(true);
}

void BoundCamera::report(const char* event, QVariantMap properties) const {
    if (const auto bound = camera()) bound->events().report(event, std::move(properties));
}

}  // namespace Webcam
