#pragma once

#include <string>

#include "vision/common/engine_type.h"

namespace vexa {

/// What a controller tells its visual tracker, which reads the block of its own family. A model's file is
/// checked against its id unless that is 0.
struct TrackerParam {
    struct SiamRpn {
        std::string siamrpn_template;
        std::string siamrpn_template_neck;
        std::string siamrpn_detect;
        std::string siamrpn_head;
        int template_model_id = 0;
        int template_neck_model_id = 0;
        int detect_model_id = 0;
        int head_model_id = 0;
        std::string engine_name = "mnn";
    };

    struct Light {
        std::string template_model;
        std::string search_model;
        std::string head_model;
        int template_model_id = 0;
        int search_model_id = 0;
        int head_model_id = 0;
        EngineType tracker_engine = EngineType::MNN;
        std::string train_arch = "official";
        float penalty_k = 0.007f;
        float window_influence = 0.225f;
        float lr = 0.5f;
    };

    struct Fear {
        std::string template_model;
        std::string track_model;
        int template_model_id = 0;
        int track_model_id = 0;
        EngineType engine = EngineType::MNN;
        float penalty_k = 0.062f;
        float window_influence = 0.38f;
        float lr = 0.5f;
    };

    SiamRpn siamrpn;
    Light light;
    Fear fear;
};

}  // namespace vexa
