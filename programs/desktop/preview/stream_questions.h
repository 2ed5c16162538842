#pragma once

#include <QObject>
#include <QStringList>
#include <QTimer>
#include <memory>

#include "desktop/preview/preview_formats.h"

class QThreadPool;

namespace Webcam {

class CameraKorva;
struct CameraLink;

/// Asks the active camera about its stream, which other programs may use and set up too. A camera may take
/// long to answer, so nobody waits for it: a signal brings the answer, unless another camera is active by
/// then.
class StreamQuestions : public QObject {
    Q_OBJECT

public:
    /// The questions run on the pool's threads, and must have ended before this object does.
    explicit StreamQuestions(QThreadPool& threads);

    /// A camera that doesn't report when another program changes its format is asked for it from now on.
    void setCamera(const std::shared_ptr<CameraKorva>& camera);
    /// While this is on, the camera's `allowMultiAppAccess` follows whether several programs can have its
    /// picture at a time.
    void followSharing(bool on);

    // Without a camera these do nothing.
    /// Nothing either while the last such question is open.
    void askFormat();
    void askOtherPrograms();

signals:
    /// Not if the camera doesn't tell, or doesn't stream.
    void formatTold(const Webcam::ViewData& format);
    /// The programs that have the camera's picture now, other than this system's own.
    void otherProgramsTold(const QStringList& programs);

private:
    void askSharing();
    template <class Question, class Then>
    void ask(Question question, Then then);

    QThreadPool& threads_;
    std::shared_ptr<CameraKorva> camera_;
    bool askingFormat_ = false;
    QTimer formatCheck_;
    QTimer sharingCheck_;  ///< Restarted by each answer, or questions would pile up before a silent camera.
    bool followsSharing_ = false;
};

}  // namespace Webcam
