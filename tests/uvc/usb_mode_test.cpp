// The camera's other USB mode. Both clocks run faster here: this program's and the camera's.
#include <fstream>
#include <mutex>
#include <thread>

#include <libusb.h>

#include "camera_test.h"
#include "platform/devices/removable_disk.h"
#include "platform/system/clock.h"
#include "uvc/simple_class.h"

/// Takes the place of libusb's own bus while it lives: a camera waits there that only root may open.
struct LockedCamera {
    // Registers itself for as long as it lives, so the functions below find a camera only inside
    // the test that declares one; elsewhere the bus looks empty.
    LockedCamera() { present = this; }
    ~LockedCamera() { present = nullptr; }
    int tries = 0;
    static inline LockedCamera* present = nullptr;
};
extern "C" {
// This program's definitions are used in place of the library's functions of the same names. The
// array holds a single null pointer, even when the count is 1: that is enough because the
// functions below don't look at the device they are given.
ssize_t libusb_get_device_list(libusb_context*, libusb_device*** list) {
    *list = new libusb_device* [1] {};
    return LockedCamera::present ? 1 : 0;
}
void libusb_free_device_list(libusb_device** list, int) {
    delete[] list;
}
int libusb_get_device_descriptor(libusb_device*, libusb_device_descriptor* facts) {
    *facts = {.idVendor = uvc::simple_class::kVendorId, .idProduct = uvc::simple_class::kProductId};
    return LIBUSB_SUCCESS;
}
int libusb_open(libusb_device*, libusb_device_handle**) {
    ++LockedCamera::present->tries;
    return LIBUSB_ERROR_ACCESS;
}
}

namespace {

using namespace std::chrono_literals;
using testing::ElementsAre;
using testing::IsEmpty;
using testing::Not;
using Status = uvc::FirmwareUpgradeStatus;

class UsbMode : public CameraTest {
protected:
    // The simulated camera gets the same factor as faster_, so that waiting times on both sides
    // shrink alike.
    explicit UsbMode(std::vector<std::string> cameras = {}) : CameraTest(std::move(cameras)) {
        tell("set", {"clock=100"});
    }

    std::string file(const std::string& name) const { return pc_.folder() / name; }
    static std::string read(const std::string& path) {
        std::ifstream stream(path, std::ios::binary);
        return {std::istreambuf_iterator<char>(stream), {}};
    }

    /// Runs an upgrade with an image of this size; its reports as "percentage:status".
    bool upgrade(std::size_t size, const std::function<void(Status)>& onReport = {}) {
        pc_.write("image.bin", std::string(size, 'F'));
        reports_.clear();
        return uvc::UVCCameraExtendZeruzezera::FirmwareUpgrade(
            info_, file("image.bin"), [&](std::int32_t progress, Status status) {
                // The report is stored before onReport runs, so a callback that looks at reports_
                // already finds the present one in it.
                reports_.push_back(std::to_string(progress) + ":" + std::to_string(static_cast<int>(status)));
                if (onReport) onReport(status);
            });
    }

