// What the kernels of the keyer share.

#include "../../../../image/vulkan/kernel.glsl"

// BT.601's luma.
const vec3 kLumaWeights = vec3(0.299, 0.587, 0.114);

// Beyond its border a map repeats its outermost values.
float fetchClamped(texture2D map, ivec2 pixel) {
    return texelFetch(map, clamp(pixel, ivec2(0), textureSize(map, 0) - 1), 0).x;
}

// Beyond its border a map is mirrored: -1 is 1.
float fetchMirrored(texture2D map, ivec2 pixel) {
    ivec2 last = textureSize(map, 0) - 1;
    return fetchClamped(map, last - abs(last - abs(pixel)));
}
