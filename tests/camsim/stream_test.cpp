/*
 * Receives the simulated camera's JPEG stream as a program would, and checks its sizes, numbering,
 * timing and ownership, and that the picture follows the settings and scenes. A Receiver
 * configures its stream when it is made; the test then calls connect, start, one of the waits and
 * stop. Callbacks store the frames or the loss under a mutex and wake the waits. The tests read
 * the stored frames after stop, when the callbacks no longer add to them. shoot does all this for
 * a single picture, and decode and colourAt turn it into numbers to compare.
 */
#include <atomic>
#include <chrono>
#include <cmath>
#include <condition_variable>
#include <cstdlib>
#include <future>
#include <mutex>
#include <optional>
#include <thread>

#include <gmock/gmock.h>
#include <turbojpeg.h>

#include "camsim/frame_code.h"
#include "camsim/unit_access.h"
#include "platform/devices/video_stream.h"
#include "platform/simulated/devices/camera_microphone.h"
#include "platform/system/simulated_pc.h"
#include "support/camsim.h"
#include "support/eventually.h"
#include "support/scratch_pc.h"

using namespace platform;
using namespace std::chrono_literals;

namespace {

// A decoded picture's brightness, one byte a pixel, in rows without padding. subsampling stays -1
// until decode reads one of the TJSAMP values from the header.
struct Gray {
    int width = 0;
    int height = 0;
    int subsampling = -1;
    std::vector<std::uint8_t> pixels;

    // Without pixels this is 0 / 0, not a number, and comparisons such as EXPECT_LT with it fail.
    double mean() const {
        double sum = 0;
        for (const std::uint8_t pixel : pixels)
            sum += pixel;
        return sum / static_cast<double>(pixels.size());
    }
};

Gray decode(std::span<const std::byte> jpeg) {
    Gray picture;
    const tjhandle decoder = tjInitDecompress();
    const auto* data = reinterpret_cast<const unsigned char*>(jpeg.data());
    int space = 0;
    // The header comes first, because the buffer is sized by the width and height in it.
    tjDecompressHeader3(decoder, data, jpeg.size(), &picture.width, &picture.height, &picture.subsampling,
                        &space);
    picture.pixels.resize(static_cast<std::size_t>(picture.width) * picture.height);
    // The row length given is the width, so pixel x of row y is at y * width + x. The tests and
    // frame_code::read count on that.
    EXPECT_EQ(tjDecompress2(decoder, data, jpeg.size(), picture.pixels.data(), picture.width, 0,
                            picture.height, TJPF_GRAY, 0),
              0)
        << tjGetErrorStr2(decoder);
    tjDestroy(decoder);
    return picture;
}

/// Streams from the first camera and keeps what comes.
class Receiver {
public:
    explicit Receiver(int width = 1280, int height = 720, std::int64_t interval = 333333) {
        const auto devices = listVideoStreamDevices();
        // Without a camera configured stays false and the stream is left as created, which a test
        // can assert.
        if (devices.empty()) return;
        config = {.name = devices[0].name,
                  .path = devices[0].path,
                  .width = width,
                  .height = height,
                  .frameInterval = interval};
        // The requested size need not be offered: configure puts the size it chose into config, as
        // when 800 x 400 becomes 640 x 360.
        configured = stream->configure(
            config,
            [this](std::span<const std::byte> data, std::int64_t start, std::int64_t) {
                // Frames arrive while the test waits, so both lists grow under one lock. times[i]
                // thus belongs to jpegs[i].
                const std::lock_guard lock(mutex_);
                jpegs.emplace_back(data.begin(), data.end());
                times.push_back(start);
                changed_.notify_all();
            },
            [this] {
                const std::lock_guard lock(mutex_);
                lost = true;
                changed_.notify_all();
            });
    }
    // Counts from the beginning of the stream, not from the call: for 3 new frames pass count() +
    // 3. Gives false after 60 seconds.
    bool waitForFrames(std::size_t count) {
        std::unique_lock lock(mutex_);
        return changed_.wait_for(lock, 60s, [&] { return jpegs.size() >= count; });
    }
    // For a running stream, where reading jpegs without the lock would race with the callback.
    std::size_t count() {
        const std::lock_guard lock(mutex_);
        return jpegs.size();
    }
    bool waitForLoss() {
        std::unique_lock lock(mutex_);
        return changed_.wait_for(lock, 60s, [&] { return lost; });
    }

