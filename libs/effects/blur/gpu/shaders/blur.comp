#version 450
// Blurs as a lens does. Each pixel spreads over a disc that grows with its circle of confusion, and each gathers the
// neighbours whose discs cover it. A sharp pixel has no disc, so the person doesn't bleed into the background.
// With HIGHLIGHT_LARGE or HIGHLIGHT_SMALL bright neighbours weigh more, and bright points show as discs.
#include "common.glsl"

layout(binding = 0) uniform texture2D source;
layout(binding = 1) uniform texture2D coc;
layout(binding = 3, PLANE_FORMAT) uniform writeonly image2D target;
layout(push_constant) uniform Constants {
    int radius;
};

const float kSharp = 0.000001;

// The squared radius of a pixel's disc.
float discSize(float confusion) {
#ifdef CHROMA
    float fullDisc = float(max(1, radius * radius / 4));
#else
    float fullDisc = float(radius * radius);
#endif
#if defined(HIGHLIGHT_LARGE)
    return confusion * confusion * fullDisc * (1.0 + 1.0 / radius);
#elif defined(HIGHLIGHT_SMALL)
    return confusion * fullDisc * (1.0 + 1.0 / radius);
#else
    return confusion * fullDisc;
#endif
}

// How much of a pixel's light falls on each pixel of its disc.
vec2 lightShare(vec2 value, float confusion, float disc) {
#if defined(HIGHLIGHT_LARGE)
    return exp(2.55 * value) / (disc * disc);
#elif defined(HIGHLIGHT_SMALL)
    return exp(2.55 * confusion * confusion * value) / disc;
#else
    return vec2(1.0 / (disc * disc));
#endif
}

vec2 gather(ivec2 pixel, float ownConfusion) {
#ifdef CHROMA
    int reach = radius / 2;
#else
    int reach = radius;
#endif
    ivec2 first = max(pixel - reach, 0);
    ivec2 last = min(pixel + reach, imageSize(target) - 1);
    vec2 sum = vec2(0.0);
    vec2 weights = vec2(0.0);
    for (int y = first.y; y <= last.y; ++y) {
        for (int x = first.x; x <= last.x; ++x) {
            ivec2 neighbour = ivec2(x, y);
            ivec2 offset = neighbour - pixel;
            float confusion = mapValue(coc, neighbour);
            float disc = discSize(confusion);
            if (float(offset.x * offset.x + offset.y * offset.y) > disc) continue;

            // A neighbour that is more blurred than this pixel counts up to twice, a sharper one less.
            float ratio = confusion / ownConfusion;
            vec2 value = fetch(source, neighbour);
            vec2 weight = min(2.0, ratio * sqrt(ratio)) * lightShare(value, confusion, disc);
            sum += value * weight;
            weights += weight;
        }
    }
    return sum / weights;
}

void main() {
    ivec2 pixel = thisPixel();
    if (isOutside(pixel, imageSize(target))) return;

    float confusion = mapValue(coc, pixel);
    imageStore(target, pixel, vec4(confusion < kSharp ? fetch(source, pixel) : gather(pixel, confusion), 0.0, 0.0));
}
