/*
 * Fills the tables of EGL and OpenGL ES function pointers: a resolver looks a name up in a
 * library, and each table's load stops at the first name it can't find.
 */
#include "service/beauty/gl/gl_api.h"

#include "platform/system/foreign_leaks.h"
#include "platform/system/shared_library.h"

namespace gl {

Resolver openLibrary(const std::string& name) {
    const platform::ForeignLeaks driver;
    return [library = platform::SharedLibrary::open(name)](const char* entryPoint) {
        return library ? library->symbol(entryPoint) : nullptr;
    };
}

// The stringised name is both the symbol looked up and the member filled; the return leaves the
// enclosing load.
#define RESOLVE_ENTRY_POINT(name)                            \
    name = reinterpret_cast<decltype(name)>(resolve(#name)); \
    if (!name) return false;

bool EglApi::load(const Resolver& resolve) {
    EGL_ENTRY_POINTS(RESOLVE_ENTRY_POINT)
    return true;
}

bool GlesApi::load(const Resolver& resolve) {
    GLES_ENTRY_POINTS(RESOLVE_ENTRY_POINT)
    return true;
}

}  // namespace gl
