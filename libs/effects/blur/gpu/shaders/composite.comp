#version 450
// Lays the person of a frame over a background, which is stretched to the frame's size. Luma leaves the person's shares
// for chroma.
#include "common.glsl"

layout(binding = 0) uniform texture2D frame;
layout(binding = 1) uniform texture2D background;
layout(binding = 2) uniform texture2D matte;  // For luma a guided one, for chroma the shares.
layout(binding = 4, PLANE_FORMAT) uniform writeonly image2D target;

#ifdef CHROMA
float shareOfPerson(ivec2 pixel) {
    return mapValue(matte, pixel);
}
#else
layout(binding = 5, r32f) uniform writeonly image2D shares;
layout(push_constant) uniform SoftEdge {
    float backgroundUpTo;
    float personFrom;
    float halfAt;
    float steepness;
};

float shareOfPerson(ivec2 pixel) {
    vec2 guide = stretched(matte, pixel, imageSize(target));
    float person = guide.x * fetch(frame, pixel).x + guide.y;
    if (person <= backgroundUpTo) return 0.0;
    if (person >= personFrom) return 1.0;
    return 1.0 / (1.0 + exp(-steepness * (person - halfAt)));
}
#endif

void main() {
    ivec2 pixel = thisPixel();
    ivec2 size = imageSize(target);
    if (isOutside(pixel, size)) return;

    float share = shareOfPerson(pixel);
#ifndef CHROMA
    imageStore(shares, pixel, vec4(share));
#endif
    // A sampler would weigh the four pixels with 8 bits only, and be up to two levels off.
    vec2 behind = stretched(background, pixel, size);
    imageStore(target, pixel, vec4(mix(behind, fetch(frame, pixel), share), 0.0, 0.0));
}
