/*
 * Follows a simulated camera as it comes, goes and changes its USB mode. DeviceWatch has to report
 * each change, and switchMode makes the camera return as a USB device for file transfer or as a
 * removable disk, after which the tests use it in that form and send it back. A change of mode
 * takes time, so the tests ask repeatedly with eventually() until the new form is there. While the
 * camera is in another mode, it must be missing from the video inputs.
 */
#include <chrono>
#include <condition_variable>
#include <cstring>
#include <filesystem>
#include <mutex>
#include <thread>

#include <gmock/gmock.h>

#include "platform/devices/device_events.h"
#include "platform/devices/removable_disk.h"
#include "platform/devices/usb_device.h"
#include "platform/devices/video_input.h"
#include "support/camsim.h"
#include "support/scratch_pc.h"

using namespace platform;
using namespace std::chrono_literals;

namespace {

// A time of 0 makes a transfer wait as long as it takes.
constexpr auto kNoLimit = 0ms;

template <class Condition>
bool eventually(Condition condition) {
    // Up to 1000 looks with 10 ms between them give about 10 s, plus the time the condition itself
    // takes. The condition may run many times, so its side effects must allow that.
    for (int i = 0; i < 1000; ++i) {
        if (condition()) return true;
        std::this_thread::sleep_for(10ms);
    }
    return false;
}

/// Tells the only camera to come back in another USB mode.
void switchMode(int mode) {
    std::vector<VideoInputEntry> inputs;
    std::shared_ptr<VideoInput> camera;
    // A failed ASSERT leaves just this function; the calling test goes on and fails where it waits
    // for the new mode.
    ASSERT_EQ(listVideoInputs(inputs), device_result::kOk);
    ASSERT_EQ(VideoInput::open(inputs[0], camera), device_result::kOk);
    const std::array value{static_cast<std::byte>(mode)};
    EXPECT_EQ(camera->setProperty(
                  {.set = guid("{FAF1672D-B71B-4793-8C91-7B1C9B7F95F8}"), .id = 17, .node = 1}, value),
              device_result::kOk);
}

bool hasCamera() {
    std::vector<VideoInputEntry> inputs;
    // Looks at the result and not at the list, so an empty list must come with another result than
    // kOk.
    return listVideoInputs(inputs) == device_result::kOk;
}

std::vector<std::byte> record(std::size_t size, std::uint32_t number, const std::string& name) {
    // The number fills bytes 0 to 3, byte 8 is 1 and the name starts at byte 9. The rest stays
    // zero and ends the name, so size must exceed 9 plus the name's length.
    std::vector<std::byte> record(size);
    std::memcpy(record.data(), &number, sizeof number);
    record[8] = std::byte{1};
    std::memcpy(record.data() + 9, name.data(), name.size());
    return record;
}

}  // namespace

TEST(DeviceWatch, TellsOfEachDeviceThatComesOrGoes) {
    ScratchPc pc;
    std::mutex mutex;
    std::condition_variable changed;
    int changes = 0;
    const auto watch = DeviceWatch::create([&] {
        const std::lock_guard lock(mutex);
        ++changes;
        changed.notify_all();
    });
    // Counts from the start of the watch, not from the last call, so the wanted number rises by
    // two with each step: camera and microphone.
    const auto waitFor = [&](int wanted) {
        std::unique_lock lock(mutex);
        return changed.wait_for(lock, 60s, [&] { return changes >= wanted; });
    };
    {
        Camsim camsim;
        EXPECT_TRUE(waitFor(2));  // The camera and its microphone.
        Camsim::tell({"unplug", camsim.serial()});
        EXPECT_TRUE(waitFor(4));
        Camsim::tell({"plug", camsim.serial()});
        EXPECT_TRUE(waitFor(6));
        // The simulator gets no chance to say goodbye, and yet both devices must be reported as
        // gone.
        camsim.end(SIGKILL);
        EXPECT_TRUE(waitFor(8));
    }
    // waitFor is content with more than it asked for, so a device reported twice would show here.
    EXPECT_EQ(changes, 8);
}

