#pragma once

#include "service/beauty/gl/gl_api.h"

namespace BYTED_EFFECT {

/// An OpenGL ES context without a window; all work in it is done in textures. It tells its steps and failures
/// on standard output. A process has one at a time, since its end terminates the display.
class EffectGLContext {
public:
    /// The table must be loaded before `initGLContext`, and outlive this.
    explicit EffectGLContext(const gl::EglApi& egl) : egl_(egl) {}
    ~EffectGLContext() { destroy(); }
    EffectGLContext(const EffectGLContext&) = delete;
    EffectGLContext& operator=(const EffectGLContext&) = delete;

    /// Version 3, or else 2. It is not current afterwards. False also when there is one already.
    [[nodiscard]] bool initGLContext();
    /// False when there is none.
    bool releaseGLContext();

    [[nodiscard]] bool makeCurrent();
    bool doneCurrent();
    bool swapBuffers();

private:
    bool openDisplay();
    bool initializeDisplay(EGLDisplay display);
    bool createAnyContext();
    bool createContext(int version);
    bool createSurface(EGLConfig config);
    bool enableProgramCache();
    bool bind(EGLSurface surface, EGLContext context, const char* failure);
    void destroy();

    const gl::EglApi& egl_;
    EGLDisplay display_ = EGL_NO_DISPLAY;
    EGLSurface surface_ = EGL_NO_SURFACE;
    EGLContext context_ = EGL_NO_CONTEXT;
};

}  // namespace BYTED_EFFECT
