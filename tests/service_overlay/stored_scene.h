/*
 * Copies overlay layers field by field into a protobuf scene and writes it under the camera's
 * serial, together with the parameters that name this camera as chosen. The camera has to be
 * present before the call, since its display name comes from the camera list.
 */
#pragma once

#include <string>
#include <vector>

#include "service/stages/overlay_settings.h"
#include "uvc/camera_list.h"
#include "vcam/overlay_scene_file.h"
#include "vcam/virtual_cam_param.h"
#include "vcam/virtual_camera_message.pb.h"

/// Leaves the files that a service finds when it starts without the desktop program: the one camera of the
/// PC as the last used, and its scene for 16:9.
[[nodiscard]] inline bool storeScene(const std::string& serial,
                                     const std::vector<korva::vcam::OverlayLayerSettings>& layers) {
    using namespace korva::vcam;
    OverlayScene scene;
    for (const OverlayLayerSettings& layer : layers) {
        OverlayItem& item = *scene.add_items();
        item.set_id(layer.id);
        // The cast keeps the number, so both enums must number their types alike; the same holds
        // for the font style below.
        item.set_type(static_cast<OverlayType>(layer.type));
        item.set_x(layer.x);
        item.set_y(layer.y);
        item.set_width(layer.width);
        item.set_height(layer.height);
        item.set_z_index(layer.z_index);
        item.set_rotation(layer.rotation);
        item.set_scale(layer.scale);
        item.set_opacity(layer.opacity);
        item.set_visible(layer.visible);
        item.set_locked(false);
        item.set_no_loop(layer.no_loop);
        item.set_content(layer.content);
        OverlayFontInfo& font = *item.mutable_font_info();
        font.set_font_path(layer.font_path);
        font.set_font_size(layer.font_size);
        font.set_font_color(layer.font_color);
        font.set_font_style(static_cast<OverlayFontStyle>(layer.font_style));
    }
    std::vector<uvc::UVCCameraInfo> cameras;
    bool ignored = false;
    uvc::GetCameraList(cameras, ignored);
    // at(0) throws if no camera is listed.
    const VirtualCamParam used{.name = cameras.at(0).display_name, .sn = serial, .camera_chosen = 1};
    // The scene is written only if the parameters were, and true means that both writes succeeded.
    return WriteVirtualCamParams(VirtualCamParamsFile(), {&used, 1}) &&
           WriteOverlayScene(OverlaySceneFile(serial, "16_9"), scene);
}
