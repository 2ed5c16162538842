#include "desktop/meeting/recorder/stream_resampler.h"

#include <algorithm>
#include <cmath>

extern "C" {
#include <libavutil/frame.h>
#include <libavutil/samplefmt.h>
}

#include "desktop/common/log.h"
#include "desktop/meeting/recorder/mixed_signal.h"
#include "media/frame_util.h"

namespace Webcam {

using hwcodec::AudioFormat;
using hwcodec::result::kOk;

float SanitizeSample(float sample) {
    return std::abs(sample) <= 10 ? std::clamp(sample, -1.0f, 1.0f) : 0;
}

bool StreamResampler::InitializeResampler(const AudioFormatInfo& format) {
    resampler_.reset();
    format_ = format;
    if (format.rate == 0) return true;
    const AudioFormat input = AudioFormat::Of(format);
    if (input.ChannelMask() == 0) {
        LOG_E() << "Unsupported " << label_ << " channel count: " << format.channels;
        return false;
    }
    const int result = resampler_.emplace().Init(
        input, {.sample_rate = kMixedRate, .sample_fmt = AV_SAMPLE_FMT_FLT, .channels = 1});
    if (result != kOk) {
        LOG_E() << "Failed to initialize " << label_ << " resampler, ret=" << result;
        resampler_.reset();
        return false;
    }
    LOG_I() << label_ << " resampler initialized: " << format.rate << "Hz/" << format.channels << "ch -> "
            << kMixedRate << "Hz/1ch";
    return true;
}

bool StreamResampler::release() {
    const bool existed = resampler_.has_value();
    resampler_.reset();
    return existed;
}

bool StreamResampler::ResampleAudio(std::span<const std::byte> data) {
    if (data.empty()) return true;
    const int before = resampler_->Size();
    const int result = resampler_->Convert(data);
    if (result != kOk) {
        LOG_E() << "Resampling failed, ret=" << result;
        return false;
    }
    if (resampler_->Size() > before) return true;
    const std::size_t frames = AudioBlock{.data = data, .format = format_}.frames();
    LOG_W() << "Resampler output frames mismatch: expected="
            << frames * kMixedRate / static_cast<std::size_t>(format_.rate) << ", got=0";
    return false;
}

std::span<float> StreamResampler::EnsureFixedFrameCount(std::size_t count) {
    samples_.assign(count, 0);
    const auto ready = std::min(count, static_cast<std::size_t>(resampler_->Size()));
    if (ready < count) {
        LOG_V() << "[" << QString::fromStdString(label_).toLower() << "] insufficient samples, padded "
                << count - ready << " frames";
    }
    const auto frame = FrameUtil::NewAVFrame();
    if (resampler_->Pop(static_cast<int>(ready), frame.get()) == kOk)
        std::transform(reinterpret_cast<const float*>(frame->data[0]),
                       reinterpret_cast<const float*>(frame->data[0]) + ready, samples_.begin(),
                       SanitizeSample);
    return samples_;
}

}  // namespace Webcam
