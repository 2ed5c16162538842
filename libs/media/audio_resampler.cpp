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

bool isValid(const AudioFormat& format) {
    return format.sample_rate > 0 && format.channels > 0 && format.sample_fmt != AV_SAMPLE_FMT_NONE;
}

/// Gives an empty frame room for samples of a format; FFmpeg's error otherwise.
int allocate(AVFrame& frame, const AudioFormat& format, int samples) {
    frame.format = format.sample_fmt;
    frame.sample_rate = format.sample_rate;
    frame.nb_samples = samples;
    av_channel_layout_from_mask(&frame.ch_layout, format.ChannelMask());
    return av_frame_get_buffer(&frame, 0);
}

}  // namespace

std::uint64_t AudioFormat::ChannelMask() const {
    if (channel_mask != 0) return channel_mask;
    AVChannelLayout layout{};
    av_channel_layout_default(&layout, channels);
    return layout.order == AV_CHANNEL_ORDER_NATIVE ? layout.u.mask : 0;
}

int AudioResampler::Init(const AudioFormat& input, const AudioFormat& output) {
    Close();
    input_ = input;
    output_ = output;
    if (!isValid(input) || !isValid(output)) {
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
    fifo_ = av_audio_fifo_alloc(static_cast<AVSampleFormat>(output.sample_fmt), output.channels, 1);
    if (!fifo_) {
        LOG_E() << "av_audio_fifo_alloc failed";
        Close();
        return result::kLibraryFailed;
    }
    return result::kOk;
}

int AudioResampler::Convert(const AVFrame* frame) {
    if (!resampler_) return result::kWrongState;
    const int received = frame ? frame->nb_samples : 0;
    const auto room =
        static_cast<int>(av_rescale_rnd(swr_get_delay(resampler_, input_.sample_rate) + received,
                                        output_.sample_rate, input_.sample_rate, AV_ROUND_UP));
    if (room <= 0) return result::kOk;

    const auto converted = FrameUtil::NewAVFrame();
    const int answer = allocate(*converted, output_, room);
    if (answer < 0) {
        LOG_E() << "av_frame_get_buffer failed: " << AvErrorString(answer);
        return result::kLibraryFailed;
    }
    const auto samples = frame ? const_cast<const std::uint8_t**>(frame->extended_data) : nullptr;
    const int produced = swr_convert(resampler_, converted->extended_data, room, samples, received);
    if (produced < 0) {
        LOG_E() << "swr_convert failed: " << AvErrorString(produced);
        return result::kLibraryFailed;
    }
    const auto planes = reinterpret_cast<void**>(converted->extended_data);
    if (produced > 0 && av_audio_fifo_write(fifo_, planes, produced) < produced) {
        LOG_E() << "av_audio_fifo_write short write";
        return result::kLibraryFailed;
    }
    return result::kOk;
}

int AudioResampler::Pop(int count, AVFrame* frame) {
    if (!fifo_ || !frame) return result::kInvalidArgument;
    const int waiting = av_audio_fifo_size(fifo_);
    if (waiting <= 0 || waiting < count) return result::kTryAgain;
    const int samples = count > 0 ? count : waiting;
    const int answer = allocate(*frame, output_, samples);
    if (answer < 0) {
        LOG_E() << "Pop av_frame_get_buffer failed: " << AvErrorString(answer);
        return result::kLibraryFailed;
    }
    if (av_audio_fifo_read(fifo_, reinterpret_cast<void**>(frame->extended_data), samples) < samples) {
        LOG_E() << "av_audio_fifo_read short read";
        av_frame_unref(frame);
        return result::kLibraryFailed;
    }
    frame->pts = nextPts_;
    nextPts_ += samples;
    return result::kOk;
}

int AudioResampler::Size() const {
    return fifo_ ? av_audio_fifo_size(fifo_) : 0;
}

void AudioResampler::Close() {
    swr_free(&resampler_);
    av_audio_fifo_free(fifo_);
    fifo_ = nullptr;
}

}  // namespace hwcodec
