/*
 * Sets up an OpenGL ES context on a tiny off-screen surface and makes it current on request.
 * Initialising goes from display to config, surface and context, falling back to other displays
 * and then to an older ES version. It ends with a trial binding that is undone, so callers must
 * bind the context before they use GL. The three handles record how far this got, and one teardown
 * serves failure, release and destruction alike.
 */
#include "service/beauty/gl/effect_gl_context.h"

#include <cstdio>
#include <cstring>
#include <utility>

#include "platform/system/foreign_leaks.h"

namespace BYTED_EFFECT {
namespace {

/// Where the default display can't be had: ANGLE on Direct3D 9, and Mesa without any window system.
constexpr EGLenum kAnglePlatform = 0x3202;
constexpr EGLAttrib kAngleAttributes[] = {0x3203,  0x3207,         // Platform type: Direct3D 9.
                                          0x3204,  EGL_DONT_CARE,  // Major version.
                                          0x3205,  EGL_DONT_CARE,  // Minor version.
                                          0x3209,  0x320A,         // Device type: hardware.
                                          EGL_NONE};
constexpr EGLenum kSurfacelessPlatform = 0x31DD;

constexpr EGLint kProgramCacheEnabled = 0x3459;
constexpr EGLint kResizeProgramCache = 0x3457;
// 10 << 20 is 10,485,760 bytes, or 10 MiB.
constexpr EGLint kProgramCacheBytes = 10 << 20;

// The result is false by design, so that a caller can report and return in one expression.
bool fail(const char* message) {
    std::puts(message);
    return false;
}

// Null for other errors; the caller then prints just its general message.
const char* surfaceFailure(EGLint error) {
    switch (error) {
        case EGL_BAD_ALLOC:
            return "Not enough resources available";
        case EGL_BAD_CONFIG:
            return "provided EGLConfig is invalid";
        case EGL_BAD_MATCH:
            return "Check window and EGLConfig attributes";
        case EGL_BAD_PARAMETER:
            return "provided EGL_WIDTH and EGL_HEIGHT is invalid";
        default:
            return nullptr;
    }
}

}  // namespace

bool EffectGLContext::initGLContext() {
    if (context_) return fail("u already have glContext, u need releaseGLContext before initGLContext");
    const platform::ForeignLeaks driver;
    // The steps build on one another, and the chain stops at the first that fails. Binding and
    // unbinding at the end proves that the context can be used, and leaves the thread without a
    // current one.
    if (!openDisplay() || !createAnyContext() || !makeCurrent() ||
        !bind(EGL_NO_SURFACE, EGL_NO_CONTEXT, "MakeCurrent EGL_NO_CONTEXT failed")) {
        destroy();
        return false;
    }
    std::puts("initialize success!");
    return true;
}

bool EffectGLContext::releaseGLContext() {
    if (!context_) return fail("u need initGLContext before releaseGLContext");
    destroy();
    return true;
}

bool EffectGLContext::makeCurrent() {
    return bind(surface_, context_, "MakeCurrent failed");
}

bool EffectGLContext::doneCurrent() {
    return bind(EGL_NO_SURFACE, EGL_NO_CONTEXT, "MakeCurrent failed");
}

// The surface is a pbuffer, on which EGL gives a swap no effect. True means that there is a
// context.
bool EffectGLContext::swapBuffers() {
    if (context_) egl_.eglSwapBuffers(display_, surface_);
    return context_ != EGL_NO_CONTEXT;
}

bool EffectGLContext::openDisplay() {
    const EGLDisplay usual = egl_.eglGetDisplay(EGL_DEFAULT_DISPLAY);
    if (!usual) return fail("Unable to open connection to local windowing system");
    // The platform displays below are tried when the default display exists but doesn't
    // initialise.
    if (initializeDisplay(usual)) return true;
    std::puts("Unable to initialize EGL through eglGetDisplay");

    std::puts("eglGetPlatformDisplay begin");
    EGLDisplay other = egl_.eglGetPlatformDisplay(kAnglePlatform, nullptr, kAngleAttributes);
    // If this gives none either, eglInitialize fails on the null display and the message below
    // covers both cases.
    if (!other) other = egl_.eglGetPlatformDisplay(kSurfacelessPlatform, nullptr, nullptr);
    std::puts("eglGetPlatformDisplay end");
    std::puts("eglGetPlatformDisplay eglInitialize begin");
    if (!initializeDisplay(other)) return fail("Unable to initialize EGL through eglGetPlatformDisplay");
    std::puts("eglGetPlatformDisplay eglInitialize end");
    return true;
}

bool EffectGLContext::initializeDisplay(EGLDisplay display) {
    EGLint major = 0;
    EGLint minor = 0;
    if (!egl_.eglInitialize(display, &major, &minor)) return false;
    // Stored only after success, so that teardown never terminates a display that wasn't
    // initialised.
    display_ = display;
    std::printf("EGL init with version %d.%d\n", major, minor);
    return true;
}

bool EffectGLContext::createAnyContext() {
    // A failed attempt leaves neither surface nor context behind, so the next version starts
    // afresh on the same display.
    for (const int version : {3, 2}) {
        if (!createContext(version)) continue;
        std::printf("Create ES%d Context Success\n", version);
        return true;
    }
    return fail("Create ESX Context Failed");
}

bool EffectGLContext::createContext(int version) {
    // clang-format off
    const EGLint wanted[] = {EGL_RENDERABLE_TYPE, version >= 3 ? EGL_OPENGL_ES3_BIT : EGL_OPENGL_ES2_BIT,
                             EGL_SURFACE_TYPE, EGL_PBUFFER_BIT,
                             EGL_RED_SIZE, 8, EGL_GREEN_SIZE, 8, EGL_BLUE_SIZE, 8, EGL_ALPHA_SIZE, 8,
                             EGL_DEPTH_SIZE, 8, EGL_STENCIL_SIZE, 8, EGL_NONE};
    // clang-format on
    EGLConfig config = nullptr;
    EGLint found = 0;
    // eglChooseConfig also succeeds when nothing matches, so the count has to be checked as well.
    if (!egl_.eglChooseConfig(display_, wanted, &config, 1, &found) || found < 1)
        return fail("some config is wrong");
    std::puts("all configs is OK");
    if (!createSurface(config)) return false;

    // Without the program cache, EGL_NONE stands in place of its key and ends the list there; the
    // last two entries are then not read.
    const EGLint attributes[] = {EGL_CONTEXT_CLIENT_VERSION, version,
                                 enableProgramCache() ? kProgramCacheEnabled : EGL_NONE, EGL_TRUE, EGL_NONE};
    context_ = egl_.eglCreateContext(display_, config, EGL_NO_CONTEXT, attributes);
    if (context_) return true;
    if (egl_.eglGetError() == EGL_BAD_CONFIG) std::puts("EGL_BAD_CONFIG");
    // The next attempt overwrites `surface_`, so this one has to be freed first.
    egl_.eglDestroySurface(display_, std::exchange(surface_, EGL_NO_SURFACE));
    return false;
}

// The surface is there for the context to be bound with. One pixel is enough, since drawing goes
// to textures.
bool EffectGLContext::createSurface(EGLConfig config) {
    constexpr EGLint kOnePixel[] = {EGL_WIDTH, 1, EGL_HEIGHT, 1, EGL_NONE};
    surface_ = egl_.eglCreatePbufferSurface(display_, config, kOnePixel);
    if (surface_) return true;
    if (const char* reason = surfaceFailure(egl_.eglGetError())) std::puts(reason);
    return fail("create surface failed");
}

/// Only ANGLE has one. It spares the shaders' compilation after a change of size.
bool EffectGLContext::enableProgramCache() {
    const char* const extensions = egl_.eglQueryString(display_, EGL_EXTENSIONS);
    if (!extensions || !std::strstr(extensions, "EGL_ANGLE_program_cache_control")) return false;
    using Resize = EGLint(EGLAPIENTRY*)(EGLDisplay, EGLint limit, EGLint mode);
    // An extension's function has to be looked up by name. If it is missing, the cache is still
    // asked for, with its size left as it was.
    if (const auto resize = reinterpret_cast<Resize>(egl_.eglGetProcAddress("eglProgramCacheResizeANGLE")))
        resize(display_, kProgramCacheBytes, kResizeProgramCache);
    return true;
}

// It is the member that is tested, not the parameter: unbinding passes no context, yet needs one
// to exist.
bool EffectGLContext::bind(EGLSurface surface, EGLContext context, const char* failure) {
    return (context_ && egl_.eglMakeCurrent(display_, surface, surface, context)) || fail(failure);
}

// The display goes last, because destroying the other two needs it initialised. Each handle is
// cleared as it is freed, so a second call, such as the destructor's after a release, does
// nothing.
void EffectGLContext::destroy() {
    if (context_) egl_.eglDestroyContext(display_, std::exchange(context_, EGL_NO_CONTEXT));
    if (surface_) egl_.eglDestroySurface(display_, std::exchange(surface_, EGL_NO_SURFACE));
    if (display_) egl_.eglTerminate(std::exchange(display_, EGL_NO_DISPLAY));
}

}  // namespace BYTED_EFFECT
