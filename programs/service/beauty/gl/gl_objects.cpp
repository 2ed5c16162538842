/*
 * Wraps textures and a framebuffer of OpenGL ES, for drawing into a texture and reading it back as
 * tightly packed bytes.
 */
#include "service/beauty/gl/gl_objects.h"

namespace gl {

void writeTexture(const GlesApi& api, GLuint texture, cv::Size size, GLenum format, const void* bytes) {
    api.glBindTexture(GL_TEXTURE_2D, texture);
    // GL assumes rows aligned to 4 bytes by default. An RGB row 5 pixels wide has 15 bytes, and GL
    // would step 16 for it.
    api.glPixelStorei(GL_UNPACK_ALIGNMENT, 1);
    api.glTexImage2D(GL_TEXTURE_2D, 0, static_cast<GLint>(format), size.width, size.height, 0, format,
                     GL_UNSIGNED_BYTE, bytes);
    api.glBindTexture(GL_TEXTURE_2D, 0);
}

Texture::Texture(const GlesApi& api) : api_(api) {
    api_.glGenTextures(1, &name_);
    api_.glBindTexture(GL_TEXTURE_2D, name_);
    // The default minifying filter needs mipmaps; without them and without this line the texture
    // would be incomplete and sample as black.
    api_.glTexParameteri(GL_TEXTURE_2D, GL_TEXTURE_MIN_FILTER, GL_LINEAR);
    api_.glTexParameteri(GL_TEXTURE_2D, GL_TEXTURE_MAG_FILTER, GL_LINEAR);
    api_.glTexParameteri(GL_TEXTURE_2D, GL_TEXTURE_WRAP_S, GL_CLAMP_TO_EDGE);
    api_.glTexParameteri(GL_TEXTURE_2D, GL_TEXTURE_WRAP_T, GL_CLAMP_TO_EDGE);
    api_.glBindTexture(GL_TEXTURE_2D, 0);
}

void Texture::define(cv::Size size, GLenum format, const void* bytes) {
    // Repeated calls for room alone cost nothing while size and format stay the same. With bytes,
    // the texture is always written.
    if (!bytes && size == size_ && format == format_) return;
    size_ = size;
    format_ = format;
    writeTexture(api_, name_, size, format, bytes);
}

GLenum Framebuffer::with(GLuint texture, cv::Size size, const std::function<void()>& work) {
    GLint before = 0;
    api_.glGetIntegerv(GL_FRAMEBUFFER_BINDING, &before);
    api_.glBindFramebuffer(GL_FRAMEBUFFER, texture != 0 ? name_ : 0);
    if (texture != 0)
        api_.glFramebufferTexture2D(GL_FRAMEBUFFER, GL_COLOR_ATTACHMENT0, GL_TEXTURE_2D, texture, 0);
    // Unlike the framebuffer binding, the viewport isn't put back, so later drawing must set its
    // own.
    api_.glViewport(0, 0, size.width, size.height);
    work();
    api_.glBindFramebuffer(GL_FRAMEBUFFER, static_cast<GLuint>(before));
    return api_.glGetError();
}

bool Framebuffer::read(GLuint texture, cv::Size size, GLenum format, void* bytes) {
    const auto readPixels = [&] {
        // As for uploads, an alignment of 1 keeps GL from padding rows beyond the caller's buffer.
        api_.glPixelStorei(GL_PACK_ALIGNMENT, 1);
        api_.glReadPixels(0, 0, size.width, size.height, format, GL_UNSIGNED_BYTE, bytes);
    };
    return with(texture, size, readPixels) == GL_NO_ERROR;
}

}  // namespace gl
