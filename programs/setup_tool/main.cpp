// InstallVcam: the other programs start it for one job each, named by its one argument. Without an
// argument it warms the caches of the models.
#include <iostream>
#include <string_view>

#include "foundation/log.h"
#include "image/vulkan/vulkan_feature.h"
#include "setup_tool/blur_benchmark.h"
#include "setup_tool/filter_setup.h"
#include "setup_tool/model_warm_up.h"

using namespace korva::vcam;

namespace {

/// Whoever starts this program takes 1 for success.
enum Exit { kNo = 0, kDone = 1 };

Exit testVulkan() try {
    const bool usable = qorm::vulkan_feature::VulkanSupportNotConfig();
    LOG_I() << "support_vulkan: " << usable;
    return usable ? kDone : kNo;
} catch (...) {
    LOG_I() << "check vulkan excp catch";
    return kNo;
}

Exit runJob(std::string_view job) {
    std::cout << job << std::endl;
    if (job == "{vulkan}") return testVulkan();
    if (job == "{install}") {
        std::cout << "install" << std::endl;
        InstallFilter();
    } else if (job == "{uninstall}") {
        std::cout << "uninstall" << std::endl;
        UninstallFilter();
    } else if (job == "{bokehTest}") {
        AMDBokehTest();
    }
    return kDone;
}

}  // namespace

int main(int argc, char** argv) {
    if (argc == 1) {
        std::cout << argv[0] << "\nInitSegmentorModel" << std::endl;
        InitSegmentorModel();
    }
    return argc == 2 ? runJob(argv[1]) : kDone;
}
