#include "service/effects/smart_whiteboard_effect.h"

#include "foundation/log.h"
#include "foundation/text.h"
#include "service/stages/shared_fx_context.h"
#include "vcam/virtual_camera_message.pb.h"
#include "vcam/whiteboard_file.h"

namespace korva::vcam {
namespace {

/// Null on failure. With a fourth channel the warp takes two thirds of the time.
std::shared_ptr<AVFrame> asBgra(SharedFxContext& context, const std::shared_ptr<AVFrame>& picture) {
    auto bgra = context.AcquireFrame(picture->width, picture->height, AV_PIX_FMT_BGRA, 0);
    const auto scaler = bgra ? context.scalers().GetScaler(picture, bgra) : nullptr;
    return scaler && scaler->ScaleFrameInto(picture, bgra) >= 0 ? bgra : nullptr;
}

}  // namespace

ControlType SmartWhiteboardEffect::GetControlType() const {
    return USE_SMART_WHITEBOARD;
}

IEffect::Result SmartWhiteboardEffect::Apply(SharedFxContext& context, PipelineFrame& frame) {
    const cv::Size size(frame.frame->width, frame.frame->height);
    const Source source{.path = frame.config.path, .pathRevision = frame.config.pathRevision, .size = size};
    if (source_ != source) {
        LoadJson(source);
        context.TrimFramePool(size.width, size.height);
    }
    if (corners_.empty()) return Result::Keep;

    const auto bgra = asBgra(context, frame.frame);
    if (!bgra) return Result::Drop;
    const cv::Mat picture(size, CV_8UC4, bgra->data[0], bgra->linesize[0]);
    if (const int failure = processor_.WarpToSpecifySize(picture, corners_, size, warped_)) {
        LOG_E() << "failed to process white board,error: " << failure;
        return Result::Drop;
    }
    const bool stored =
        SharedFxContext::ConvertMatToFrame(warped_, *frame.frame, AV_PIX_FMT_BGRA, AV_PIX_FMT_YUV420P);
    return stored ? Result::Keep : Result::Drop;
}

void SmartWhiteboardEffect::LoadJson(const Source& source) {
    source_ = source;
    corners_.clear();
    const auto [file, damage] = ReadWhiteboardFile(text::pathFromUtf8(source.path));
    if (!damage.empty()) LOG_E() << "failed to parse whiteboard json: " << text::oneLine(damage);
    const WhiteboardFile::Board* const board = file.board(file.select);
    if (!board) return;
    for (const auto [x, y] : *board)
        corners_.emplace_back(source.size.width * x, source.size.height * y);
}

void SmartWhiteboardEffect::ReleaseResources(SharedFxContext&) {
    source_.reset();
    corners_.clear();
    warped_.release();
}

}  // namespace korva::vcam
