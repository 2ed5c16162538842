#version 450
// I420 of BT.601 in limited range to colours.
#include "common.glsl"

layout(binding = 0, r8) uniform readonly image2D yPlane;
layout(binding = 1, r8) uniform readonly image2D uPlane;
layout(binding = 2, r8) uniform readonly image2D vPlane;
layout(binding = 3) uniform writeonly image2D target;
layout(push_constant) uniform Frame { ivec2 size; } frame;

void main() {
    ivec2 pixel = thisPixel();
    if (isOutside(pixel, frame.size)) return;

    vec3 stored = vec3(imageLoad(yPlane, pixel).x, imageLoad(uPlane, pixel / 2).x, imageLoad(vPlane, pixel / 2).x);
    vec3 yuv = (stored - kYuvOffset) / kYuvRange;
    vec3 color = yuv.x + vec3(1.402 * yuv.z, -0.344136 * yuv.y - 0.714136 * yuv.z, 1.772 * yuv.y);
    imageStore(target, pixel, vec4(clamp(color, 0.0, 1.0), 1.0));
}
