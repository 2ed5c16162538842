/*
 * Converts sound with libswresample and queues the result in an FFmpeg audio FIFO, from which
 * frames of whatever length the caller wants are taken. Both Convert overloads end in ConvertInto,
 * which writes to the queue, and Pop is the only one that takes from it. Init has to succeed
 * first, since it creates the resampler and the queue, and Close frees both.
 */
#include "media/audio_resampler.h"

extern "C" {
#include <libavutil/audio_fifo.h>
#include <libavutil/channel_layout.h>
#include <libavutil/frame.h>
#include <libswresample/swresample.h>
}

#include "foundation/log.h"
#include "media/frame_util.h"

namespace hwcodec {
namespace {

// A combination that FFmpeg has no match for here, such as integers of 24 bits, becomes
// AV_SAMPLE_FMT_NONE, which IsValid turns down and Init reports as an invalid argument.
AVSampleFormat sampleFormatOf(const platform::AudioFormat& captured) {
    if (captured.samples == platform::AudioFormat::Samples::Float)
        return captured.bits == 32 ? AV_SAMPLE_FMT_FLT : AV_SAMPLE_FMT_NONE;
    if (captured.bits == 16) return AV_SAMPLE_FMT_S16;
    return captured.bits == 32 ? AV_SAMPLE_FMT_S32 : AV_SAMPLE_FMT_NONE;
}

/// Gives an empty frame room for samples of a format; FFmpeg's error otherwise.
int allocate(AVFrame& frame, const AudioFormat& format, int samples) {
    frame.format = format.sample_fmt;
    frame.sample_rate = format.sample_rate;
    frame.nb_samples = samples;
    // The format, the sample count and the layout have to be set before av_frame_get_buffer, which
    // works out the size and number of the planes from them.
    av_channel_layout_from_mask(&frame.ch_layout, format.ChannelMask());
    return av_frame_get_buffer(&frame, 0);
}

}  // namespace

AudioFormat AudioFormat::Of(const platform::AudioFormat& captured) {
    return {
        .sample_rate = captured.rate, .sample_fmt = sampleFormatOf(captured), .channels = captured.channels};
}

bool AudioFormat::IsValid() const {
    return sample_rate > 0 && channels > 0 && sample_fmt != AV_SAMPLE_FMT_NONE;
}

std::uint64_t AudioFormat::ChannelMask() const {
    if (channel_mask != 0) return channel_mask;
    AVChannelLayout layout{};
    av_channel_layout_default(&layout, channels);
    // Only a layout in native order has a mask; for a channel count without a usual layout the
    // union holds none. The 0 then makes av_channel_layout_from_mask fail, and Init gives up.
    return layout.order == AV_CHANNEL_ORDER_NATIVE ? layout.u.mask : 0;
}

int AudioResampler::Init(const AudioFormat& input, const AudioFormat& output) {
    // Frees what an earlier Init made, so that a second one neither leaks it nor mixes samples of
    // two formats in the queue.
    Close();
    input_ = input;
    output_ = output;
    if (!input.IsValid() || !output.IsValid()) {
        LOG_E() << "AudioResampler::Init invalid format: in(rate=" << input.sample_rate
                << ",ch=" << input.channels << ",fmt=" << input.sample_fmt
                << ") out(rate=" << output.sample_rate << ",ch=" << output.channels
                << ",fmt=" << output.sample_fmt << ")";
        return result::kInvalidArgument;
    }
    AVChannelLayout inputLayout{};
    AVChannelLayout outputLayout{};
    if (av_channel_layout_from_mask(&inputLayout, input.ChannelMask()) < 0 ||
        av_channel_layout_from_mask(&outputLayout, output.ChannelMask()) < 0) {
        LOG_E() << "AudioResampler::Init cannot derive channel layout: in_ch=" << input.channels
                << " out_ch=" << output.channels;
        return result::kInvalidArgument;
    }
    int answer = swr_alloc_set_opts2(
        &resampler_, &outputLayout, static_cast<AVSampleFormat>(output.sample_fmt), output.sample_rate,
        &inputLayout, static_cast<AVSampleFormat>(input.sample_fmt), input.sample_rate, 0, nullptr);
    if (answer < 0) {
        LOG_E() << "swr_alloc_set_opts2 failed: " << AvErrorString(answer);
        return result::kLibraryFailed;
    }
    answer = swr_init(resampler_);
    if (answer < 0) {
        LOG_E() << "swr_init failed: " << AvErrorString(answer);
        Close();
        return result::kLibraryFailed;
    }
    // One sample is only the starting size: av_audio_fifo_write enlarges the queue when it needs
    // more room.
    fifo_ = av_audio_fifo_alloc(static_cast<AVSampleFormat>(output.sample_fmt), output.channels, 1);
    if (!fifo_) {
        LOG_E() << "av_audio_fifo_alloc failed";
        Close();
        return result::kLibraryFailed;
    }
    return result::kOk;
}

int AudioResampler::Convert(std::span<const std::byte> samples) {
    const int width = av_get_bytes_per_sample(static_cast<AVSampleFormat>(input_.sample_fmt));
    const auto* plane = reinterpret_cast<const std::uint8_t*>(samples.data());
    // Interleaved samples lie in a single plane, so the address of one pointer is a whole plane
    // list. The count is per channel: 1920 bytes of 16-bit stereo are 1920 / (2 · 2) = 480
    // samples.
    return ConvertInto(&plane, static_cast<int>(samples.size()) / (width * input_.channels));
}

int AudioResampler::Convert(const AVFrame* frame) {
    // No input at all tells swr_convert to flush the samples it has kept back for its filter.
    if (!frame) return ConvertInto(nullptr, 0);
    return ConvertInto(const_cast<const std::uint8_t**>(frame->extended_data), frame->nb_samples);
}

int AudioResampler::ConvertInto(const std::uint8_t** planes, int received) {
    if (!resampler_) return result::kWrongState;
    // Room for all that can come out: what the resampler still holds, counted at the input rate,
    // plus the new samples, rounded up. From 44100 to 48000 Hz, 16 held and 441 received make 457
    // · 48000 / 44100 = 497.4, so 498.
    const auto room =
        static_cast<int>(av_rescale_rnd(swr_get_delay(resampler_, input_.sample_rate) + received,
                                        output_.sample_rate, input_.sample_rate, AV_ROUND_UP));
    // With nothing received and nothing held back there is nothing to convert, and
    // av_frame_get_buffer would refuse a frame of no samples.
    if (room <= 0) return result::kOk;

    const auto converted = FrameUtil::NewAVFrame();
    const int answer = allocate(*converted, output_, room);
    if (answer < 0) {
        LOG_E() << "av_frame_get_buffer failed: " << AvErrorString(answer);
        return result::kLibraryFailed;
    }
    const int produced = swr_convert(resampler_, converted->extended_data, room, planes, received);
    if (produced < 0) {
        LOG_E() << "swr_convert failed: " << AvErrorString(produced);
        return result::kLibraryFailed;
    }
    const auto output = reinterpret_cast<void**>(converted->extended_data);
    // Fewer samples than there is room for may come out, or none while the filter is still
    // filling, so the count from swr_convert decides how much is queued.
    if (produced > 0 && av_audio_fifo_write(fifo_, output, produced) < produced) {
        LOG_E() << "av_audio_fifo_write short write";
        return result::kLibraryFailed;
    }
    return result::kOk;
}

int AudioResampler::Pop(int count, AVFrame* frame) {
    if (!fifo_ || !frame) return result::kInvalidArgument;
    const int waiting = av_audio_fifo_size(fifo_);
    // This comes before the frame is touched, so it is still empty after kTryAgain. With 2500
    // waiting, Pop(1024) works twice and then finds only 452; Pop(0) would still fetch those.
    if (waiting <= 0 || waiting < count) return result::kTryAgain;
    const int samples = count > 0 ? count : waiting;
    const int answer = allocate(*frame, output_, samples);
    if (answer < 0) {
        LOG_E() << "Pop av_frame_get_buffer failed: " << AvErrorString(answer);
        return result::kLibraryFailed;
    }
    if (av_audio_fifo_read(fifo_, reinterpret_cast<void**>(frame->extended_data), samples) < samples) {
        LOG_E() << "av_audio_fifo_read short read";
        // Gives the buffer back, so that the caller gets an empty frame again, as it does after
        // kTryAgain.
        av_frame_unref(frame);
        return result::kLibraryFailed;
    }
    frame->pts = nextPts_;
    // Moves on only after a successful read, so a failed Pop leaves no gap in the count. Frames of
    // 1024 get 0, 1024, 2048 and so on, in units of the output rate.
    nextPts_ += samples;
    return result::kOk;
}

int AudioResampler::Size() const {
    return fifo_ ? av_audio_fifo_size(fifo_) : 0;
}

void AudioResampler::Close() {
    swr_free(&resampler_);
    av_audio_fifo_free(fifo_);
    // swr_free clears the pointer it is given, but av_audio_fifo_free gets only a copy. Without
    // this line a second Close, such as the destructor's, would free the queue twice.
    fifo_ = nullptr;
}

}  // namespace hwcodec
