/*
 * Feeds compressed and raw pictures to the decoder and checks the frames that its callbacks bring.
 * Samples are posted from the test thread while frames arrive on the decoder's thread, so a
 * receiver collects them under a mutex and lets the test wait for a number of them. The receiver
 * can also block the decoder, which makes it predictable which samples are replaced before they
 * are decoded. Each receiver is declared before its decoder and so outlives it, as the decoder
 * holds only a reference.
 */
#include "media/mjpeg_decoder.h"

#include <algorithm>
#include <atomic>
#include <condition_variable>
#include <future>
#include <mutex>

#include <gtest/gtest.h>
#include <opencv2/imgcodecs.hpp>
#include <turbojpeg.h>

extern "C" {
#include <libavcodec/packet.h>
#include <libavutil/frame.h>
}

#include "media/frame_util.h"

namespace {

using namespace std::chrono_literals;
using FramePtr = std::shared_ptr<AVFrame>;

std::vector<std::byte> jpeg(int width, int height, cv::Scalar bgr) {
    std::vector<std::uint8_t> file;
    cv::imencode(".jpg", cv::Mat(height, width, CV_8UC3, bgr), file);
    const auto bytes = std::as_bytes(std::span(file));
    return {bytes.begin(), bytes.end()};
}

/// Receives frames; can hold the decoder's thread inside its callback.
class Receiver {
public:
    // The frame is stored and announced before the thread blocks, and waiting releases the mutex,
    // so the test can still fetch frames and end the hold.
    void operator()(FramePtr frame) {
        std::unique_lock lock(mutex_);
        frames_.push_back(std::move(frame));
        changed_.notify_all();
        changed_.wait(lock, [this] { return !held_; });
    }
    void hold(bool held) {
        std::lock_guard lock(mutex_);
        held_ = held;
        changed_.notify_all();
    }
    // Returns a copy of all frames so far, which can be more than asked for; after 60 seconds the
    // test is marked as failed and gets what there is.
    std::vector<FramePtr> wait(std::size_t count) {
        std::unique_lock lock(mutex_);
        EXPECT_TRUE(changed_.wait_for(lock, 60s, [&] { return frames_.size() >= count; }));
        return frames_;
    }

private:
    std::mutex mutex_;
    std::condition_variable changed_;
    std::vector<FramePtr> frames_;
    bool held_ = false;
};

TEST(MjpegDecoder, DecodesOnlyTheNewestSample) {
    Receiver received;
    media::MjpegDecoder decoder({}, {.onFrame = std::ref(received)});
    received.hold(true);
    decoder.post(jpeg(64, 48, {0, 0, 255}), 5'000'000, 5'333'333);
    received.wait(1);
    // The decoder's thread is stuck with the first picture, so each of these samples replaces the
    // one before and only the third is left to decode.
    for (int i = 1; i <= 3; ++i)
        decoder.post(jpeg(32, 32, {0, i * 80.0, 0}), 5'000'000 + i * 333'333, 6'000'000);
    received.hold(false);
    const auto frames = received.wait(2);
    ASSERT_EQ(frames.size(), 2u);
    EXPECT_EQ(frames[1]->pkt_pos, 3) << "it tells how many are missing";

    EXPECT_EQ(frames[0]->pts, 0);
    EXPECT_EQ(frames[0]->pkt_duration, 33);
    // Times go in as units of 100 ns and come out as milliseconds since the first sample: 999'999
    // / 10'000 gives 99, and the duration above is 333'333 / 10'000 = 33.
    EXPECT_EQ(frames[1]->pts, 99);
    EXPECT_EQ(frames[1]->width, 32) << "the size follows the stream";
    const auto red = FrameUtil::AVFrameToMat(frames[0]).at<cv::Vec3b>(20, 20);
    const auto green = FrameUtil::AVFrameToMat(frames[1]).at<cv::Vec3b>(20, 20);
    EXPECT_NEAR(red[2], 255, 3);
    EXPECT_NEAR(red[1], 0, 3);
    EXPECT_NEAR(green[1], 240, 3);
}

TEST(MjpegDecoder, DecodesIntoTheCallersMemory) {
    // 1080 isn't a multiple of a JPEG block: the rows behind the picture must stay as they are.
    constexpr int kWidth = 200, kHeight = 1080;
    // The planes take 216000 + 54000 + 54000 = 324000 bytes; the 64 bytes of value 7 behind them
    // reveal a write past the end.
    std::vector<std::uint8_t> memory(kWidth * kHeight * 3 / 2 + 64, 7);
    Receiver received;
    media::MjpegDecoder decoder(
        {}, {.onFrame = std::ref(received), .newFrame = [&](int width, int height, int format) {
                 EXPECT_EQ(format, AV_PIX_FMT_YUVJ420P);
                 auto frame = FrameUtil::NewAVFrame();
                 frame->width = width;
                 frame->height = height;
                 frame->format = format;
                 frame->data[0] = memory.data();
                 frame->data[1] = frame->data[0] + width * height;
                 frame->data[2] = frame->data[1] + width * height / 4;
                 frame->linesize[0] = width;
                 frame->linesize[1] = frame->linesize[2] = width / 2;
                 return frame;
             }});
    decoder.post(jpeg(kWidth, kHeight, {255, 255, 255}), 0, 0);
    ASSERT_EQ(received.wait(1)[0]->data[0], memory.data());
    EXPECT_EQ(memory[kWidth * kHeight - 1], 255);
    // This is the first byte of the second plane. Blocks of 16 rows would fill 1088 rows, and the
    // 8 extra ones would overwrite it with white.
    EXPECT_EQ(memory[kWidth * kHeight], 128);
    EXPECT_TRUE(std::all_of(memory.end() - 64, memory.end(), [](auto byte) { return byte == 7; }));
}

TEST(MjpegDecoder, GivesVideoFramesOfAnySampling) {
    cv::Mat picture(48, 64, CV_8UC3, cv::Scalar(255, 0, 0));
    picture(cv::Rect(32, 24, 32, 24)).setTo(cv::Scalar(0, 0, 255));
    for (const int sampling : {TJSAMP_422, TJSAMP_444, TJSAMP_440, TJSAMP_GRAY}) {
        // The size is the upper bound for this sampling, because the encoder may not replace the
        // vector's memory; afterwards only the first `size` bytes are the JPEG.
        std::vector<std::uint8_t> file(tjBufSize(64, 48, sampling));
        std::uint8_t* begin = file.data();
        unsigned long size = file.size();
        const std::unique_ptr<void, decltype(&tjDestroy)> encoder(tjInitCompress(), tjDestroy);
        ASSERT_EQ(tjCompress2(encoder.get(), picture.data, 64, 0, 48, TJPF_BGR, &begin, &size, sampling, 95,
                              TJFLAG_NOREALLOC),
                  0);

        Receiver received;
        media::MjpegDecoder decoder({}, {.onFrame = std::ref(received)}, media::MjpegDecoder::Form::Video);
        decoder.post(std::as_bytes(std::span(file).first(size)), 0, 0);
        const FramePtr frame = received.wait(1).at(0);
        EXPECT_EQ(std::pair(frame->format, frame->color_range),
                  std::pair(int{AV_PIX_FMT_YUV420P}, AVCOL_RANGE_MPEG));
        const auto at = [&](int plane, int x, int y) {
            return frame->data[plane][y * frame->linesize[plane] + x];
        };
        const bool grey = sampling == TJSAMP_GRAY;
        // This corner is red: 16 + 219 * 0.299 is about 81 in the limited range, and a grey JPEG
        // keeps the same brightness.
        EXPECT_NEAR(at(0, 63, 47), 81, 3) << sampling;
        // Column 31 and row 8 of the halved plane lie in the blue upper part, row 23 below in the
        // red one; without colour both planes are neutral at 128.
        EXPECT_NEAR(at(1, 31, 8), grey ? 128 : 240, 3) << sampling;
        EXPECT_NEAR(at(2, 31, 23), grey ? 128 : 240, 3) << sampling;
    }
}

TEST(MjpegDecoder, SkipsBadAndUnwantedSamples) {
    Receiver received;
    std::atomic<int> seen = 0;
    media::MjpegDecoder decoder({}, {.onFrame = std::ref(received), .onSample = [&](const auto& packet) {
                                         ++seen;
                                         seen.notify_all();
                                         return packet->size != 3;
                                     }});
    auto cut = jpeg(640, 480, {1, 2, 3});
    cut.resize(100);
    auto stray = jpeg(16, 16, {});
    stray.insert(stray.end() - 2, 5, std::byte{});  // Many cameras do that.
    const std::vector<std::byte> samples[] = {cut, std::vector<std::byte>(3),
                                              std::vector<std::byte>(5000, std::byte{0xFF}), stray};
    decoder.post({}, 0, 0);
    for (const auto& sample : samples) {
        const int before = seen;
        decoder.post(sample, 0, 0);
        // The next sample would replace one that wasn't taken yet, so each has to be seen before
        // the loop goes on.
        seen.wait(before);
    }
    // The only good sample comes last, so a frame made from an earlier one would already be in the
    // list.
    EXPECT_EQ(received.wait(1).size(), 1u);
}

TEST(MjpegDecoder, TakesRawPicturesWithPaddedRows) {
    // The stride isn't handed to the decoder, which has to find it from the size: 240 bytes over 8
    // rows of brightness and 4 of colour make 20. A stride of 12 is too short for 16 pixels.
    const struct {
        platform::VideoFormat format;
        int stride;
        std::size_t size;
        bool decoded;
    } cases[] = {
        {platform::VideoFormat::I420, 16, 16 * 12, true},
        {platform::VideoFormat::I420, 20, 20 * 12, true},
        {platform::VideoFormat::NV12, 20, 20 * 12, true},
        {platform::VideoFormat::NV12, 12, 12 * 12, false},
        {platform::VideoFormat::YUY2, 32, 32 * 8, true},
        {platform::VideoFormat::YUY2, 32, 32 * 8 - 1, false},
    };
    for (const auto& c : cases) {
        std::vector<std::byte> sample(c.size, std::byte{50});
        // For the planar formats everything behind the brightness rows is colour. For YUY2 these 8
        // rows are the whole sample, so nothing changes.
        for (std::size_t i = static_cast<std::size_t>(c.stride) * 8; i < c.size; ++i)
            sample[i] = std::byte{90};
        Receiver received;
        bool decoded = false;
        {
            media::MjpegDecoder decoder(
                {.width = 16, .height = 8, .format = c.format},
                {.onFrame = std::ref(received), .newFrame = [&](int w, int h, int format) {
                     decoded = true;
                     return FrameUtil::NewAVFrameWithBuffer(w, h, format);
                 }});
            decoder.post(sample, 0, 0);
            if (c.decoded) {
                const auto frame = received.wait(1)[0];
                EXPECT_EQ(frame->data[0][7 * frame->linesize[0] + 15], 50);
                ASSERT_EQ(frame->format, AV_PIX_FMT_YUV420P);
                // A packed picture has its colours between the rest.
                EXPECT_EQ(frame->data[2][3 * frame->linesize[2] + 7],
                          c.format == platform::VideoFormat::YUY2 ? 50 : 90);
            }
        }
        EXPECT_EQ(decoded, c.decoded);
    }
}

TEST(MjpegDecoder, MayBeDestroyedFromItsOwnCallback) {
    std::promise<void> destroyed;
    std::unique_ptr<media::MjpegDecoder> decoder;
    std::mutex made;
    // Held until the pointer is assigned and the post has returned; otherwise the callback could
    // reset the decoder while this thread is still using it.
    std::unique_lock lock(made);
    decoder = std::make_unique<media::MjpegDecoder>(platform::VideoStreamConfig{},
                                                    media::MjpegDecoder::Callbacks{.onFrame = [&](FramePtr) {
                                                        { std::lock_guard wait(made); }
                                                        decoder.reset();
                                                        destroyed.set_value();
                                                    }});
    decoder->post(jpeg(16, 16, {}), 0, 0);
    lock.unlock();
    EXPECT_EQ(destroyed.get_future().wait_for(60s), std::future_status::ready);
}

}  // namespace
