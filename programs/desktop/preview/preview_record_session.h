#pragma once

#include "desktop/preview/previewer.h"
#include "media/recorder/recorder.h"

namespace cv {
class Mat;
}

namespace Webcam {

/// The live picture, the recorder that it feeds, and still pictures of it.
class PreviewRecordSession {
public:
    explicit PreviewRecordSession(media::Recorder& recorder);

    Previewer& previewer() { return previewer_; }

    /// The picture that is shown now, as BGR; the image stays as it is when there is none.
    void GetCurrentFrameMat(cv::Mat& image) const;
    /// Writes a small JPEG of it and returns its path; empty on failure.
    QString GenerateThumbnails(const QString& path) const;

private:
    Previewer previewer_;
};

}  // namespace Webcam
