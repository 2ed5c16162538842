/*
 * Feeds the recorder from the live picture and makes stills of the latest frame. The constructor
 * connects the previewer's signals directly to the recorder, which is held by reference and has to
 * outlive the session. The stills are copies taken on request and don't touch the recording.
 */
#include "desktop/preview/preview_record_session.h"

#include <opencv2/core.hpp>

#include "desktop/common/log.h"
#include "desktop/preview/video_frames.h"

namespace Webcam {
namespace {

// Compares ratios by cross-multiplying integers, so nothing is rounded. 1088x1920 gives 16 * 1088
// = 17408 against 9 * 1920 = 17280 and would miss the 9:16 test, hence the list before it.
// Whatever matches no ratio gets the landscape size.
QSize thumbnailSize(QSize picture) {
    const int w = picture.width();
    const int h = picture.height();
    // Upright pictures are padded to sizes that aren't exactly 9:16.
    for (const QSize upright : {QSize(736, 1280), QSize(2176, 3840), QSize(1088, 1920)}) {
        if (picture == upright) return {180, 320};
    }
    if (16 * w == 9 * h) return {180, 320};
    if (3 * w == 4 * h) return {400, 300};
    if (4 * w == 3 * h) return {300, 400};
    return {320, 180};
}

}  // namespace

PreviewRecordSession::PreviewRecordSession(media::Recorder& recorder)
    : previewer_({.active = [&recorder] { return recorder.isActive(); },
                  .backlogged = [&recorder] { return recorder.isBacklogged(); }}) {
    const auto record = [&recorder](const auto& picture, const VideoSourceInfo& source) {
        recorder.add(picture, source);
    };
    // Direct, so that the recorder gets each picture on the decoder's thread and doesn't wait for
    // a busy event loop.
    QObject::connect(&previewer_, &Previewer::videoFrameProduced, &previewer_, record, Qt::DirectConnection);
    QObject::connect(&previewer_, &Previewer::videoPacketProduced, &previewer_, record, Qt::DirectConnection);
    QObject::connect(
        &previewer_, &Previewer::captureStalled, &previewer_,
        [&recorder] { recorder.stop(media::RecorderError::CameraDisconnected); }, Qt::DirectConnection);
    QObject::connect(
        &previewer_, &Previewer::captureWillStop, &previewer_, [&recorder] { recorder.stop(); },
        Qt::DirectConnection);
}

void PreviewRecordSession::GetCurrentFrameMat(cv::Mat& image) const {
    const QVideoFrame frame = previewer_.latestFrame();
    if (!frame.isValid()) return;
    // Converted into a separate image first, so that a failed conversion leaves the caller's one
    // untouched.
    if (cv::Mat current = convertQVideoFrameToMat(frame); !current.empty()) image = std::move(current);
}

QString PreviewRecordSession::GenerateThumbnails(const QString& path) const {
    const QVideoFrame frame = previewer_.latestFrame();
    if (!frame.isValid()) {
        LOG_V() << "GenerateThumbnails: there is no picture";
        return {};
    }
    return saveVideoFrame(frame, path, thumbnailSize(frame.size())) ? path : QString();
}

}  // namespace Webcam
