#pragma once

#include <memory>

#include "service/stages/effects.h"

namespace korva::vcam {

/// The background effect that this type selects, with nothing loaded yet; null for a type that selects none.
[[nodiscard]] std::unique_ptr<IEffect> CreateEffect(ControlType type);

/// All that the service can do to a picture.
[[nodiscard]] PipelineEffects CreatePipelineEffects();

}  // namespace korva::vcam
