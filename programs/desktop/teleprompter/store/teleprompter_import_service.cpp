#include "desktop/teleprompter/store/teleprompter_import_service.h"

#include <QFileInfo>
#include <QStringDecoder>
#include <QUrl>
#include <QtConcurrent/QtConcurrentRun>
#include <algorithm>
#include <memory>

#include <unicode/ucsdet.h>

#include "desktop/teleprompter/store/teleprompter_records.h"
#include "platform/system/thread_name.h"

namespace Webcam {
namespace {

constexpr qint64 kMaxFileBytes = 500 * 1024 * 1024;
/// No code unit of a script takes more than four bytes of its file. The rest would be cut off anyway.
constexpr qint64 kBytesToRead = 5 * TeleprompterScript::kMaxChars;

TeleprompterImportResult failure(const char* key) {
    return {.success = false, .content = {}, .errorKey = key};
}

QString toLocalPath(const QString& fileUrlOrPath) {
    const QUrl url(fileUrlOrPath);
    return url.isValid() && url.isLocalFile() ? url.toLocalFile() : fileUrlOrPath;
}

/// What can be told without opening the file.
std::optional<TeleprompterImportResult> refusalOf(const QFileInfo& file) {
    if (file.isDir()) return failure("teleprompter_import_error_directory_not_supported");
    if (file.size() > kMaxFileBytes) return failure("teleprompter_import_error_file_too_large");
    return std::nullopt;
}

/// The name of the encoding that a text without a byte-order mark most likely has; empty when nothing speaks
/// for any.
QByteArray likelyEncoding(const QByteArray& text) {
    constexpr int kMereGuess = 10;
    UErrorCode error = U_ZERO_ERROR;
    const std::unique_ptr<UCharsetDetector, decltype(&ucsdet_close)> detector(ucsdet_open(&error),
                                                                              ucsdet_close);
    ucsdet_setText(detector.get(), text.constData(), static_cast<std::int32_t>(text.size()), &error);
    const UCharsetMatch* const match = ucsdet_detect(detector.get(), &error);
    const bool isLikely = match && ucsdet_getConfidence(match, &error) > kMereGuess;
    const char* const name = isLikely ? ucsdet_getName(match, &error) : nullptr;
    return U_SUCCESS(error) ? name : nullptr;
}

/// Other programs begin a text in UTF-16 or UTF-32 with a byte-order mark. Older ones save it in an encoding
/// of its language. One in UTF-8 stays that when some of its bytes are damaged.
QString decoded(const QByteArray& text) {
    const auto marked = QStringConverter::encodingForData(text);
    const QString unicode =
        QStringDecoder(marked.value_or(QStringConverter::Utf8), QStringConverter::Flag::Stateless)(text);
    const auto damaged = unicode.count(QChar::ReplacementCharacter);
    const auto beyondAscii =
        std::ranges::count_if(unicode, [](QChar letter) { return letter > QChar(0x7F); });
    if (marked || damaged <= beyondAscii / 2) return unicode;
    QStringDecoder older(likelyEncoding(text).constData());
    return older.isValid() ? older(text) : unicode;
}

TeleprompterImportResult readTextFile(const QString& path) {
    QFile file(path);
    // Opening a named pipe would wait for its writer.
    const bool opened = QFileInfo(path).isFile() && file.open(QIODevice::ReadOnly);
    const QByteArray bytes = opened ? file.read(kBytesToRead) : QByteArray();
    if (!opened || file.error() != QFile::NoError) return failure("teleprompter_import_error_open_failed");
    return {.success = true, .content = decoded(bytes), .errorKey = {}};
}

/// It looks at the file again, which may have changed while the task waited for a thread.
TeleprompterImportResult readImportFile(const QString& fileUrlOrPath) {
    platform::nameThisThread("script import");
    const QFileInfo file(toLocalPath(fileUrlOrPath));
    if (const auto refusal = refusalOf(file)) return *refusal;
    if (file.suffix().toLower() != "txt") return failure("teleprompter_import_error_format_not_supported");
    return readTextFile(file.filePath());
}

}  // namespace

TeleprompterImportService::TeleprompterImportService(Callback callback) : callback_(std::move(callback)) {
    QObject::connect(&watcher_, &QFutureWatcherBase::finished, &watcher_, [this] { onFinished(); });
}

bool TeleprompterImportService::start(const QString& fileUrlOrPath) {
    if (fileUrlOrPath.trimmed().isEmpty()) return false;
    if (const auto refusal = refusalOf(QFileInfo(toLocalPath(fileUrlOrPath)))) {
        callback_(ImportEvent::Failed, *refusal);
        return true;
    }
    cancel();
    running_ = true;
    watcher_.setFuture(QtConcurrent::run(readImportFile, fileUrlOrPath));
    callback_(ImportEvent::Started, {});
    return true;
}

void TeleprompterImportService::cancel() {
    if (!std::exchange(running_, false)) return;
    watcher_.cancel();
    callback_(ImportEvent::Cancelled, {});
}

void TeleprompterImportService::onFinished() {
    if (!std::exchange(running_, false)) return;
    const bool hasResult = watcher_.future().resultCount() > 0;  // A task that threw has none.
    const TeleprompterImportResult result =
        hasResult ? watcher_.result() : failure(TeleprompterImportResult::kUnknownError);
    callback_(result.success ? ImportEvent::Succeeded : ImportEvent::Failed, result);
}

}  // namespace Webcam
