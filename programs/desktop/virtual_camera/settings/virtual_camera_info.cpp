/*
 * Copies a camera's background and effects into the form that presets store, and puts the
 * background settings of a record back to their defaults. Neither function saves anything: after a
 * reset the caller has to write the record.
 */
#include "desktop/virtual_camera/settings/virtual_camera_info.h"

#include <QColor>

namespace Webcam {

using korva::vcam::VirtualCamParam;
using enum korva::vcam::BlurMode;

VirtualCameraInfo GetCurrentVirtualCameraInfo(const VirtualCamParam& param, bool opened) {
    VirtualCameraInfo info{.virtual_camera_opened = opened,
                           .background = backgroundOf(param),
                           .background_id = param.blackground_replace_id,
                           .effects = param};
    if (param.blur_mode == kGpuBlur) info.background.strength = 0;  // Presets leave it as it is.
    std::string& keyColor = info.background.key.keyColor;
    // Brings the colour into the form #rrggbb, so "#0F0" becomes "#00ff00". The reference points
    // into info, so the record keeps its own spelling.
    keyColor = QColor(QString::fromStdString(keyColor)).name().toStdString();
    return info;
}

void ResetVirtualCameraParams(VirtualCamParam& param) {
    // Supplies the defaults for the numbers and the key colour, while the switches are turned off
    // explicitly. A field that isn't listed here survives the reset.
    const VirtualCamParam fresh;
    param.use_virtual_param = false;
    param.use_virtual = false;
    param.enable_bokeh = false;
    param.enable_backgroup_replace = false;
    param.chromaKeyEnabled = false;
    param.blackground_replace_id = fresh.blackground_replace_id;
    param.blur_radius = fresh.blur_radius;
    param.blur_radius_pro = fresh.blur_radius_pro;
    param.blur_radius_gpu = fresh.blur_radius_gpu;
    param.green_similarity = fresh.green_similarity;
    param.green_smoothness = fresh.green_smoothness;
    param.green_spill = fresh.green_spill;
    param.green_edge_enhancement = fresh.green_edge_enhancement;
    param.blue_similarity = fresh.blue_similarity;
    param.blue_smoothness = fresh.blue_smoothness;
    param.blue_spill = fresh.blue_spill;
    param.blue_edge_enhancement = fresh.blue_edge_enhancement;
    param.keyColor = fresh.keyColor;
}

}  // namespace Webcam
