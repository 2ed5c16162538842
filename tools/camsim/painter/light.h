#pragma once

#include <vector>

#include "camsim/painter/shapes.h"

/// Looks into the room from the lens.
class Eye {
public:
    explicit Eye(std::vector<Thing> things) : things_(std::move(things)) {}

    /// What is seen in a direction of length 1, ready for the screen: 0 to 1.
    Vec look(Vec direction) const;

private:
    struct Hit {
        const Thing* thing = nullptr;
        float distance = 0;
    };
    Hit march(Vec from, Vec direction, float end) const;
    float lightReaching(Vec place, Vec lamp, float softness) const;
    float openness(Vec place, Vec normal) const;
    Vec shade(Vec place, Vec normal, Vec direction, Vec colour, float shine) const;

    std::vector<Thing> things_;
};
