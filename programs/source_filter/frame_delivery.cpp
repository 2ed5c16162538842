/*
 * Fills the samples of one run, first with black while the service is being asked, then with the
 * service's shared picture. The format's header fixes mode, table index and pace at construction.
 * A negative index makes both fill methods fail, with a black buffer.
 */
#include "source_filter/frame_delivery.h"

#include "foundation/log.h"

namespace korva::vcam {

using namespace platform::filter;

namespace {

constexpr std::int64_t kDefaultFrameTime = kTicksPerSecond / 30;

// A time of 0 mustn't get further: modeOf divides by it, and the clock's catch-up loop would add 0
// for ever.
std::int64_t frameTimeOf(const VideoInfoHeader& format) {
    return format.AvgTimePerFrame != 0 ? format.AvgTimePerFrame : kDefaultFrameTime;
}

/// The rate is cut to a whole number: 29.97 becomes 29, which the table takes for 30.
VirtualCameraMode modeOf(const VideoInfoHeader& format) {
    const std::int64_t rate = kTicksPerSecond / frameTimeOf(format);
    return {.width = format.bitmap.biWidth,
            .height = format.bitmap.biHeight,
            .framerate = static_cast<float>(rate)};
}

}  // namespace

// The members are set in the order of their declaration, so mode_ is ready for the index and the
// picture.
FrameDelivery::FrameDelivery(const VideoInfoHeader& format)
    : mode_(modeOf(format)),
      modeIndex_(FindVirtualCameraModeIndex(mode_.width, mode_.height, mode_.framerate)),
      clock_(SampleClock::Ticks(frameTimeOf(format))),
      picture_(mode_) {
    if (format.AvgTimePerFrame == 0) LOG_E() << "AvgTimePerFrame is 0";
}

HResult FrameDelivery::fillFirst(MediaSample& sample, ServiceZeruzezera& service, bool& asked) {
    const qelog::RepeatFilter::Round round(repeats_);
    // The black comes before the index check, so that a refused format doesn't leave old bytes in
    // the buffer.
    FillBlackYuy2(sample.buffer);
    LOG_I() << "GetCommand, width: " << mode_.width << ", height:" << mode_.height
            << ", fRate: " << mode_.framerate;
    if (modeIndex_ < 0) {
        LOG_E() << "Invalid type!";
        return hresult::kInvalidArgument;
    }
    LOG_I() << "SetFormat, width: " << mode_.width << ", height: " << mode_.height
            << ", frame rate: " << mode_.framerate << ", cmd: " << modeIndex_;
    // On the early return above, `asked` keeps the caller's value.
    asked = service.ChangeResolution(mode_);
    clock_.stamp(sample);
    return hresult::kOk;
}

HResult FrameDelivery::fillNext(MediaSample& sample) {
    if (modeIndex_ < 0) {
        LOG_E() << "Get resolution index failed, resolution: " << mode_.width << "x" << mode_.height << "f"
                << mode_.framerate;
        FillBlackYuy2(sample.buffer);
        return hresult::kUnexpected;
    }
    clock_.waitForPicture();
    const SharedPicture::Result result = picture_.copyTo(sample.buffer);
    if (result == SharedPicture::Result::Copied) {
        // written() reads the opened block, which surely exists only after Copied.
        clock_.stamp(sample, picture_.written());
        return hresult::kOk;
    }
    FillBlackYuy2(sample.buffer);
    if (result == SharedPicture::Result::Failed) return hresult::kUnexpected;
    // No stamp paces a sample without a block, so this wait keeps the caller from spinning.
    clock_.waitOneFrame();
    return hresult::kOk;
}

}  // namespace korva::vcam