    VideoStreamConfig config;
    bool configured = false;
    // The compressed frames in the order they came, copied out of the callback's span.
    std::vector<std::vector<std::byte>> jpegs;
    std::vector<std::int64_t> times;
    bool lost = false;

private:
    std::mutex mutex_;
    std::condition_variable changed_;

public:
    // The callbacks use the mutex, the condition and the lists. Members are destroyed in reverse
    // order, so these still exist while the stream shuts down.
    std::unique_ptr<VideoStream> stream = VideoStream::create();  ///< Last, so that it ends first.
};

/// Changes the camera, and takes a picture when the lens has come to rest.
std::vector<std::byte> shoot(const Camsim& camsim, std::vector<std::string> changes, int width = 1280,
                             int height = 720) {
    // Puts the command and the serial number in front, so a caller lists just its settings. They
    // stay in force for later shots, so a test has to set them back itself.
    changes.insert(changes.begin(), {"set", camsim.serial()});
    Camsim::tell(changes);
    // Asks again and again until nothing moves, without a limit of time.
    while (Camsim::tell({"state", camsim.serial()}).find("\"moving\": true") != std::string::npos) {
    }
    Receiver receiver(width, height);
    EXPECT_TRUE(receiver.stream->connect());
    EXPECT_EQ(receiver.stream->start(), VideoStreamStart::Success);
    EXPECT_TRUE(receiver.waitForFrames(2));
    receiver.stream->stop();
    // With at least two frames received, this is the second or a later one.
    return receiver.jpegs.back();
}

struct Colour {
    int red = 0;
    int green = 0;
    int blue = 0;
};

/// At a place of a picture of 1280 by 720.
Colour colourAt(std::span<const std::byte> jpeg, std::size_t x, std::size_t y) {
    std::vector<unsigned char> pixels(1280 * 720 * 3);
    const tjhandle decoder = tjInitDecompress();
    tjDecompress2(decoder, reinterpret_cast<const unsigned char*>(jpeg.data()), jpeg.size(), pixels.data(),
                  1280, 0, 720, TJPF_RGB, 0);
    tjDestroy(decoder);
    // Three bytes a pixel: 640, 360 is at (360 * 1280 + 640) * 3 = 1384320.
    const std::size_t at = (y * 1280 + x) * 3;
    return {pixels[at], pixels[at + 1], pixels[at + 2]};
}

}  // namespace

TEST(CamsimStream, SendsNumberedPicturesWithAFlashInTimeWithTheBeep) {
    ScratchPc pc;
    Camsim camsim;
    Receiver receiver;
    ASSERT_TRUE(receiver.configured && receiver.stream->connect());
    const auto microphones = simulated::listCameraMicrophones();
    ASSERT_EQ(microphones.size(), 1u);
    EXPECT_EQ(microphones[0].name, "Microphone (Korvel Ostrel 2 Pro)");
    auto microphone = simulated::CameraMicrophone::open(microphones[0].id, 2);
    ASSERT_TRUE(microphone);
    ASSERT_EQ(receiver.stream->start(), VideoStreamStart::Success);
    ASSERT_TRUE(receiver.waitForFrames(40));
    receiver.stream->stop();

    std::optional<std::uint32_t> last;
    int flashes = 0;
    for (std::size_t i = 0; i < receiver.jpegs.size(); ++i) {
        const Gray picture = decode(receiver.jpegs[i]);
        EXPECT_EQ(std::tuple(picture.width, picture.height, picture.subsampling),
                  std::tuple(1280, 720, TJSAMP_420));
        const auto code =
            frame_code::read(picture.pixels.data(), picture.width, picture.width, picture.height);
        ASSERT_TRUE(code) << "picture " << i;
        if (last) {
            // Numbers have to rise, but may skip, so a dropped frame is no failure.
            EXPECT_GT(code->number, *last);
        }
        last = code->number;
        // Whether a frame flashes must follow from its own time stamp by the same rule the beep is
        // checked with below; that ties picture and sound together.
        EXPECT_EQ(code->flash, frame_code::flashes(receiver.times[i]));
        flashes += code->flash;
    }
    // Without this, a stream in which nothing ever flashes could pass the comparison above.
    EXPECT_GE(flashes, 1);

    std::vector<std::int16_t> samples;
    std::int64_t time = 0;
    for (int packet = 0; packet < 100; ++packet) {
        ASSERT_EQ(microphone->read(samples, time, 5000), simulated::CameraMicrophone::Read::Samples);
        ASSERT_EQ(samples.size(), 960u);
        // A packet has to be loud exactly when its time is one of a flash; 10000 of at most 32767
        // divides beep from silence.
        EXPECT_EQ(std::ranges::max(samples) > 10000, frame_code::flashes(time));
    }
}

