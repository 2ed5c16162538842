#version 450
// Reads a frame through a tile's map, which is enlarged bilinearly. With YUV the frame is NV12.

#include "../../../image/vulkan/kernel.glsl"

layout(binding = 0) uniform texture2D tileMap;
layout(binding = 1, rgba8) uniform writeonly image2D tile;
layout(binding = 2) uniform sampler mirroredBeyondEdge;
layout(binding = 3) uniform texture2D frame;  // RGBA, or the luma plane.
#ifdef YUV
layout(binding = 4) uniform texture2D chroma;
#endif

layout(push_constant) uniform Constants {
    mat3 toRgb;  // Column j holds the weights of Y, U and V in channel j.
    ivec2 size;  // Of the result, which lies in the top left corner of `tile`.
    float mapScale;
    float lumaOffset;
};

vec4 valueAt(texture2D image, vec2 share) {
    return textureLod(sampler2D(image, mirroredBeyondEdge), share, 0.0);
}

vec4 colorAt(vec2 share) {
#ifdef YUV
    vec3 yuv = vec3(valueAt(frame, share).x - lumaOffset, valueAt(chroma, share).xy - 0.5);
    return vec4(yuv * toRgb, 1.0);
#else
    return valueAt(frame, share);
#endif
}

void main() {
    ivec2 pixel = thisPixel();
    if (isOutside(pixel, size)) return;
    vec2 position = valueAt(tileMap, (vec2(pixel) + 0.5) / (mapScale * vec2(textureSize(tileMap, 0)))).xy;
    imageStore(tile, pixel, colorAt((position + 0.5) / vec2(textureSize(frame, 0))));
}
