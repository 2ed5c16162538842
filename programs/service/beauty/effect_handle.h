#pragma once

#include <cstdint>
#include <optional>
#include <string>
#include <vector>

#include "service/beauty/engine/beauty_engine.h"
#include "service/beauty/gl/effect_gl_context.h"
#include "service/beauty/gl/texture_converter.h"

namespace BYTED_EFFECT {

/// The beauty engine with a GL context of its own, which is current only inside a call. One thread at a time.
/// The engine's errors go to standard output.
class EffectHandle {
public:
    /// Loads the libraries of EGL and OpenGL ES, and hands them to the engine.
    EffectHandle(const std::string& eglLibrary, const std::string& glesLibrary);
    ~EffectHandle() { ReleaseHandle(); }
    EffectHandle(const EffectHandle&) = delete;
    EffectHandle& operator=(const EffectHandle&) = delete;

    void Configure(const std::string& modelFolder);
    /// 0 when pictures can be processed.
    [[nodiscard]] int initializeHandle();
    /// Frees all that `initializeHandle` made, also where that failed.
    void ReleaseHandle();

    /// A path that comes twice counts once. There are no tags, or one for each path.
    void SetNodes(const std::vector<std::string>& paths, const std::vector<std::string>& tags = {});
    void RemoveNodes(const std::vector<std::string>& paths);
    void UpdateNode(const std::string& path, const char* key, float value);

    /// In place, on BGRA whose rows have no padding. After a failure the picture is of no use.
    [[nodiscard]] bool ProcessFrame(std::uint8_t* picture, cv::Size size);

private:
    /// What lives in the context.
    struct Workbench {
        explicit Workbench(const gl::GlesApi& api) : converter(api), input(api), output(api) {}

        BEFTextureConverter converter;
        gl::Texture input;
        gl::Texture output;
    };

    int startEngine();
    bool processWithShaders(std::uint8_t* picture, cv::Size size);
    bool processWithoutShaders(std::uint8_t* picture, cv::Size size);
    bool runEngine(GLuint input, GLuint output, cv::Size size);

    gl::Resolver eglLibrary_;
    gl::Resolver glesLibrary_;
    gl::EglApi egl_;
    gl::GlesApi gles_;
    EffectGLContext context_{egl_};

    bool hasGraphicsCard_ = false;
    std::string modelFolder_;
    std::optional<Workbench> workbench_;  ///< There while the context is.
    bef_effect_handle_t engine_ = nullptr;
};

}  // namespace BYTED_EFFECT
