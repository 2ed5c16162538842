#pragma once

#include <functional>
#include <string>

#define EGL_NO_PLATFORM_SPECIFIC_TYPES
#include <EGL/egl.h>
#include <GLES3/gl3.h>

/// EGL and OpenGL ES are loaded while the service runs, so that it also starts on a PC without them. Only
/// their headers are needed to build it.
namespace gl {

/// The address of an entry point; null for a name that the library lacks.
using Resolver = std::function<void*(const char* name)>;

/// Keeps the library loaded. Where it is missing, every name resolves to null.
[[nodiscard]] Resolver openLibrary(const std::string& name);

// clang-format off
#define EGL_ENTRY_POINTS(X) \
    X(eglChooseConfig) X(eglCreateContext) X(eglCreatePbufferSurface) X(eglDestroyContext) \
    X(eglDestroySurface) X(eglGetDisplay) X(eglGetError) X(eglGetPlatformDisplay) X(eglGetProcAddress) \
    X(eglInitialize) X(eglMakeCurrent) X(eglQueryString) X(eglSwapBuffers) X(eglTerminate)

#define GLES_ENTRY_POINTS(X) \
    X(glActiveTexture) X(glAttachShader) X(glBindAttribLocation) X(glBindFramebuffer) X(glBindTexture) \
    X(glCompileShader) X(glCreateProgram) X(glCreateShader) X(glDeleteFramebuffers) X(glDeleteProgram) \
    X(glDeleteShader) X(glDeleteTextures) X(glDisableVertexAttribArray) X(glDrawArrays) \
    X(glEnableVertexAttribArray) X(glFramebufferTexture2D) X(glGenFramebuffers) X(glGenTextures) \
    X(glGetError) X(glGetIntegerv) X(glGetProgramiv) X(glGetUniformLocation) X(glLinkProgram) \
    X(glPixelStorei) X(glReadPixels) X(glShaderSource) X(glTexImage2D) X(glTexParameteri) X(glUniform1i) \
    X(glUniform2f) X(glUniformMatrix4fv) X(glUseProgram) \
    X(glVertexAttribPointer) X(glViewport)
// clang-format on

#define DECLARE_ENTRY_POINT(name) decltype(&::name) name = nullptr;

struct EglApi {
    /// False when an entry point is missing; none may be called then.
    [[nodiscard]] bool load(const Resolver& resolve);
    EGL_ENTRY_POINTS(DECLARE_ENTRY_POINT)
};

/// Only what version 2 has already.
struct GlesApi {
    /// False when an entry point is missing; none may be called then.
    [[nodiscard]] bool load(const Resolver& resolve);
    GLES_ENTRY_POINTS(DECLARE_ENTRY_POINT)
};

#undef DECLARE_ENTRY_POINT

}  // namespace gl
