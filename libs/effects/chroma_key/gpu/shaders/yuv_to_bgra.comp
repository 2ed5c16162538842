#version 450
// I420 of BT.601 in full range to colours.
#include "common.glsl"

layout(binding = 0, r8) uniform readonly image2D yPlane;
layout(binding = 1, r8) uniform readonly image2D uPlane;
layout(binding = 2, r8) uniform readonly image2D vPlane;
layout(binding = 3) uniform writeonly image2D target;
layout(push_constant) uniform Frame { ivec2 size; } frame;

void main() {
    ivec2 pixel = thisPixel();
    if (isOutside(pixel, frame.size)) return;

    float y = imageLoad(yPlane, pixel).x;
    float u = imageLoad(uPlane, pixel / 2).x - 128.0 / 255.0;
    float v = imageLoad(vPlane, pixel / 2).x - 128.0 / 255.0;
    vec3 color = y + vec3(1.402 * v, -0.344136 * u - 0.714136 * v, 1.772 * u);
    imageStore(target, pixel, vec4(clamp(color, 0.0, 1.0), 1.0));
}
