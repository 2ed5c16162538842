#pragma once

#include "foundation/paths.h"
#include "tracking/single/tracker_param.h"

/// The networks of colour_networks.py, which follow whatever isn't grey. They aren't enciphered.
inline std::string colourNetwork(const std::string& name) {
    return WinPathUtil::GetExecDirectory() / "test_tracking_siamese_files" / (name + ".onnx");
}

/// With the suffix "_idle" they do nothing, and what a tracker does besides is left.
inline vexa::TrackerParam colourNetworks(const std::string& suffix = "") {
    const auto file = [&](const std::string& name) { return colourNetwork(name + suffix); };
    vexa::TrackerParam param;
    param.siamrpn.siamrpn_template = file("siamrpn_template");
    param.siamrpn.siamrpn_template_neck = file("siamrpn_neck");
    param.siamrpn.siamrpn_detect = file("siamrpn_search");
    param.siamrpn.siamrpn_head = file("siamrpn_head");
    param.fear = {.template_model = file("fear_template"), .track_model = file("fear_search")};
    param.light = {.template_model = file("light_template"),
                   .search_model = file("light_search"),
                   .head_model = file("light_head")};
    return param;
}
