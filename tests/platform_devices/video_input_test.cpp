/*
 * Reads and writes the controls of a simulated camera through VideoInput and checks its results,
 * time-outs and lengths. Most tests open the first camera and then tell Camsim to hang, fail or
 * change a length, so that the handle already open meets the new behaviour. Further tests cover
 * registered virtual cameras and several writers at once. ScratchPc comes before Camsim in each
 * test that uses both, so the simulated camera ends first.
 */
#include "platform/devices/video_input.h"

#include <chrono>
#include <thread>

#include <gmock/gmock.h>

#include "platform/devices/video_stream.h"
#include "support/camsim.h"
#include "support/scratch_pc.h"

using namespace platform;
using namespace std::chrono_literals;

namespace {

// The unit's controls are told apart by their id; the power line setting belongs to a standard set
// and needs no node.
constexpr Guid kUnitA = guid("{FAF1672D-B71B-4793-8C91-7B1C9B7F95F8}");
constexpr PropertyAddress kExposureCompensation{.set = kUnitA, .id = 9, .node = 1};
constexpr PropertyAddress kDeviceInfo{.set = kUnitA, .id = 3, .node = 1};
constexpr PropertyAddress kPowerLine{.set = guid("{C6E13360-30AC-11D0-A18C-00A0C9118956}"), .id = 13};

// Gives null and does not fail the test itself, so a test can also expect that there is no camera.
std::shared_ptr<VideoInput> openFirst() {
    std::vector<VideoInputEntry> inputs;
    std::shared_ptr<VideoInput> camera;
    if (listVideoInputs(inputs) >= 0) VideoInput::open(inputs[0], camera);
    return camera;
}

}  // namespace

TEST(VideoInput, ReadsWhatFitsAndTellsTheWholeLength) {
    ScratchPc pc;
    Camsim camsim;
    const auto camera = openFirst();
    ASSERT_TRUE(camera);
    Camsim::tell({"set", camsim.serial(), "length.A3=600"});
    std::array<std::byte, 100> room;
    std::size_t returned = 0;
    // Without any room the call just asks for the length, and kMoreData is the expected result,
    // not a failure.
    EXPECT_EQ(camera->getProperty(kDeviceInfo, {}, returned), device_result::kMoreData);
    EXPECT_EQ(returned, 600u);
    // Cleared so that the 600 of the first call cannot pass for the answer of the second.
    returned = 0;
    // The 600 bytes are cut to the room for 100, which still counts as success; the length told is
    // the whole one, not the 100.
    EXPECT_EQ(camera->getProperty(kDeviceInfo, room, returned), device_result::kOk);
    EXPECT_EQ(returned, 600u);
    // The identity starts at byte 33, and eight characters stand before its first hyphen.
    EXPECT_EQ(std::to_integer<char>(room[33 + 8]), '-');  // The identity's first hyphen.
}

TEST(VideoInput, ListsARegisteredVirtualCamera) {
    ScratchPc pc;
    pc.write("pc/filters.json", R"({
        "{B6FB98A8-05A4-49DC-99E4-11905FD7E26F}": {"name": "KORVEL Virtual Camera", "isVideoInput": true},
        "{C6FB98A8-05A4-49DC-99E4-11905FD7E26F}": {"name": "Another maker's camera", "isVideoInput": true},
        "{D6FB98A8-05A4-49DC-99E4-11905FD7E26F}": {"name": "A camera whose program was deleted",
                                                   "library": "/gone/filter.dll", "isVideoInput": true}})");
    std::vector<VideoInputEntry> inputs;
    EXPECT_EQ(listVideoInputs(inputs), device_result::kOk);
    // Three are registered, but the one whose library is missing is left out.
    ASSERT_EQ(inputs.size(), 2u);
    EXPECT_EQ(inputs[0].friendlyName, "KORVEL Virtual Camera");
    // The picture of another maker's camera is nothing for these programs.
    const auto devices = listVideoStreamDevices();
    ASSERT_EQ(devices.size(), 1u);
    EXPECT_EQ(devices[0].name, "KORVEL Virtual Camera");
    std::shared_ptr<VideoInput> input;
    // Being listed is not enough: a virtual camera has no controls to open, so the result is
    // negative.
    EXPECT_LT(VideoInput::open(inputs[0], input), 0);
}

