/*
 * Carries out one preset request of the remote page and answers it through the caller's callback.
 * A request that names another serial number than the active camera's is refused at once and edits
 * nothing. Otherwise the edit goes to the preset zeruzezera, and the answer, with a full
 * description of the camera, waits until the camera's monitor has ended its work.
 */
#include "desktop/remote/bridge/preset_edits.h"

#include "desktop/camera/camera_korva.h"
#include "desktop/camera/device/camera_monitor.h"
#include "desktop/camera/list/camera_zeruzezera.h"
#include "desktop/camera_controls/camera_controls.h"
#include "desktop/remote/bridge/device_snapshot.h"
#include "desktop/remote/server/outgoing.h"

namespace Webcam {
namespace {

void edit(PresetSceneManager& presets, const PresetUpdateRequest& request) {
    const int id = request.position();
    switch (request.type()) {
        case PresetUpdateRequest::ADD:
            return presets.add(Asker::RemoteControl);
        case PresetUpdateRequest::UPDATE:
            return presets.update(id, Asker::RemoteControl);
        case PresetUpdateRequest::DELETE:
            return presets.del(id);
        case PresetUpdateRequest::RENAME:
            return presets.rename(id, QString::fromStdString(request.name()));
        case PresetUpdateRequest::SELECT:
            return presets.use(id);
        case PresetUpdateRequest::DEFAULT:
            return presets.setDefault(id);
        case PresetUpdateRequest::UNDEFAULT:
            // Taking the default away means setting it to none, whatever position the request
            // gives.
            return presets.setDefault(PresetList::kNone);
    }
}

std::shared_ptr<Outgoing> newAnswer(bool success) {
    auto message = std::make_shared<Outgoing>();
    message->response.set_haspresetupdateresponse(true);
    message->response.mutable_presetupdateresponse()->set_success(success);
    return message;
}

}  // namespace

void HandlePresetUpdateRequest(const PresetUpdateRequest& request, const RemoteSubjects& subjects,
                               const PresetAnswer& answer) {
    subjects.cameras.NotifyUserOperation(true);
    const std::shared_ptr<CameraKorva> camera = subjects.cameras.activeCamera();
    if (!camera) return;
    // A position means something only together with its camera, so a page that still shows another
    // one must not edit here.
    if (request.curdeviceserialnum() != camera->serialNum().toStdString()) {
        const auto refusal = newAnswer(false);
        refusal->response.mutable_presetupdateresponse()->set_reason(PresetUpdateResponse::UNKNOW_FAILURE);
        return answer(refusal);
    }
    edit(subjects.controls.presets(), request);
    // The function copies the callback and the struct of references, so neither has to outlive
    // this call, but the features do. It looks the camera up again, since that may have changed or
    // gone by then.
    camera->monitor().perform({.ended = [=](const QStringList&) {
        const CameraKorva* const active = subjects.cameras.camera();
        const auto message = newAnswer(true);
        DeviceBasicInfo& info = *message->response.mutable_presetupdateresponse()->mutable_curdeviceinfo();
        if (active && snapshot::SetDeviceInfo(info, *active, snapshot::Extent::Full, subjects, *message))
            answer(message);
    }});
}

}  // namespace Webcam