TEST(CamsimStream, HasOneHolderAndTellsOfItsLoss) {
    ScratchPc pc;
    Camsim camsim;
    Receiver first;
    Receiver second;
    // Connecting does not claim the camera, so both succeed. It is start that takes it.
    ASSERT_TRUE(first.stream->connect() && second.stream->connect());
    ASSERT_EQ(first.stream->start(), VideoStreamStart::Success);
    EXPECT_EQ(second.stream->start(), VideoStreamStart::InUse);
    ASSERT_TRUE(first.waitForFrames(1));
    first.stream->stop();
    ASSERT_EQ(second.stream->start(), VideoStreamStart::Success);  // At once: the first one has let go.

    Camsim::tell({"unplug", camsim.serial()});
    EXPECT_TRUE(second.waitForLoss());
    second.stream->stop();
    EXPECT_FALSE(second.stream->connect());
    Camsim::tell({"plug", camsim.serial()});
    // Busy makes the camera seem held by someone else: connect still works, but start reports
    // InUse until it is freed.
    Camsim::tell({"busy", camsim.serial()});
    ASSERT_TRUE(second.stream->connect());
    EXPECT_EQ(second.stream->start(), VideoStreamStart::InUse);
    Camsim::tell({"free", camsim.serial()});
    EXPECT_EQ(second.stream->start(), VideoStreamStart::Success);
}

TEST(CamsimStream, HasAllSizesAndChoosesTheNearest) {
    ScratchPc pc;
    Camsim camsim;
    Camsim::tell({"set", camsim.serial(), "A27=2020"});  // Vertical pictures and low resolution.
    // Wanted size, then the size expected. Just 800 x 400 is not offered, and gets 640 x 360; the
    // last three are upright.
    const std::tuple<int, int, int, int> cases[] = {
        {3840, 2160, 3840, 2160}, {1920, 1080, 1920, 1080}, {640, 360, 640, 360},  {800, 400, 640, 360},
        {2176, 3840, 2176, 3840}, {1088, 1920, 1088, 1920}, {736, 1280, 736, 1280}};
    for (const auto& [width, height, gotWidth, gotHeight] : cases) {
        SCOPED_TRACE(width);
        Receiver receiver(width, height);
        EXPECT_EQ(std::tuple(receiver.config.width, receiver.config.height), std::tuple(gotWidth, gotHeight));
        ASSERT_TRUE(receiver.stream->connect());
        ASSERT_EQ(receiver.stream->start(), VideoStreamStart::Success);
        ASSERT_TRUE(receiver.waitForFrames(2));
        receiver.stream->stop();
        const Gray picture = decode(receiver.jpegs[1]);
        EXPECT_EQ(std::tuple(picture.width, picture.height), std::tuple(gotWidth, gotHeight));
        // The number in the picture has to stay readable at each size, the smallest and the
        // upright ones included.
        EXPECT_TRUE(frame_code::read(picture.pixels.data(), picture.width, picture.width, picture.height));
    }
}

TEST(CamsimStream, ChangesItsSizeInMidStream) {
    ScratchPc pc;
    Camsim camsim;
    Receiver receiver(1920, 1080);
    ASSERT_TRUE(receiver.stream->connect());
    ASSERT_EQ(receiver.stream->start(), VideoStreamStart::Success);
    ASSERT_TRUE(receiver.waitForFrames(2));
    Camsim::tell({"set", camsim.serial(), "size=1088x1920"});
    // Counted from what has already come, so that three more frames arrive after the change.
    // Frames of the old size may still be among them, so just the first and the last are looked
    // at.
    ASSERT_TRUE(receiver.waitForFrames(receiver.count() + 3));
    receiver.stream->stop();
    EXPECT_EQ(decode(receiver.jpegs.front()).width, 1920);
    EXPECT_EQ(decode(receiver.jpegs.back()).width, 1088);
}

