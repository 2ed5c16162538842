// Files from the camera, against a device that does what cameras do on a bad day.
#include <filesystem>

#include <gmock/gmock.h>

#include "scripted_camera.h"
#include "support/scratch_pc.h"
#include "uvc/simple_class.h"

namespace {

using uvc::simple_class::DownloadFileFromCamera;

struct Script {
    // Compared with `left` at each status request, so this is what the camera says until all 120
    // bytes are fetched.
    std::uint8_t beforeData = 1;  ///< Status while there are data.
    std::uint8_t afterData = 2;
    bool breaksOff = false;
};

// Plays the camera's side of one download. Control transfers take the requests and give the
// status, bulk transfers hand out the file, and `left` ties the two together: once it is used up,
// the status changes.
struct Device final : platform::UsbDevice {
    explicit Device(Script wanted) : script(wanted) {}
    int claimInterface(int) override { return 0; }
    int releaseInterface(int) override { return 0; }
    int controlTransfer(std::uint8_t type, std::uint8_t, std::uint16_t value, std::uint16_t,
                        std::span<std::byte> data, std::chrono::milliseconds) override {
        EXPECT_EQ(value, 5);
        EXPECT_EQ(data.size(), 225);
        if (type == 0x41) {
            // Enough for the short path of these tests: 14 bytes give 28 hexadecimal digits.
            sent.push_back(ScriptedCamera::hex(data.first(14)));
            return 225;
        }
        const auto status = std::byte{left > 0 ? script.beforeData : script.afterData};
        data[0] = std::byte{100};  // The size.
        data[8] = status;
        return 225;
    }
    int bulkTransfer(std::uint8_t endpoint, std::span<std::byte> data, int& transferred,
                     std::chrono::milliseconds) override {
        EXPECT_EQ(endpoint, 0x82);
        // Three calls give 40 bytes each, so the last passes the reported size of 100, and the
        // surplus 20 must not land in the file. The caller's buffer must hold at least 40 bytes.
        transferred = std::min(left, 40);
        std::fill_n(data.begin(), transferred, std::byte{'x'});
        left -= transferred;
        return script.breaksOff ? -4 : 0;
    }

    const Script script;
    int left = 120;  ///< More than it tells.
    std::vector<std::string> sent;
};

TEST(Download, EndsAsTheCameraAndTheDiskSay) {
    const ScratchPc pc;
    const std::string local = pc.folder() / "file";
    // Eight zero bytes, a 01, then from byte 9 the path with its closing zero.
    const std::string request = "000000000000000001413a5c4100", cleared(28, '0');
    struct Case {
        const char* what;
        Script script;
        std::string local;
        int result;
        std::uintmax_t size;
    };
    for (const auto& [what, script, path, result, size] : std::initializer_list<Case>{
             {"done", {}, local, 0, 100},
             {"done, the camera says 0", {.afterData = 0}, local, 0, 100},
             {"not there", {.beforeData = 0x71}, local, -1, 0},
             {"failed while reading", {.afterData = 0x71}, local, -1, 100},
             {"failed while sending", {.afterData = 0x70}, local, -1, 100},
             {"broke off", {.breaksOff = true}, local, -3, 0},
             {"disk full", {}, "/dev/full", -2, 0},
         }) {
        Device device(script);
        EXPECT_EQ(DownloadFileFromCamera(device, "A:\\A", path), result) << what;
        if (path == local) {
            // The cases share one local file, so a size of 0 after a case that left 100 bytes
            // shows that the old content is gone.
            EXPECT_EQ(std::filesystem::file_size(path), size) << what;
        }
        // After a failure the camera is told to forget the transfer.
        const auto expected = result == 0 ? std::vector{request} : std::vector{request, cleared};
        EXPECT_EQ(device.sent, expected) << what;
    }
    // Both calls must fail before anything is sent: one folder doesn't exist, and 9 + 216
    // characters fill all 225 bytes, without room for a closing zero.
    Device device({});
    EXPECT_EQ(DownloadFileFromCamera(device, "A:\\A", pc.folder() / "none/file"), -2);
    EXPECT_EQ(DownloadFileFromCamera(device, std::string(216, 'a'), local), -1);
    EXPECT_THAT(device.sent, testing::IsEmpty());
}

}  // namespace
