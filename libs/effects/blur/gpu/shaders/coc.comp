#version 450
// Brings the caller's map to the processing size. With THRESHOLD the map is a person's matte, and all but the person
// gets the full blur; without, it is a circle of confusion already.
#include "common.glsl"

layout(binding = 0) uniform texture2D map;
layout(binding = 2, r32f) uniform writeonly image2D coc;

void main() {
    ivec2 pixel = thisPixel();
    if (isOutside(pixel, imageSize(coc))) return;

    float value = stretched(map, pixel, imageSize(coc)).x;
#ifdef THRESHOLD
    value = value > 0.45 ? 0.0 : 1.0;
#endif
    imageStore(coc, pixel, vec4(value));
}
