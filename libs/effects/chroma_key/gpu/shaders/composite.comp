#version 450
// Lays the frame over the background. Near the outline the screen's colour fades to grey, and wherever the luma has
// detail a little more of the frame stays.
#include "common.glsl"
#include "key_params.glsl"

layout(binding = 0) uniform texture2D frame;
layout(binding = 1) uniform sampler bilinear;
layout(binding = 2) uniform texture2D luma;
layout(binding = 3) uniform texture2D distances;
layout(binding = 4) uniform texture2D alphas;
layout(binding = 5) uniform texture2D edges;
layout(binding = 6) uniform texture2D background;
layout(binding = 7) uniform writeonly image2D target;

bool isNearEdge(ivec2 pixel) {
    float most = 0.0;
    for (int y = -2; y <= 2; ++y) {
        for (int x = -2; x <= 2; ++x)
            most = max(most, fetchClamped(edges, pixel + ivec2(x, y)));
    }
    return most > 0.5;
}

// Sobel's operator, from 0 to 1.
float detailAt(ivec2 pixel) {
    vec2 slope = vec2(0.0);
    for (int y = -1; y <= 1; ++y) {
        for (int x = -1; x <= 1; ++x)
            slope += vec2(x * (2 - abs(y)), y * (2 - abs(x))) * fetchMirrored(luma, pixel + ivec2(x, y));
    }
    return min(1.5 * length(slope), 255.0) / 255.0;
}

void main() {
    ivec2 pixel = thisPixel();
    ivec2 size = imageSize(target);
    if (isOutside(pixel, size)) return;

    vec3 color = texelFetch(frame, pixel, 0).rgb;
    if (isNearEdge(pixel)) {
        vec3 grey = vec3(dot(color, vec3(0.2126, 0.7152, 0.0722)));
        color = mix(grey, color, lateRamp(texelFetch(distances, pixel, 0).x, params.spill));
    }
    float alpha = clamp(texelFetch(alphas, pixel, 0).x + detailAt(pixel) * params.edgeEnhancement * 0.3, 0.0, 1.0);
    vec3 behind = textureLod(sampler2D(background, bilinear), (vec2(pixel) + 0.5) / vec2(size), 0.0).rgb;
    imageStore(target, pixel, vec4(mix(behind, color, alpha), alpha));
}
