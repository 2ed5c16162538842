#version 450
// Colours to I420 of BT.601 in limited range.
#include "common.glsl"

layout(binding = 0) uniform texture2D picture;
layout(binding = 1, r8) uniform writeonly image2D yPlane;
layout(binding = 2, r8) uniform writeonly image2D uPlane;
layout(binding = 3, r8) uniform writeonly image2D vPlane;
layout(binding = 4) uniform sampler bilinear;

// At the pixel's upper left corner, which blends it with three neighbours.
vec3 colorAt(ivec2 pixel) {
    return textureLod(sampler2D(picture, bilinear), vec2(pixel) / vec2(imageSize(yPlane)), 0.0).rgb;
}

void main() {
    ivec2 pixel = thisPixel();
    if (isOutside(pixel, imageSize(yPlane))) return;

    vec3 color = colorAt(pixel);
    imageStore(yPlane, pixel, vec4(dot(color, kLumaWeights) * kYuvRange.x + kYuvOffset.x));
    if (pixel.x % 2 != 0 || pixel.y % 2 != 0) return;

    // The sides are even, so the whole block lies inside.
    vec3 mean = 0.25 * (color + colorAt(pixel + ivec2(1, 0)) + colorAt(pixel + ivec2(0, 1)) + colorAt(pixel + 1));
    imageStore(uPlane, pixel / 2, vec4(dot(mean, vec3(-0.168736, -0.331264, 0.5)) * kYuvRange.y + kYuvOffset.y));
    imageStore(vPlane, pixel / 2, vec4(dot(mean, vec3(0.5, -0.418688, -0.081312)) * kYuvRange.z + kYuvOffset.z));
}
