#version 450
// Lays the person of a frame over a background, which is stretched to the frame's size. Luma leaves the stretched mask
// for chroma.
#include "common.glsl"

layout(binding = 0) uniform texture2D frame;
layout(binding = 1) uniform texture2D background;
layout(binding = 2) uniform texture2D mask;
layout(binding = 4, PLANE_FORMAT) uniform writeonly image2D target;
#ifndef CHROMA
layout(binding = 5, r32f) uniform writeonly image2D fullMask;
#endif

// The curve rises late, so that no rim of the room stays around the person.
float frameShare(float person) {
    if (person >= 1.0) return 1.0;
    if (person <= 0.0) return 0.0;
    return 1.0 / (1.0 + exp(-20.0 * (person - 0.8)));
}

void main() {
    ivec2 pixel = thisPixel();
    ivec2 size = imageSize(target);
    if (isOutside(pixel, size)) return;

#ifdef CHROMA
    float person = mapValue(mask, pixel);
#else
    float person = stretched(mask, pixel, size).x;
    imageStore(fullMask, pixel, vec4(person));
#endif
    // A sampler would weigh the four pixels with 8 bits only, and be up to two levels off.
    vec2 behind = stretched(background, pixel, size);
    imageStore(target, pixel, vec4(mix(behind, fetch(frame, pixel), frameShare(person)), 0.0, 0.0));
}
