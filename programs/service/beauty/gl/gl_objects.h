#pragma once

#include <functional>

#include <opencv2/core/types.hpp>

#include "service/beauty/gl/gl_api.h"

/// Each of these is made, used and destroyed while its context is current. The table must outlive it.
namespace gl {

/// Gives a texture a size and a format of unsigned bytes, and content unless `bytes` is null. Rows have no
/// padding.
void writeTexture(const GlesApi& api, GLuint texture, cv::Size size, GLenum format, const void* bytes);

/// Filtered linearly and clamped at its edges.
class Texture {
public:
    explicit Texture(const GlesApi& api);
    ~Texture() { api_.glDeleteTextures(1, &name_); }
    Texture(const Texture&) = delete;
    Texture& operator=(const Texture&) = delete;

    [[nodiscard]] GLuint name() const { return name_; }

    /// As `writeTexture`; but without content, a texture of the same size and format stays as it is.
    void define(cv::Size size, GLenum format, const void* bytes);

private:
    const GlesApi& api_;
    GLuint name_ = 0;
    cv::Size size_;
    GLenum format_ = 0;
};

class Framebuffer {
public:
    explicit Framebuffer(const GlesApi& api) : api_(api) { api_.glGenFramebuffers(1, &name_); }
    ~Framebuffer() { api_.glDeleteFramebuffers(1, &name_); }
    Framebuffer(const Framebuffer&) = delete;
    Framebuffer& operator=(const Framebuffer&) = delete;

    /// Lets `work` draw into a texture or read from it (0 is the context's surface), and restores the
    /// binding. Returns the GL error that the work left.
    [[nodiscard]] GLenum with(GLuint texture, cv::Size size, const std::function<void()>& work);
    /// Unsigned bytes in rows without padding.
    [[nodiscard]] bool read(GLuint texture, cv::Size size, GLenum format, void* bytes);

private:
    const GlesApi& api_;
    GLuint name_ = 0;
};

}  // namespace gl
