#include "desktop/preview/ai_record_surface.h"

namespace Webcam {

void AiRecordSurface::setVideoSurface(QVideoSink* surface) {
    if (surface == surface_) return;
    if (surface_) surface_->setVideoFrame({});
    surface_ = surface;
    if (surface_) surface_->setVideoFrame(lastFrame_);
    emit videoSurfaceChanged();
}

void AiRecordSurface::onProcessVideoFrame(const QVideoFrame& frame) {
    lastFrame_ = frame;
    if (surface_) surface_->setVideoFrame(frame);
}

}  // namespace Webcam

#include "moc_ai_record_surface.cpp"
