#include "service/effects/replace_video_effect.h"

#include "foundation/log.h"
#include "foundation/text.h"
#include "service/stages/shared_fx_context.h"
#include "vcam/virtual_camera_message.pb.h"

namespace korva::vcam {

ControlType ReplaceVideoEffect::GetControlType() const {
    return USE_BACKGROUND_REPLACE_VIDEO;
}

ControlType ReplaceVideoEffect::AppliedType() const {
    return replacer_.blurs() ? USE_BACKGROUND_BLUR : GetControlType();
}

IEffect::Result ReplaceVideoEffect::Apply(SharedFxContext& context, PipelineFrame& frame) {
    const BackgroundFile wanted = BackgroundFile::of(frame);
    if (!replacer_.PrepareForFrame(context, wanted.size)) {
        LOG_E() << "ReplaceVideoEffect: failed to init replace config";
        return Result::Drop;
    }
    if (opened_ != wanted || openedForGpu_ != replacer_.usesGpu()) {
        opened_ = OpenVideoBackground(context, wanted) ? std::optional(wanted) : std::nullopt;
        if (!opened_) LOG_W() << "ReplaceVideoEffect: video not opened: " << text::oneLine(wanted.path);
    }
    if (!opened_) return replacer_.blur(context, frame);
    context.BackgroundVideoReader().GetAVFrame(frame.time(), background_);
    return replacer_.replace(context, frame, background_);
}

bool ReplaceVideoEffect::OpenVideoBackground(SharedFxContext& context, const BackgroundFile& file) {
    if (!file.exists()) {
        LOG_W() << "video is not exist : " << text::oneLine(file.path);
        return false;
    }
    background_.release();
    openedForGpu_ = replacer_.usesGpu();
    // A graphics card scales the pictures itself.
    using FrameUtil::Fit;
    const Fit fit = openedForGpu_ ? Fit::CropOnly : Fit::CropAndScale;
    if (!context.BackgroundVideoReader().Open(file.path, {.size = file.size, .fit = fit})) {
        LOG_E() << "failed to open video that used for background-replace";
        return false;
    }
    LOG_I() << "success to open video that used for background-replace";
    return true;
}

void ReplaceVideoEffect::ReleaseResources(SharedFxContext& context) {
    context.BackgroundVideoReader().Close();
    replacer_.release();
    background_.release();
    opened_.reset();
}

}  // namespace korva::vcam
