#version 450
// Softens the distances from a green key; those from a blue key are copied.
#include "common.glsl"
#include "key_params.glsl"

layout(binding = 0) uniform texture2D distances;
layout(binding = 1) readonly buffer Gaussian { float weights[]; };
layout(binding = 3, r32f) uniform writeonly image2D target;

float blurred(ivec2 pixel) {
    int reach = params.kernelSize / 2;
    int tap = 0;
    float sum = 0.0;
    for (int y = -reach; y <= reach; ++y) {
        for (int x = -reach; x <= reach; ++x)
            sum += weights[tap++] * fetchClamped(distances, pixel + ivec2(x, y));
    }
    return sum;
}

void main() {
    ivec2 pixel = thisPixel();
    if (isOutside(pixel, imageSize(target))) return;

    imageStore(target, pixel, vec4(params.isGreen != 0 ? blurred(pixel) : fetchClamped(distances, pixel)));
}
