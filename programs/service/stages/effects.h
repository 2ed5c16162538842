#pragma once

#include <cstdint>
#include <memory>
#include <utility>
#include <vector>

#include "service/stages/capabilities.h"
#include "service/stages/pipeline_frame.h"

/// What can be done to a picture. The stages decide when; each interface is used on its stage's thread only,
/// unless said otherwise. An exception costs one picture its effect, no more.
namespace korva::vcam {

class SharedFxContext;

/// A change of the background. At most one is active; the picture's configuration chooses it.
class IEffect {
public:
    enum class Result {
        Keep,
        Drop,  ///< There is no picture with this effect; one without it must not be shown either.
    };

    virtual ~IEffect() = default;
    virtual Result Apply(SharedFxContext& context, PipelineFrame& frame) = 0;
    /// Another effect was chosen. The next Apply starts from scratch.
    virtual void ReleaseResources(SharedFxContext& context) = 0;
    /// The next picture doesn't follow the last one: the effect was paused, or a new stream has begun.
    virtual void OnInterruption() {}
    /// What selects this effect.
    virtual ControlType GetControlType() const = 0;
    /// What it did to the last picture, where that may be something else.
    virtual ControlType AppliedType() const { return GetControlType(); }
};

/// A change of the whole picture. It leaves those alone whose configuration doesn't ask for it.
class IPictureEffect {
public:
    virtual ~IPictureEffect() = default;
    virtual void Apply(SharedFxContext& context, PipelineFrame& frame) = 0;
};

class IOverlayCompositor {
public:
    virtual ~IOverlayCompositor() = default;
    virtual void Process(PipelineFrame& frame, std::int64_t timeMs) = 0;
    /// Another camera: all layers begin anew.
    virtual void ReleaseResources() = 0;
    /// Each layer's id and whether its video has ended. Any thread.
    virtual std::vector<std::pair<int, bool>> CollectLayerStatus() const = 0;
};

/// All that a service can do. What is missing leaves the picture as it is.
struct PipelineEffects {
    std::vector<std::unique_ptr<IEffect>> background;
    /// As pictures pass them. The first gets I420.
    std::vector<std::unique_ptr<IPictureEffect>> picture;
    std::unique_ptr<IOverlayCompositor> overlays;
    CapabilityDetection::Detect detectCapabilities;
};

}  // namespace korva::vcam
