/*
 * Decodes a whole recording with FFmpeg into plain lists that tests can compare: pictures with
 * their time, bytes and camera number, and the sound of the first channel. The constructor does
 * all the reading; flashes() and beeps() then work on those lists alone. Both give times in
 * seconds of the file, so that picture and sound can be held against each other.
 */
#include "recorded_file.h"

#include <algorithm>
#include <cmath>

#include <gtest/gtest.h>

extern "C" {
#include <libavcodec/avcodec.h>
#include <libavformat/avformat.h>
}

#include "camsim/frame_code.h"
#include "media/frame_util.h"

namespace {

// Planar float has a plane for each channel, so the index is the sample itself. In 16-bit sound
// the channels alternate: sample 3 of a stereo frame is at index 6, and a value of 16384 gives
// 0.5.
float level(const AVFrame& frame, int sample) {
    if (frame.format == AV_SAMPLE_FMT_FLTP) return reinterpret_cast<const float*>(frame.data[0])[sample];
    EXPECT_EQ(frame.format, AV_SAMPLE_FMT_S16);
    constexpr float kLoudest = 32768;
    return reinterpret_cast<const std::int16_t*>(frame.data[0])[sample * frame.ch_layout.nb_channels] /
           kLoudest;
}

}  // namespace

RecordedFile::RecordedFile(const std::filesystem::path& path) {
    AVFormatContext* file = nullptr;
    // FFmpeg frees the context itself when opening fails. The object then stays empty, with opened
    // false.
    if (avformat_open_input(&file, path.c_str(), nullptr, nullptr) < 0) return;
    opened = avformat_find_stream_info(file, nullptr) >= 0;
    std::vector<AVCodecContext*> decoders;
    for (unsigned i = 0; i < file->nb_streams; ++i) {
        const AVCodecParameters* parameters = file->streams[i]->codecpar;
        // One decoder for each stream in the same order, so that a packet's stream index finds its
        // decoder.
        decoders.push_back(avcodec_alloc_context3(avcodec_find_decoder(parameters->codec_id)));
        avcodec_parameters_to_context(decoders[i], parameters);
        decoders[i]->thread_count = 1;  // Each packet gives its frame at once.
        EXPECT_EQ(avcodec_open2(decoders[i], nullptr, nullptr), 0);
        (parameters->codec_type == AVMEDIA_TYPE_VIDEO ? videoCodec : audioCodec) =
            avcodec_get_name(parameters->codec_id);
    }
    const auto frame = FrameUtil::NewAVFrame();
    for (const auto packet = FrameUtil::NewAVPacket(); av_read_frame(file, packet.get()) >= 0;
         av_packet_unref(packet.get())) {
        AVCodecContext* decoder = decoders[static_cast<std::size_t>(packet->stream_index)];
        // Time stamps count in units of the stream's time base: 45000 at 1/90000 is 0.5 seconds.
        const double time =
            static_cast<double>(packet->pts) * av_q2d(file->streams[packet->stream_index]->time_base);
        EXPECT_EQ(avcodec_send_packet(decoder, packet.get()), 0);
        while (avcodec_receive_frame(decoder, frame.get()) == 0) {
            if (decoder->codec_type == AVMEDIA_TYPE_VIDEO) {
                const auto code =
                    frame_code::read(frame->data[0], static_cast<std::size_t>(frame->linesize[0]),
                                     frame->width, frame->height);
                EXPECT_TRUE(code) << "at " << time;
                // The packet stored here is the one just sent. It belongs to this frame only
                // because the decoder holds none back. A picture whose code can't be read gets
                // number -1.
                pictures.push_back({.time = time,
                                    .packet = {reinterpret_cast<const char*>(packet->data),
                                               static_cast<std::size_t>(packet->size)},
                                    .number = code ? code->number : -1,
                                    .flash = code && code->flash});
            } else {
                rate = frame->sample_rate;
                for (int i = 0; i < frame->nb_samples; ++i)
                    sound.push_back(level(*frame, i));
            }
        }
    }
    for (AVCodecContext*& decoder : decoders)
        avcodec_free_context(&decoder);
    avformat_close_input(&file);
}

std::vector<double> RecordedFile::flashes(int fps) const {
    // The anchor is a dark picture followed directly by a bright one with the next number. With a
    // gap between them the flash might have begun in the gap. Without such a pair there is nothing
    // to count from, and the result is empty.
    const auto first = std::ranges::adjacent_find(pictures, [](const Picture& before, const Picture& after) {
        return !before.flash && after.flash && after.number == before.number + 1;
    });
    std::vector<double> times;
    if (first == pictures.end()) return times;
    const std::int64_t flash = (first + 1)->number;
    // Flashes come every fps numbers, so a picture's place after the latest one is a remainder,
    // kept from going negative: for a flash at 100 and 30 fps, number 95 gives 25.
    for (std::size_t i = 1; i < pictures.size(); ++i) {
        // The first picture since the last flash; after a pause there may not have been any.
        const auto since = [&](const Picture& one) { return ((one.number - flash) % fps + fps) % fps; };
        // A smaller remainder than before means that a flash lies between the two. With a flash at
        // 100 and 30 fps, 128 followed by 132 goes from 28 to 2, so it began 2/30 seconds before
        // picture 132. Steps of half a period or more are passed over, as after a pause.
        const std::int64_t step = pictures[i].number - pictures[i - 1].number;
        if (step < fps / 2 && since(pictures[i]) < since(pictures[i - 1]))
            times.push_back(pictures[i].time - static_cast<double>(since(pictures[i])) / fps);
    }
    return times;
}

// A beep begins at a loud sample after more than a quarter of a second of quiet, 12000 samples at
// 48 kHz. The short dips within a tone therefore don't count as new beeps, nor does a sound within
// the first quarter second of the file.
std::vector<double> RecordedFile::beeps() const {
    constexpr float kLoud = 0.1f;
    std::vector<double> times;
    std::int64_t quiet = 0;
    for (std::size_t i = 0; i < sound.size(); ++i, ++quiet) {
        if (std::abs(sound[i]) < kLoud) continue;
        if (quiet > rate / 4) times.push_back(static_cast<double>(i) / rate);
        quiet = 0;
    }
    return times;
}
