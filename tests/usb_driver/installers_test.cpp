#include <cstdio>
#include <sstream>

#include <gmock/gmock.h>

#include "foundation/files.h"
#include "platform/devices/driver_kit.h"
#include "platform/system/folders.h"
#include "support/camsim.h"
#include "support/scratch_pc.h"
#include "uvc/camera_list.h"
#include "uvc/simple_class.h"
#include "uvc/usb_driver_setup.h"
#include "uvc/uvc_camera_extend.h"

using testing::HasSubstr;
using testing::Not;
using testing::Pair;
using testing::StartsWith;

namespace {

namespace fs = std::filesystem;

const std::string kExtracted = "Extracting driver files...\n  Success\n";
const std::string kInstalling = "Installing driver(s)...\n";
const std::string kCameraLine = "  USB\\VID_4255&PID_1234&REV_0000: ";

class UsbDriver : public testing::Test {
protected:
    /// The exit code and what it printed. It runs in the scratch folder.
    std::pair<int, std::string> run(const std::string& program, const std::string& arguments = {}) const {
        const std::string line =
            "cd '" + pc.folder().string() + "' && '" + (programs / program).string() + "' " + arguments;
        FILE* const output = ::popen(line.c_str(), "r");
        std::string text;
        for (int letter = 0; (letter = std::fgetc(output)) != EOF;)
            text += static_cast<char>(letter);
        const int status = ::pclose(output);
        return {static_cast<std::int8_t>(WEXITSTATUS(status)), text};
    }
    auto setup() const { return run(uvc::usb_driver_setup::kProgram); }
    auto cli(const std::string& arguments = {}) const { return run("UsbDriverCli", arguments); }

    void fail(const std::string& call) const {
        pc.write("pc/facts.json", R"({"driverKitFailures": {")" + call + R"(": -1}})");
    }
    std::string stored(const char* file) const {
        return files::read(pc.pc() / "driver_store" / file).value_or("");
    }

    /// Sends the cameras to their vendor's mode, for which the PC has no driver.
    static void leaveVideoMode(const Camsim& camsim, std::size_t count) {
        for (std::size_t camera = 0; camera < count; ++camera)
            Camsim::tell({"set", camsim.serial(camera), "driver=0", "clock=100"});
        std::vector<uvc::UVCCameraInfo> cameras;
        bool hasVirtual = false;
        uvc::GetCameraList(cameras, hasVirtual);
        for (const uvc::UVCCameraInfo& camera : cameras)
            uvc::UVCCameraExtendZeruzezera(camera).SwitchUsbClass(true);
        for (int tries = 0; tries < 1000 && platform::driver_kit::list({})->size() < count; ++tries)
            std::this_thread::sleep_for(std::chrono::milliseconds(10));
        ASSERT_EQ(platform::driver_kit::list({})->size(), count);
    }
    static bool cameraOpens() {
        using namespace uvc::simple_class;
        return createContext()->open(kVendorId, kProductId) != nullptr;
    }

