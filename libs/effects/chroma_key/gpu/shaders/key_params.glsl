// KeyParams of key_params.h.
layout(push_constant) uniform KeyParams {
    vec2 key;
    float similarity;
    float smoothness;
    float spill;
    float edgeEnhancement;
    layout(offset = 32) vec4 uCoefficients;
    vec4 vCoefficients;
    int useInputAlpha;
    layout(offset = 80) uint isGreen;
    int kernelSize;
} params;

// Rises from 0 at the similarity to 1 at `width` beyond it. Without a width it is a step.
float ramp(float keyDistance, float width) {
    float beyond = keyDistance - params.similarity;
    return width > 0.0 ? clamp(beyond / width, 0.0, 1.0) : float(beyond > 0.0);
}

// The same to the power of 1.5.
float lateRamp(float keyDistance, float width) {
    float share = ramp(keyDistance, width);
    return share * sqrt(share);
}
