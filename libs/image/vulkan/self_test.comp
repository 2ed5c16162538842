#version 450
// Copies an image, to show that the GPU can run a shader at all.

layout(local_size_x = 16, local_size_y = 16) in;
layout(binding = 0) uniform texture2D inputImage;
layout(binding = 1) uniform sampler samp;
layout(binding = 2, rgba8) uniform writeonly image2D outputImage;

void main() {
    ivec2 pixel = ivec2(gl_GlobalInvocationID.xy);
    if (any(greaterThanEqual(pixel, imageSize(outputImage)))) return;
    imageStore(outputImage, pixel, textureLod(sampler2D(inputImage, samp), vec2(pixel), 0.0));
}
