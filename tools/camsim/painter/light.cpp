/*
 * Finds the colour seen along a ray by stepping through distance fields and then lighting the
 * place where the ray ends. look() takes the wall as the farthest limit, march() seeks a thing in
 * front of it, and shade() adds sky light dimmed by openness() to the lamps dimmed by
 * lightReaching(); develop() then brings the sum to screen range. Directions must have length 1,
 * and the things need finish() beforehand, because crosses() skips those whose ball the ray
 * misses. Nothing is written to the Eye, so several threads can look through one at once.
 */
#include "camsim/painter/light.h"

#include "camsim/painter/scene.h"

namespace {

// A ray has arrived once it is this near a surface, in metres; shadow rays start 4 mm off, clear
// of it.
constexpr float kNear = 0.0012f;

struct Lamp {
    Vec at;
    Vec colour;
    float softness;  ///< Small for a large one.
};
const Lamp kLamps[] = {
    {{2.35f, 0.55f, 1.45f}, {4.6f, 4.4f, 4.1f}, 5},      // The big window
    {{-0.35f, 1.15f, -0.55f}, {1.35f, 1.28f, 1.2f}, 4},  // Light from the room behind the lens
    {{0.95f, 0.62f, 2.55f}, {0.75f, 0.58f, 0.36f}, 7},   // The lamp over the table
};

/// Where a ray is inside the ball around a thing.
bool crosses(const Thing& thing, Vec from, Vec direction, float& begin, float& end) {
    // The projection needs a direction of length 1. With a centre 3 ahead and 0.3 aside and a
    // reach of 0.5, off is 0.09, half is 0.4, and the ray is inside from 2.6 to 3.4.
    const Vec to = thing.centre - from;
    const float along = dot(to, direction);
    const float off = dot(to, to) - along * along;
    const float reach = thing.reach * thing.reach;
    if (off > reach) return false;
    const float half = std::sqrt(reach - off);
    begin = std::max(along - half, 0.0f);
    end = along + half;
    return end > 0;
}

/// Distance to the inside of the room's walls, and the wall's normal.
float toWall(Vec direction, Vec from, Vec& normal) {
    float nearest = 1e9f;
    const auto test = [&](float d, float at, float low, float high, Vec axis) {
        // A ray practically parallel to this pair of walls doesn't meet them, and the division
        // would blow up.
        if (std::abs(d) < 1e-6f) return;
        const float distance = ((d > 0 ? high : low) - at) / d;
        if (distance < nearest) {
            nearest = distance;
            normal = axis * (d > 0 ? -1.0f : 1.0f);
        }
    };
    test(direction.x, from.x, kLow.x, kHigh.x, {1, 0, 0});
    test(direction.y, from.y, kLow.y, kHigh.y, {0, 1, 0});
    test(direction.z, from.z, kLow.z, kHigh.z, {0, 0, 1});
    return nearest;
}

Vec normalAt(const Thing& thing, Vec p) {
    constexpr float e = 0.0008f;
    // The four offsets add up to zero, so what the distances have in common cancels and only the
    // slope remains, with four samples instead of six.
    const Vec a{e, -e, -e}, b{-e, -e, e}, c{-e, e, -e}, d{e, e, e};
    return normalize(a * thing.distance(p + a) + b * thing.distance(p + b) + c * thing.distance(p + c) +
                     d * thing.distance(p + d));
}

/// Bright parts run softly into white, then the screen's own curve.
Vec develop(Vec light) {
    const auto channel = [](float v) {
        v *= 0.92f;
        const float film = v * (2.51f * v + 0.03f) / (v * (2.43f * v + 0.59f) + 0.14f);
        return std::pow(std::clamp(film, 0.0f, 1.0f), 1 / 2.2f);
    };
    return {channel(light.x), channel(light.y), channel(light.z)};
}

}  // namespace