TEST(CamsimStream, ShowsAWindowOnTheRoomThatFollowsTheLens) {
    ScratchPc pc;
    Camsim camsim;
    const auto look = [&](const std::vector<std::string>& changes) { return decode(shoot(camsim, changes)); };
    // Along the middle line, a place seen at an angle is seen 10 degrees further left after a turn to the
    // right.
    constexpr double kHalfWidth = 0.66566;  // Tangent of half of 67.3 degrees
    // Mean difference in brightness along the middle row. columnInB tells where a column of a
    // should be found in b, and columns that fall outside b are left out.
    const auto difference = [&](const Gray& a, const Gray& b, auto columnInB) {
        double sum = 0;
        int count = 0;
        for (int x = 0; x < a.width; ++x) {
            const int other = static_cast<int>(columnInB(x));
            if (other < 0 || other >= b.width) continue;
            const std::size_t line = static_cast<std::size_t>(a.height) / 2 * a.width;
            sum += std::abs(a.pixels[line + x] - b.pixels[line + other]);
            ++count;
        }
        // More than half of the columns must have been compared, or a small mean would say little.
        EXPECT_GT(count, a.width / 2);
        return sum / count;
    };
    const Gray ahead = look({"pan=0"});
    const Gray turned = look({"pan=10"});
    const auto afterTurn = [&](int x) {
        // The column becomes a place from -1 to 1, then an angle. Turned by 10 degrees, the middle
        // column goes to (1 - 0.1763 / 0.6657) * 640, or about column 470.
        const double angle = std::atan((x + 0.5 - ahead.width / 2.0) / (ahead.width / 2.0) * kHalfWidth);
        return (std::tan(angle - 10 * 3.14159265 / 180) / kHalfWidth + 1) * ahead.width / 2;
    };
    EXPECT_LT(difference(ahead, turned, afterTurn), 5);
    // The counter-check: compared column by column without the shift, the pictures must differ, so
    // the room is not too even to show a turn.
    EXPECT_GT(difference(ahead, turned, [](int x) { return x; }), 15);
    // Turns back to 0 first, as the last shot left the camera at 10.
    const Gray mirrored = look({"pan=0", "A27=0800"});
    EXPECT_LT(difference(ahead, mirrored, [&](int x) { return ahead.width - 1 - x; }), 5);
    EXPECT_LT(look({"privacy=1"}).mean(), 5);
}

TEST(CamsimStream, SendsTheSamePictureWithMoreColourWhenAsked) {
    ScratchPc pc;
    Camsim camsim;
    const Gray usual = decode(shoot(camsim, {"chroma=420"}, 1920, 1080));
    const Gray richer = decode(shoot(camsim, {"chroma=422"}, 1920, 1080));
    EXPECT_EQ(std::tuple(richer.width, richer.height, richer.subsampling),
              std::tuple(1920, 1080, TJSAMP_422));
    // Finer colour must leave the brightness alone, within half a level on average.
    EXPECT_NEAR(richer.mean(), usual.mean(), 0.5);
    // Shot again at 1280 x 720, the size colourAt works with.
    const Colour shirt = colourAt(shoot(camsim, {"chroma=422"}), 490, 600);
    EXPECT_GT(shirt.red, shirt.blue + 60);
}

TEST(CamsimStream, FollowsThePictureSettings) {
    ScratchPc pc;
    Camsim camsim;
    // The same spot on the person's shirt for each setting, so that two results can be compared
    // directly.
    const auto shirt = [&](const std::vector<std::string>& changes) {
        return colourAt(shoot(camsim, changes), 490, 600);
    };
    const Colour usual = shirt({"brightness=50"});
    EXPECT_GT(shirt({"brightness=70"}).green, usual.green + 20);
    // Sets brightness back to its usual 50, so that saturation alone differs from the first shot;
    // the next shots undo their forerunner in the same way.
    const Colour grey = shirt({"brightness=50", "saturation=0"});
    EXPECT_NEAR(grey.red, grey.blue, 3);
    EXPECT_GT(shirt({"saturation=50", "white_balance=2500"}).blue, usual.blue + 8);
    // 38ff is 0xff38, or -200, and counts as two stops: 100 for each.
    EXPECT_LT(shirt({"white_balance=5000", "A9=38ff"}).green, usual.green - 40) << "two stops darker";
    // c800 is 200, the ISO value of the message.
    EXPECT_GT(shirt({"A30=01", "A25=c800"}).green, usual.green + 25) << "ISO 200 without compensation";
    const UnitAccess units;
    for (const std::string page : {"0001", "7e01", "fc01"})
        units.set("A16", page);  // A curve that stays at 0.
    EXPECT_LT(decode(shoot(camsim, {"A30=02"})).mean(), 5);
}