TEST(VideoInput, SilentCameraIsAFailureInTime) {
    ScratchPc pc;
    Camsim camsim;
    const auto camera = openFirst();
    ASSERT_TRUE(camera);
    Camsim::tell({"set", camsim.serial(), "hang.A9=1"});
    std::size_t returned = 0;
    const auto begin = std::chrono::steady_clock::now();
    EXPECT_EQ(camera->getProperty(kExposureCompensation, {}, returned), device_result::kTimedOut);
    // The lower bound makes sure that a camera which is merely slow gets some time to answer.
    EXPECT_GE(std::chrono::steady_clock::now() - begin, 300ms);
    // Its other controls answer, and it does too when it has come to itself.
    EXPECT_EQ(camera->getProperty(kDeviceInfo, {}, returned), device_result::kMoreData);
    // A silent control must not block the others on the same handle.
    EXPECT_EQ(returned, 255u);
    // The control answers reads again but refuses writes, which has to show as kFailed and not as
    // another time-out.
    Camsim::tell({"set", camsim.serial(), "hang.A9=0", "fail.A9=1"});
    EXPECT_EQ(camera->getProperty(kExposureCompensation, {}, returned), device_result::kMoreData);
    std::array<std::byte, 2> value{};
    EXPECT_EQ(camera->setProperty(kExposureCompensation, value), device_result::kFailed);
    camsim.end(SIGKILL);
    // The handle outlives its camera, and using it must end in a failure.
    EXPECT_LT(camera->getProperty(kDeviceInfo, {}, returned), 0);
    EXPECT_FALSE(openFirst());
}

TEST(VideoInput, HasTheStandardControls) {
    ScratchPc pc;
    Camsim camsim;
    const auto camera = openFirst();
    ASSERT_TRUE(camera);
    ControlRange range;
    EXPECT_EQ(camera->range(CameraControl::Exposure, range), device_result::kOk);
    EXPECT_EQ(std::tuple(range.min, range.max, range.capabilities), std::tuple(-13, 0, 3));
    std::int32_t value = 0;
    std::int32_t flags = 0;
    EXPECT_EQ(camera->set(VideoProcessing::WhiteBalance, 6500, kControlManual), device_result::kOk);
    // The 0 comes with the automatic mode and must not replace the 6500 set by hand, which is read
    // back below.
    EXPECT_EQ(camera->set(VideoProcessing::WhiteBalance, 0, kControlAutomatic), device_result::kOk);
    EXPECT_EQ(camera->get(VideoProcessing::WhiteBalance, value, flags), device_result::kOk);
    EXPECT_EQ(std::tuple(value, flags), std::tuple(6500, kControlAutomatic));
    Camsim::tell({"set", camsim.serial(), "fail.iris=1"});
    EXPECT_LT(camera->set(CameraControl::Iris, 0, kControlAutomatic), 0);

    std::array<std::byte, 40> powerLine{};
    // The setting's value lies at byte 24 of the 40.
    powerLine[24] = std::byte{2};
    EXPECT_EQ(camera->setProperty(kPowerLine, powerLine), device_result::kOk);
    std::size_t returned = 0;
    // Filled with another number, so the 2 found afterwards must come from the camera and not from
    // what was written.
    powerLine.fill(std::byte{9});
    EXPECT_EQ(camera->getProperty(kPowerLine, powerLine, returned), device_result::kOk);
    EXPECT_EQ(std::to_integer<int>(powerLine[24]), 2);

    std::vector<VideoPin> pins;
    EXPECT_EQ(camera->pins(pins), device_result::kOk);
    ASSERT_EQ(pins.size(), 2u);
    ASSERT_TRUE(pins[0].capabilities);
    EXPECT_EQ(pins[0].capabilities->size(), 3u);
    // The interval counts units of 100 ns: 10000000 / 60 is 166666 when cut, so this is 60
    // pictures a second.
    EXPECT_EQ((*pins[0].capabilities)[1].minFrameInterval, 166666);
}

TEST(VideoInput, ServesManyProgramsWithoutLosingAWrite) {
    ScratchPc pc;
    Camsim camsim;
    constexpr int kWriters = 4;
    constexpr int kWrites = 500;
    std::vector<std::thread> writers;
    for (int writer = 0; writer < kWriters; ++writer) {
        writers.emplace_back([writer] {
            // Each writer opens the camera for itself, as separate programs would.
            const auto camera = openFirst();
            for (int i = 0; i < kWrites; ++i) {
                // The count is cut to one byte, so it starts again at 0 after 255; the test relies
                // on the number of writes and not on their values.
                const std::array value{static_cast<std::byte>(writer), static_cast<std::byte>(i)};
                EXPECT_EQ(camera->setProperty(kExposureCompensation, value), device_result::kOk);
            }
        });
    }
    for (std::thread& writer : writers)
        writer.join();
    // Read after all writers have been joined, so the record is complete: 4 times 500 makes 2000
    // lines.
    const std::string commands = Camsim::tell({"commands", camsim.serial()});
    EXPECT_EQ(std::ranges::count(commands, '\n'), kWriters * kWrites);
    // A line is 8 characters long with its end, so 16000 in all. Lines that were torn or run
    // together would give another size even if their number were right.
    EXPECT_EQ(commands.size(), kWriters * kWrites * std::string("A9 0000\n").size());
}
