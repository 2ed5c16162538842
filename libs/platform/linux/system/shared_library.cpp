#include "platform/system/shared_library.h"

#include <dlfcn.h>

namespace platform {

std::optional<SharedLibrary> SharedLibrary::open(const std::filesystem::path& name, std::string* error) {
    // To dlopen an empty name means the program itself.
    void* handle = name.empty() ? nullptr : dlopen(name.c_str(), RTLD_NOW | RTLD_LOCAL);
    if (!handle) {
        if (error) *error = name.empty() ? "no file name" : dlerror();
        return std::nullopt;
    }
    return SharedLibrary(std::shared_ptr<void>(handle, dlclose));
}

std::string SharedLibrary::fileName(std::string_view library) {
    return "lib" + std::string(library) + ".so";
}

std::string SharedLibrary::vulkanLoaderName() {
    return "libvulkan.so.1";
}

std::string SharedLibrary::eglName() {
    return "libEGL.so.1";
}

std::string SharedLibrary::glesName() {
    return "libGLESv2.so.2";
}

void* SharedLibrary::symbol(const char* name) const {
    return dlsym(handle_.get(), name);
}

}  // namespace platform
