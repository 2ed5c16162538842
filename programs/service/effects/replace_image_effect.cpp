#include "service/effects/replace_image_effect.h"

#include <opencv2/imgproc.hpp>

#include "effects/blur/i420.h"
#include "foundation/log.h"
#include "foundation/text.h"
#include "media/frame_util.h"
#include "vcam/virtual_camera_message.pb.h"

namespace korva::vcam {

ControlType ReplaceImageEffect::GetControlType() const {
    return USE_BACKGROUND_REPLACE_IMAGE;
}

ControlType ReplaceImageEffect::AppliedType() const {
    return replacer_.blurs() ? USE_BACKGROUND_BLUR : GetControlType();
}

IEffect::Result ReplaceImageEffect::Apply(SharedFxContext& context, PipelineFrame& frame) {
    const BackgroundFile wanted = BackgroundFile::of(frame);
    if (!replacer_.PrepareForFrame(context, wanted.size)) {
        LOG_E() << "ReplaceImageEffect: failed to init replace config";
        return Result::Drop;
    }
    if (loaded_ != wanted) {
        loaded_ = LoadImageBackground(wanted) ? std::optional(wanted) : std::nullopt;
        if (!loaded_) LOG_W() << "ReplaceImageEffect: image not loaded: " << text::oneLine(wanted.path);
    }
    return background_.empty() ? replacer_.blur(context, frame)
                               : replacer_.replace(context, frame, background_);
}

bool ReplaceImageEffect::LoadImageBackground(const BackgroundFile& file) {
    if (!file.exists()) {
        LOG_W() << "image is not exist : " << text::oneLine(file.path);
        refitBackground(file.size);
        return false;
    }
    background_ = fittedPicture(FrameUtil::ReadImageFile(file.path), file.size, cv::COLOR_BGR2YUV_I420);
    if (background_.empty()) LOG_E() << "Failed to load image: " << text::oneLine(file.path);
    return !background_.empty();
}

void ReplaceImageEffect::refitBackground(cv::Size size) {
    if (background_.empty() || qorm::pictureSizeOfI420(background_) == size) return;
    cv::Mat picture;
    cv::cvtColor(background_, picture, cv::COLOR_YUV2BGR_I420);
    background_ = fittedPicture(picture, size, cv::COLOR_BGR2YUV_I420);
}

void ReplaceImageEffect::ReleaseResources(SharedFxContext&) {
    replacer_.release();
    background_.release();
    loaded_.reset();
}

}  // namespace korva::vcam
