// The settings that the desktop program leaves for the virtual camera.
#include "foundation/files.h"
#include "foundation/log.h"
#include "fuzz/support/fuzzer.h"
#include "support/scratch_pc.h"
#include "vcam/virtual_cam_param.h"

using namespace korva::vcam;

// Two entries with different fields set give the fuzzer a valid file to vary. It is read before pc
// goes out of scope.
std::vector<std::string> samples() {
    const ScratchPc pc;
    const VirtualCamParam params[2] = {{.name = "one", .sn = "SN1"}, {.camera_chosen = 1, .blur_mode = 1}};
    LOG_CHECK(WriteVirtualCamParams(VirtualCamParamsFile(), params));
    return {files::read(VirtualCamParamsFile()).value()};
}

void tryInput(std::string_view input) {
    static const ScratchPc pc;
    const std::filesystem::path file = pc.folder() / "params.json";
    pc.write(file, std::string(input));
    // Input that is refused ends here. Anything accepted must survive being written and read again
    // unchanged, which is why isLost is cleared before the comparison.
    auto params = ReadVirtualCamParams(file);
    if (!params) return;
    for (VirtualCamParam& param : *params)
        param.isLost = false;  // What is written is whole.
    (void)ReadStoredCameras(file);
    LOG_CHECK(WriteVirtualCamParams(file, *params) && ReadVirtualCamParams(file) == params);
}
