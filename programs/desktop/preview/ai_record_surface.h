#pragma once

#include <QObject>
#include <QPointer>
#include <QVideoFrame>
#include <QVideoSink>

namespace Webcam {

/// Repeats the preview for the meeting recorder's view.
class AiRecordSurface : public QObject {
    Q_OBJECT
    Q_PROPERTY(QVideoSink* videoSurface READ videoSurface WRITE setVideoSurface NOTIFY videoSurfaceChanged)

public:
    QVideoSink* videoSurface() const { return surface_; }
    /// A new sink shows the present picture at once.
    void setVideoSurface(QVideoSink* surface);

public slots:
    /// An invalid frame ends the picture.
    void onProcessVideoFrame(const QVideoFrame& frame);

signals:
    void videoSurfaceChanged();

private:
    QPointer<QVideoSink> surface_;
    QVideoFrame lastFrame_;
};

}  // namespace Webcam
