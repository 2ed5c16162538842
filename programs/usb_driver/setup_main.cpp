// Installs the cameras' USB driver without a question. The desktop program starts it as administrator when a
// camera doesn't show up for its firmware; it learns the outcome from the camera, so the exit code is always
// 0.

#include <iostream>

#include "platform/system/process.h"
#include "usb_driver/camera_driver.h"

using namespace usb_driver;

namespace {

bool installDriver(const kit::Package& package) {
    kit::Device device = cameraDevice();
    device.deviceId = R"(USB\VID_4255&PID_1234)";
    device.hardwareId = R"(USB\VID_4255&PID_1234&REV_0000)";
    device.compatibleId = R"(USB\Class_FF&SubClass_FF&Prot_00)";
    return kit::prepare(device, package, {.type = kDriverType}) == kit::Result::Success &&
           kit::install(device, package, {}) == kit::Result::Success;
}

}  // namespace

int main() {
    const kit::Package package = cameraPackage();
    const bool installed = installDriver(package);
    const std::filesystem::path program = platform::ownProgramFile();
    std::cout << (installed && !program.empty() ? "driver install ok" : "driver install failed") << std::endl;
    if (program.empty()) return 0;

    // Also after a failure: a package of an earlier run may lie there.
    std::filesystem::path commandLine = "DefaultInstall 132 ";
    commandLine += program.parent_path() / kPackageFolder / package.inf;
    kit::runInfSection(commandLine);
    return 0;
}
