#include "service/beauty/effect_handle.h"

#include <algorithm>
#include <chrono>
#include <cstdio>
#include <utility>

#include <libyuv/convert_from_argb.h>

#include "platform/system/machine.h"

namespace BYTED_EFFECT {
namespace {

using BEF::Format;

constexpr int kNoGl = -1;

/// Prints a status that is an error, and passes it on.
int checked(int status, const char* step) {
    if (status != 0) std::printf("error id = %d,  %s !\n", status, step);
    return status;
}

/// Each path once, with its tag, as the engine takes them.
struct NodeList {
    NodeList(const std::vector<std::string>& allPaths, const std::vector<std::string>& allTags) {
        for (std::size_t i = 0; i < allPaths.size(); ++i) {
            if (std::ranges::find(paths, allPaths[i]) != paths.end()) continue;
            paths.push_back(allPaths[i].c_str());
            if (!allTags.empty()) tags.push_back(allTags.at(i).c_str());
        }
    }
    [[nodiscard]] int count() const { return static_cast<int>(paths.size()); }

    std::vector<const char*> paths;
    std::vector<const char*> tags;
};

double secondsSince1970() {
    const auto now = std::chrono::system_clock::now().time_since_epoch();
    return std::chrono::duration<double>(std::chrono::floor<std::chrono::milliseconds>(now)).count();
}

}  // namespace

EffectHandle::EffectHandle(const std::string& eglLibrary, const std::string& glesLibrary)
    : eglLibrary_(gl::openLibrary(eglLibrary)), glesLibrary_(gl::openLibrary(glesLibrary)) {
    bef_effect_ai_load_egl_library_with_func(eglLibrary_);
    bef_effect_ai_load_glesv2_library_with_func(glesLibrary_);
}

void EffectHandle::Configure(const std::string& modelFolder) {
    if (!modelFolder.empty()) modelFolder_ = modelFolder;
}

int EffectHandle::initializeHandle() {
    if (!egl_.load(eglLibrary_) || !gles_.load(glesLibrary_) || !context_.initGLContext()) return kNoGl;
    if (!context_.makeCurrent()) {
        context_.releaseGLContext();
        return kNoGl;
    }
    hasGraphicsCard_ = platform::machine::hasGraphicsCard();
    const int status = startEngine();
    workbench_.emplace(gles_);
    context_.doneCurrent();
    return status;
}

/// The real size follows with each picture.
int EffectHandle::startEngine() {
    checked(bef_effect_ai_create(&engine_), "EffectHandle::initializeHandle:: create effect handle failed !");
    bef_effect_ai_set_render_api(engine_, 1);
    checked(bef_effect_ai_init(engine_, 1280, 720, modelFolder_.c_str(), ""),
            "EffectHandle::initializeHandle:: init effect handle failed !");
    return checked(bef_effect_ai_composer_set_mode(engine_, 1, 0),
                   "EffectHandle::initializeHandle:: bef_effect_ai_composer_set_mode failed !");
}

void EffectHandle::ReleaseHandle() {
    if (!workbench_) return;
    // Where the context is lost, GL ignores the deletions and the context takes its objects with it.
    const bool current = context_.makeCurrent();
    bef_effect_ai_destroy(std::exchange(engine_, nullptr));
    workbench_.reset();
    if (current) context_.doneCurrent();
    context_.releaseGLContext();
}

void EffectHandle::SetNodes(const std::vector<std::string>& paths, const std::vector<std::string>& tags) {
    const NodeList nodes(paths, tags);
    const int status = nodes.tags.empty()
                           ? bef_effect_ai_composer_set_nodes(engine_, nodes.paths.data(), nodes.count())
                           : bef_effect_ai_composer_set_nodes_with_tags(engine_, nodes.paths.data(),
                                                                        nodes.tags.data(), nodes.count());
    if (status != 0) std::printf("bef_effect_ai_composer_set_nodes error:%d\n", status);
}

void EffectHandle::RemoveNodes(const std::vector<std::string>& paths) {
    if (paths.empty()) return;
    const NodeList nodes(paths, {});
    const int status = bef_effect_ai_composer_remove_nodes(engine_, nodes.paths.data(), nodes.count());
    if (status != 0) std::printf("bef_effect_ai_composer_remove_nodes error:%d\n", status);
}

void EffectHandle::UpdateNode(const std::string& path, const char* key, float value) {
    checked(bef_effect_ai_composer_update_node(engine_, path.c_str(), key, value),
            "bef_effect_ai_composer_update_node");
}

bool EffectHandle::ProcessFrame(std::uint8_t* picture, cv::Size size) {
    if (!context_.makeCurrent()) return false;
    const bool processed =
        hasGraphicsCard_ ? processWithShaders(picture, size) : processWithoutShaders(picture, size);
    context_.swapBuffers();
    context_.doneCurrent();
    return processed;
}

bool EffectHandle::processWithShaders(std::uint8_t* picture, cv::Size size) {
    auto& [converter, input, output] = *workbench_;
    BEFTextureConverter::UploadTexture(picture, size, input, Format::Bgra);
    BEFTextureConverter::UploadTexture(nullptr, size, output, Format::Rgba);
    const auto rgba = converter.ConvertTexture(input.name(), Format::Bgra, Format::Rgba, size);
    if (!rgba || !runEngine(*rgba, output.name(), size)) return false;
    const auto bgra = converter.ConvertTexture(output.name(), Format::Rgba, Format::Bgra, size);
    return bgra && converter.ReadPixels(*bgra, picture, size, Format::Bgra);
}

/// A software driver takes fifty times as long to swap red and blue as libyuv does.
bool EffectHandle::processWithoutShaders(std::uint8_t* picture, cv::Size size) {
    const auto swapRedAndBlue = [&] {
        return libyuv::ARGBToABGR(picture, size.width * 4, picture, size.width * 4, size.width,
                                  size.height) == 0;
    };
    auto& [converter, input, output] = *workbench_;
    if (!swapRedAndBlue()) return false;
    BEFTextureConverter::UploadTexture(picture, size, input, Format::Rgba);
    BEFTextureConverter::UploadTexture(nullptr, size, output, Format::Rgba);
    return runEngine(input.name(), output.name(), size) &&
           converter.ReadPixels(output.name(), picture, size, Format::Rgba) && swapRedAndBlue();
}

bool EffectHandle::runEngine(GLuint input, GLuint output, cv::Size size) {
    const double time = secondsSince1970();
    checked(bef_effect_ai_set_width_height(engine_, size.width, size.height),
            "bef_effect_ai_set_width_height");
    bef_effect_ai_algorithm_texture(engine_, input, time);
    return checked(bef_effect_ai_process_texture(engine_, input, output, time),
                   "bef_effect_ai_process_texture") == 0;
}

}  // namespace BYTED_EFFECT
