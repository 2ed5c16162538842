/*
 * Times the stages a camera's picture can pass through: conversion to an image, scaling, change of
 * range, encoding to H.264, storing in an AVI and decoding of MJPEG, each beside a library, a
 * program or the camera's own pace. The pictures are made from smoothed noise: one still frame,
 * shifted crops of it for motion, and a JPEG of it for the decoders. The recording benchmarks
 * share a helper that opens the file, takes the pictures and finishes them before the writer.
 */
#include <atomic>
#include <cstdio>
#include <cstring>
#include <filesystem>
#include <fstream>
#include <thread>

#include <benchmark/benchmark.h>
#include <libyuv.h>
#include <opencv2/core.hpp>
#include <opencv2/imgcodecs.hpp>
#include <opencv2/imgproc.hpp>
#include <turbojpeg.h>
#include <unistd.h>

extern "C" {
#include <libavcodec/avcodec.h>
#include <libavutil/opt.h>
#include <libswscale/swscale.h>
}

#include "media/encoder.h"
#include "media/frame_util.h"
#include "media/mjpeg_decoder.h"
#include "media/recorder/picture_track.h"

/// What every picture of a camera goes through.
namespace {

using FramePtr = std::shared_ptr<AVFrame>;

FramePtr newFrame(int width, int height, AVPixelFormat format, AVColorRange range) {
    return FrameUtil::NewVideoFrame(width, height, format, range, AVCOL_SPC_SMPTE170M);
}

/// A picture with as much detail as a room, in the range that cameras send.
FramePtr room(int width, int height) {
    auto frame = newFrame(width, height, AV_PIX_FMT_YUVJ420P, AVCOL_RANGE_JPEG);
    for (int plane = 0; plane < 3; ++plane) {
        // The noise has an eighth of the plane's width and height, so its spots are about 8 pixels
        // wide once enlarged. For 1920 x 1080 that is 240 x 135 for the brightness and 120 x 67
        // for each colour plane.
        cv::Mat noise(plane ? height / 16 : height / 8, plane ? width / 16 : width / 8, CV_8U);
        // A view of the frame's own memory with the line size as its step, so padding at the end
        // of the rows is skipped.
        cv::Mat pixels(plane ? height / 2 : height, plane ? width / 2 : width, CV_8U, frame->data[plane],
                       static_cast<std::size_t>(frame->linesize[plane]));
        // Set back for each plane, so a given size always gives the same picture. Both colour
        // planes get the same noise too.
        cv::theRNG().state = 1;
        cv::randu(noise, 20, 230);
        // The view already has the right size and type, so resize writes into the frame instead of
        // allocating a new image.
        cv::resize(noise, pixels, pixels.size(), 0, 0, cv::INTER_CUBIC);
    }
    return frame;
}

void toImage(benchmark::State& state) {
    const auto frame = room(static_cast<int>(state.range(0)), static_cast<int>(state.range(1)));
    for (auto _ : state)
        benchmark::DoNotOptimize(FrameUtil::AVFrameToMat(frame).data);
}

void toImageByLibyuv(benchmark::State& state) {
    const auto frame = room(static_cast<int>(state.range(0)), static_cast<int>(state.range(1)));
    // One image serves all iterations, so its allocation isn't timed.
    cv::Mat image(frame->height, frame->width, CV_8UC3);
    state.SetLabel("1.1");
    for (auto _ : state) {
        // The JPEG constants fit the full range of the frame. In memory the bytes lie as blue,
        // green, red, which is OpenCV's order as well.
        libyuv::I420ToRGB24Matrix(frame->data[0], frame->linesize[0], frame->data[1], frame->linesize[1],
                                  frame->data[2], frame->linesize[2], image.data,
                                  static_cast<int>(image.step), &libyuv::kYuvJPEGConstants, frame->width,
                                  frame->height);
    }
}

// Adds both sizes to a benchmark, which reads them as range(0) and range(1). The empty names leave
// only the numbers in the report.
void sizes(benchmark::internal::Benchmark* conversion) {
    conversion->Args({1920, 1080})->Args({3840, 2160})->ArgNames({"", ""});
}
BENCHMARK(toImage)->Name("frame to image: ours")->Apply(sizes);
BENCHMARK(toImageByLibyuv)->Name("frame to image: libyuv, one buffer")->Apply(sizes);

void scale(benchmark::State& state) {
    const auto source = room(3840, 2160);
    const auto target = newFrame(1920, 1080, AV_PIX_FMT_YUVJ420P, AVCOL_RANGE_JPEG);
    FrameUtil::ScalerCache cache(5);
    // The scaler is looked up in each iteration, so the cost of the cache counts along with the
    // scaling.
    for (auto _ : state)
        cache.GetScaler(source, target)->ScaleFrameInto(source, target);
}

void scaleByLibyuv(benchmark::State& state) {
    const auto source = room(3840, 2160);
    const auto target = newFrame(1920, 1080, AV_PIX_FMT_YUVJ420P, AVCOL_RANGE_JPEG);
    state.SetLabel("1.1");
    for (auto _ : state) {
        libyuv::I420Scale(source->data[0], source->linesize[0], source->data[1], source->linesize[1],
                          source->data[2], source->linesize[2], source->width, source->height,
                          target->data[0], target->linesize[0], target->data[1], target->linesize[1],
                          target->data[2], target->linesize[2], target->width, target->height,
                          libyuv::kFilterBilinear);
    }
}

void scaleWithThreads(benchmark::State& state) {
    const auto source = room(3840, 2160);
    const auto target = newFrame(1920, 1080, AV_PIX_FMT_YUVJ420P, AVCOL_RANGE_JPEG);
    // The context is allocated and set up by options because the number of threads has to be known
    // before it is initialised.
    SwsContext* context = sws_alloc_context();
    av_opt_set_int(context, "srcw", source->width, 0);
    av_opt_set_int(context, "srch", source->height, 0);
    // Both ends get the plain format, whose planes are laid out like those of the full range one.
    // The scaler thus sees equal ranges and converts none.
    av_opt_set_int(context, "src_format", AV_PIX_FMT_YUV420P, 0);
    av_opt_set_int(context, "dstw", target->width, 0);
    av_opt_set_int(context, "dsth", target->height, 0);
    av_opt_set_int(context, "dst_format", AV_PIX_FMT_YUV420P, 0);
    av_opt_set_int(context, "sws_flags", SWS_BILINEAR, 0);
    av_opt_set_int(context, "threads", 4, 0);
    // After this the loop doesn't run, but the function goes on to free the context.
    if (sws_init_context(context, nullptr, nullptr) < 0) state.SkipWithError("no scaler");
    state.SetLabel("1");
    for (auto _ : state)
        sws_scale_frame(context, target.get(), source.get());
    sws_freeContext(context);
}

// Wall time is what counts here, as the processor time of the calling thread would miss the work
// of the scaler's threads.
BENCHMARK(scale)->Name("4K to 1080p: ours")->UseRealTime();
BENCHMARK(scaleByLibyuv)->Name("4K to 1080p: libyuv")->UseRealTime();
BENCHMARK(scaleWithThreads)->Name("4K to 1080p: swscale, 4 threads")->UseRealTime();

/// What a recording does with each picture of a camera before it encodes it.
void limitRange(benchmark::State& state) {
    const auto source = room(1920, 1080);
    // Only the range differs from the source, not the size: brightness from 0 to 255 has to fit
    // into 16 to 235.
    const auto target = newFrame(1920, 1080, AV_PIX_FMT_YUV420P, AVCOL_RANGE_MPEG);
    FrameUtil::ScalerCache cache(5);
    for (auto _ : state)
        cache.GetScaler(source, target)->ScaleFrameInto(source, target);
}

void copyFrame(benchmark::State& state) {
    const auto source = room(1920, 1080);
    const auto target = newFrame(1920, 1080, AV_PIX_FMT_YUV420P, AVCOL_RANGE_MPEG);
    for (auto _ : state) {
        for (int plane = 0; plane < 3; ++plane) {
            // Copies whole lines with their padding, which needs the same line size in both
            // frames. They have the same width and come from the same function. The colour planes
            // have 540 rows.
            std::memcpy(target->data[plane], source->data[plane],
                        static_cast<std::size_t>(source->linesize[plane]) * (plane ? 540 : 1080));
        }
        // Keeps the compiler from dropping copies that nobody reads.
        benchmark::ClobberMemory();
    }
}

BENCHMARK(limitRange)->Name("full to limited range: ours");
BENCHMARK(copyFrame)->Name("full to limited range: memcpy");

/// Frames with a camera's noise, moving sideways.
std::vector<FramePtr> movingRoom(int width, int height) {
    // The extra 64 columns leave room for the shifts: the eighth frame starts at column 56 and
    // still ends inside.
    const auto still = room(width + 64, height);
    std::vector<FramePtr> frames;
    for (int number = 0; number < 8; ++number) {
        auto frame = newFrame(width, height, AV_PIX_FMT_YUVJ420P, AVCOL_RANGE_JPEG);
        for (int plane = 0; plane < 3; ++plane) {
            const int half = plane ? 2 : 1;
            // A view that starts at the column `left`, given in brightness pixels. In the colour
            // planes it is halved, so colours move along with the brightness: frame 3 starts at 24
            // and at 12.
            const auto pixels = [&](const AVFrame& of, int left) {
                return cv::Mat(height / half, width / half, CV_8U, of.data[plane] + left / half,
                               static_cast<std::size_t>(of.linesize[plane]));
            };
            cv::Mat noise(height / half, width / half, CV_8U);
            // Values from 0 to 3, different for each frame, so that the encoder can't get by with
            // motion alone. The sums are clipped at 255.
            cv::randu(noise, 0, 4);
            cv::add(pixels(*still, number * 8), noise, pixels(*frame, 0));
        }
        frames.push_back(std::move(frame));
    }
    return frames;
}

/// The pictures of a recording, on their way into a file.
struct Recorded {
    // The process id in the name keeps two runs at the same time from writing to the same file.
    Recorded(const char* name, const media::VideoSourceInfo& source)
        : file(std::filesystem::temp_directory_path() / (std::to_string(getpid()) + name)) {
        const bool isMp4 = file.extension() == ".mp4";
        // Each step runs only if the one before it succeeded, and `working` stays false after a
        // failure.
        working = writer.muxer().Open(file) == hwcodec::result::kOk && pictures.open(isMp4, source) &&
                  writer.begin();
    }
    // Some benchmarks have called finish themselves, so both calls in it have to bear a
    // repetition. The file can go only after that.
    ~Recorded() {
        finish();
        std::filesystem::remove(file);
    }
    // The pictures come first, because their track still hands packets to the writer.
    void finish() {
        pictures.finish();
        writer.finish();
    }

