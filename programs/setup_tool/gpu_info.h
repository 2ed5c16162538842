#pragma once

namespace korva::vcam {

/// What the graphics adapters mean for the choice of models.
struct GpuInfo {
    bool is_amd_gpu = false;
    bool use_onnx = false;  ///< Matting runs on ONNX Runtime: there is an Intel card, and none of the others.
};

[[nodiscard]] GpuInfo parseGPUInfo();

}  // namespace korva::vcam