    platform::clock::Faster faster_{100};
    std::vector<std::string> reports_;
};

TEST_F(UsbMode, FirmwareArrivesWhole) {
    uvc::UVCDeviceInfo before;
    ASSERT_TRUE(extend_.GetDeviceInfo(before));
    // One byte more than 1 MiB gives the steps 33, 66 and 100. That fits pieces of 512 KiB which
    // count alike: two full ones and a third with a single byte.
    EXPECT_TRUE(upgrade((1 << 20) + 1));
    // It may take some looks until the camera is back.
    const auto firstWait = std::ranges::find(reports_, "100:3");
    EXPECT_THAT(std::vector(reports_.begin(), firstWait),
                ElementsAre("0:0", "0:1", "33:1", "66:1", "100:1", "100:2"));
    EXPECT_EQ(reports_.back(), "100:4");

    uvc::UVCDeviceInfo after;
    // The handle was opened before the camera restarted, so its first call may still fail on the
    // old connection; the second has to find the camera again.
    ASSERT_TRUE(extend_.GetDeviceInfo(after) || extend_.GetDeviceInfo(after));
    EXPECT_EQ(after.uuid, before.uuid);
    EXPECT_NE(after.firmware_version, before.firmware_version);
}

TEST_F(UsbMode, NothingIsSentWithoutAWholeFile) {
    const std::string missing = file("missing.bin");
    // The system says that this file has 4096 bytes; it holds fewer.
    const std::string tooShort = "/sys/kernel/mm/transparent_hugepage/enabled";
    ASSERT_TRUE(std::filesystem::exists(tooShort));
    // A missing file and a folder both end as files that can't be opened. The third path opens,
    // but reading ends before the announced 4096 bytes, which counts as a failed upgrade.
    for (const auto& [path, last] :
         {std::pair{missing, Status::CannotOpenFile},
          std::pair{pc_.folder().string(), Status::CannotOpenFile}, std::pair{tooShort, Status::Failed}}) {
        Status status{};
        EXPECT_FALSE(uvc::UVCCameraExtendZeruzezera::FirmwareUpgrade(
            info_, path, [&](std::int32_t, Status reported) { status = reported; }));
        EXPECT_EQ(status, last) << path;
    }
    // An upgrade without a callback is allowed and still returns its result.
    EXPECT_FALSE(uvc::UVCCameraExtendZeruzezera::FirmwareUpgrade(info_, missing, nullptr));
    // With A3 refused the device information can't be read, so the upgrade stops before the first
    // step. The empty log below covers all attempts of this test: none of them sent the camera a
    // command.
    tell("set", {"fail.A3=1"});
    EXPECT_FALSE(upgrade(100));
    EXPECT_THAT(reports_, ElementsAre("0:0", "0:-1"));
    EXPECT_THAT(tell("commands"), IsEmpty());
}

TEST_F(UsbMode, FailedUpgradesSaySo) {
    // The plug is pulled while the image travels.
    EXPECT_FALSE(upgrade(3 << 20, [&](Status status) {
        // The fourth report is 33:1, after 0:0, 0:1 and 16:1, since 3 MiB make six pieces of 512
        // KiB and two of them are through. The failure then keeps that percentage.
        if (status == Status::Uploading && reports_.size() == 4) tell("unplug");
    }));
    EXPECT_EQ(reports_.back(), "33:-1");
    tell("plug");

    // The camera doesn't accept the image.
    tell("set", {"strict=1"});
    // 100 bytes fit into one piece, so the progress jumps from 0 to 100 and the refusal comes
    // after the whole image has been sent.
    EXPECT_FALSE(upgrade(100));
    EXPECT_THAT(reports_, ElementsAre("0:0", "0:1", "100:1", "100:-1"));
}

TEST_F(UsbMode, OldFirmwareAfterTheUpgradeIsAFailure) {
    uvc::UVCDeviceInfo before;
    ASSERT_TRUE(extend_.GetDeviceInfo(before));
    bool isBack = false;
    EXPECT_FALSE(upgrade(100, [&](Status status) {
        // The old version is put back once, at the first report of waiting; later reports of the
        // same kind pass by.
        if (status != Status::WaitingForCamera || isBack) return;
        isBack = true;
        tell("set", {"firmware=" + before.firmware_version});
    }));
    // The upgrade keeps looking for the new version and gives up after a fixed number of reports.
    // The camera itself works on with its old firmware, as the last line shows.
    EXPECT_EQ(std::ranges::count(reports_, "100:3"), 61);
    EXPECT_EQ(reports_.back(), "100:-1");
    EXPECT_TRUE(extend_.GetDeviceInfo(before));
}

TEST_F(UsbMode, UpgradeAsksForTheDriverOnce) {
    tell("set", {"driver=0"});
    // The driver appears while the callback runs, so the upgrade goes on after a single request.
    // In the second half nobody installs it: the request still comes once, then the upgrade fails.
    EXPECT_TRUE(upgrade(100, [&](Status status) {
        if (status == Status::NeedsDriver) tell("set", {"driver=1"});
    }));
    EXPECT_EQ(std::ranges::count(reports_, "0:6"), 1);

    tell("set", {"driver=0"});
    EXPECT_FALSE(upgrade(100));
    EXPECT_THAT(reports_, ElementsAre("0:0", "0:6", "0:-1"));
}

TEST_F(UsbMode, UpgradeOfALockedCameraEndsAtOnce) {
    tell("set", {"driver=0"});
    const LockedCamera camera;
    EXPECT_FALSE(upgrade(100));
    EXPECT_THAT(reports_, ElementsAre("0:0", "0:6", "0:-1"));
    // The camera is opened twice in all, so the upgrade doesn't go on trying a camera that refuses
    // access.
    EXPECT_EQ(camera.tries, 2);
}

TEST_F(UsbMode, PhotoAndLogs) {
    extend_.SwitchUsbClass(true);
    EXPECT_THAT(extend_.TakePhoto(file("a.jpg"), file("a.raw")), testing::Pair(file("a.jpg"), file("a.raw")));
    EXPECT_TRUE(read(file("a.jpg")).starts_with("\xFF\xD8"));
    EXPECT_GT(std::filesystem::file_size(file("a.raw")), 1 << 20);
    // An empty path leaves out that picture, and the result has an empty string in its place.
    EXPECT_THAT(extend_.TakePhoto("", file("b.raw")), testing::Pair("", file("b.raw")));
    // One file that can't be written spoils the photo.
    EXPECT_THAT(extend_.TakePhoto(file("c.jpg"), file("none/c.raw")), testing::Pair("", ""));

    EXPECT_EQ(extend_.DownLoadLogFile(pc_.folder()), 0);
    for (const char* name : {"COMMON.txt", "STAT.txt", "FOCUS.txt"})
        EXPECT_THAT(read(file(name)), Not(IsEmpty()));
    // A folder that doesn't exist isn't reported as a failure; in this test -1 comes from the
    // unplugged camera alone.
    EXPECT_EQ(extend_.DownLoadLogFile(file("none")), 0);

    extend_.SwitchUsbClass(false);
    extend_.SwitchUsbClass(false);
    tell("unplug");
    EXPECT_EQ(extend_.DownLoadLogFile(pc_.folder()), -1);
}

TEST_F(UsbMode, DiskCanBeEjected) {
    const auto waitUntil = [](const auto& condition) {
        // Allows 1000 s on the faster clock, about 10 s of real time. The condition is asked once
        // more after the loop, so its latest answer counts.
        for (int i = 0; i < 1000 && !condition(); ++i)
            platform::clock::sleep(1s);
        return condition();
    };
    // Before the mode changes there is no disk to eject. Later the bare letter is accepted, but
    // not the letter with a colon; after ejecting, the camera comes back into the list.
    EXPECT_FALSE(extend_.EjectUsbDisk("E"));
    EXPECT_TRUE(extend_.SwitchToReadOnlyStorageMode());
    ASSERT_TRUE(waitUntil([] { return platform::disks::diskNumber('E').has_value(); }));
    EXPECT_FALSE(extend_.EjectUsbDisk("E:"));
    EXPECT_TRUE(extend_.EjectUsbDisk("E"));
    EXPECT_TRUE(waitUntil([] { return !list().empty(); }));
}

TEST_F(UsbMode, SpeedTestRunsAlone) {
    std::mutex mutex;
    std::condition_variable changed;
    int measured = 0;
    bool finished = false;
    // Reports come while the test itself waits, so the counters are shared under the mutex. Speeds
    // of 0 don't count as measurements.
    const auto report = [&](std::int32_t speed, bool last) {
        const std::lock_guard lock(mutex);
        measured += speed > 0;
        finished = last;
        changed.notify_all();
    };
    const auto waitFor = [&](const auto& condition) {
        std::unique_lock lock(mutex);
        return changed.wait_for(lock, 60s, condition);
    };
    // The long duration keeps the test running until it is stopped. Meanwhile a second speed test
    // and the download of logs are both refused.
    ASSERT_TRUE(extend_.StartUSBSpeedTest(1'000'000, report));
    EXPECT_TRUE(waitFor([&] { return measured > 2; }));
    EXPECT_FALSE(extend_.StartUSBSpeedTest(1, report));
    EXPECT_EQ(extend_.DownLoadLogFile(pc_.folder()), -1);
    std::int32_t speed = 0;
    EXPECT_TRUE(extend_.StopUSBSpeedTest(&speed));
    EXPECT_GT(speed, 0);
    EXPECT_TRUE(waitFor([&] { return finished; }));

    // It ends by itself, and a handle that goes away takes its test with it.
    finished = false;
    ASSERT_TRUE(extend_.StartUSBSpeedTest(1, report));
    EXPECT_TRUE(waitFor([&] { return finished; }));
    // Declared last, this handle is destroyed first, while the mutex and the counters that its
    // reports use still exist. If its test outlived it, reports would reach dead variables.
    uvc::UVCCameraExtendZeruzezera other(info_);
    EXPECT_TRUE(other.StartUSBSpeedTest(1'000'000, report));
}

}  // namespace
