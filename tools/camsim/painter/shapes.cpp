/*
 * Gives the distance from a place to each kind of part, negative inside, and joins the parts of a
 * thing into one. Thing::distance() serves rays and normals, colourAt() picks the colour where a
 * ray ended, and finish() computes the ball that lets callers skip the thing. finish() has to run
 * again after a change to parts or softness, or rays may miss what sticks out.
 */
#include "camsim/painter/shapes.h"

namespace {

// Exact on the surface and for balls, an estimate elsewhere. At the very centre the slope is 0, so
// the least half size is used instead of dividing by it.
float ellipsoid(Vec p, Vec size) {
    const Vec a{p.x / size.x, p.y / size.y, p.z / size.z};
    const Vec b{a.x / size.x, a.y / size.y, a.z / size.z};
    const float inner = length(a);
    const float slope = length(b);
    return slope > 0 ? inner * (inner - 1) / slope : -std::min({size.x, size.y, size.z});
}

float distance(const Part& part, Vec place) {
    Vec p = place - part.at;
    // A rod uses size as its other end, so it is dealt with before the turn; its ends must differ,
    // or the division is by zero.
    if (part.shape == Part::Shape::Rod) {
        const Vec along = part.size - part.at;
        const float t = std::clamp(dot(p, along) / dot(along, along), 0.0f, 1.0f);
        return length(p - along * t) - mix(part.radius, part.thin > 0 ? part.thin : part.radius, t);
    }
    if (part.angle != 0) p = turn(p, -part.angle);
    switch (part.shape) {
        case Part::Shape::Box: {
            // The edges are rounded inwards: size stays the outer half size.
            const float r = part.radius;
            const Vec q{std::abs(p.x) - part.size.x + r, std::abs(p.y) - part.size.y + r,
                        std::abs(p.z) - part.size.z + r};
            const Vec outside{std::max(q.x, 0.0f), std::max(q.y, 0.0f), std::max(q.z, 0.0f)};
            return length(outside) + std::min(std::max({q.x, q.y, q.z}), 0.0f) - r;
        }
        case Part::Shape::Cone: {  // Upright, from size.x below to `thin` above, 2 * size.y high.
            const float t = std::clamp((p.y + part.size.y) / (2 * part.size.y), 0.0f, 1.0f);
            const float side = std::hypot(p.x, p.z) - mix(part.size.x, part.thin, t);
            const float end = std::abs(p.y) - part.size.y;
            return (std::min(std::max(side, end), 0.0f) +
                    std::hypot(std::max(side, 0.0f), std::max(end, 0.0f))) *
                       0.9f -
                   part.radius;
        }
        case Part::Shape::Ring:
            return std::hypot(std::hypot(p.x, p.y) - part.size.x, p.z) - part.radius;
        case Part::Shape::Cap:
            return std::max(ellipsoid(p, part.size), dot(p, part.cut) - part.cutAt);
        default:
            return ellipsoid(p, part.size);
    }
}

// Covers the part however it is turned. A cone fits as long as its upper radius is at most about
// 1.4 times the lower.
float reachOf(const Part& part) {
    return part.shape == Part::Shape::Ring ? part.size.x + part.radius : length(part.size) + part.radius;
}

}  // namespace

void Thing::finish() {
    Vec low{1e9f, 1e9f, 1e9f};
    Vec high = low * -1;
    const auto include = [&](Vec p, float r) {
        low = {std::min(low.x, p.x - r), std::min(low.y, p.y - r), std::min(low.z, p.z - r)};
        high = {std::max(high.x, p.x + r), std::max(high.y, p.y + r), std::max(high.z, p.z + r)};
    };
    for (const Part& part : parts) {
        if (part.shape == Part::Shape::Rod) {
            include(part.at, std::max(part.radius, part.thin));
            include(part.size, std::max(part.radius, part.thin));
        } else if (part.angle == 0 && part.shape != Part::Shape::Ring && part.shape != Part::Shape::Cone) {
            include(part.at - part.size, 0);
            include(part.at + part.size, 0);
        } else {
            include(part.at, reachOf(part));
        }
    }
    centre = (low + high) * 0.5f;
    // Blending swells the surface outwards, so the ball grows with it.
    reach = length(high - low) / 2 + softness;
}

float Thing::distance(Vec p) const {
    float nearest = 1e9f;
    for (const Part& part : parts) {
        const float d = ::distance(part, p);
        if (softness > 0) {
            // Two parts both 0.01 away with a softness of 0.04 give h = 1 and 0.01 - 0.01 = 0, so
            // the joint is filled.
            const float h = std::max(softness - std::abs(nearest - d), 0.0f) / softness;
            nearest = std::min(nearest, d) - h * h * softness / 4;
        } else {
            nearest = std::min(nearest, d);
        }
    }
    return nearest;
}

Vec Thing::colourAt(Vec p) const {
    float nearest = 1e9f;
    Vec found;
    for (const Part& part : parts) {
        const float d = ::distance(part, p);
        if (d < nearest) {
            nearest = d;
            found = part.colour;
        }
    }
    return found;
}
