#version 450
// The frame's luma, from 0 to 255.
#include "common.glsl"

layout(binding = 0) uniform texture2D frame;
layout(binding = 2, r32f) uniform writeonly image2D target;

void main() {
    ivec2 pixel = thisPixel();
    if (isOutside(pixel, imageSize(target))) return;

    imageStore(target, pixel, vec4(255.0 * dot(texelFetch(frame, pixel, 0).rgb, kLumaWeights)));
}
