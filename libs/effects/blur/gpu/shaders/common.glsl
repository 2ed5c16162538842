// What all kernels of the blur share. One that works on a plane of the frame is built twice: for luma, and with
// CHROMA for the U, V pairs at half the size. Both hold a pixel in a vec2, of which luma uses the first half.

#include "../../../../image/vulkan/kernel.glsl"

#ifdef CHROMA
#define PLANE_FORMAT rg8
#else
#define PLANE_FORMAT r8
#endif

vec2 fetch(texture2D image, ivec2 pixel) {
    return texelFetch(image, pixel, 0).xy;
}

// Unlike mix(), this gives exactly `a` when `b` is the same, which the tests against 0.45 and 1 rely on.
vec2 between(vec2 a, vec2 b, float share) {
    precise vec2 value = a + (b - a) * share;
    return value;
}

// The value of a pixel if the image were stretched bilinearly to `size`.
vec2 stretched(texture2D image, ivec2 pixel, ivec2 size) {
    ivec2 last = textureSize(image, 0) - 1;
    vec2 position = clamp(vec2(last + 1) * (vec2(pixel) + 0.5) / vec2(size) - 0.5, vec2(0.0), vec2(last));
    ivec2 low = ivec2(position);
    ivec2 high = min(low + 1, last);
    vec2 share = position - vec2(low);
    vec2 top = between(fetch(image, low), fetch(image, ivec2(high.x, low.y)), share.x);
    vec2 bottom = between(fetch(image, ivec2(low.x, high.y)), fetch(image, high), share.x);
    return between(top, bottom, share.y);
}

// What a map of the luma plane's size says about a pixel of this kernel's plane.
float mapValue(texture2D map, ivec2 pixel) {
#ifdef CHROMA
    ivec2 corner = 2 * pixel;
    return 0.25 * (fetch(map, corner).x + fetch(map, corner + ivec2(1, 0)).x + fetch(map, corner + ivec2(0, 1)).x +
                   fetch(map, corner + 1).x);
#else
    return fetch(map, pixel).x;
#endif
}
