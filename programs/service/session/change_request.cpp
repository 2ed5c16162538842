#include "service/session/change_request.h"

#include <algorithm>

#include "foundation/log.h"

namespace korva::vcam {

namespace {

void upsert(const OverlayLayerSettings& layer, std::vector<OverlayLayerSettings>& layers) {
    const auto found = std::ranges::find(layers, layer.id, &OverlayLayerSettings::id);
    if (found == layers.end()) {
        layers.push_back(layer);
    } else {
        *found = layer;
    }
    LOG_V() << "overlay layer upsert id=" << layer.id << ", total=" << layers.size();
}

void remove(int id, std::vector<OverlayLayerSettings>& layers) {
    const auto removed = std::erase_if(layers, [id](const auto& layer) { return layer.id == id; });
    LOG_V() << "overlay layer remove id=" << id << " (" << (removed > 0 ? "ok" : "not-found")
            << "), total=" << layers.size();
}

}  // namespace

void ApplyTo(const ChangeRequest& request, CameraConfig& config) {
    if (request.type) config.type = *request.type;
    if (request.path) {
        config.path = *request.path;
        ++config.pathRevision;
    }
    if (request.blurRadius) config.blurRadius = *request.blurRadius;
    if (request.blurMode) config.blurMode = *request.blurMode;
    if (request.enableSpot) config.enableSpot = *request.enableSpot;
    if (request.chromaKey) config.chromaKey = *request.chromaKey;
    if (request.beauty) config.beauty = *request.beauty;
    if (request.overlayEnabled) {
        config.overlayEnabled = *request.overlayEnabled;
        LOG_I() << "overlay enabled -> " << config.overlayEnabled;
    }
    if (request.overlayLayer) upsert(*request.overlayLayer, config.overlayLayers);
    if (request.overlayRemoveId) remove(*request.overlayRemoveId, config.overlayLayers);
}

}  // namespace korva::vcam
