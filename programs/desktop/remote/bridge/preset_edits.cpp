#include "desktop/remote/bridge/preset_edits.h"

#include "desktop/camera/camera_korva.h"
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
            return presets.setDefault(PresetList::kNone);
    }
}

}  // namespace

std::shared_ptr<Outgoing> HandlePresetUpdateRequest(const PresetUpdateRequest& request,
                                                    const RemoteSubjects& subjects) {
    subjects.cameras.NotifyUserOperation(true);
    const std::shared_ptr<CameraKorva> camera = subjects.cameras.activeCamera();
    if (!camera) return nullptr;

    auto message = std::make_shared<Outgoing>();
    message->response.set_haspresetupdateresponse(true);
    PresetUpdateResponse& answer = *message->response.mutable_presetupdateresponse();
    answer.set_success(request.curdeviceserialnum() == camera->serialNum().toStdString());
    if (!answer.success()) {
        answer.set_reason(PresetUpdateResponse::UNKNOW_FAILURE);
        return message;
    }
    edit(subjects.controls.presets(), request);
    const bool known = snapshot::SetDeviceInfo(*answer.mutable_curdeviceinfo(), *camera,
                                               snapshot::Extent::Full, subjects, *message);
    return known ? message : nullptr;
}

}  // namespace Webcam
