/*
 * Runs the installer and the host program as a user would, and calls the filter library directly,
 * all on a simulated PC that each test makes first. Results are read back from the registration
 * with filesOfClass(), from the camera list with isListed(), or from exit codes, whose meaning
 * differs between the programs and even between the installer's commands.
 */
#include <gmock/gmock.h>

#include "foundation/files.h"
#include "platform/devices/video_stream.h"
#include "platform/filter/registration.h"
#include "source_filter/application.h"
#include "support/camsim.h"
#include "support/scratch_pc.h"
#include "support/virtual_camera.h"
#include "uvc/camera_list.h"

using namespace platform::filter;

namespace {

bool isListed() {
    std::vector<uvc::UVCCameraInfo> cameras;
    bool listed = false;
    uvc::GetCameraList(cameras, listed);
    return listed;
}

TEST(Installation, ComesAndGoesAndLeavesOtherFilters) {
    ScratchPc pc;
    constexpr platform::Guid kOther = platform::guid("{00000000-0000-0000-0000-000000000007}");
    // A stranger's filter, there to show that uninstalling removes nothing else.
    ASSERT_EQ(RegisterServer({.classId = kOther, .name = "Other"}, {.library = "/other"}), hresult::kOk);
    // Wrong words give the same exit code 1 as a successful installation, so just the camera list
    // shows that nothing was done.
    EXPECT_EQ(runProgram("InstallVcam", {"{INSTALL}"}), 1);
    EXPECT_EQ(runProgram("InstallVcam", {"{install}", "now"}), 1);
    EXPECT_FALSE(isListed());

    EXPECT_EQ(runProgram("InstallVcam", {"{install}"}), 1);
    EXPECT_TRUE(isListed());
    EXPECT_EQ(filesOfClass(kVirtualCameraClass).service, platform::folders::program() / "VcamService");

    EXPECT_EQ(runProgram("InstallVcam", {"{uninstall}"}), 1);
    EXPECT_FALSE(isListed());
    EXPECT_TRUE(filesOfClass(kVirtualCameraClass).library.empty());
    EXPECT_EQ(filesOfClass(kOther).library, "/other");
}

TEST(Installation, AFailedStepEndsIt) {
    ScratchPc pc;
    const auto library = FilterLibrary::load(platform::folders::program() / "VcamClient/X64/VcamClient.dll");
    ASSERT_TRUE(library);
    ASSERT_EQ(library->registerServer(), hresult::kOk);
    // Takes the filter's entry away beforehand. unregisterServer() then fails at that step and
    // stops, which leaves the class registered.
    ASSERT_EQ(UnregisterFilter(kVirtualCameraClass), hresult::kOk);
    EXPECT_EQ(library->unregisterServer(), hresult::kNotFound);
    EXPECT_FALSE(filesOfClass(kVirtualCameraClass).library.empty());

    pc.write("pc/filters.json", "damaged");
    EXPECT_LT(library->registerServer(), 0);
    // A registration that can't be read is left as it is, not replaced by a new one.
    EXPECT_EQ(files::read(pc.pc() / "filters.json"), "damaged");
}

TEST(Installation, TheLibraryKnowsWhenItsFiltersAreGone) {
    ScratchPc pc;
    InstalledVirtualCamera installed;
    const auto library = FilterLibrary::load(filesOfClass(kVirtualCameraClass).library);
    ASSERT_TRUE(library);
    EXPECT_FALSE(library->createFilter(kMediaTypeVideo));
    // The filter that createFilter() returned is released with this statement, so formats holds
    // the last reference. Clearing it is what lets the library go.
    auto formats = library->createFilter(kVirtualCameraClass).as<IAMStreamConfig>();
    EXPECT_FALSE(library->canUnloadNow());
    formats = {};
    EXPECT_TRUE(library->canUnloadNow());
}

TEST(Installation, TellsWhetherVulkanWorks) {
    ScratchPc pc;
    // For this command 1 means that Vulkan works and 0 that it doesn't.
    EXPECT_EQ(runProgram("InstallVcam", {"{vulkan}"}), 1);
    // The child process inherits the variable, and the Vulkan loader then finds no driver. It is
    // unset again for later tests in this process.
    setenv("VK_ICD_FILENAMES", "/no/driver.json", 1);
    EXPECT_EQ(runProgram("InstallVcam", {"{vulkan}"}), 0);
    unsetenv("VK_ICD_FILENAMES");
}

TEST(Vcamhost, TellsByItsExitCodeWhatHappened) {
    ScratchPc pc;
    Camsim camera;
    const std::string png = pc.folder() / "picture.png";
    // Has to come before the camera is installed below.
    EXPECT_EQ(runProgram("vcamhost", {"open", "640x360@30", "--seconds", "1"}), 1) << "not installed";
    InstalledVirtualCamera installed;
    EXPECT_EQ(runProgram("vcamhost", {"list"}), 0);
    // Without a rate the words are incomplete, which gives 2; a well-formed mode that the camera
    // lacks gives 1.
    EXPECT_EQ(runProgram("vcamhost", {"open", "640x360", "--seconds", "1"}), 2);
    EXPECT_EQ(runProgram("vcamhost", {"open", "800x600@30", "--seconds", "1"}), 1);
    EXPECT_EQ(runProgram("vcamhost", {"open", "640x360@30", "--seconds", "0.2", "--png", png}), 0);
    EXPECT_THAT(files::read(png).value_or(""), testing::StartsWith("\x89PNG"));
}

}  // namespace
