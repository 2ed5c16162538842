#version 450
// Finds, for each pixel of a tile's rectangle in the panorama, the position in the frame that shows it, and whether
// that lies inside the frame. With SPHERICAL the panorama is equirectangular, without it a plane.

#include "../../../image/vulkan/kernel.glsl"

layout(binding = 0) uniform texture2D undistortionMap;
layout(binding = 1) uniform texture2D frameMask;
layout(binding = 2, r8) uniform writeonly image2D tileMask;
layout(binding = 3, rg32f) uniform writeonly image2D tileMap;
layout(binding = 4) uniform sampler blackBeyondEdge;
layout(binding = 5) uniform sampler mirroredBeyondEdge;

layout(push_constant) uniform Constants {
    vec2 origin;   // The panorama coordinates of the rectangle's first pixel.
    vec2 pitch;    // From one pixel to the next.
    float krt[9];  // Takes a ray into the undistorted frame; row by row.
};

const float kPi = 3.1415927;
const float kRadiansPerUnit = 1.0 / 300.0;
const vec2 kBehindCamera = vec2(-1e16);

vec3 rayThrough(vec2 place) {
#ifdef SPHERICAL
    float polar = kPi - place.y;
    return vec3(sin(polar) * sin(place.x), cos(polar), sin(polar) * cos(place.x));
#else
    return vec3(place, 1.0);
#endif
}

void main() {
    ivec2 pixel = thisPixel();
    if (isOutside(pixel, imageSize(tileMap))) return;
    vec3 ray = rayThrough((origin + vec2(pixel) * pitch) * kRadiansPerUnit);
    vec3 seen = ray * mat3(krt[0], krt[1], krt[2], krt[3], krt[4], krt[5], krt[6], krt[7], krt[8]);
    vec2 position = seen.z > 0.0 ? seen.xy / seen.z : kBehindCamera;
    vec2 share = (position + 0.5) / vec2(textureSize(frameMask, 0));
    imageStore(tileMask, pixel, textureLod(sampler2D(frameMask, blackBeyondEdge), share, 0.0));
    imageStore(tileMap, pixel, textureLod(sampler2D(undistortionMap, mirroredBeyondEdge), share, 0.0));
}
