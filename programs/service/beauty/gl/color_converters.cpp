/*
 * Converts textures between pixel layouts by drawing one quad that covers the target. The factory
 * picks a class for a pair of formats; the class supplies the fragment shader, its extra uniforms
 * and the layout of its output, while the base class builds the program and draws. The program has
 * to be created before the first conversion. YUV pictures are packed into ordinary textures, so
 * their shaders compute which texel holds a sample.
 */
#include "service/beauty/gl/color_converters.h"

#include <utility>

namespace BEF {
namespace {

// These numbers are bound to the attribute names before linking, so drawing needs no lookup.
enum Attribute : GLuint { kPosition, kCoordinate };

/// The first row of the input lands in the first row of the output.
constexpr const char* kVertexShader = R"(
attribute vec2 attPosition;
attribute vec2 attUV;
varying vec2 textureCoordinate;
void main() {
    gl_Position = vec4(attPosition, 0.0, 1.0);
    textureCoordinate = attUV;
})";

constexpr const char* kBeforeFragmentShader = R"(precision highp float;
varying vec2 textureCoordinate;
uniform sampler2D u_inputTexture;
)";

// clang-format off
const cv::Matx44f kYuvToRgb(1.164384F,  0,          1.596027F, -0.874202F,
                            1.164384F, -0.391762F, -0.812968F,  0.531668F,
                            1.164384F,  2.017232F,  0,         -1.085631F,
                            0,          0,          0,          1);
// The fourth column is an offset, added because the colour's fourth component is 1. For white, Y
// is 0.257 + 0.504 + 0.098 + 0.0625 = 0.9215, or 235 of 255, and U and V come to 0.5.
const cv::Matx44f kRgbToYuv( 0.257F,  0.504F,  0.098F, 0.0625F,
                            -0.148F, -0.291F,  0.439F, 0.5F,
                             0.439F, -0.368F, -0.071F, 0.5F,
                             0,       0,       0,      1);
// clang-format on

class BGRA_RGBAConverter final : public BEFColorConverter {
    using BEFColorConverter::BEFColorConverter;

    const char* GetFragmentShader() const override {
        return R"(
void main() { gl_FragColor = texture2D(u_inputTexture, textureCoordinate).bgra; })";
    }
};

/// Swapping red and blue undoes itself.
using RGBA_BGRAConverter = BGRA_RGBAConverter;

// Shared by the shaders that need a colour matrix and the picture's size in pixels. A derived
// class changes the direction by overriding the matrix.
class YUV_RGBAConverter : public BEFColorConverter {
public:
    using BEFColorConverter::BEFColorConverter;

protected:
    virtual const cv::Matx44f& matrix() const { return kYuvToRgb; }

private:
    bool SetExtraUniforms(cv::Size size) const final {
        const GLint matrixAt = uniform("u_yuvMat");
        const GLint sizeAt = uniform("u_outputSize");
        // The shaders put the vector on the left of the matrix, which takes its dot product with
        // each GL column, hence with each row as written above. No transposing is needed, which
        // OpenGL ES 2 wouldn't accept here.
        api_.glUniformMatrix4fv(matrixAt, 1, GL_FALSE, matrix().val);  // Its rows are GL's columns.
        api_.glUniform2f(sizeAt, static_cast<float>(size.width), static_cast<float>(size.height));
        return matrixAt >= 0 && sizeAt >= 0;
    }
};

class YUY2_RGBAConverter final : public YUV_RGBAConverter {
    using YUV_RGBAConverter::YUV_RGBAConverter;

    // A texel holds Y, U, the second Y and V. Both pixels of a pair are moved to the texel's
    // centre, so that the filter mixes in no neighbour. At width 8, pixel 5 is sampled at 5.5 -
    // 0.5 = 5 and pixel 4 at 4.5 + 0.5 = 5; 5/8 of four texels is 2.5, the centre of texel 2.
    const char* GetFragmentShader() const override {
        return R"(
uniform mat4 u_yuvMat;
uniform vec2 u_outputSize;
void main() {
    float odd = floor(mod(textureCoordinate.x * u_outputSize.x, 2.0));
    vec4 pair = texture2D(u_inputTexture, textureCoordinate + vec2((0.5 - odd) / u_outputSize.x, 0.0));
    gl_FragColor = vec4(odd < 0.5 ? pair.r : pair.b, pair.g, pair.a, 1.0) * u_yuvMat;
})";
    }
};

