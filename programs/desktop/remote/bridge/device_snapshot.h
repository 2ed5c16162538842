#pragma once

#include <memory>

#include "desktop/remote/bridge/remote_subjects.h"

class DeviceBasicInfo;

namespace Webcam {

class CameraKorva;
class Outgoing;

/// The program's state in the page's records. Nothing here changes anything.
namespace snapshot {

enum class Extent { Identity, Full };

/// Fills a record of `message`. False, and the record stays empty, for a camera of an unknown model.
bool SetDeviceInfo(DeviceBasicInfo& info, const CameraKorva& camera, Extent extent,
                   const RemoteSubjects& subjects, Outgoing& message);

/// All cameras, the active one in full.
[[nodiscard]] std::shared_ptr<Outgoing> deviceList(const RemoteSubjects& subjects);
/// The user's own backgrounds.
[[nodiscard]] std::shared_ptr<Outgoing> backgroundTemplates(const RemoteSubjects& subjects);
/// The sets of picture settings that the camera has stored.
[[nodiscard]] std::shared_ptr<Outgoing> imageTemplates(const CameraKorva& camera);

/// In per cent; also told on its own.
[[nodiscard]] int zoom(const CameraKorva& camera);

}  // namespace snapshot
}  // namespace Webcam
