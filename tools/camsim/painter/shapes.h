#pragma once

#include <vector>

#include "camsim/painter/vector.h"

/// A solid body by its distance from any place.
struct Part {
    enum class Shape { Ellipsoid, Box, Rod, Cone, Ring, Cap } shape = Shape::Ellipsoid;
    Vec at;            ///< Centre; one end of a rod.
    Vec size;          ///< Half of its size; the other end of a rod.
    float radius = 0;  ///< Of a rod or a ring, or how round a box's edges are.
    Vec colour;
    float angle = 0;  ///< Around the upright axis.
    Vec cut;          ///< Cap: an ellipsoid without what lies beyond this plane through its centre.
    float cutAt = 0;
    float thin = 0;  ///< Cone: the radius at its upper end.
};

/// Parts that belong together; those of a soft thing flow into each other.
struct Thing {
    std::vector<Part> parts;
    float softness = 0;
    float shine = 0;
    float glow = 0;
    Vec centre;
    float reach = 0;

    void finish();
    float distance(Vec p) const;
    /// The colour of the part that is nearest.
    Vec colourAt(Vec p) const;
};
