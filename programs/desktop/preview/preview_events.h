#pragma once

#include <QObject>
#include <QVariantMap>

class QThreadPool;

namespace Webcam {

class AudioZeruzezera;
class CameraPreviewer;

/// Listens to the preview, and tells the usage statistics what happened.
class PreviewEvents : public QObject {
public:
    /// An event that needs a camera's answer waits for it on one of the pool's threads.
    PreviewEvents(const CameraPreviewer& previewer, const AudioZeruzezera& microphones, QThreadPool& threads);

    /// With the preview's format and what else changes its look.
    void report(const char* event, QVariantMap properties) const;

private:
    void followState();
    void reportEnd() const;
    void reportMicrophone(const char* action) const;

    const CameraPreviewer& previewer_;
    const AudioZeruzezera& microphones_;
    QThreadPool& threads_;
    bool pictureShown_ = false;  ///< Since the preview was closed last.
};

}  // namespace Webcam