TEST(CamsimStream, GoesOnWhileItsNextSceneIsRead) {
    const ScratchPc pc;
    pc.write("white.pgm", "P5 2 2 255\n\xff\xff\xff\xff");
    // It waits before it reads a whole picture.
    pc.write("ffmpeg", R"(#!/bin/sh
here=${0%/*}
case "$*" in *'-frames:v 1 '*) touch "$here/asked"; until test -e "$here/go"; do sleep 0.01; done; esac
PATH=${PATH#*:} exec ffmpeg "$@"
)");
    // The script has to be executable to be found through PATH. It leaves the file asked behind
    // and waits for go, then takes its own folder off PATH and so runs the real ffmpeg.
    std::filesystem::permissions(pc.folder() / "ffmpeg", std::filesystem::perms::owner_all);
    // Copied into a string, because setenv may invalidate what getenv points to. The copy also
    // restores PATH at the end.
    const std::string path = std::getenv("PATH");
    // Has to happen before Camsim starts, as a process gets its environment at its start.
    setenv("PATH", (pc.folder().string() + ':' + path).c_str(), 1);
    const Camsim camsim;
    Receiver receiver;
    ASSERT_TRUE(receiver.stream->connect());
    ASSERT_EQ(receiver.stream->start(), VideoStreamStart::Success);
    // On a thread of its own, since tell may not return before the scene is read, and this thread
    // must go on to count frames and write go.
    const auto changing = std::async(std::launch::async, [&] {
        Camsim::tell({"set", camsim.serial(), "scene=" + (pc.folder() / "white.pgm").string()});
    });
    EXPECT_TRUE(eventually([&] { return std::filesystem::exists(pc.folder() / "asked"); }));
    // ffmpeg is still held back here, so ten more frames show that the stream does not wait for
    // it.
    EXPECT_TRUE(receiver.waitForFrames(receiver.count() + 10));
    // Must come before the wait, which could otherwise last for ever.
    pc.write("go", "");
    changing.wait();
    EXPECT_TRUE(receiver.waitForFrames(receiver.count() + 3));
    receiver.stream->stop();
    EXPECT_GT(colourAt(receiver.jpegs.back(), 640, 360).green, 250);
    setenv("PATH", path.c_str(), 1);
}

TEST(CamsimStream, ShowsOtherScenes) {
    ScratchPc pc;
    Camsim camsim;
    const auto green = shoot(camsim, {"scene=green"});
    EXPECT_GT(colourAt(green, 1000, 400).green, colourAt(green, 1000, 400).red + 100);
    EXPECT_GT(colourAt(green, 490, 600).red, colourAt(green, 490, 600).green) << "the person's shirt";
    EXPECT_GT(colourAt(shoot(camsim, {"scene=board"}), 640, 150).blue, 210);

    // Three pictures, a tenth of a second each: black, grey, white.
    const std::string video = (simulatedPc() / "it's a $film.y4m").string();
    std::ofstream file(video);
    file << "YUV4MPEG2 W16 H16 F10:1 Cmono\n";
    for (const char level : {'\x00', '\x80', '\xff'})
        file << "FRAME\n" << std::string(16 * 16, level);
    // Writes out what is still buffered, so that the film is complete before the simulator is told
    // to open it.
    file.close();
    Camsim::tell({"set", camsim.serial(), "scene=" + video});
    Receiver receiver;
    ASSERT_TRUE(receiver.stream->connect());
    ASSERT_EQ(receiver.stream->start(), VideoStreamStart::Success);
    ASSERT_TRUE(receiver.waitForFrames(18));
    receiver.stream->stop();
    std::string seen;
    // Each film picture lasts three frames, so 18 frames are two rounds of the film. Frames 1, 4,
    // 7 and so on are the middle ones of each three, away from the changes. Divided by 86, levels
    // of 0, 128 and 255 give 0, 1 and 2, the letters b, g and w.
    for (std::size_t i = 1; i < 18; i += 3)
        seen += "bgw"[colourAt(receiver.jpegs[i], 640, 360).green / 86];
    EXPECT_EQ(seen, "bgwbgw");
}