TEST(UsbDevice, TransfersFilesBothWays) {
    ScratchPc pc;
    Camsim camsim({"--camera", "4c05"});
    Camsim::tell({"set", camsim.serial(), "clock=20"});
    int error = 0;
    const auto usb = UsbContext::create({}, error);
    ASSERT_TRUE(usb) << usbErrorName(error);
    EXPECT_FALSE(usb->open(0x4255, 0x1234));
    switchMode(3);
    std::unique_ptr<UsbDevice> device;
    // The lambda keeps the opened device for the rest of the test; each earlier attempt leaves
    // null.
    ASSERT_TRUE(eventually([&] { return (device = usb->open(0x4255, 0x1234)) != nullptr; }));
    EXPECT_FALSE(hasCamera());
    EXPECT_EQ(device->claimInterface(0), 0);

    auto download = record(225, 0, "A:\\AFLOG\\factory\\COMMON.txt");
    // In USB's request types, 0x41 sends a maker's own request to an interface, and 0xC1 reads the
    // answer to one.
    EXPECT_EQ(device->controlTransfer(0x41, 1, 5, 0, download, kNoLimit), 225);
    std::uint32_t size = 0;
    // The answer overwrites the record, and its first four bytes stay 0 until the file's size is
    // known.
    EXPECT_TRUE(eventually([&] {
        EXPECT_EQ(device->controlTransfer(0xC1, 0x81, 5, 0, download, kNoLimit), 225);
        std::memcpy(&size, download.data(), sizeof size);
        return size != 0;
    }));
    // More room than the file needs: the transfer must end with the file, so the count equals the
    // size told before.
    std::vector<std::byte> content(4096);
    int transferred = 0;
    EXPECT_EQ(device->bulkTransfer(0x82, content, transferred, kNoLimit), 0);
    EXPECT_EQ(static_cast<std::uint32_t>(transferred), size);
    EXPECT_EQ(device->bulkTransfer(0x82, content, transferred, 100ms), -7) << "nothing is left: time-out";
    // The record has to be built anew, since the answers were written over it. Byte 8 then tells
    // how the request went.
    download = record(225, 0, "A:\\nothing");
    device->controlTransfer(0x41, 1, 5, 0, download, kNoLimit);
    device->controlTransfer(0xC1, 0x81, 5, 0, download, kNoLimit);
    EXPECT_EQ(std::to_integer<int>(download[8]), 0x71);

    // The size goes ahead with the name: 0x80000 is 524288 bytes, just what the bulk transfer
    // sends.
    auto upload = record(137, 0x80000, "a:\\KorvelOSTREL2CPROFW_HOST.bin");
    EXPECT_EQ(device->controlTransfer(0x41, 1, 4, 0, upload, kNoLimit), 137);
    std::vector<std::byte> image(0x80000);
    EXPECT_EQ(device->bulkTransfer(0x01, image, transferred, kNoLimit), 0);
    EXPECT_EQ(transferred, 0x80000);
    EXPECT_EQ(device->controlTransfer(0xC1, 0x81, 4, 0, upload, kNoLimit), 137);
    EXPECT_EQ(std::to_integer<int>(upload[8]), 2);
    std::array<std::byte, 1> leave{};
    EXPECT_EQ(device->controlTransfer(0x41, 1, 2, 0, leave, kNoLimit), 1);
    // The camera is a video input again, so the old handle has lost its device and must say so.
    EXPECT_TRUE(eventually(hasCamera));
    EXPECT_EQ(device->controlTransfer(0x41, 1, 2, 0, leave, kNoLimit), -4) << "no device any more";
    EXPECT_THAT(Camsim::tell({"state", camsim.serial()}), testing::HasSubstr("v3.3.0.1_build1"));
}

TEST(RemovableDisk, CameraComesBackWhenItsDiskIsEjected) {
    ScratchPc pc;
    Camsim camsim;
    Camsim::tell({"set", camsim.serial(), "clock=20"});
    EXPECT_FALSE(disks::diskNumber('E'));
    switchMode(4);
    ASSERT_TRUE(eventually([] { return disks::diskNumber('E').has_value(); }));
    EXPECT_TRUE(std::filesystem::exists(pc.pc() / "disks/E/LOG"));
    const disks::DeviceNode disk = disks::nodeOfDisk(*disks::diskNumber('E'));
    // The disk's parent is what gets ejected, as it is the removable device.
    const disks::DeviceNode device = disks::parent(disk);
    EXPECT_NE(disk, 0u);
    EXPECT_TRUE(disks::isRemovable(device));
    std::string veto;
    EXPECT_TRUE(disks::eject(device, veto));
    EXPECT_EQ(veto, "");
    EXPECT_TRUE(eventually(hasCamera));
    EXPECT_FALSE(disks::diskNumber('E'));
}
