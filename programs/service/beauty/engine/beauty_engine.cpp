/*
 * Runs a beauty engine on the processor behind a C-style interface, with GL only carrying pictures
 * in and out. Loading a library stores its resolver, each engine takes a copy when it is created,
 * and initialising adds the framebuffer that reads textures. For a picture, the size call prepares
 * the buffer, the algorithm call fills it from the input and has it analysed, and the process call
 * retouches it with the composer's look and uploads it. The flag `analysed` ties those last two
 * steps together.
 */
#include "service/beauty/engine/beauty_engine.h"

#include <memory>
#include <optional>
#include <span>
#include <utility>

#include "effects/beauty/retoucher.h"
#include "service/beauty/engine/composer.h"
#include "service/beauty/gl/gl_objects.h"

/// It fetches the picture from its texture and computes on the processor. The same work as shaders costs a
/// software driver ten times as much.
struct BeautyEngine {
    // Members are destroyed in reverse order, so the library goes after the reader, which is built
    // on `api`.
    gl::Resolver library;  ///< Keeps the entry points valid.
    gl::GlesApi api;
    std::optional<gl::Framebuffer> reader;  ///< There once the engine is initialised.
    beauty::Composer composer;
    beauty::Retoucher retoucher;
    cv::Mat picture;
    bool analysed = false;  ///< `picture` holds the input, and the retoucher has seen it.
};

namespace {

constexpr int kOpenGlEs = 1;
constexpr int kAllNodesTogether = 1;

// One resolver for the process. An engine copies it when created, so loading another library later
// leaves existing engines as they are.
gl::Resolver& glesLibrary() {
    static gl::Resolver resolver;
    return resolver;
}

int statusOf(bool succeeded, int error) {
    return succeeded ? 0 : error;
}

bool canDraw(bef_effect_handle_t handle) {
    return handle && handle->reader;
}

}  // namespace

/// This engine calls nothing of EGL. It keeps the library, because drivers don't bear being loaded again and
/// again.
int bef_effect_ai_load_egl_library_with_func(gl::Resolver resolver) {
    static gl::Resolver kept;
    kept = std::move(resolver);
    return 0;
}

int bef_effect_ai_load_glesv2_library_with_func(gl::Resolver resolver) {
    glesLibrary() = std::move(resolver);
    return 0;
}

// On failure the half-made engine is freed here and `*handle` isn't written.
int bef_effect_ai_create(bef_effect_handle_t* handle) {
    auto engine = std::make_unique<BeautyEngine>();
    engine->library = glesLibrary();
    if (!engine->library || !engine->api.load(engine->library)) return kEngineNotReady;
    *handle = engine.release();
    return 0;
}

void bef_effect_ai_destroy(bef_effect_handle_t handle) {
    delete handle;
}

int bef_effect_ai_set_render_api(bef_effect_handle_t handle, int api) {
    return statusOf(handle && api == kOpenGlEs, kEngineBadArgument);
}

int bef_effect_ai_init(bef_effect_handle_t handle, int width, int height, const char* /*modelFolder*/,
                       const char* /*device*/) {
    // This also turns away a null handle, so the next line may dereference it.
    if (const int status = bef_effect_ai_set_width_height(handle, width, height); status != 0) return status;
    handle->reader.emplace(handle->api);
    return 0;
}

int bef_effect_ai_composer_set_mode(bef_effect_handle_t handle, int mode, int /*order*/) {
    // The mode is judged first: any mode but 1 is a bad argument, even before the engine is
    // initialised.
    return mode == kAllNodesTogether ? statusOf(canDraw(handle), kEngineNotReady) : kEngineBadArgument;
}

int bef_effect_ai_composer_set_nodes(bef_effect_handle_t handle, const char* const* paths, int count) {
    // A negative count would become a huge size in the span.
    if (!handle || count < 0) return kEngineBadArgument;
    handle->composer.setNodes(std::span(paths, count));
    return 0;
}

int bef_effect_ai_composer_set_nodes_with_tags(bef_effect_handle_t handle, const char* const* paths,
                                               const char* const* /*tags*/, int count) {
    return bef_effect_ai_composer_set_nodes(handle, paths, count);
}

int bef_effect_ai_composer_remove_nodes(bef_effect_handle_t handle, const char* const* paths, int count) {
    if (!handle || count < 0) return kEngineBadArgument;
    for (const char* path : std::span(paths, count))
        handle->composer.removeNode(path);
    return 0;
}

int bef_effect_ai_composer_update_node(bef_effect_handle_t handle, const char* path, const char* key,
                                       float value) {
    return statusOf(handle && handle->composer.update(path, key, value), kEngineBadArgument);
}

int bef_effect_ai_set_width_height(bef_effect_handle_t handle, int width, int height) {
    if (!handle || width < 1 || height < 1) return kEngineBadArgument;
    // OpenCV takes rows before columns, and keeps the memory when size and type are unchanged, so
    // a run of equal pictures allocates once.
    handle->picture.create(height, width, CV_8UC4);
    handle->analysed = false;
    return 0;
}

int bef_effect_ai_algorithm_texture(bef_effect_handle_t handle, GLuint input, double /*seconds*/) {
    if (!canDraw(handle)) return kEngineNotReady;
    // A failed read leaves the flag false, so the process call then refuses instead of uploading
    // stale pixels.
    handle->analysed = handle->reader->read(input, handle->picture.size(), GL_RGBA, handle->picture.data);
    if (handle->analysed) handle->retoucher.analyse(handle->picture);
    return statusOf(handle->analysed, kEngineGlFailed);
}

int bef_effect_ai_process_texture(bef_effect_handle_t handle, GLuint /*input*/, GLuint output,
                                  double /*seconds*/) {
    // Reading the flag clears it, so one analysis serves one retouch. A second call without a new
    // analysis gets kEngineNotReady.
    if (!handle || !std::exchange(handle->analysed, false)) return kEngineNotReady;
    handle->retoucher.retouch(handle->picture, handle->composer.look());
    gl::writeTexture(handle->api, output, handle->picture.size(), GL_RGBA, handle->picture.data);
    return statusOf(handle->api.glGetError() == GL_NO_ERROR, kEngineGlFailed);
}