    const std::filesystem::path file;
    // Must stay above `pictures`, which refers to it: it is made first and destroyed last.
    media::PacketWriter writer{[] {}};
    media::PictureTrack pictures{writer, [] {}};
    bool working = false;
};

media::VideoSourceInfo sourceOf(const benchmark::State& state) {
    return {.width = static_cast<int>(state.range(0)),
            .height = static_cast<int>(state.range(1)),
            .fps = static_cast<int>(state.range(2)),
            .is_mjpeg = true};
}

/// One picture more, as soon as one of those that wait is encoded.
void encode(benchmark::State& state) {
    const auto source = sourceOf(state);
    const auto frames = movingRoom(source.width, source.height);
    Recorded recording("encode.mp4", source);
    if (!recording.working) return state.SkipWithError("no encoder");
    std::size_t number = 0;
    const auto add = [&] {
        // The eight frames repeat but the number goes on: picture 8 shows frame 0 again, at time
        // 8.
        recording.pictures.add(frames[number % frames.size()], static_cast<std::int64_t>(number));
        ++number;
    };
    // Fills the queue before the timing starts. Otherwise the first iterations would measure only
    // the handing over, not the encoding.
    while (!recording.pictures.isBacklogged())
        add();
    for (auto _ : state) {
        // The pause is short beside the 16.7 ms between pictures at 60 a second, so it hardly
        // lengthens the result.
        while (recording.pictures.isBacklogged())
            std::this_thread::sleep_for(std::chrono::microseconds(50));
        add();
    }
}

/// The same by the x264 program, which gets its pictures ready for the encoder.
void encodeByX264(benchmark::State& state) {
    const auto source = sourceOf(state);
    const std::string size = std::to_string(source.width) + "x" + std::to_string(source.height);
    // In kbit/s, rounded down at each division: 1080p at 60 gives 2073, 124380, 17768, 53304 and
    // at last 26652. The buffer below holds three times as much.
    const int rate = source.width * source.height / 1000 * source.fps / 7 * 3 / 2;
    const std::string command =
        "x264 --quiet --no-progress --preset veryfast --tune zerolatency --profile high --crf 28 "
        "--vbv-maxrate " +
        std::to_string(rate) + " --vbv-bufsize " + std::to_string(3 * rate) + " --keyint " +
        std::to_string(2 * source.fps) + " --fps " + std::to_string(source.fps) +
        " --demuxer raw --input-res " + size + " -o /dev/null - 2>/dev/null";
    // The program reads raw pictures from this pipe and throws its output away, so writing a file
    // isn't part of the time.
    std::FILE* const program = popen(command.c_str(), "w");
    const auto frames = movingRoom(source.width, source.height);
    std::size_t number = 0;
    const auto add = [&] {
        const AVFrame& frame = *frames[number++ % frames.size()];
        for (int plane = 0; plane < 3; ++plane) {
            const int half = plane ? 2 : 1;
            // Row by row, because the program expects planes without padding: 3110400 bytes for a
            // picture of 1920 x 1080.
            for (int row = 0; row < frame.height / half; ++row)
                std::fwrite(frame.data[plane] + row * frame.linesize[plane], 1,
                            static_cast<std::size_t>(frame.width / half), program);
        }
    };
    state.SetLabel("1.2");
    // Gets the program started and the pipe filled. From then on a write blocks until the program
    // has read on, so the loop runs at its pace.
    for (int i = 0; i < 20; ++i)
        add();
    for (auto _ : state)
        add();
    // Waits for the program to end. A missing program shows here too, as the shell then returns a
    // status other than 0.
    if (pclose(program) != 0) state.SkipWithError("x264 failed");
}

/// The time until the camera's next picture.
void nextPicture(benchmark::State& state) {
    state.SetLabel("1");
    for (auto _ : state)
        state.SetIterationTime(1.0 / static_cast<double>(state.range(2)));
}

// The third argument is the frame rate. Ours, the x264 program and the camera get the same sizes,
// rates and 20 iterations, so their lines match.
void recordings(benchmark::internal::Benchmark* recording) {
    recording->Args({1920, 1080, 60})
        ->Args({3840, 2160, 30})
        ->ArgNames({"", "", ""})
        ->Unit(benchmark::kMillisecond)
        ->Iterations(20);
}
BENCHMARK(encode)->Name("H.264 in software: ours")->Apply(recordings)->UseRealTime();
BENCHMARK(encodeByX264)->Name("H.264 in software: x264 program")->Apply(recordings)->UseRealTime();
BENCHMARK(nextPicture)->Name("H.264 in software: the camera")->Apply(recordings)->UseManualTime();

/// How long the end takes when as many pictures wait as may.
void stopRecording(benchmark::State& state) {
    const media::VideoSourceInfo source{.width = 1920, .height = 1080, .fps = 30, .is_mjpeg = true};
    const auto frames = movingRoom(source.width, source.height);
    for (auto _ : state) {
        // Opening the file and filling the queue are left out of the time.
        state.PauseTiming();
        Recorded recording("stop.mp4", source);
        for (std::size_t number = 0; !recording.pictures.isBacklogged(); ++number)
            recording.pictures.add(frames[number % frames.size()], static_cast<std::int64_t>(number));
        state.ResumeTiming();
        recording.finish();
    }
}

void twentyPictures(benchmark::State& state) {
    state.SetLabel("1");
    // Twenty pictures at the recording's 30 a second last 0.67 s.
    for (auto _ : state)
        state.SetIterationTime(20.0 / 30);
}
BENCHMARK(stopRecording)
    ->Name("end of a recording 1080p: ours")
    ->Unit(benchmark::kMillisecond)
    ->Iterations(3)
    ->UseRealTime();
BENCHMARK(twentyPictures)
    ->Name("end of a recording 1080p: the camera, 20 pictures")
    ->Iterations(3)
    ->UseManualTime();

const std::vector<std::uint8_t>& picture() {
    // Encoded in the first call only, and then the same bytes for all benchmarks that store or
    // decode.
    static const std::vector<std::uint8_t> file = [] {
        std::vector<std::uint8_t> encoded;
        cv::imencode(".jpg", FrameUtil::AVFrameToMat(room(1920, 1080)), encoded,
                     {cv::IMWRITE_JPEG_QUALITY, 90});
        return encoded;
    }();
    return file;
}

constexpr int kSecondOfPictures = 60;

/// A second of the camera's own pictures into an AVI.
void keepSamples(benchmark::State& state) {
    const auto sample = FrameUtil::NewAVPacket();
    // Allocates the data together with the padding that FFmpeg wants behind it, which the vector's
    // own memory doesn't promise.
    av_new_packet(sample.get(), static_cast<int>(picture().size()));
    std::memcpy(sample->data, picture().data(), picture().size());
    for (auto _ : state) {
        // The name doesn't end in .mp4, so the track is opened for an AVI. Opening and finishing
        // count in each iteration.
        Recorded recording("samples.avi",
                           {.width = 1920, .height = 1080, .fps = kSecondOfPictures, .is_mjpeg = true});
        for (int number = 0; number < kSecondOfPictures; ++number)
            recording.pictures.add(sample, number);
        recording.finish();
    }
}

void writeSamples(benchmark::State& state) {
    // In the same directory as the recordings, so both write to the same file system.
    const auto file = std::filesystem::temp_directory_path() / (std::to_string(getpid()) + "samples");
    state.SetLabel("2");
    for (auto _ : state) {
        std::ofstream stream(file, std::ios::binary);
        for (int number = 0; number < kSecondOfPictures; ++number)
            stream.write(reinterpret_cast<const char*>(picture().data()),
                         static_cast<std::streamsize>(picture().size()));
        // Writes out what the stream still buffers, within the measured time and before the file
        // is removed.
        stream.close();
        std::filesystem::remove(file);
    }
}
BENCHMARK(keepSamples)->Name("a second of 1080p60 into AVI: ours")->UseRealTime();
BENCHMARK(writeSamples)->Name("a second of 1080p60 into AVI: writing alone")->UseRealTime();

/// From the camera's sample to the frame, copies and the change of threads included. As with a fast camera,
/// the next sample is there before the decoder is done.
void decode(benchmark::State& state) {
    // Static like the decoder, since the library may call this function several times and a
    // callback may still come after it has returned. A local counter would be gone by then.
    static std::atomic<int> begun = 0;
    static media::MjpegDecoder decoder({}, {.onFrame = [](const FramePtr&) {},
                                            .onSample =
                                                [&](const auto&) {
                                                    ++begun;
                                                    begun.notify_one();
                                                    return true;
                                                }});
    const auto sample = std::as_bytes(std::span(picture()));
    for (auto _ : state) {
        // Read before the sample is posted. If the decoder is quicker and has already raised the
        // counter from 7 to 8, the wait for a change from 7 returns at once.
        const int before = begun;
        decoder.post(sample, 0, 0);
        begun.wait(before);
    }
}

void decodeByTurbojpeg(benchmark::State& state) {
    const auto frame = newFrame(1920, 1080, AV_PIX_FMT_YUVJ420P, AVCOL_RANGE_JPEG);
    const tjhandle jpeg = tjInitDecompress();
    state.SetLabel("1.1");
    for (auto _ : state) {
        // Writes the planes straight into the frame, without a conversion to RGB.
        tjDecompressToYUVPlanes(jpeg, picture().data(), picture().size(), frame->data, 1920, frame->linesize,
                                1080, 0);
    }
    tjDestroy(jpeg);
}

void decodeByFfmpeg(benchmark::State& state) {
    AVCodecContext* decoder = avcodec_alloc_context3(avcodec_find_decoder(AV_CODEC_ID_MJPEG));
    // One thread, so that the time is that of a single core.
    decoder->thread_count = 1;
    avcodec_open2(decoder, nullptr, nullptr);
    const auto packet = FrameUtil::NewAVPacket();
    av_new_packet(packet.get(), static_cast<int>(picture().size()));
    std::memcpy(packet->data, picture().data(), picture().size());
    const auto frame = FrameUtil::NewAVFrame();
    state.SetLabel("1");
    for (auto _ : state) {
        // Each JPEG stands alone, so one packet gives one frame. Sending doesn't take the packet
        // over, and receiving first releases what the frame held, so both can be used again.
        avcodec_send_packet(decoder, packet.get());
        if (avcodec_receive_frame(decoder, frame.get()) != 0) state.SkipWithError("no picture");
    }
    avcodec_free_context(&decoder);
}

BENCHMARK(decode)->Name("MJPEG to frame 1080p: ours")->UseRealTime();
BENCHMARK(decodeByTurbojpeg)->Name("MJPEG to frame 1080p: libjpeg-turbo")->UseRealTime();
BENCHMARK(decodeByFfmpeg)->Name("MJPEG to frame 1080p: FFmpeg")->UseRealTime();

}  // namespace
