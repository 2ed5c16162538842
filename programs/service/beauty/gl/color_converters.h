#pragma once

#include <memory>
#include <string>

#include "service/beauty/gl/gl_objects.h"

/// Shaders that turn a texture into one of another pixel layout. Their context must be current for all that
/// is done with them, also for their end.
namespace BEF {

enum class Format {
    Rgba = 1,
    Rgb = 2,
    Bgra = 3,  ///< Its bytes lie in an RGBA texture as they are,
    Bgr = 4,   ///< and these in an RGB texture.
    Yuy2 = 5,  ///< One RGBA texel holds two pixels.
    I420 = 6,  ///< One channel with half as many rows again; a row below the Y plane holds two of U or of V.
};

/// The size of the texture that holds a picture.
[[nodiscard]] cv::Size textureSize(cv::Size picture, Format format);

/// Copies. The others differ from it in their fragment shader and its uniforms.
class BEFColorConverter {
public:
    static constexpr int kFailed = -1;

    explicit BEFColorConverter(const gl::GlesApi& api) : api_(api), framebuffer_(api) {}
    virtual ~BEFColorConverter() { api_.glDeleteProgram(program_); }

    /// 0 or kFailed; without a program every conversion fails.
    int CreateProgram();
    /// `size` is the picture's; an `output` of 0 is the context's surface. Returns the GL error, or kFailed
    /// for an empty size and without a program.
    [[nodiscard]] int Convert(GLuint input, GLuint output, cv::Size size);

protected:
    virtual const char* GetFragmentShader() const;
    /// The program is in use. False when it lacks one of them.
    virtual bool SetExtraUniforms(cv::Size /*size*/) const { return true; }
    virtual Format outputFormat() const { return Format::Rgba; }

    /// Negative for one that the program lacks.
    GLint uniform(const char* name) const { return api_.glGetUniformLocation(program_, name); }

    const gl::GlesApi& api_;

private:
    void attach(GLenum stage, const std::string& source);
    void drawQuad();

    gl::Framebuffer framebuffer_;
    GLuint program_ = 0;
};

/// From any format to RGBA, and from RGBA to any; where there is no shader for that, it copies. Null for
/// other pairs. YUV is BT.601.
[[nodiscard]] std::unique_ptr<BEFColorConverter> CreateConverter(const gl::GlesApi& api, Format from,
                                                                 Format to);

}  // namespace BEF