/// It reads the centres of texels only: between them the filter would mix one plane with the next.
class I420_RGBAConverter final : public YUV_RGBAConverter {
    using YUV_RGBAConverter::YUV_RGBAConverter;

    // Two chroma rows share one texture row, the odd one in its right half. For an 8 by 4 picture
    // the texture is 8 by 6: pixel (5, 3) belongs to pair (2, 1), whose U is at column 2 + 4 = 6
    // of row 4. V counts 2 chroma rows further, which gives column 6 of row 5.
    const char* GetFragmentShader() const override {
        return R"(
uniform mat4 u_yuvMat;
uniform vec2 u_outputSize;
float texel(vec2 place) {
    return texture2D(u_inputTexture, (place + 0.5) / (u_outputSize * vec2(1.0, 1.5))).r;
}
float chroma(float column, float row) {
    return texel(vec2(column + mod(row, 2.0) * u_outputSize.x / 2.0, u_outputSize.y + floor(row / 2.0)));
}
void main() {
    vec2 pixel = floor(textureCoordinate * u_outputSize);
    vec2 pair = floor(pixel / 2.0);
    float u = chroma(pair.x, pair.y);
    float v = chroma(pair.x, pair.y + u_outputSize.y / 2.0);
    gl_FragColor = vec4(texel(pixel), u, v, 1.0) * u_yuvMat;
})";
    }
};

/// What is transparent lies over white. A sample of U or V is the mean of its four pixels.
class RGBA_I420Converter final : public YUV_RGBAConverter {
    using YUV_RGBAConverter::YUV_RGBAConverter;

    const cv::Matx44f& matrix() const override { return kRgbToYuv; }
    Format outputFormat() const override { return Format::I420; }

    // The inverse of the I420 layout above, computed for each output texel. With an 8 by 4
    // picture, texel (6, 4) has side 1 and chroma row 1, so it is U of pair (2, 1). It samples at
    // (5, 3), the corner where four pixels meet, and linear filtering gives their mean.
    const char* GetFragmentShader() const override {
        return R"(
uniform mat4 u_yuvMat;
uniform vec2 u_outputSize;
vec4 yuvAt(vec2 place) {
    vec4 color = texture2D(u_inputTexture, place / u_outputSize);
    return vec4(mix(vec3(1.0), color.rgb, color.a), 1.0) * u_yuvMat;
}
void main() {
    vec2 texel = floor(textureCoordinate * u_outputSize * vec2(1.0, 1.5));
    vec2 plane = u_outputSize / 2.0;
    if (texel.y < u_outputSize.y) {
        gl_FragColor = yuvAt(texel + 0.5).xxxx;
        return;
    }
    float side = step(plane.x, texel.x);
    float row = (texel.y - u_outputSize.y) * 2.0 + side;
    float isV = step(plane.y, row);
    vec4 yuv = yuvAt((vec2(texel.x, row) - vec2(side, isV) * plane) * 2.0 + 1.0);
    gl_FragColor = vec4(mix(yuv.y, yuv.z, isV));
})";
    }
};

}  // namespace

// An 8 by 4 picture takes 4 by 4 texels as Yuy2 and 8 by 6 as I420. The divisions drop remainders,
// so these layouts need even sides.
cv::Size textureSize(cv::Size picture, Format format) {
    if (format == Format::Yuy2) return {picture.width / 2, picture.height};
    if (format == Format::I420) return {picture.width, picture.height * 3 / 2};
    return picture;
}

