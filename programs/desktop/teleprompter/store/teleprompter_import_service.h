#pragma once

#include <QFutureWatcher>
#include <QString>
#include <functional>

namespace Webcam {

struct TeleprompterImportResult {
    static constexpr char kUnknownError[] = "teleprompter_import_error_unknown";

    bool success = false;
    /// Of a long file only the beginning, which is still more than a script can hold.
    QString content;
    QString errorKey;  ///< The key of the text that tells the user why it failed.
};

/// Reads the user's text file on a worker thread, one at a time.
class TeleprompterImportService {
public:
    enum class ImportEvent { Started, Succeeded, Failed, Cancelled };
    using Callback = std::function<void(ImportEvent, const TeleprompterImportResult&)>;

    /// The callback runs on the GUI thread. Each Started is followed by exactly one other event, unless the
    /// service is destroyed first.
    explicit TeleprompterImportService(Callback callback);

    /// False, without an event, for a blank argument. A folder and a file that is too large fail at once,
    /// without Started. Any other file takes the place of a running import.
    [[nodiscard]] bool start(const QString& fileUrlOrPath);
    void cancel();
    [[nodiscard]] bool isRunning() const { return running_; }

private:
    void onFinished();

    Callback callback_;
    bool running_ = false;
    /// It hears only of the last task that it was given, so the outcome of a replaced one is never read.
    QFutureWatcher<TeleprompterImportResult> watcher_;
};

}  // namespace Webcam
