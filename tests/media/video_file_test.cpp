/*
 * Encodes generated pictures and tones, writes them through the muxer and reads the files back to
 * compare tracks, lengths and bytes. Sound passes the resampler first, which cuts it into blocks
 * of the size the encoder wants. The muxer needs a fixed order: open, add the streams, write the
 * header, write packets, close. At the end each encoder gets a null frame and is drained before
 * the file is closed, except where a test needs no delayed packets. Further tests cover refused
 * containers, a full disk, the choice of encoder and the resampler's counting.
 */
#include <cmath>
#include <cstring>
#include <fstream>
#include <map>
#include <numbers>

#include <gtest/gtest.h>

extern "C" {
#include <libavcodec/avcodec.h>
#include <libavformat/avformat.h>
}

#include "media/audio_resampler.h"
#include "media/encoder.h"
#include "media/frame_util.h"
#include "media/muxer.h"
#include "support/scratch_pc.h"

namespace {

using namespace hwcodec;
constexpr AVRational kMilliseconds{1, 1000};

// A flat grey picture whose brightness tells its number: 40 for the first, 249 for number 209.
// Numbers above 215 would wrap around in the byte. The number is also the time, in units of the
// encoder's time base.
std::shared_ptr<AVFrame> picture(const AVCodecContext& encoder, int number) {
    auto frame = FrameUtil::NewAVFrameWithBuffer(encoder.width, encoder.height, encoder.pix_fmt);
    for (int plane = 0; plane < 3; ++plane) {
        const int rows = plane == 0 ? frame->height : frame->height / 2;
        std::memset(frame->data[plane], plane == 0 ? 40 + number : 128,
                    static_cast<std::size_t>(frame->linesize[plane]) * static_cast<std::size_t>(rows));
    }
    frame->pts = number;
    // With a fixed quantiser, FFmpeg's MJPEG encoder takes the quality from each frame and not
    // from its context.
    frame->quality = encoder.global_quality;
    return frame;
}

/// 10 ms of a tone as a microphone delivers it.
std::shared_ptr<AVFrame> tone(int rate, int chunk) {
    auto frame = FrameUtil::NewAVFrame();
    frame->format = AV_SAMPLE_FMT_S16;
    frame->sample_rate = rate;
    frame->nb_samples = rate / 100;
    av_channel_layout_default(&frame->ch_layout, 1);
    // The buffer's size follows from the format, the layout and the number of samples, so these
    // have to be set before.
    av_frame_get_buffer(frame.get(), 0);
    for (int i = 0; i < frame->nb_samples; ++i) {
        // Time runs on from chunk to chunk, so the wave has no jumps where they meet.
        const double time = static_cast<double>(chunk * frame->nb_samples + i) / rate;
        reinterpret_cast<std::int16_t*>(frame->data[0])[i] =
            static_cast<std::int16_t>(10000 * std::sin(2 * std::numbers::pi * 440 * time));
    }
    return frame;
}

// Takes packets until the encoder has none ready, so it has to run after each frame sent and once
// more after the final null frame. A failed assertion here leaves only this function, and the
// calling test goes on.
void writePackets(FfEncoder& encoder, Muxer& muxer, int stream) {
    for (auto packet = FrameUtil::NewAVPacket(); encoder.ReceivePacket(packet.get()) == result::kOk;) {
        packet->stream_index = stream;
        ASSERT_EQ(muxer.WritePacket(packet.get(), encoder.context()->time_base), result::kOk);
    }
}

// Packets are counted as read and frames as decoded, so a packet that can't be decoded shows as a
// difference. The initial -1 means that no packet has come yet.
struct Track {
    int codec = 0;
    int colors = 0;
    int packets = 0;
    int frames = 0;
    std::int64_t first = -1;  ///< In milliseconds.
    std::int64_t end = 0;
};

/// Reads a file back and decodes all of it.
std::map<AVMediaType, Track> readFile(const std::filesystem::path& path) {
    std::map<AVMediaType, Track> tracks;
    AVFormatContext* file = nullptr;
    // A file that can't be opened gives an empty map, which the callers see as missing tracks or
    // zero frames.
    if (avformat_open_input(&file, path.c_str(), nullptr, nullptr) < 0) return tracks;
    avformat_find_stream_info(file, nullptr);
    std::vector<AVCodecContext*> decoders;
    for (unsigned i = 0; i < file->nb_streams; ++i) {
        const AVCodecParameters* parameters = file->streams[i]->codecpar;
        decoders.push_back(avcodec_alloc_context3(avcodec_find_decoder(parameters->codec_id)));
        avcodec_parameters_to_context(decoders[i], parameters);
        EXPECT_EQ(avcodec_open2(decoders[i], nullptr, nullptr), 0);
        // Tracks are kept by media type, so two streams of the same type would be counted as one.
        tracks[parameters->codec_type].codec = parameters->codec_id;
        tracks[parameters->codec_type].colors = parameters->color_space;
    }
    const auto decode = [&](AVCodecContext* decoder, const AVPacket* packet) {
        EXPECT_EQ(avcodec_send_packet(decoder, packet), 0);
        const auto frame = FrameUtil::NewAVFrame();
        while (avcodec_receive_frame(decoder, frame.get()) == 0)
            ++tracks[decoder->codec_type].frames;
    };
    for (const auto packet = FrameUtil::NewAVPacket(); av_read_frame(file, packet.get()) >= 0;
         av_packet_unref(packet.get())) {
        const AVStream* stream = file->streams[packet->stream_index];
        Track& track = tracks[stream->codecpar->codec_type];
        ++track.packets;
        const auto begin = av_rescale_q(packet->pts, stream->time_base, kMilliseconds);
        if (track.first < 0) track.first = begin;
        // The last packet read decides the end, which is right only while packets come in the
        // order of display; the encoders here use no B-frames.
        track.end = begin + av_rescale_q(packet->duration, stream->time_base, kMilliseconds);
        decode(decoders[static_cast<std::size_t>(packet->stream_index)], packet.get());
    }
    for (AVCodecContext*& decoder : decoders) {
        // A null packet makes the decoder hand out the frames it still holds back; without it the
        // count could be too low.
        decode(decoder, nullptr);
        avcodec_free_context(&decoder);
    }
    avformat_close_input(&file);
    return tracks;
}

TEST(VideoFile, HoldsPictureAndSoundOfTheSameLength) {
    const ScratchPc pc;
    const struct {
        const char* name;
        VideoEncoderConfig video;
        int videoCodec, audioCodec;
    } cases[] = {
        {"h264.MP4",
         {.quality = 28, .gop_size = 60, .max_b_frames = 0, .global_header = true},
         AV_CODEC_ID_H264,
         AV_CODEC_ID_AAC},
        {"hevc.mp4",
         {.quality = 28, .max_b_frames = 0, .global_header = true},
         AV_CODEC_ID_HEVC,
         AV_CODEC_ID_AAC},
        {"mjpeg.avi",
         {.pix_fmt = AV_PIX_FMT_YUVJ420P, .use_qscale = true, .global_quality = 472},
         AV_CODEC_ID_MJPEG,
         AV_CODEC_ID_PCM_S16LE},
    };
    for (const auto& c : cases) {
        SCOPED_TRACE(c.name);
        VideoEncoderConfig config = c.video;
        config.width = 320;
        config.height = 240;
        config.time_base = {1, 30};
        config.framerate = {30, 1};
        const auto video = CreateVideoEncoder(c.videoCodec, config);
        const auto audio = CreateAudioEncoder(c.audioCodec, {.sample_rate = 44100,
                                                             .sample_fmt = AV_SAMPLE_FMT_FLTP,
                                                             .channels = 2,
                                                             .bit_rate = 128000,
                                                             .global_header = config.global_header});
        ASSERT_TRUE(video && audio);
        ASSERT_EQ(audio->Open(), result::kOk);

        Muxer muxer;
        ASSERT_EQ(muxer.Open((pc.folder() / c.name).string()), result::kOk);
        // Streams are numbered in the order they are added, and the packets below rely on 0 for
        // the picture and 1 for the sound.
        ASSERT_EQ(muxer.AddStream(video->context()), 0);
        ASSERT_EQ(muxer.AddStream(audio->context()), 1);
        EXPECT_FALSE(std::filesystem::exists(pc.folder() / c.name)) << "the file begins with its header";
        ASSERT_EQ(muxer.WriteHeader(), result::kOk);
        EXPECT_EQ(muxer.WriteHeader(), result::kOk);

        AudioResampler resampler;
        // PCM has no fixed frame size and reports 0, so any block will do there.
        const int frameSize = audio->context()->frame_size > 0 ? audio->context()->frame_size : 1024;
        ASSERT_EQ(resampler.Init({.sample_rate = 16000, .sample_fmt = AV_SAMPLE_FMT_S16, .channels = 1},
                                 {.sample_rate = 44100, .sample_fmt = audio->context()->sample_fmt}),
                  result::kOk);
        // Takes blocks of exactly this many samples until too few are left; 0 takes whatever
        // remains as one last short block.
        const auto encodeSound = [&](int samples) {
            for (auto frame = FrameUtil::NewAVFrame(); resampler.Pop(samples, frame.get()) == result::kOk;
                 frame = FrameUtil::NewAVFrame()) {
                ASSERT_EQ(audio->SendFrame(frame.get()), result::kOk);
                writePackets(*audio, muxer, 1);
            }
        };
        // 200 chunks of 10 ms are 2 seconds, as long as the 60 pictures at 30 per second.
        for (int chunk = 0; chunk < 200; ++chunk) {
            ASSERT_EQ(resampler.Convert(tone(16000, chunk).get()), result::kOk);
            encodeSound(frameSize);
        }
        // A null frame brings out the samples the resampler still holds. The short rest has to
        // come last, since AAC takes a smaller frame only at the end: 88200 samples are 86 blocks
        // of 1024 and 136 more.
        resampler.Convert(nullptr);
        encodeSound(frameSize);
        encodeSound(0);
        for (int number = 0; number < 60; ++number) {
            ASSERT_EQ(video->SendFrame(picture(*video->context(), number).get()), result::kOk);
            writePackets(*video, muxer, 0);
        }
        for (auto* encoder : {video.get(), audio.get()}) {
            encoder->SendFrame(nullptr);
            // The comparison gives the stream's number, 1 for sound and 0 for the picture.
            writePackets(*encoder, muxer, encoder == audio.get());
            EXPECT_EQ(encoder->ReceivePacket(FrameUtil::NewAVPacket().get()), result::kEndOfStream);
        }
        ASSERT_EQ(muxer.Close(), result::kOk);
        EXPECT_EQ(muxer.Close(), result::kOk);

        const auto tracks = readFile(pc.folder() / c.name);
        ASSERT_EQ(tracks.size(), 2u);
        const Track& shown = tracks.at(AVMEDIA_TYPE_VIDEO);
        const Track& heard = tracks.at(AVMEDIA_TYPE_AUDIO);
        EXPECT_EQ(shown.codec, c.videoCodec);
        EXPECT_EQ(heard.codec, c.audioCodec);
        EXPECT_EQ(shown.frames, 60);
        const bool jpeg = c.videoCodec == AV_CODEC_ID_MJPEG;
        EXPECT_EQ(shown.colors, jpeg ? AVCOL_SPC_BT470BG : AVCOL_SPC_SMPTE170M) << "both are BT.601";
        EXPECT_EQ(shown.first, 0);
        EXPECT_NEAR(static_cast<double>(shown.end), 2000, 2);
        // Sound ends on a whole block in AAC: 87 blocks of 1024 samples at 44100 Hz last 2020 ms,
        // hence the wider tolerance.
        EXPECT_NEAR(static_cast<double>(heard.end), 2000, 50);
    }

    std::ifstream file(pc.folder() / "h264.MP4", std::ios::binary);
    const std::string content(std::istreambuf_iterator<char>(file), {});
    const std::size_t header = content.find("mvhd");
    ASSERT_NE(header, std::string::npos);
    // After the name come 4 bytes of version and flags and two times of 4 bytes each, so the time
    // scale begins 16 bytes from the name's start. The length is given because the expected string
    // begins with a zero byte.
    EXPECT_EQ(content.substr(header + 16, 4), std::string("\0\x0F\x42\x40", 4)) << "a time scale of 1000000";
}

/// The names of the boxes of which an MP4 consists.
std::string boxesOf(const std::filesystem::path& path) {
    std::ifstream file(path, std::ios::binary);
    // Reads a big-endian number, so the bytes 0, 0, 1, 0 give 256.
    const auto number = [&](int bytes) {
        std::uint64_t value = 0;
        while (bytes-- > 0)
            value = value << 8 | static_cast<std::uint8_t>(file.get());
        return value;
    };
    std::string names;
    // Each box begins with its size, which includes the size field and the name, so adding it
    // leads to the next box. Peeking finds the end of the file.
    for (std::uint64_t begin = 0; file.seekg(static_cast<std::streamoff>(begin)).peek() != EOF;) {
        std::uint64_t size = number(4);
        char name[5] = {};
        file.read(name, 4);
        names += name + std::string(" ");
        // A size of 1 means that the real one follows the name in 8 bytes, and 0 that the box
        // reaches to the end of the file.
        if (size == 1) size = number(8);
        if (size == 0) break;
        begin += size;
    }
    return names;
}

TEST(VideoFile, PlaysBeforeItsEndIsWrittenAndIsPlainAfterwards) {
    const ScratchPc pc;
    constexpr int kRate = 30;
    const auto encoder = CreateVideoEncoder(AV_CODEC_ID_H264, {.width = 320,
                                                               .height = 240,
                                                               .time_base = {1, kRate},
                                                               .framerate = {kRate, 1},
                                                               .max_b_frames = 0,
                                                               .global_header = true});
    ASSERT_TRUE(encoder);
    const std::filesystem::path file = pc.folder() / "growing.mp4", left = pc.folder() / "left.mp4";
    Muxer muxer;
    ASSERT_EQ(muxer.Open(file.string()), result::kOk);
    ASSERT_EQ(muxer.AddStream(encoder->context()), 0);
    ASSERT_EQ(muxer.WriteHeader(), result::kOk);
    for (int number = 0; number < 7 * kRate; ++number) {
        ASSERT_EQ(encoder->SendFrame(picture(*encoder->context(), number).get()), result::kOk);
        writePackets(*encoder, muxer, 0);
    }
    std::filesystem::copy_file(file, left);  // What a crash would leave.
    ASSERT_EQ(muxer.Close(), result::kOk);

    // Up to 3 of the 7 seconds may be missing from the copy, as it was taken before the muxer was
    // closed.
    EXPECT_GE(readFile(left)[AVMEDIA_TYPE_VIDEO].frames, 4 * kRate);
    // The encoder was never drained, so all 210 pictures are there only if each one gave its
    // packet at once.
    EXPECT_EQ(readFile(file)[AVMEDIA_TYPE_VIDEO].frames, 7 * kRate);
    // A single index behind the data, with no fragments left, is what makes the finished file
    // plain.
    EXPECT_EQ(boxesOf(file), "ftyp mdat moov ");
}

TEST(VideoFile, KeepsPassedPacketsByteForByte) {
    const ScratchPc pc;
    const auto encoder = CreateVideoEncoder(AV_CODEC_ID_MJPEG, {.width = 64,
                                                                .height = 48,
                                                                .pix_fmt = AV_PIX_FMT_YUVJ420P,
                                                                .time_base = {1, 30},
                                                                .framerate = {30, 1},
                                                                .use_qscale = true,
                                                                .global_quality = 472});
    ASSERT_TRUE(encoder);
    AVCodecParameters* parameters = avcodec_parameters_alloc();
    parameters->codec_type = AVMEDIA_TYPE_VIDEO;
    parameters->codec_id = AV_CODEC_ID_MJPEG;
    parameters->width = 64;
    parameters->height = 48;
    Muxer muxer;
    const std::string path = (pc.folder() / "camera.avi").string();
    ASSERT_EQ(muxer.Open(path), result::kOk);
    ASSERT_EQ(muxer.AddPassthroughStream(parameters, {1, 30}), 0);
    // Freed before anything is written, so the muxer has to keep its own copy.
    avcodec_parameters_free(&parameters);
    ASSERT_EQ(muxer.WriteHeader(), result::kOk);
    std::vector<std::string> sent;
    for (int number = 0; number < 5; ++number) {
        const auto packet = FrameUtil::NewAVPacket();
        // Steps of 20 in brightness make the packets differ, so a swapped or repeated one is
        // noticed below.
        encoder->SendFrame(picture(*encoder->context(), number * 20).get());
        ASSERT_EQ(encoder->ReceivePacket(packet.get()), result::kOk);
        sent.emplace_back(reinterpret_cast<const char*>(packet->data),
                          static_cast<std::size_t>(packet->size));
        // The pictures were numbered 0, 20, 40 and so on; the file gets them one frame apart.
        packet->pts = packet->dts = number;
        ASSERT_EQ(muxer.WritePacket(packet.get(), {1, 30}), result::kOk);
    }
    ASSERT_EQ(muxer.Close(), result::kOk);

    AVFormatContext* file = nullptr;
    ASSERT_EQ(avformat_open_input(&file, path.c_str(), nullptr, nullptr), 0);
    std::vector<std::string> found;
    for (const auto packet = FrameUtil::NewAVPacket(); av_read_frame(file, packet.get()) >= 0;
         av_packet_unref(packet.get())) {
        found.emplace_back(reinterpret_cast<const char*>(packet->data),
                           static_cast<std::size_t>(packet->size));
    }
    avformat_close_input(&file);
    EXPECT_EQ(found, sent);
}

TEST(Muxer, ChoosesAndRefusesContainers) {
    const ScratchPc pc;
    // An empty format leaves the choice to the name's ending, in upper or lower case. The Opus
    // track that a.MP4 takes is refused for a.avi even though MP4 is asked for.
    const struct {
        const char* name;
        const char* format;
        int opened;
        int codec, rate, added;
    } cases[] = {
        {"a.MP4", "", result::kOk, AV_CODEC_ID_OPUS, 44100, 0},
        {"a.avi", "MP4", result::kOk, AV_CODEC_ID_OPUS, 48000, result::kNotSupported},
        {"a.avi", "ogg", result::kOk, AV_CODEC_ID_VORBIS, 48000, 0},
        {"a.opus", "", result::kOk, AV_CODEC_ID_OPUS, 8000, 0},
        {"a.mp3", "", result::kOk, AV_CODEC_ID_MP3, 96000, 0},
        {"a.mov", "", result::kNotSupported, 0, 0, 0},
        {"a", "", result::kNotSupported, 0, 0, 0},
        {"a.", "", result::kNotSupported, 0, 0, 0},
    };
    for (const auto& c : cases) {
        SCOPED_TRACE(std::string(c.name) + " " + c.format);
        Muxer muxer;
        ASSERT_EQ(muxer.Open((pc.folder() / c.name).string(), c.format), c.opened);
        if (c.opened != result::kOk) continue;
        const auto encoder =
            CreateAudioEncoder(c.codec, {.sample_rate = c.rate, .channels = 2, .bit_rate = 96000});
        ASSERT_TRUE(encoder);
        ASSERT_EQ(encoder->Open(), result::kOk);
        // Whatever rate was asked for, from 8000 to 96000, these encoders settle on 48000.
        EXPECT_EQ(encoder->context()->sample_rate, 48000);
        EXPECT_EQ(muxer.AddStream(encoder->context()), c.added);
        const auto packet = FrameUtil::NewAVPacket();
        // Before the header is written no packet is accepted, whether or not the stream was.
        EXPECT_EQ(muxer.WritePacket(packet.get(), {1, 48000}), result::kWrongState);
        if (c.added < 0) continue;
        ASSERT_EQ(muxer.WriteHeader(), result::kOk);
        // There is only stream 0, so this number is out of range.
        packet->stream_index = 1;
        EXPECT_EQ(muxer.WritePacket(packet.get(), {1, 48000}), result::kInvalidArgument);
    }
}

TEST(Muxer, TellsOfAFullDisk) {
    const auto encoder = CreateVideoEncoder(AV_CODEC_ID_MJPEG, {.width = 64,
                                                                .height = 48,
                                                                .pix_fmt = AV_PIX_FMT_YUVJ420P,
                                                                .time_base = {1, 30},
                                                                .framerate = {30, 1}});
    Muxer muxer;
    ASSERT_EQ(muxer.Open("/dev/full", "avi"), result::kOk);
    ASSERT_EQ(muxer.AddStream(encoder->context()), 0);
    int worst = muxer.WriteHeader();
    encoder->SendFrame(picture(*encoder->context(), 0).get());
    const auto packet = FrameUtil::NewAVPacket();
    encoder->ReceivePacket(packet.get());
    // Writes are buffered, so the error may show in the header, the packet or only on closing.
    // Errors are negative and the smallest result is kept; the braces guarantee that the packet is
    // written before the file is closed.
    worst = std::min({worst, muxer.WritePacket(packet.get(), {1, 30}), muxer.Close()});
    EXPECT_EQ(worst, result::kInputOutput);
}

TEST(Encoder, FallsBackToSoftwareAndRefusesTheRest) {
    const VideoEncoderConfig config{
        .width = 64, .height = 64, .time_base = {1, 30}, .framerate = {30, 1}, .prefer_hardware = true};
    // A hardware type that can't be had must still give an encoder, and it has to report that it
    // uses none.
    for (const int accel : {HwaccelType::kD3D11VA, HwaccelType::kAmf}) {
        VideoEncoderConfig wanted = config;
        wanted.hwaccel = accel;
        const auto encoder = CreateVideoEncoder(AV_CODEC_ID_H264, wanted);
        ASSERT_TRUE(encoder);
        EXPECT_EQ(encoder->accel(), HwaccelType::kNone);
    }
    EXPECT_EQ(CreateVideoEncoder(AV_CODEC_ID_VP8, config), nullptr);
    EXPECT_EQ(CreateVideoEncoder(AV_CODEC_ID_H264, {}), nullptr);
    const auto closed = CreateAudioEncoder(AV_CODEC_ID_AAC, {.sample_rate = 48000, .channels = 2});
    EXPECT_EQ(closed->SendFrame(nullptr), result::kWrongState);
    // The state is checked before the argument, so even a null packet gives the wrong state.
    EXPECT_EQ(closed->ReceivePacket(nullptr), result::kWrongState);
}

TEST(AudioResampler, CountsSamplesWithoutGaps) {
    AudioResampler resampler;
    EXPECT_EQ(resampler.Convert(nullptr), result::kWrongState);
    EXPECT_EQ(resampler.Init({.channels = 77}, {}), result::kInvalidArgument);
    EXPECT_EQ(resampler.Init({.sample_rate = 0}, {}), result::kInvalidArgument);
    ASSERT_EQ(resampler.Init({.sample_fmt = AV_SAMPLE_FMT_S16, .channels = 1}, {}), result::kOk);
    // Gives the start and length of the block taken, or -1 and 0 if there was none.
    const auto pop = [&](int count) {
        const auto frame = FrameUtil::NewAVFrame();
        return resampler.Pop(count, frame.get()) == result::kOk ? std::pair(frame->pts, frame->nb_samples)
                                                                : std::pair(std::int64_t{-1}, 0);
    };
    resampler.Convert(tone(48000, 0).get());
    EXPECT_EQ(resampler.Size(), 480);
    // Asking for more than the 480 samples there takes nothing; they are still counted in the next
    // block.
    EXPECT_EQ(pop(960), std::pair(std::int64_t{-1}, 0));
    resampler.Convert(tone(48000, 1).get());
    EXPECT_EQ(pop(700), std::pair(std::int64_t{0}, 700));
    // 960 - 700 leaves 260 samples, and their time continues at 700.
    EXPECT_EQ(pop(0), std::pair(std::int64_t{700}, 260));
    EXPECT_EQ(pop(0), std::pair(std::int64_t{-1}, 0));
}

}  // namespace
