#pragma once

#include <memory>

#include "tracking/configurations/config.h"
#include "tracking/detection/heads/base_head.h"

namespace vexa::mmdet {

struct MMDetHeadFactory {
    /// Makes the head that the configuration asks for. An unknown type, or parameters that the head can't
    /// work with, are logged and leave `head` as it was. `kpt_variant` is for YOLOv8KptHead alone.
    static void GreateHead(const MMDetectionConfig& config, std::shared_ptr<BaseHead>& head,
                           bool kpt_variant);
};

}  // namespace vexa::mmdet
