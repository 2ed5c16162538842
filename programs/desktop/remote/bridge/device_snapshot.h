#pragma once

#include <memory>
#include <string>

#include "desktop/remote/bridge/remote_subjects.h"

class BeautyParam;
class DeviceBasicInfo;
class GreenScreenParam;
class MakeupParam;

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

// Values that the page gets both in a camera's record and on their own.
[[nodiscard]] int zoom(const CameraKorva& camera);
[[nodiscard]] std::string orientation(const CameraKorva& camera, const CameraPreviewer& previewer);
[[nodiscard]] int blurRadius(const VirtualCameraZeruzezera& effects);
[[nodiscard]] BeautyParam beauty(VirtualCameraZeruzezera& effects);
[[nodiscard]] MakeupParam makeup(VirtualCameraZeruzezera& effects);
[[nodiscard]] GreenScreenParam greenScreen(const VirtualCameraZeruzezera& effects);

}  // namespace snapshot
}  // namespace Webcam