    ScratchPc pc;
    const fs::path programs = platform::folders::program() / uvc::usb_driver_setup::kFolder;
    const std::string infSection =
        "DefaultInstall 132 " + (programs / "usb_driver/Amba_SIMPLE_Class.inf").string() + "\n";
};

TEST_F(UsbDriver, SetupMakesTheCameraReachable) {
    const Camsim camsim;
    leaveVideoMode(camsim, 1);
    for (const char* useless : {"-p 0x1235", "-i 0", "-t 3", "-t1 --filter", "-x"}) {
        EXPECT_EQ(cli(useless).first, 0) << useless;
        EXPECT_FALSE(cameraOpens()) << useless;
    }
    EXPECT_THAT(setup(), Pair(0, "driver install ok\n"));
    EXPECT_TRUE(cameraOpens());
    const fs::path inf = pc.folder() / "usb_driver/Amba_SIMPLE_Class.inf";
    EXPECT_THAT(files::read(inf).value_or(""), HasSubstr("libusbK"));
    EXPECT_EQ(fs::status(inf).permissions(), fs::perms::owner_read | fs::perms::owner_write);
    EXPECT_THAT(stored("setup.log"), testing::EndsWith(infSection));
}

TEST_F(UsbDriver, SetupThatFailsOnlySaysSo) {
    for (const char* call : {"prepare", "install"}) {
        fail(call);
        EXPECT_THAT(setup(), Pair(0, "driver install failed\n"));
    }
    EXPECT_EQ(stored("setup.log"), infSection + infSection);
}

TEST_F(UsbDriver, SetupRunsOnlyIfTheUserAgreesAndThePcHasDrivers) {
    using platform::driver_kit::runInstaller;
    const fs::path setup = programs / uvc::usb_driver_setup::kProgram;
    pc.write("pc/facts.json", R"({"refusesElevation": true})");
    EXPECT_FALSE(runInstaller(setup));
    EXPECT_EQ(stored("setup.log"), "");
    pc.write("pc/facts.json", "{}");
    EXPECT_FALSE(runInstaller("/missing"));
    EXPECT_TRUE(runInstaller(setup));
    EXPECT_THAT(stored("setup.log"), testing::EndsWith(infSection));
    unsetenv("SIMULATED_PC");
    EXPECT_FALSE(runInstaller(setup));
}

TEST_F(UsbDriver, CliInstallsOnEachMatchingDeviceUpToAFailure) {
    EXPECT_THAT(cli("-x"), Pair(0, kExtracted));
    const Camsim camsim({"--camera", "4c05", "--camera", "4c06"});
    leaveVideoMode(camsim, 2);
    fail("install");
    EXPECT_THAT(cli(),
                Pair(-1, kExtracted + kInstalling + kCameraLine + "A file can't be read or written\n"));
    fail("installCertificate");
    const std::string onBoth = kInstalling + kCameraLine + "Success\n" + kCameraLine + "Success\n";
    EXPECT_THAT(cli("-c own.cer"),
                Pair(0, kExtracted + "Installing certificate 'own.cer' as a Trusted Publisher...\n" +
                            "  A file can't be read or written\n" + onBoth));
    EXPECT_THAT(stored("setup.log"), HasSubstr(camsim.serial(1)));
    fail("list");
    EXPECT_THAT(cli(), Pair(0, kExtracted + kInstalling + "  Success\n"));
}

TEST_F(UsbDriver, CliOptionsReachThePackageAndTheStore) {
    EXPECT_THAT(cli("-sb -n 'A \"cam\"' -m Maker -f my.inf -d there -v 0x2e1a -p 010 -i 2x -t1 -o 500 "
                    "--progressbar=0x10 -c own.cer --stealth-cert"),
                Pair(0, ""));
    EXPECT_THAT(stored("my.inf"),
                testing::AllOf(HasSubstr("USB\\VID_2E1A&PID_0008&MI_02\n"), HasSubstr("libusb0"),
                               HasSubstr(R"("A ""cam""")"), HasSubstr("\"Maker\"")));
    EXPECT_TRUE(fs::exists(pc.folder() / "there/my.inf"));
    EXPECT_EQ(stored("setup.log"),
              "certificate own.cer window=16 prompt=0\ninstall my.inf device= window=16 wait=500\n");
    EXPECT_EQ(cli("--wcid").first, 0);
    EXPECT_THAT(stored("Amba_SIMPLE_Class.inf"), Not(HasSubstr("VID_")));
}

TEST_F(UsbDriver, CliRefusesWhatItCannotDo) {
    for (const char* arguments : {"-h", "-w", "--nonsense", "-n"})
        EXPECT_THAT(cli(arguments), Pair(0, StartsWith("\n-n, --name <name> "))) << arguments;
    for (const char* arguments :
         {"-t 9", "-f ../out.inf", "-n 'two\nlines'", "-t3 --wcid", "--filter", "-d /dev/null/x"})
        EXPECT_LT(cli(arguments).first, 0) << arguments;
    pc.write("pc/facts.json", R"({"refusesElevation": true})");
    EXPECT_THAT(cli(), Pair(-14, HasSubstr("Cancelled")));
    EXPECT_EQ(stored("drivers.json"), "");
}

}  // namespace
