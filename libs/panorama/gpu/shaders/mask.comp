#version 450
// Fills the frame's mask with the byte 1.

#include "../../../image/vulkan/kernel.glsl"

layout(binding = 0, r8) uniform writeonly image2D frameMask;

void main() {
    ivec2 pixel = thisPixel();
    if (isOutside(pixel, imageSize(frameMask))) return;
    imageStore(frameMask, pixel, vec4(1.0 / 255.0));
}
