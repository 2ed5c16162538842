#pragma once

#include <QThreadPool>
#include <functional>
#include <map>
#include <mutex>

namespace Webcam {

/// Writes files on a thread of its own. Replacing a file takes a millisecond and at times much longer, and a
/// dragged slider asks for it at every step. Destruction waits for what is still to be written.
class FileWriter {
public:
    FileWriter() { worker_.setMaxThreadCount(1); }

    /// `write` takes the place of an earlier one for this file that hasn't begun yet.
    void post(const QString& file, std::function<void()> write);
    /// Returns when all that was posted before is written. Any thread.
    void flush();

private:
    std::mutex mutex_;  ///< Guards waiting_.
    std::map<QString, std::function<void()>> waiting_;
    QThreadPool worker_;
};

}  // namespace Webcam
