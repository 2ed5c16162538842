// InstallVcam: the other programs start it for one job each, named by its one argument.
#include <iostream>
#include <string_view>

#include "foundation/log.h"
#include "image/vulkan/vulkan_feature.h"
#include "setup_tool/filter_setup.h"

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
    }
    return kDone;
}

}  // namespace

int main(int argc, char** argv) {
    return argc == 2 ? runJob(argv[1]) : kDone;
}
