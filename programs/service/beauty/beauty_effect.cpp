#include "service/beauty/beauty_effect.h"

#include <vector>

#include <libyuv/convert_argb.h>

#include "foundation/log.h"
#include "foundation/paths.h"
#include "foundation/text.h"
#include "service/beauty/effect_handle.h"
#include "service/stages/shared_fx_context.h"

namespace korva::vcam {
namespace {

constexpr const char* kStandardNode = "beauty_IOS_standard";
/// The strengths for a style without a template.
constexpr float kUsualSmooth = 0.5F;
constexpr float kSharp = 0.1F;

/// The path ends with a separator.
std::string resourceFolder(const char* name) {
    return text::toUtf8(WinPathUtil::GetExecDirectory() / "models" / "ByteEffects" / name / "");
}

std::string node(const std::string& name) {
    static const std::string folder = resourceFolder("ComposeMakeup");
    return folder + name;
}

std::vector<std::string> baseNodes() {
    return {node("beauty_IOS_fenbai_standard"), node("beauty_IOS_lengbai_standard"), node(kStandardNode)};
}

float share(int percent) {
    return static_cast<float>(percent) / 100;
}

}  // namespace

BeautyEffect::BeautyEffect(std::string eglLibrary, std::string glesLibrary)
    : eglLibrary_(std::move(eglLibrary)), glesLibrary_(std::move(glesLibrary)) {}

BeautyEffect::~BeautyEffect() = default;

void BeautyEffect::Apply(SharedFxContext& context, PipelineFrame& frame) {
    const PictureEffects& beauty = frame.config.effects;
    const bool isOn = !beauty.beaty_name.empty() || !beauty.beaty_template.empty();
    if (!isOn || frame.is4K()) return;
    const AVFrame& picture = *frame.frame;
    if (picture.format != AV_PIX_FMT_YUV420P && picture.format != AV_PIX_FMT_YUVJ420P) {
        LOG_V() << "BeautyEffect: expected I420 input, got frame->format=" << picture.format << ", skip";
        return;
    }
    if (!ensureHandle({picture.width, picture.height})) return;
    if (beauty.beaty_name != style_) chooseStyle(beauty.beaty_name);
    setStrengths(beauty);
    process(context, frame);
}

bool BeautyEffect::ensureHandle(cv::Size size) {
    if (handle_ && size == size_) return true;
    handle_.reset();  // Before the next is made: they would share one display.
    style_.clear();
    handle_ = std::make_unique<BYTED_EFFECT::EffectHandle>(eglLibrary_, glesLibrary_);
    handle_->Configure(resourceFolder("model"));
    if (handle_->initializeHandle() != 0) {
        LOG_V() << "failed init to byte_effects";
        handle_.reset();
        return false;
    }
    handle_->SetNodes(baseNodes());
    handle_->UpdateNode(node(kStandardNode), "sharp", kSharp);
    LOG_I() << "byte effect library inited, width: " << size.width << ", height: " << size.height;
    size_ = size;
    return true;
}

void BeautyEffect::chooseStyle(const std::string& style) {
    LOG_I() << "[test] effect_name:  " << text::oneLine(style)
            << ", old_effect_name:" << text::oneLine(style_);
    if (!style_.empty()) handle_->RemoveNodes({node(style_)});
    std::vector<std::string> nodes = baseNodes();
    nodes.push_back(node(style));
    handle_->SetNodes(nodes);
    if (!style.empty()) handle_->UpdateNode(node(style), "Filter_ALL", 0);
    style_ = style;
}

void BeautyEffect::setStrengths(const PictureEffects& beauty) {
    const bool own = !beauty.beaty_template.empty();
    const std::string standard = node(kStandardNode);
    handle_->UpdateNode(standard, "smooth", own ? share(beauty.beaty_smooth) : kUsualSmooth);
    handle_->UpdateNode(standard, "clear", own ? share(beauty.beaty_clear) : 0);
    handle_->UpdateNode(standard, "whiten", own ? share(beauty.beaty_whiten) : 0);
    if (!style_.empty()) handle_->UpdateNode(node(style_), "Makeup_ALL", share(beauty.beaty_strength));
}

void BeautyEffect::process(SharedFxContext& context, PipelineFrame& frame) {
    const AVFrame& planes = *frame.frame;
    auto bgra = context.AcquireFrame(size_.width, size_.height, AV_PIX_FMT_BGRA, 0);
    if (!bgra) return;
    // The engine takes rows without padding. They fit whatever padding the picture was made with.
    bgra->linesize[0] = size_.width * 4;
    libyuv::I420ToARGB(planes.data[0], planes.linesize[0], planes.data[1], planes.linesize[1], planes.data[2],
                       planes.linesize[2], bgra->data[0], bgra->linesize[0], size_.width, size_.height);
    if (!handle_->ProcessFrame(bgra->data[0], size_)) {
        handle_.reset();  // A graphics card that was reset needs a new context.
        return;
    }
    bgra->pts = planes.pts;
    bgra->pkt_dts = planes.pkt_dts;
    frame.frame = std::move(bgra);
}

}  // namespace korva::vcam
