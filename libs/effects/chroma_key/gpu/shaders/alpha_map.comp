#version 450
// How much of each pixel stays, by its distance from the key.
#include "common.glsl"
#include "key_params.glsl"

layout(binding = 0) uniform texture2D frame;
layout(binding = 2) uniform texture2D distances;
layout(binding = 4, r32f) uniform writeonly image2D target;

void main() {
    ivec2 pixel = thisPixel();
    if (isOutside(pixel, imageSize(target))) return;

    float keyDistance = texelFetch(distances, pixel, 0).x;
    float alpha = params.isGreen != 0 ? smoothstep(0.0, 1.0, ramp(keyDistance, params.smoothness))
                                      : lateRamp(keyDistance, params.smoothness);
    float given = params.useInputAlpha != 0 ? texelFetch(frame, pixel, 0).a : 1.0;
    imageStore(target, pixel, vec4(alpha * given));
}
