#version 450
// 1 where the alpha bends, by Laplace's operator; else 0.
#include "common.glsl"

layout(binding = 0) uniform texture2D alpha;
layout(binding = 2, r32f) uniform writeonly image2D target;

void main() {
    ivec2 pixel = thisPixel();
    if (isOutside(pixel, imageSize(target))) return;

    float around = fetchMirrored(alpha, pixel + ivec2(0, 1)) + fetchMirrored(alpha, pixel - ivec2(0, 1)) +
                   fetchMirrored(alpha, pixel + ivec2(1, 0)) + fetchMirrored(alpha, pixel - ivec2(1, 0));
    imageStore(target, pixel, vec4(abs(around - 4.0 * texelFetch(alpha, pixel, 0).x) > 0.01));
}
