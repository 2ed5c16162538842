#version 450
// How far each pixel's chroma lies from the key's, averaged with four samples around it.
#include "common.glsl"
#include "key_params.glsl"

layout(binding = 0) uniform texture2D frame;
layout(binding = 1) uniform sampler bilinear;
layout(binding = 2, r32f) uniform writeonly image2D target;

float distanceOf(vec3 color) {
    vec2 chroma = vec2(dot(vec4(color, 1.0), params.uCoefficients), dot(vec4(color, 1.0), params.vCoefficients));
    if (params.isGreen == 0) return distance(chroma, params.key);

    // Before a green screen all greenish colours count as nearer, and bluish ones as further away.
    vec2 belowGrey = 1.0 / (1.0 + exp(15.0 * (chroma - 0.5)));
    float outside = 20.0 * length(max(chroma - 0.5, 0.0));
    float greenish = belowGrey.x * belowGrey.y * exp(-outside * outside / 2.0);
    float bluish = smoothstep(0.55, 0.59, chroma.x);
    return length((chroma - params.key) * vec2(1.0, 1.5)) - 0.11 * greenish + 0.15 * bluish;
}

float distanceAt(vec2 position) {
    return distanceOf(textureLod(sampler2D(frame, bilinear), position / vec2(imageSize(target)), 0.0).rgb);
}

void main() {
    ivec2 pixel = thisPixel();
    if (isOutside(pixel, imageSize(target))) return;

    vec2 centre = vec2(pixel) + 0.5;
    float around = distanceAt(centre + vec2(-0.5, -1.0)) + distanceAt(centre + vec2(0.5, 1.0)) +
                   distanceAt(centre + vec2(1.0, -0.5)) + distanceAt(centre + vec2(-1.0, 0.5));
    imageStore(target, pixel, vec4((2.0 * around + distanceOf(texelFetch(frame, pixel, 0).rgb)) / 9.0));
}
