#pragma once

#include <filesystem>
#include <memory>
#include <optional>
#include <string>
#include <string_view>

namespace platform {

/// A library loaded while the program runs. Copies share it. The system counts how often a library is open,
/// and unloads it when the last object is gone: none of its functions may be called after that.
class SharedLibrary {
public:
    /// A bare file name is looked for where the system keeps its libraries; a name with a separator is a
    /// path. Nothing when the library is missing or can't be loaded; `error` then gets the system's reason.
    [[nodiscard]] static std::optional<SharedLibrary> open(const std::filesystem::path& name,
                                                           std::string* error = nullptr);

    /// This system's file name for a library: "VcamClient" is "libVcamClient.so" or "VcamClient.dll".
    [[nodiscard]] static std::string fileName(std::string_view library);

    /// The file name of this system's Vulkan loader.
    [[nodiscard]] static std::string vulkanLoaderName();
    /// The file names of its EGL and OpenGL ES: Mesa's or a driver's on Linux, ANGLE's on Windows.
    [[nodiscard]] static std::string eglName();
    [[nodiscard]] static std::string glesName();

    /// Null when the library exports no such name.
    [[nodiscard]] void* symbol(const char* name) const;

    /// library.function<int(const char*)>("puts"); null when the library exports no such name.
    template <class Signature>
    [[nodiscard]] Signature* function(const char* name) const {
        return reinterpret_cast<Signature*>(symbol(name));
    }

private:
    explicit SharedLibrary(std::shared_ptr<void> handle) : handle_(std::move(handle)) {}

    std::shared_ptr<void> handle_;
};

}  // namespace platform
