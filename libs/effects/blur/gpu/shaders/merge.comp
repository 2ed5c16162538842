#version 450
// Stretches the blurred plane to the frame's size and lays the sharp one over it, as far as the circle of confusion
// lets it: along an exponential curve, or with LOGISTIC along a logistic one. Luma leaves the stretched circle of
// confusion for chroma.
#include "common.glsl"

layout(binding = 0) uniform texture2D blurred;
layout(binding = 1) uniform texture2D sharp;
layout(binding = 2) uniform texture2D coc;
layout(binding = 4, PLANE_FORMAT) uniform writeonly image2D target;
#ifndef CHROMA
layout(binding = 5, r32f) uniform writeonly image2D fullCoc;
#endif

float sharpShare(float confusion) {
    if (confusion <= 0.0) return 1.0;
    if (confusion >= 1.0) return 0.0;
#ifdef LOGISTIC
    return 1.0 / (1.0 + exp(-10.0 * (0.3 - confusion)));
#else
    return exp(-10.0 * confusion);
#endif
}

void main() {
    ivec2 pixel = thisPixel();
    ivec2 size = imageSize(target);
    if (isOutside(pixel, size)) return;

#ifdef CHROMA
    float confusion = mapValue(coc, pixel);
#else
    float confusion = stretched(coc, pixel, size).x;
    imageStore(fullCoc, pixel, vec4(confusion));
#endif
    vec2 value = mix(stretched(blurred, pixel, size), fetch(sharp, pixel), sharpShare(confusion));
    imageStore(target, pixel, vec4(value, 0.0, 0.0));
}