Eye::Hit Eye::march(Vec from, Vec direction, float end) const {
    Hit nearest{.distance = end};
    for (const Thing& thing : things_) {
        float t = 0;
        float leave = 0;
        if (!crosses(thing, from, direction, t, leave)) continue;
        // Things met earlier shorten the search, so the result is the nearest whatever the order
        // of the list; without a hit, the distance stays at the given end.
        leave = std::min(leave, nearest.distance);
        for (int step = 0; step < 90 && t < leave; ++step) {
            const float distance = thing.distance(from + direction * t);
            if (distance < kNear) {
                nearest = {.thing = &thing, .distance = t};
                break;
            }
            // Ellipsoids and blended parts give only estimated distances, so a slightly shorter
            // step lessens the risk of jumping through.
            t += distance * 0.95f;
        }
    }
    return nearest;
}

float Eye::lightReaching(Vec place, Vec lamp, float softness) const {
    const Vec way = lamp - place;
    const float far = length(way);
    const Vec direction = way * (1 / far);
    float light = 1;
    for (const Thing& thing : things_) {
        if (thing.glow > 0) continue;
        float t = 0;
        float leave = 0;
        if (!crosses(thing, place, direction, t, leave)) continue;
        leave = std::min(leave, far - 0.12f);
        t = std::max(t, 0.012f);
        for (int step = 0; step < 28 && t < leave && light > 0.02f; ++step) {
            const float distance = thing.distance(place + direction * t);
            // With a softness of 5 at 1 m, clearing a body by 0.2 gives full light, touching it
            // 0.5, and 0.2 inside it none.
            light = std::min(light, 0.5f + 0.5f * softness * distance / t);
            t += std::clamp(distance, 0.012f, 0.25f);
        }
        if (light <= 0.02f) return 0;
    }
    return smoothstep(0, 1, std::max(light, 0.0f));
}

float Eye::openness(Vec place, Vec normal) const {
    float closed = 0;
    float weight = 1;
    for (const float reach : {0.02f, 0.07f, 0.16f, 0.32f}) {
        const Vec p = place + normal * reach;
        float distance =
            std::min({p.x - kLow.x, kHigh.x - p.x, p.y - kLow.y, kHigh.y - p.y, p.z - kLow.z, kHigh.z - p.z});
        for (const Thing& thing : things_) {
            // The ball gives a lower bound, which spares the exact distance for things too far off
            // to matter.
            if (length(p - thing.centre) - thing.reach < std::min(distance, reach)) {
                distance = std::min(distance, thing.distance(p));
            }
        }
        closed += std::max(reach - distance, 0.0f) / reach * weight;
        weight *= 0.75f;
    }
    return std::clamp(1 - closed * 0.42f, 0.0f, 1.0f);
}

Vec Eye::shade(Vec place, Vec normal, Vec direction, Vec colour, float shine) const {
    const float open = openness(place, normal);
    const Vec sky = mix(Vec{0.34f, 0.28f, 0.23f}, Vec{0.50f, 0.51f, 0.54f}, normal.y * 0.5f + 0.5f);
    Vec light = sky * open;
    Vec gloss;
    for (const Lamp& lamp : kLamps) {
        const Vec way = lamp.at - place;
        // Squared here, for the falloff; the 1 added below keeps the strength finite close to a
        // lamp.
        const float far = dot(way, way);
        const Vec towards = way * (1 / std::sqrt(far));
        const float facing = dot(normal, towards) * 0.85f + 0.15f;  // Light from a large lamp wraps around.
        if (facing <= 0) continue;
        const float reaching = lightReaching(place + normal * 0.004f, lamp.at, lamp.softness);
        const Vec strength = lamp.colour * (reaching / (1.0f + far));
        light = light + strength * facing;
        const Vec half = normalize(towards - direction);
        gloss = gloss + strength * (std::pow(std::max(dot(normal, half), 0.0f), 48.0f) * shine);
    }
    return colour * light + gloss;
}

Vec Eye::look(Vec direction) const {
    Vec normal;
    const float wall = toWall(direction, {}, normal);
    const Hit hit = march({}, direction, wall);
    const Vec place = direction * hit.distance;
    if (hit.thing) {
        const Vec c = hit.thing->colourAt(place);
        if (hit.thing->glow > 0) return develop(c * 1.6f);
        return develop(shade(place, normalAt(*hit.thing, place), direction, c, hit.thing->shine));
    }
    const Surface surface = surfaceAt(place, normal);
    if (surface.glow > 0) return develop(surface.colour * 1.15f);
    return develop(shade(place, normal, direction, surface.colour, surface.shine));
}
