#include "service/effects/effect_set.h"

#include <opencv2/core/utility.hpp>

#include "service/beauty/beauty_effect.h"
#include "service/effects/bokeh_effect.h"
#include "service/effects/chroma_key_effect.h"
#include "service/effects/replace_image_effect.h"
#include "service/effects/replace_video_effect.h"
#include "service/effects/smart_whiteboard_effect.h"
#include "service/overlay/overlay_compositor.h"
#include "vcam/virtual_camera_message.pb.h"

namespace korva::vcam {

std::unique_ptr<IEffect> CreateEffect(ControlType type) {
    switch (type) {
        case USE_BACKGROUND_BLUR:
            return std::make_unique<BokehEffect>();
        case USE_BACKGROUND_REPLACE_IMAGE:
            return std::make_unique<ReplaceImageEffect>();
        case USE_BACKGROUND_REPLACE_VIDEO:
            return std::make_unique<ReplaceVideoEffect>();
        case USE_SMART_WHITEBOARD:
            return std::make_unique<SmartWhiteboardEffect>();
        case USE_CHROMA_KEY:
            return std::make_unique<ChromaKeyEffect>();
        default:
            return nullptr;
    }
}

PipelineEffects CreatePipelineEffects() {
    // OpenCV's threads spin between its calls, which costs several times what these short calls do.
    cv::setNumThreads(0);
    PipelineEffects effects{.overlays = std::make_unique<OverlayCompositor>(),
                            .detectCapabilities = DetectCapabilities};
    effects.picture.push_back(std::make_unique<BeautyEffect>());  // The last: it leaves BGRA behind.
    for (int type = ControlType_MIN; type <= ControlType_MAX; ++type) {
        if (auto effect = CreateEffect(static_cast<ControlType>(type)))
            effects.background.push_back(std::move(effect));
    }
    return effects;
}

}  // namespace korva::vcam
