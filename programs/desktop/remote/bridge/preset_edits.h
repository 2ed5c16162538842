#pragma once

#include <memory>

#include "desktop/remote/bridge/remote_subjects.h"

class PresetUpdateRequest;

namespace Webcam {

class Outgoing;

/// Edits the active camera's presets as the page asks, and returns the answer for the page. There is none
/// without a camera, or for one of an unknown model.
[[nodiscard]] std::shared_ptr<Outgoing> HandlePresetUpdateRequest(const PresetUpdateRequest& request,
                                                                  const RemoteSubjects& subjects);

}  // namespace Webcam
