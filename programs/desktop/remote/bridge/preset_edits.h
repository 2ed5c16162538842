#pragma once

#include <functional>
#include <memory>

#include "desktop/remote/bridge/remote_subjects.h"

class PresetUpdateRequest;

namespace Webcam {

class Outgoing;

using PresetAnswer = std::function<void(const std::shared_ptr<Outgoing>& message)>;

/// Edits the active camera's presets as the page asks, and answers when the camera has done its part. There
/// is no answer without a camera, or for one of an unknown model.
void HandlePresetUpdateRequest(const PresetUpdateRequest& request, const RemoteSubjects& subjects,
                               const PresetAnswer& answer);

}  // namespace Webcam
