#include "service/overlay/overlay_compositor.h"

#include <algorithm>

#include "foundation/log_repeats.h"
#include "foundation/stopwatch.h"
#include "vcam/virtual_camera_message.pb.h"

namespace korva::vcam {
namespace {

/// The middle of a texture, in the shape of a box.
cv::Rect2f middleOf(cv::Size2f texture, cv::Size2f box) {
    if (!(box.width > 0 && box.height > 0)) return {{}, texture};
    const float shape = box.width / box.height;
    const cv::Size2f part = texture.width / texture.height > shape
                                ? cv::Size2f(shape * texture.height, texture.height)
                                : cv::Size2f(texture.width, texture.width / shape);
    return {cv::Point2f(texture.width - part.width, texture.height - part.height) / 2, part};
}

/// A text is stretched over its box and never mirrored; a picture fills the box and loses what is too much.
Placement placementOf(const OverlayLayerSettings& item, cv::Size2f texture, cv::Size2f frame) {
    const cv::Size2f box(frame.width * item.width * item.scale, frame.height * item.height * item.scale);
    const cv::Point2f pivot(box.width * item.anchor_x, box.height * item.anchor_y);
    const bool isText = item.type == TEXT;
    return {.source = isText ? cv::Rect2f({}, texture) : middleOf(texture, box),
            .box = {cv::Point2f(frame.width * item.x, frame.height * item.y) - pivot, box},
            .pivot = pivot,
            .degrees = item.rotation,
            .flipHorizontally = item.mirror_h && !isText,
            .flipVertically = item.mirror_v && !isText,
            .opacity = item.opacity};
}

/// In milliseconds.
struct RenderTimes {
    double prepare = 0;
    double renderBase = 0;
    double renderLayers = 0;
    double outputSwap = 0;
};

/// The canvas draws in the picture's own memory, so three steps of the line take no time.
void LogRunRenderTimingIfDue(const RenderTimes& times) {
    static const Stopwatch sinceFirstPicture;
    if (sinceFirstPicture.elapsed() < qelog::kRepeatPause) return;
    LOG_RARELY(LOG_I()) << "Overlay RunRender process time(ms): total="
                        << times.prepare + times.renderBase + times.renderLayers + times.outputSwap
                        << " prepare=" << times.prepare << " upload=0 render_base=" << times.renderBase
                        << " render_layers=" << times.renderLayers
                        << " readback=0 convert=0 output_swap=" << times.outputSwap;
}

}  // namespace

void OverlayCompositor::Process(PipelineFrame& frame, std::int64_t timeMs) {
    if (frame.config.overlaysAreOff()) return ReleaseResources();
    if (!frame.frame || frame.frame->width <= 0 || frame.frame->height <= 0) return;
    if (frame.is4K()) return ReleaseResources();
    RunRender(frame, std::chrono::milliseconds(timeMs));
}

void OverlayCompositor::ReleaseResources() {
    dropLayers();
    canvas_.reset();
    fonts_ = {};
}

std::vector<std::pair<int, bool>> OverlayCompositor::CollectLayerStatus() const {
    std::lock_guard lock(layersLock_);
    std::vector<std::pair<int, bool>> status;
    for (const auto& [id, layer] : layers_)
        status.emplace_back(id, layer->GetStatus().finished);
    return status;
}

void OverlayCompositor::RunRender(PipelineFrame& frame, std::chrono::milliseconds time) {
    const AVFrame& picture = *frame.frame;
    Stopwatch watch;
    RenderTimes times;
    EnsureTarget({picture.width, picture.height});
    SyncLayers(frame.config.overlayLayers);
    times.prepare = watch.lap();

    if (!Canvas::takesFormat(picture.format)) {
        LOG_E() << "OverlayCompositor: unsupported frame->format=" << picture.format
                << " (expected YUV420P or BGRA)";
        return;
    }
    if (!canvas_->begin(picture)) {
        LOG_E() << "OverlayCompositor: av_frame_alloc failed";
        return;
    }
    times.renderBase = watch.lap();
    drawLayers(frame.config.overlayLayers, time);
    times.renderLayers = watch.lap();
    frame.frame = canvas_->finish();
    times.outputSwap = watch.lap();
    LogRunRenderTimingIfDue(times);
}

void OverlayCompositor::EnsureTarget(cv::Size size) {
    if (canvas_ && canvas_->size() == size) return;
    canvas_.emplace(size);
    LOG_I() << "OverlayCompositor: target " << size.width << "x" << size.height
            << " (target=ARGB8888, frame_tex_iyuv=IYUV BT.601 limited, frame_tex_bgra=ARGB8888)";
}

/// The first item of an id decides the kind of its layer, for as long as the id is there.
void OverlayCompositor::SyncLayers(const Items& items) {
    std::lock_guard lock(layersLock_);
    std::erase_if(layers_, [&](const auto& layer) {
        return std::ranges::find(items, layer.first, &OverlayLayerSettings::id) == items.end();
    });
    for (const OverlayLayerSettings& item : items) {
        if (layers_.contains(item.id)) continue;
        if (auto layer = CreateOverlayLayer(item.type, fonts_)) layers_.emplace(item.id, std::move(layer));
    }
}

void OverlayCompositor::drawLayers(const Items& items, std::chrono::milliseconds time) {
    std::multimap<int, const OverlayLayerSettings&> lowestFirst;
    for (const OverlayLayerSettings& item : items) {
        if (item.visible) lowestFirst.emplace(item.z_index, item);
    }
    for (const auto& [z, item] : lowestFirst) {
        const auto layer = layers_.find(item.id);
        if (layer == layers_.end() || !layer->second->UploadIfNeeded(item)) continue;
        if (Texture* const texture = layer->second->GetTexture(time))
            canvas_->draw(*texture, placementOf(item, texture->size(), canvas_->size()));
    }
}

void OverlayCompositor::dropLayers() {
    std::lock_guard lock(layersLock_);
    layers_.clear();
}

}  // namespace korva::vcam
