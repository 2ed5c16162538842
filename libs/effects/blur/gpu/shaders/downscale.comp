#version 450
// Brings a plane to the processing size: by one bilinear sample for each pixel, or with BOX by the mean of as many
// as the source is times larger.
#include "common.glsl"

layout(binding = 0) uniform texture2D source;
layout(binding = 1) uniform sampler linear;
layout(binding = 2, PLANE_FORMAT) uniform writeonly image2D target;

// A source smaller than the target would be sampled beyond its outermost pixels, and get a rim of the border's colour.
vec4 sampleInside(vec2 position) {
    vec2 halfPixel = 0.5 / vec2(textureSize(source, 0));
    return textureLod(sampler2D(source, linear), clamp(position, halfPixel, 1.0 - halfPixel), 0.0);
}

void main() {
    ivec2 pixel = thisPixel();
    ivec2 size = imageSize(target);
    if (isOutside(pixel, size)) return;

#ifdef BOX
    ivec2 box = max(textureSize(source, 0) / size, 1);
#else
    const ivec2 box = ivec2(1);
#endif
    vec4 sum = vec4(0.0);
    for (int y = 0; y < box.y; ++y)
        for (int x = 0; x < box.x; ++x)
            sum += sampleInside((vec2(pixel * box + ivec2(x, y)) + 0.5) / vec2(box * size));
    imageStore(target, pixel, sum / float(box.x * box.y));
}
