// What the kernels of the keyer share.

#include "../../../../image/vulkan/kernel.glsl"

// BT.601's luma.
const vec3 kLumaWeights = vec3(0.299, 0.587, 0.114);
// Frames have it in limited range: black, no colour, and how much of a byte each of them uses.
const vec3 kYuvOffset = vec3(16.0, 128.0, 128.0) / 255.0;
const vec3 kYuvRange = vec3(219.0, 224.0, 224.0) / 255.0;

// Beyond its border a map repeats its outermost values.
float fetchClamped(texture2D map, ivec2 pixel) {
    return texelFetch(map, clamp(pixel, ivec2(0), textureSize(map, 0) - 1), 0).x;
}

// Beyond its border a map is mirrored: -1 is 1.
float fetchMirrored(texture2D map, ivec2 pixel) {
    ivec2 last = textureSize(map, 0) - 1;
    return fetchClamped(map, last - abs(last - abs(pixel)));
}
