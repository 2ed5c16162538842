#include "desktop/meeting/recorder/stream_resampler.h"

#include <algorithm>
#include <cmath>
#include <cstring>
#include <utility>

extern "C" {
#include <libswresample/swresample.h>
}

#include "desktop/common/log.h"
#include "desktop/meeting/recorder/mixed_signal.h"

namespace Webcam {
namespace {

AVSampleFormat toFfmpeg(SampleFormat format) {
    switch (format) {
        case SampleFormat::Float32:
            return AV_SAMPLE_FMT_FLT;
        case SampleFormat::Int16:
            return AV_SAMPLE_FMT_S16;
        case SampleFormat::Int32:
            return AV_SAMPLE_FMT_S32;
        default:
            return AV_SAMPLE_FMT_NONE;
    }
}

bool isMixedFormat(const AudioFormatInfo& format) {
    return format.sampleRate == kMixedRate && format.channels == 1 &&
           format.sampleFormat == SampleFormat::Float32;
}

}  // namespace

float SanitizeSample(float sample) {
    return std::abs(sample) <= 10 ? std::clamp(sample, -1.0f, 1.0f) : 0;
}

void StreamResampler::Free::operator()(SwrContext* context) const {
    swr_free(&context);
}

bool StreamResampler::InitializeResampler(const AudioFormatInfo& format) {
    context_.reset();
    fifo_.clear();
    format_ = format;
    if (!format.isValid() || isMixedFormat(format)) return true;

    AVChannelLayout input{};
    AVChannelLayout mono{};
    av_channel_layout_default(&input, format.channels);
    av_channel_layout_default(&mono, 1);
    if (input.order != AV_CHANNEL_ORDER_NATIVE) {
        LOG_E() << "Unsupported " << label_ << " channel count: " << format.channels;
        return false;
    }
    SwrContext* context = nullptr;
    int result = swr_alloc_set_opts2(&context, &mono, AV_SAMPLE_FMT_FLT, kMixedRate, &input,
                                     toFfmpeg(format.sampleFormat), format.sampleRate, 0, nullptr);
    context_.reset(context);
    if (!context) {
        LOG_E() << "Failed to allocate " << label_ << " resampler";
        return false;
    }
    if (result >= 0) result = swr_init(context);
    if (result < 0) {
        LOG_E() << "Failed to initialize " << label_ << " resampler, ret=" << result;
        context_.reset();
        return false;
    }
    LOG_I() << label_ << " resampler initialized: " << format.sampleRate << "Hz/" << format.channels
            << "ch -> " << kMixedRate << "Hz/1ch";
    return true;
}

bool StreamResampler::release() {
    return std::exchange(context_, nullptr) != nullptr;
}

bool StreamResampler::ResampleAudio(std::span<const std::byte> data) {
    samples_.clear();
    if (data.empty()) return true;
    if (context_) {
        if (!convert({.data = data, .format = format_})) return false;
    } else {
        samples_.resize(data.size() / sizeof(float));
        std::memcpy(samples_.data(), data.data(), samples_.size() * sizeof(float));
    }
    std::ranges::transform(samples_, samples_.begin(), SanitizeSample);
    return true;
}

bool StreamResampler::convert(const AudioBlock& block) {
    const auto frames = static_cast<int>(block.frames());
    const int rate = block.format.sampleRate;
    const auto expected = static_cast<int>(
        av_rescale_rnd(swr_get_delay(context_.get(), rate) + frames, kMixedRate, rate, AV_ROUND_UP));
    samples_.resize(static_cast<std::size_t>(expected));
    auto* output = reinterpret_cast<std::uint8_t*>(samples_.data());
    const auto* input = reinterpret_cast<const std::uint8_t*>(block.data.data());
    const int converted = swr_convert(context_.get(), &output, expected, &input, frames);
    if (converted < 0) LOG_E() << "Resampling failed, ret=" << converted;
    if (converted == 0) LOG_W() << "Resampler output frames mismatch: expected=" << expected << ", got=0";
    samples_.resize(static_cast<std::size_t>(std::max(converted, 0)));
    return converted > 0;
}

std::span<float> StreamResampler::EnsureFixedFrameCount(std::size_t count) {
    fifo_.insert(fifo_.end(), samples_.begin(), samples_.end());
    if (fifo_.size() < count) {
        LOG_V() << "[" << QString::fromStdString(label_).toLower() << "] insufficient samples, padded "
                << count - fifo_.size() << " frames";
        fifo_.resize(count);
    }
    const auto end = fifo_.begin() + static_cast<std::ptrdiff_t>(count);
    samples_.assign(fifo_.begin(), end);
    fifo_.erase(fifo_.begin(), end);
    return samples_;
}

}  // namespace Webcam
