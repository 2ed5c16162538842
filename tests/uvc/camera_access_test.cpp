/*
 * Checks how the two camera handles behave against a simulated camera whose faults are switched on
 * and off by messages from the test. Each test sets up a state, such as unplugged, silent or with
 * controls of unusual length, calls the handles and then looks at the results or at the
 * simulator's own log of commands. Video and sound arrive on their own time, so those tests wait
 * for the first data before they stop.
 */
#include <cstring>
#include <filesystem>
#include <fstream>
#include <sstream>
#include <thread>

#include "camera_test.h"

namespace {

using testing::ElementsAre;
using testing::SizeIs;

class CameraAccess : public CameraTest {};

TEST_F(CameraAccess, WorksAgainAfterItWasPluggedInAgain) {
    std::int32_t iso = 0;
    std::int32_t zoom = 0;
    ASSERT_TRUE(extend_.SetIso(400));
    ASSERT_TRUE(standard_.SetZoom(150));

    // Whichever handle meets the failure, both find the camera again.
    for (const bool standardFails : {false, true}) {
        // The first pass lets the extend handle run into the missing camera, the second pass the
        // standard one. Two failing calls in a row show that a failed attempt to reconnect doesn't
        // spoil the next one. After the plug is back, the very first call of both handles has to
        // work.
        tell("unplug");
        for (int i = 0; i < 2; ++i) {
            EXPECT_FALSE(standardFails ? standard_.GetZoom(zoom) : extend_.GetIso(iso));
        }
        tell("plug");
        EXPECT_TRUE(extend_.GetIso(iso));
        EXPECT_TRUE(standard_.GetZoom(zoom));
        EXPECT_EQ(iso, 400);
    }
}

TEST_F(CameraAccess, SilentOrRefusingCameraIsAFailure) {
    std::string serial = "before";
    // A12 carries the serial number and A25 the ISO value, so one call meets silence and the other
    // a refusal. The failed read must leave the caller's string as it was.
    tell("set", {"hang.A12=1", "fail.A25=1"});
    EXPECT_FALSE(extend_.GetSerialNumber(serial));
    EXPECT_EQ(serial, "before");
    EXPECT_FALSE(extend_.SetIso(200));
    tell("set", {"hang.A12=0", "fail.A25=0"});
    EXPECT_TRUE(extend_.GetSerialNumber(serial));
    EXPECT_EQ(serial, cameras_.serial());
    EXPECT_TRUE(extend_.SetIso(200));
}

TEST_F(CameraAccess, ControlsOfOddLength) {
    std::string text;
    tell("set", {"length.A13=300"});
    // The control is 300 bytes long, but the text that comes back has just the 64 letters: the
    // padding behind them isn't part of it.
    EXPECT_TRUE(extend_.SetDeviceStringA13(std::string(64, 'x')));
    EXPECT_TRUE(extend_.GetDeviceStringA13(text));
    EXPECT_EQ(text, std::string(64, 'x'));
    tell("set", {"length.A23=600"});
    EXPECT_FALSE(extend_.GetDeviceStringA23(text));
}

TEST_F(CameraAccess, ManySendersLoseNothing) {
    // Handles of their own, as two programs have them.
    constexpr int kEach = 300;
    const auto send = [this](int direction) {
        uvc::UVCCameraExtendZeruzezera extend(info_);
        uvc::UVCCameraZeruzezera standard(info_);
        for (int i = 0; i < kEach; ++i) {
            // Direction is the first byte on the wire and pan the second, so i % 100 == 10 gives
            // ff0a0001 in one thread and 010a0001 in the other.
            EXPECT_TRUE(extend.SetPanTiltSpeed({i % 100, direction}, {1, 0}));
            EXPECT_TRUE(standard.SetZoom(100 + i));
        }
    };
    std::thread other(send, 255);
    send(1);
    other.join();

    // The two threads interleave in no fixed order, so the lines are counted instead of compared
    // in sequence.
    std::multiset<std::string> received;
    std::istringstream commands(tell("commands"));
    for (std::string line; std::getline(commands, line);)
        received.insert(line);
    EXPECT_EQ(received.size(), 4 * kEach);
    // Among 300 rounds, i % 100 is 10 three times: at 10, 110 and 210. The last zoom, 100 + 299 =
    // 399, comes once from each thread.
    EXPECT_EQ(received.count("A22 ff0a0001"), kEach / 100);
    EXPECT_EQ(received.count("A22 010a0001"), kEach / 100);
    EXPECT_EQ(received.count("zoom 399"), 2);
}

TEST_F(CameraAccess, FormatsBySizeAndRate) {
    std::vector<uvc::UVCMediaFormat> formats;
    ASSERT_TRUE(standard_.GetMediaFormatList(formats));
    std::vector<std::string> texts;
    for (const auto& format : formats) {
        texts.push_back(std::to_string(format.width) + "x" + std::to_string(format.height) + "@" +
                        std::to_string(format.fps));
    }
    EXPECT_THAT(texts, ElementsAre("3840x2160@24", "3840x2160@30", "1920x1080@24", "1920x1080@60",
                                   "1280x720@24", "1280x720@60"));
    tell("set", {"one_format=1"});
    // The vector still holds six formats here, so a size of 1 shows that the call replaces the
    // content instead of adding to it.
    ASSERT_TRUE(standard_.GetMediaFormatList(formats));
    EXPECT_THAT(formats, SizeIs(1));
}

TEST_F(CameraAccess, EventRecordsArriveWhole) {
    const std::string event = "{\"event\":\"" + std::string(600, 'e') + "\"}";
    tell("set", {"event=" + event});
    std::vector<std::string> records;
    EXPECT_TRUE(extend_.TransferCameraData(records));
    EXPECT_THAT(records, ElementsAre(event));
    EXPECT_TRUE(extend_.TransferCameraData(records));
    EXPECT_THAT(records, SizeIs(1));
}

TEST_F(CameraAccess, PresetsAndTemplatesAreKept) {
    ASSERT_TRUE(
        extend_.SetPresetInfo({.index = 2, .mode = 6, .operation = true, .name = "Desk", .yaw = -300}));
    uvc::UVCPresetInfo preset{.index = 2};
    ASSERT_TRUE(extend_.GetPresetInfo(preset));
    EXPECT_TRUE(preset.operation);
    EXPECT_EQ(preset.name, "Desk");
    EXPECT_EQ(preset.yaw, -300);
    // The same object is used again, with operation still true from slot 2; reading the unused
    // slot 3 has to overwrite it.
    preset.index = 3;
    ASSERT_TRUE(extend_.GetPresetInfo(preset));
    EXPECT_FALSE(preset.operation);

    ASSERT_TRUE(extend_.SetImageTemplate(4, "Warm"));
    ASSERT_TRUE(extend_.SetImageTemplateInfo(4, 1));
    std::string name;
    EXPECT_TRUE(extend_.GetImageTemplate(4, name));
    EXPECT_EQ(name, "Warm");
}

TEST(Cameras, AFailureOfOneLeavesTheOtherAlone) {
    ScratchPc pc;
    Camsim cameras({"--camera", "4c05", "--camera", "4c05", "--camera", "4c02"});
    std::vector<uvc::UVCCameraInfo> list;
    bool hasVirtual = false;
    ASSERT_EQ(uvc::GetCameraList(list, hasVirtual), 0);
    EXPECT_FALSE(hasVirtual);
    // Three cameras are plugged in, but the 4c02 isn't listed. The two others share a friendly
    // name, so a handle has to find its camera by something else.
    ASSERT_EQ(list.size(), 2);
    EXPECT_EQ(list[0].friendly_name, list[1].friendly_name);

    uvc::UVCCameraExtendZeruzezera first(list[0]);
    uvc::UVCCameraExtendZeruzezera second(list[1]);
    std::string serial;
    EXPECT_TRUE(second.GetSerialNumber(serial));
    EXPECT_EQ(serial, cameras.serial(1));
    cameras.tell({"unplug", cameras.serial(0)});
    EXPECT_FALSE(first.GetSerialNumber(serial));
    EXPECT_TRUE(second.GetSerialNumber(serial));
    EXPECT_EQ(serial, cameras.serial(1));
}

TEST_F(CameraAccess, SamplesWithoutThePreviewer) {
    std::atomic<int> samples = 0;
    std::atomic<bool> isJpeg = false;
    ASSERT_TRUE(extend_.StartVideoCapture([&](std::span<const std::byte> sample) {
        // The flag is set before the counter rises, so it is valid as soon as the waiting test
        // wakes. FF D8 are the first two bytes of a JPEG image.
        isJpeg = sample.size() > 2 && sample[0] == std::byte{0xFF} && sample[1] == std::byte{0xD8};
        ++samples;
        samples.notify_all();
    }));
    samples.wait(0);
    EXPECT_TRUE(extend_.StopVideoCapture());
    EXPECT_TRUE(isJpeg);
    EXPECT_FALSE(extend_.StopVideoCapture());
}

TEST_F(CameraAccess, RecordsWholeSecondsOfItsMicrophone) {
    const std::string file = pc_.folder() / "sound";
    EXPECT_FALSE(extend_.StartAudioRecord(pc_.folder() / "none/sound"));
    ASSERT_TRUE(extend_.StartAudioRecord(file));
    std::error_code error;
    // Waits while the file is still empty, for at most 600 × 50 ms = 30 s.
    for (int i = 0; i < 600 && std::filesystem::file_size(file, error) == 0; ++i) {
        std::this_thread::sleep_for(std::chrono::milliseconds(50));
    }
    EXPECT_TRUE(extend_.StopAudioRecord());

    std::ifstream stream(file, std::ios::binary);
    const std::string sound{std::istreambuf_iterator<char>(stream), {}};
    ASSERT_GT(sound.size(), 0);
    // A second is 96000 bytes, or 48000 values of 16 bits. An empty file would pass this check
    // too, hence the one before it.
    EXPECT_EQ(sound.size() % 96000, 0);
    int loudest = 0;  // There is a beep each second.
    for (std::size_t i = 0; i < sound.size(); i += 2) {
        std::int16_t sample = 0;
        std::memcpy(&sample, &sound[i], sizeof sample);
        loudest = std::max<int>(loudest, sample);
    }
    EXPECT_GT(loudest, 3000);

    tell("unplug");
    EXPECT_FALSE(extend_.StartAudioRecord(file));
}

}  // namespace
