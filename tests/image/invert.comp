#version 450
// Takes each colour from the one in a buffer, and adds a constant.

layout(local_size_x_id = 1, local_size_y_id = 2, local_size_z_id = 3) in;
layout(binding = 0) uniform texture2D source;
layout(binding = 1) uniform sampler inPixels;
layout(binding = 2, rgba8) uniform writeonly image2D target;
layout(binding = 4) uniform Parameters {
    vec4 white;
};
layout(push_constant) uniform Constants {
    float added;
};

void main() {
    ivec2 pixel = ivec2(gl_GlobalInvocationID.xy);
    if (any(greaterThanEqual(pixel, imageSize(target)))) return;
    imageStore(target, pixel, white - textureLod(sampler2D(source, inPixels), vec2(pixel), 0.0) + added);
}
