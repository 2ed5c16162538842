#version 450
// Smooths the circle of confusion along its rows, or with VERTICAL along its columns.
#include "common.glsl"

layout(binding = 0) uniform texture2D source;
layout(binding = 1) uniform sampler inPixels;
layout(binding = 2, r32f) uniform writeonly image2D target;

#ifdef VERTICAL
const vec2 kStep = vec2(0.0, 1.0);
#else
const vec2 kStep = vec2(1.0, 0.0);
#endif

const int kReach = 5;
const float kWeights[kReach + 1] = float[](0.2006, 0.177, 0.1216, 0.06511, 0.02714, 0.00881);

void main() {
    ivec2 pixel = thisPixel();
    if (isOutside(pixel, imageSize(target))) return;

    float sum = 0.0;
    for (int k = -kReach; k <= kReach; ++k)
        sum += kWeights[abs(k)] * textureLod(sampler2D(source, inPixels), vec2(pixel) + 0.5 + k * kStep, 0.0).x;
    imageStore(target, pixel, vec4(sum));
}
