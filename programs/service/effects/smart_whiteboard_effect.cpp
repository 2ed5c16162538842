#include "service/effects/smart_whiteboard_effect.h"

extern "C" {
#include <libavutil/frame.h>
}

#include "foundation/log.h"
#include "foundation/text.h"
#include "service/stages/shared_fx_context.h"
#include "vcam/virtual_camera_message.pb.h"

namespace korva::vcam {

ControlType SmartWhiteboardEffect::GetControlType() const {
    return USE_SMART_WHITEBOARD;
}

IEffect::Result SmartWhiteboardEffect::Apply(SharedFxContext&, PipelineFrame& frame) {
    if (!frame.mirroring) return Result::Drop;
    const cv::Size size(frame.frame->width, frame.frame->height);
    const Source source{.path = frame.config.background.file,
                        .fileRevision = frame.config.fileRevision,
                        .size = size,
                        .mirroring = *frame.mirroring};
    if (source_ != source) LoadJson(source);
    if (!fits_) return Result::Drop;
    if (brightness_.corners.empty()) return Result::Keep;

    if (!SharedFxContext::PackI420(frame, plain_)) return Result::Drop;
    const cv::Mat plain[] = {plain_.rowRange(0, size.height),
                             {size / 2, CV_8U, plain_.ptr(size.height)},
                             {size / 2, CV_8U, plain_.ptr(size.height) + (size / 2).area()}};
    for (const int plane : {0, 1, 2}) {
        cv::Mat warped(plain[plane].size(), CV_8U, frame.frame->data[plane], frame.frame->linesize[plane]);
        auto& [black, processor, corners] = plane == 0 ? brightness_ : colours_;
        if (const int failure =
                processor.WarpToSpecifySize(plain[plane], corners, warped.size(), warped, black)) {
            LOG_E() << "failed to process white board,error: " << failure;
            return Result::Drop;
        }
    }
    return Result::Keep;
}

void SmartWhiteboardEffect::LoadJson(const Source& source) {
    source_ = source;
    brightness_.corners.clear();
    colours_.corners.clear();
    const auto [file, damage] = ReadWhiteboardFile(text::pathFromUtf8(source.path));
    if (!damage.empty()) LOG_E() << "failed to parse whiteboard json: " << text::oneLine(damage);
    fits_ = file.fits(source.size.width, source.size.height);
    const WhiteboardFile now = file.mirroredLike(source.mirroring);
    const WhiteboardFile::Board* const board = now.board(now.select);
    if (!board) return;
    for (const auto [x, y] : *board) {
        const cv::Point2f corner(source.size.width * x, source.size.height * y);
        brightness_.corners.push_back(corner);
        colours_.corners.push_back(corner / 2);
    }
}

void SmartWhiteboardEffect::ReleaseResources(SharedFxContext&) {
    *this = SmartWhiteboardEffect();
}

}  // namespace korva::vcam
