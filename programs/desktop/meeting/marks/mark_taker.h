#pragma once

#include <QObject>
#include <QThreadPool>
#include <QTimer>
#include <QVideoFrame>
#include <functional>
#include <memory>
#include <stop_token>

#include "desktop/meeting/records/ai_record_helper.h"
#include "desktop/meeting/records/meeting_record.h"

namespace Webcam {

class AiRecorder;
class ScreenCaptureWindowGuard;

/// Makes the files of a running meeting's marks, on a thread of its own. A mark has the position at which it
/// was asked for, and is announced only when it has a file.
class MarkTaker : public QObject {
    Q_OBJECT

public:
    explicit MarkTaker(const AiRecorder& recorder);
    ~MarkTaker() override;

    /// The marks that follow are this meeting's.
    void begin(const MeetingRecord& meeting);
    /// Returns when every mark that was asked for is announced.
    void finish();

    /// The last 30 seconds of the sound.
    void takeAudio();
    void takePhoto(const QVideoFrame& frame);
    /// A picture of each monitor, without the program's own windows. Nothing while one is being taken.
    void takeScreens();
    void takeNote(const QString& text);

signals:
    /// All windows of the program are about to be hidden for a picture of the screen, or are back.
    void windowsAsideChanged(bool aside);
    void taken(const Webcam::MeetingMark& mark);
    /// With the key of the text that says why.
    void failed(const QString& reason);

private:
    struct Order {
        MeetingMark mark;
        QString id;
    };

    [[nodiscard]] Order nextOrder(MeetingMark mark);
    void writeFile(const Order& order, AiRecordHelper::MarkRole role,
                   std::function<bool(const QString& path)> write);
    void grabScreens();
    void post(const MeetingMark& mark, std::function<QStringList()> writeFiles);
    void announce(MeetingMark mark, const QStringList& paths);

    const AiRecorder& recorder_;
    QString meetingId_;
    QString folder_;
    int count_ = 0;

    Order screens_;
    std::unique_ptr<ScreenCaptureWindowGuard> guard_;  ///< Only while the screens are being taken.
    QTimer windowsGone_;
    std::stop_source question_;  ///< The desktop may ask the user whether the screens may be taken.

    QThreadPool worker_;  ///< One thread, so marks keep their order.
};

}  // namespace Webcam
