#pragma once

#include <memory>
#include <span>

#include "tracking/engine_factory.h"

namespace vexa {

class PlaneTracker;
class TrackerAlgorithm;

/// One way to follow a target: a controller, and the visual tracker that it is meant for.
struct TrackerKind {
    int id;
    const char* controllerName;
    const char* algorithmName;
    /// The controller shares the visual tracker, except those that need none or have their own.
    std::unique_ptr<PlaneTracker> (*makeController)(std::shared_ptr<TrackerAlgorithm> tracker,
                                                    const EngineFactory& engines);
    std::unique_ptr<TrackerAlgorithm> (*makeAlgorithm)();
};

/// What each tracker id stands for. It is constant data, so that it costs a program's start nothing.
class TrackerRegistry {
public:
    /// By ascending ids: 1 to 8 and 10 to 29.
    [[nodiscard]] static std::span<const TrackerKind> kinds();
    /// Null if no tracker has this id.
    [[nodiscard]] static const TrackerKind* find(int id);
    /// A controller around a new visual tracker, still without settings. Null if no tracker has this id.
    [[nodiscard]] static std::unique_ptr<PlaneTracker> make(
        int id, const EngineFactory& engines = EngineFactory::real());
};

}  // namespace vexa
