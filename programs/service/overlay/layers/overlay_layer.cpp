/*
 * Maps the type number of an overlay to a new layer, which the caller owns.
 */
#include "service/overlay/layers/overlay_layer.h"

#include "service/overlay/layers/image_layer.h"
#include "service/overlay/layers/text_layer.h"
#include "service/overlay/layers/video_layer.h"
#include "vcam/virtual_camera_message.pb.h"

namespace korva::vcam {

std::unique_ptr<IOverlayLayer> CreateOverlayLayer(int type, media::FontCache& fonts) {
    switch (type) {
        case IMAGE:
            return std::make_unique<ImageLayer>();
        case VIDEO:
            return std::make_unique<VideoLayer>();
        case TEXT:
            // Only this layer keeps a reference to the fonts; the others are built without
            // arguments.
            return std::make_unique<TextLayer>(fonts);
        default:
            return nullptr;
    }
}

}  // namespace korva::vcam
