#pragma once

#include <QVideoFrame>
#include <memory>

struct AVFrame;
namespace cv {
class Mat;
}

/// The picture on its way from FFmpeg to Qt's screen, OpenCV's images and files.
namespace Webcam {

/// A frame for a decoder whose planes lie in the memory of a QVideoFrame, so that the picture is never copied
/// on its way to the screen. Pixel formats are FFmpeg's (AVPixelFormat); those that Qt can't show get memory
/// of their own. Null for sizes that can't be shown.
std::shared_ptr<AVFrame> newShowableFrame(int width, int height, int pixelFormat);
/// What such a frame holds, once it is decoded; converted if need be. From then on its pixels must stay as
/// they are; each reference to the frame keeps them alive, also without the QVideoFrame.
QVideoFrame showableFrame(const std::shared_ptr<AVFrame>& decoded);

/// The picture as BGR, scaled to the size if one is given; empty on failure.
cv::Mat convertQVideoFrameToMat(QVideoFrame frame, QSize size = {});
/// Writes the picture as JPEG of the best quality, scaled as above. Leaves no file behind on failure.
bool saveVideoFrame(const QVideoFrame& frame, const QString& path, QSize size = {});
/// The same in the size of a preset's picture.
bool saveThumbnail(const QVideoFrame& frame, const QString& path);

}  // namespace Webcam
