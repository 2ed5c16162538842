#include "setup_tool/gpu_info.h"

#include "effects/system_contex.h"
#include "foundation/log.h"

namespace korva::vcam {

GpuInfo parseGPUInfo() {
    const Util::GpuVendors vendors = Util::DetectGpuVendors();
    LOG_I() << "is_amd_gpu: " << vendors.amd;
    return {.is_amd_gpu = vendors.amd, .use_onnx = vendors.intel && !vendors.amd && !vendors.nvidia};
}

}  // namespace korva::vcam
