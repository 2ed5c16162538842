#pragma once

#include <QObject>
#include <QStringList>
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
    explicit StreamQuestions(QThreadPool& threads) : threads_(threads) {}

    void setCamera(const std::shared_ptr<CameraKorva>& camera);

    // Without a camera these do nothing.
    /// Nothing either while the last such question is open.
    void askFormat();
    void askOtherPrograms();
    void askSharing();

signals:
    /// Not if the camera doesn't tell, or doesn't stream.
    void formatTold(const Webcam::ViewData& format);
    /// The programs that have the camera's picture now, other than this system's own.
    void otherProgramsTold(const QStringList& programs);
    /// Whether several programs can have the camera's picture at a time.
    void sharingTold(bool shared);

private:
    template <class Question, class Then>
    void ask(Question question, Then then);

    QThreadPool& threads_;
    std::shared_ptr<CameraKorva> camera_;
    bool askingFormat_ = false;
};

}  // namespace Webcam
