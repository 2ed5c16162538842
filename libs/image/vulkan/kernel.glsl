// What every kernel of a ComputePass begins with.

#extension GL_EXT_samplerless_texture_functions : require

layout(local_size_x = 16, local_size_y = 16, local_size_x_id = 1, local_size_y_id = 2, local_size_z_id = 3) in;

ivec2 thisPixel() {
    return ivec2(gl_GlobalInvocationID.xy);
}

// Work groups stick out of an image whose sides are no multiples of theirs.
bool isOutside(ivec2 pixel, ivec2 size) {
    return any(greaterThanEqual(pixel, size));
}
