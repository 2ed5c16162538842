#include "service/session/frame_sink.h"

#include <gtest/gtest.h>

extern "C" {
#include <libavutil/frame.h>
}

#include <algorithm>
#include <cstring>
#include <thread>

#include "media/frame_util.h"
#include "service/running_service.h"
#include "support/scratch_pc.h"
#include "vcam/frame_block.h"

using namespace korva::vcam;
using namespace std::chrono_literals;

namespace {

std::shared_ptr<AVFrame> picture(int width, int height, int format, int value) {
    auto frame = FrameUtil::NewAVFrameWithBuffer(width, height, format, 32);
    for (int plane = 0; plane < 3 && frame->data[plane]; ++plane) {
        const int rows = plane > 0 ? height / 2 : height;
        std::memset(frame->data[plane], plane > 0 ? 100 + plane : value,
                    static_cast<std::size_t>(frame->linesize[plane]) * rows);
    }
    return frame;
}

class FrameSinkTest : public testing::Test {
protected:
    void SetUp() override {
        ASSERT_TRUE(sink.InitMutex());
        ASSERT_TRUE(sink.Init({1280, 720, 30}));
        reader = FrameBlockReader::open();
        ASSERT_TRUE(reader);
        EXPECT_EQ(bytes(frame_block::kMarkerAt, 3), (std::vector{0, 0, 9}));
        EXPECT_EQ(bytes(0, 4), (std::vector{0, 128, 0, 128})) << "black";
    }
    std::vector<int> bytes(std::size_t at, std::size_t count) {
        std::vector<int> result;
        reader->read(5s, [&](auto block) {
            for (const std::byte byte : block.subspan(at, count))
                result.push_back(std::to_integer<int>(byte));
        });
        return result;
    }
    std::vector<std::byte> wholeBlock() {
        std::vector<std::byte> copy;
        reader->read(5s, [&](auto block) { copy.assign(block.begin(), block.end()); });
        return copy;
    }
    int mode() { return bytes(frame_block::kModeAt, 1)[0]; }

    ScratchPc pc;
    FrameSink sink;
    std::optional<FrameBlockReader> reader;
};

TEST_F(FrameSinkTest, PacksPicturesWithoutGaps) {
    // 1080 samples a row aren't a multiple of 32, so the picture's own rows have gaps.
    ASSERT_TRUE(sink.Write(*picture(1080, 1920, AV_PIX_FMT_YUVJ420P, 50), 21));
    EXPECT_EQ(bytes(0, 4), (std::vector{50, 101, 50, 102}));
    EXPECT_EQ(bytes(1080 * 1920 * 2 - 4, 4), (std::vector{50, 101, 50, 102}));
    EXPECT_EQ(bytes(frame_block::kMarkerAt, 3), (std::vector{2, 0, 21}));

    auto black = FrameUtil::NewAVFrameWithBuffer(1280, 720, AV_PIX_FMT_BGRA);
    std::memset(black->data[0], 0, static_cast<std::size_t>(black->linesize[0]) * 720);
    ASSERT_TRUE(sink.Write(*black, 9));
    EXPECT_EQ(bytes(0, 4), (std::vector{16, 128, 16, 128}));
    EXPECT_EQ(bytes(1280 * 720 * 2, 4), (std::vector{50, 101, 50, 102}));  // Behind it all stays.
}

TEST_F(FrameSinkTest, TellsWhenItWroteTheCamerasPicture) {
    using Clock = frame_block::Clock;
    sink.Clear({1280, 720, 30});
    EXPECT_EQ(reader->written(), Clock::time_point()) << "the placeholder is none";
    const auto before = Clock::now();
    ASSERT_TRUE(sink.Write(*picture(1280, 720, AV_PIX_FMT_YUV420P, 1), 9));
    const auto after = Clock::now();
    ASSERT_EQ(mode(), 9);
    EXPECT_GE(reader->written(), before);
    EXPECT_LE(reader->written(), after);
}

TEST_F(FrameSinkTest, RefusesWhatDoesntFit) {
    const auto before = wholeBlock();
    EXPECT_FALSE(sink.Write(*picture(3840, 3840, AV_PIX_FMT_YUV420P, 1), -1));
    EXPECT_FALSE(sink.Write(*picture(1920, 1080, AV_PIX_FMT_YUV420P, 1), 9));
    EXPECT_FALSE(sink.Write(*picture(1280, 720, AV_PIX_FMT_YUVJ422P, 1), 9));
    EXPECT_TRUE(wholeBlock() == before);
    EXPECT_TRUE(sink.Write(*picture(320, 240, AV_PIX_FMT_YUV420P, 1), -1));
    EXPECT_EQ(mode(), 0xFF);
}

TEST_F(FrameSinkTest, ShowsThePlaceholderInTheSizeThatItNames) {
    ASSERT_TRUE(sink.Write(*picture(1280, 720, AV_PIX_FMT_YUV420P, 1), 9));
    for (const auto& [resolution, index] :
         {std::pair{VideoResolution{1920, 1080, 30}, 3}, {{1080, 1920, 24}, 22}}) {
        sink.Clear(resolution);
        EXPECT_EQ(mode(), index);
        // Quiet background in the corners, large light letters in between.
        const auto shown = bytes(0, static_cast<std::size_t>(resolution.width) * resolution.height * 2);
        EXPECT_LT(shown.front(), 70);
        EXPECT_LT(shown[shown.size() - 2], 70);
        EXPECT_GT(std::ranges::count_if(shown, [](int value) { return value > 200; }), 1000);
    }
    ASSERT_TRUE(sink.Init({1280, 720, 30}));
    EXPECT_EQ(bytes(frame_block::kMarkerAt, 1)[0], 2) << "only live pictures touch it";
}

TEST_F(FrameSinkTest, KeepsThePictureThatCameBeforeThePlaceholder) {
    sink.ClearUnlessWritten({1920, 1080, 30}, 0s);
    ASSERT_TRUE(sink.Write(*picture(1920, 1080, AV_PIX_FMT_YUV420P, 50), 3));
    sink.Uninit();  // The placeholder is read by now.
    EXPECT_EQ(bytes(0, 4), (std::vector{50, 101, 50, 102}));
}

TEST_F(FrameSinkTest, GivesUpOnALockedBlockAndAfterTheEnd) {
    reader->read(5s, [&](auto) {
        std::jthread([&] { EXPECT_FALSE(sink.Write(*picture(1280, 720, AV_PIX_FMT_YUV420P, 1), 9)); });
    });
    EXPECT_TRUE(sink.Write(*picture(1280, 720, AV_PIX_FMT_YUV420P, 1), 9));
    sink.Uninit();
    EXPECT_FALSE(sink.Write(*picture(1280, 720, AV_PIX_FMT_YUV420P, 1), 9));
    sink.Clear({1280, 720, 30});
    sink.ReleaseMutex();
}

TEST_F(FrameSinkTest, EndsWhileOthersWrite) {
    std::jthread clears([&](std::stop_token stop) {
        while (!stop.stop_requested())
            sink.Clear({1280, 720, 30});
    });
    std::jthread writes([&](std::stop_token stop) {
        const auto frame = picture(1280, 720, AV_PIX_FMT_YUV420P, 1);
        while (!stop.stop_requested())
            sink.Write(*frame, 9);
    });
    std::this_thread::sleep_for(20ms);
    sink.Uninit();
    sink.ReleaseMutex();
}

}  // namespace