int BEFColorConverter::CreateProgram() {
    // Calling again replaces the program. The first time the old value is 0, which GL ignores when
    // deleting.
    api_.glDeleteProgram(std::exchange(program_, api_.glCreateProgram()));
    attach(GL_VERTEX_SHADER, kVertexShader);
    attach(GL_FRAGMENT_SHADER, std::string(kBeforeFragmentShader) + GetFragmentShader());
    // Locations take effect at linking, so they must be bound before it.
    api_.glBindAttribLocation(program_, kPosition, "attPosition");
    api_.glBindAttribLocation(program_, kCoordinate, "attUV");
    api_.glLinkProgram(program_);  // It fails too when a shader didn't compile.
    GLint linked = GL_FALSE;
    api_.glGetProgramiv(program_, GL_LINK_STATUS, &linked);
    if (linked == GL_TRUE) return 0;
    // Going back to 0 makes `Convert` refuse from here on.
    api_.glDeleteProgram(std::exchange(program_, 0));
    return kFailed;
}

void BEFColorConverter::attach(GLenum stage, const std::string& source) {
    const GLuint shader = api_.glCreateShader(stage);
    const char* const text = source.c_str();
    api_.glShaderSource(shader, 1, &text, nullptr);
    api_.glCompileShader(shader);
    api_.glAttachShader(program_, shader);
    api_.glDeleteShader(shader);  // It lives on until its program is deleted.
}

int BEFColorConverter::Convert(GLuint input, GLuint output, cv::Size size) {
    if (size.empty() || program_ == 0) return kFailed;
    // Uniforms are set on the program in use, so this precedes them.
    api_.glUseProgram(program_);
    if (!SetExtraUniforms(size)) return kFailed;
    api_.glActiveTexture(GL_TEXTURE0);
    api_.glBindTexture(GL_TEXTURE_2D, input);
    // A sampler takes the number of a texture unit, not a texture's name; 0 matches GL_TEXTURE0.
    api_.glUniform1i(uniform("u_inputTexture"), 0);
    // The target's size follows the output layout, while the uniforms got the picture's size.
    return static_cast<int>(
        framebuffer_.with(output, textureSize(size, outputFormat()), [this] { drawQuad(); }));
}

// Four corners as a strip make two triangles over the whole viewport. The pointers lead to client
// memory, so no buffer may be bound to GL_ARRAY_BUFFER, or GL would take them for offsets into it.
void BEFColorConverter::drawQuad() {
    static constexpr float kPositions[] = {-1, -1, 1, -1, -1, 1, 1, 1};
    static constexpr float kCoordinates[] = {0, 0, 1, 0, 0, 1, 1, 1};
    api_.glVertexAttribPointer(kPosition, 2, GL_FLOAT, GL_FALSE, 0, kPositions);
    api_.glVertexAttribPointer(kCoordinate, 2, GL_FLOAT, GL_FALSE, 0, kCoordinates);
    api_.glEnableVertexAttribArray(kPosition);
    api_.glEnableVertexAttribArray(kCoordinate);
    api_.glDrawArrays(GL_TRIANGLE_STRIP, 0, 4);
    api_.glDisableVertexAttribArray(kPosition);
    api_.glDisableVertexAttribArray(kCoordinate);
}

const char* BEFColorConverter::GetFragmentShader() const {
    return R"(
void main() { gl_FragColor = texture2D(u_inputTexture, textureCoordinate); })";
}

std::unique_ptr<BEFColorConverter> CreateConverter(const gl::GlesApi& api, Format from, Format to) {
    const auto hasBlueFirst = [](Format format) { return format == Format::Bgra || format == Format::Bgr; };
    if (to == Format::Rgba) {
        if (hasBlueFirst(from)) return std::make_unique<BGRA_RGBAConverter>(api);
        if (from == Format::Yuy2) return std::make_unique<YUY2_RGBAConverter>(api);
        if (from == Format::I420) return std::make_unique<I420_RGBAConverter>(api);
    } else if (from == Format::Rgba) {
        if (hasBlueFirst(to)) return std::make_unique<RGBA_BGRAConverter>(api);
        if (to == Format::I420) return std::make_unique<RGBA_I420Converter>(api);
    } else {
        // One side has to be Rgba; going between two other formats takes two converters.
        return nullptr;
    }
    // Left for the copy are Rgba to itself, Rgb and Rgba in either direction, and Rgba to Yuy2. As
    // with the others, the caller still has to create the program.
    return std::make_unique<BEFColorConverter>(api);
}

}  // namespace BEF
