/*
 * Holds the scripts and settings in memory on the GUI thread and has a writer thread put copies of
 * them on the disk. An edit goes into data_, is counted by saveSoon(), which starts a short timer,
 * and is then told by signals. save() hands a copy to the writer, whose outcome comes back to
 * onSaved() and decides whether a retry is due. An import runs beside this: its events arrive in
 * onImportEvent(), and its text ends in updateScriptContent() like any other edit.
 */
#include "desktop/teleprompter/store/teleprompter_manager.h"

#include <QCoreApplication>
#include <QDateTime>

namespace Webcam {
namespace {

using namespace std::chrono_literals;

constexpr auto kSaveDelay = 400ms;
constexpr auto kRetryDelay = 5s;
constexpr int kPreviewChars = 80;
constexpr int kCharsPerSecond = 4;

QString normalizeLineEndings(QString text) {
    // The pairs go first: "a\r\nb" would otherwise turn into "a\n\nb", with an empty line that the
    // text never had.
    return text.replace("\r\n", "\n").replace('\r', '\n');
}

bool isBlank(QStringView text) {
    return text.trimmed().isEmpty();
}

QString titleOrDefault(const QString& title, int id) {
    return isBlank(title) ? defaultScriptTitle(id) : title.trimmed();
}

}  // namespace

TeleprompterManager::TeleprompterManager()
    : data_(files_.load()), importService_(std::bind_front(&TeleprompterManager::onImportEvent, this)) {
    sortAndRestoreCurrent(data_.currentScriptId);
    saveTimer_.setSingleShot(true);
    saveTimer_.setInterval(kSaveDelay);
    connect(&saveTimer_, &QTimer::timeout, this, &TeleprompterManager::save);
    retryTimer_.setSingleShot(true);
    retryTimer_.setInterval(kRetryDelay);
    connect(&retryTimer_, &QTimer::timeout, this, &TeleprompterManager::save);
}

TeleprompterManager::~TeleprompterManager() {
    flush();
}

void TeleprompterManager::save() {
    saveTimer_.stop();
    // The writer gets its own copy, so data_ may change while it writes. The count taken with it
    // tells which changes that copy holds.
    writer_.post(files_.scriptsFilePath(), [this, data = data_, changes = changes_] {
        const bool written = files_.save(data);
        QMetaObject::invokeMethod(this, [=, this] { onSaved(changes, written); });
    });
}

bool TeleprompterManager::flush() {
    // A running timer means changes not handed over yet; unsaved_ means that a write failed and is
    // tried again now, not at the next retry.
    if (saveTimer_.isActive() || unsaved_) save();
    writer_.flush();
    // onSaved() still waits in this thread's event queue, which doesn't run meanwhile. Without its
    // delivery here unsaved_ would not know of the write just made.
    QCoreApplication::sendPostedEvents(this, QEvent::MetaCall);
    return !unsaved_;
}

void TeleprompterManager::saveSoon() {
    ++changes_;
    // A running timer isn't restarted, so steady typing is saved about every 400 ms instead of
    // being put off until a pause.
    if (!saveTimer_.isActive()) saveTimer_.start();
}

void TeleprompterManager::onSaved(int changes, bool written) {
    if (written) savedChanges_ = changes;
    // A failed write counts only if it held changes that no earlier write has brought to the disk.
    // With savedChanges_ at 3, a failure with 3, as after a mere selection, asks for no retry; one
    // with 4 does.
    const bool unsaved = !written && changes != savedChanges_;
    unsaved ? retryTimer_.start() : retryTimer_.stop();
    if (std::exchange(unsaved_, unsaved) != unsaved) emit unsavedChanged();
}

// The scripts

QString TeleprompterManager::contentPreview(const QString& content) {
    QString preview;
    for (const QChar letter : QStringView(content).trimmed()) {
        if (letter.isSpace() && preview.endsWith(' ')) continue;
        // Checked only when another letter is due, so a text of exactly 80 letters gets no dots,
        // and one of 81 gets 80 and the dots.
        if (preview.size() == kPreviewChars) return preview + "...";
        preview += letter.isSpace() ? QChar(' ') : letter;
    }
    return preview;
}

int TeleprompterManager::estimatedDurationSec(const QString& content) {
    // wordCount() gives UTF-16 code units, and the division rounds up: 9 of them make (9 + 3) / 4
    // = 3 seconds, none make 0.
    return (wordCount(content) + kCharsPerSecond - 1) / kCharsPerSecond;
}

const TeleprompterScript* TeleprompterManager::scriptAt(int row) const {
    return row >= 0 && row < scripts().size() ? &scripts()[row] : nullptr;
}

int TeleprompterManager::rowOf(int id) const {
    const auto found = std::ranges::find(scripts(), id, &TeleprompterScript::id);
    return found == scripts().end() ? -1 : int(found - scripts().begin());
}

int TeleprompterManager::smallestFreeId() const {
    int id = 1;
    // With the ids 1, 2 and 4 taken it returns 3, so the id of a deleted script comes back into
    // use.
    while (findScript(id))
        ++id;
    return id;
}

/// No edit changes what the order depends on, so a script keeps its place among the others.
void TeleprompterManager::sortAndRestoreCurrent(int id) {
    // Of two scripts with the same creation time, such as an unknown 0, the one with the higher id
    // comes first.
    std::ranges::stable_sort(data_.scripts, std::greater(), [](const TeleprompterScript& script) {
        return std::pair(script.createdAt, script.id);
    });
    data_.currentScriptId = findScript(id) ? id : hasScripts() ? scripts().first().id : -1;
}

int TeleprompterManager::createScript(const QString& title, const QString& content) {
    const int previous = currentRow();
    const int id = smallestFreeId();
    const qint64 now = QDateTime::currentMSecsSinceEpoch();
    const QString text = normalizeLineEndings(content).left(TeleprompterScript::kMaxChars);
    data_.scripts.append(
        {.id = id, .title = titleOrDefault(title, id), .content = text, .createdAt = now, .updatedAt = now});
    sortAndRestoreCurrent(id);
    saveSoon();
    emit scriptAdded(currentRow());
    // A blank script doesn't count as created yet; updateScriptContent() sends this signal once it
    // gets a text.
    if (!isBlank(text)) emit scriptCreationCompleted(id, SourceManualInput);
    emit currentIndexChanged(previous, currentRow());
    return id;
}

bool TeleprompterManager::deleteScript(int id) {
    const int row = rowOf(id);
    if (row < 0) return false;
    const int previous = currentRow();
    const int previousId = currentScriptId();
    data_.scripts.removeAt(row);
    sortAndRestoreCurrent(previousId);
    // The next new script gets the id again, and must not get the imported text with it.
    if (id == importTargetScriptId_) importTargetScriptId_ = -1;
    saveSoon();
    emit scriptRemoved(row);
    if (currentScriptId() != previousId) emit currentIndexChanged(previous, currentRow());
    return true;
}

bool TeleprompterManager::renameScript(int id, const QString& title) {
    const int row = rowOf(id);
    if (row < 0) return false;
    const QString wanted = titleOrDefault(title, id);
    if (std::exchange(data_.scripts[row].title, wanted) != wanted) markUpdated(row);
    return true;
}

bool TeleprompterManager::updateScriptContent(int id, const QString& content, int source) {
    const int row = rowOf(id);
    if (row < 0) return false;
    // Line ends are unified before the cut, so each "\r\n" takes one of the 100000 units, not two.
    const QString whole = normalizeLineEndings(content);
    const QString clipped = whole.left(TeleprompterScript::kMaxChars);
    const QString before = std::exchange(data_.scripts[row].content, clipped);
    if (before != clipped) markUpdated(row);
    if (isBlank(before) && !isBlank(clipped)) emit scriptCreationCompleted(id, source);
    if (clipped.size() < whole.size()) emit scriptContentClipped(id, source);
    return true;
}

void TeleprompterManager::markUpdated(int row) {
    data_.scripts[row].updatedAt = QDateTime::currentMSecsSinceEpoch();
    saveSoon();
    emit scriptUpdated(row);
}

bool TeleprompterManager::selectScript(int id) {
    if (!findScript(id)) return false;
    if (id == currentScriptId()) return true;
    const int previous = currentRow();
    data_.currentScriptId = id;
    // The message of a past import goes when the user turns to another script, but a running
    // import goes on for its own target.
    if (importState_ != ImportRunning) resetImportStatus();
    // Started without saveSoon(), so changes_ stays as it is and a selection that can't be written
    // never counts as unsaved.
    saveTimer_.start();
    emit currentIndexChanged(previous, currentRow());
    return true;
}

void TeleprompterManager::requestStartForCurrentScript() {
    if (currentScript()) emit startRequested(currentScriptId());
}

// The import

bool TeleprompterManager::startImportTextFileToScript(int id, const QString& fileUrlOrPath) {
    if (!findScript(id) || isBlank(fileUrlOrPath)) return false;
    // Must come before the new target is set: cancelling a running import ends in
    // setImportStatus(), which puts the target to -1, and the new text would then find no script.
    importService_.cancel();
    importTargetScriptId_ = id;
    return importService_.start(fileUrlOrPath);
}

void TeleprompterManager::onImportEvent(TeleprompterImportService::ImportEvent event,
                                        const TeleprompterImportResult& result) {
    using enum TeleprompterImportService::ImportEvent;
    switch (event) {
        case Started:
            return setImportStatus(ImportRunning, "importing_file");
        case Succeeded:
            return storeImported(result.content);
        case Failed:
            return setImportStatus(ImportFailed, result.errorKey);
        case Cancelled:
            return setImportStatus(ImportCancelled, "teleprompter_import_cancelled");
    }
}

void TeleprompterManager::storeImported(const QString& content) {
    // This fails when the script was deleted during the import, since deleteScript() has then put
    // the target to -1.
    if (!updateScriptContent(importTargetScriptId_, content, SourceImport))
        return setImportStatus(ImportFailed, TeleprompterImportResult::kUnknownError);
    emit importSucceeded();
    resetImportStatus();
}

void TeleprompterManager::setImportStatus(ImportState state, const QString& key) {
    if (state != ImportRunning) importTargetScriptId_ = -1;
    importState_ = state;
    if (std::exchange(importStatusKey_, key) != key) emit importStatusKeyChanged();
    emit importStateChanged();
}

// The settings

template <class Value>
void TeleprompterManager::changeSetting(Value TeleprompterSettings::*setting, const Value& value) {
    TeleprompterSettings wanted = settings();
    wanted.*setting = value;
    // Bounded before it is compared: with the speed already at 2.5, a wish for 3.0 becomes 2.5 and
    // ends at the next line, without a save or a signal.
    wanted = wanted.bounded();
    if (wanted == settings()) return;
    if constexpr (std::is_floating_point_v<Value>)
        if (qFuzzyCompare(wanted.*setting, settings().*setting)) return;
    data_.settings = wanted;
    saveSoon();
    emit settingsChanged();
}

void TeleprompterManager::setScrollSpeed(double linesPerSecond) {
    changeSetting(&TeleprompterSettings::scrollSpeed, linesPerSecond);
}

void TeleprompterManager::setCountdownEnabled(bool on) {
    changeSetting(&TeleprompterSettings::countdownEnabled, on);
}

void TeleprompterManager::setCountdownSec(int seconds) {
    changeSetting(&TeleprompterSettings::countdownSec, seconds);
}

void TeleprompterManager::setGuideLineEnabled(bool on) {
    changeSetting(&TeleprompterSettings::guideLineEnabled, on);
}

void TeleprompterManager::setLoopEnabled(bool on) {
    changeSetting(&TeleprompterSettings::loopEnabled, on);
}

void TeleprompterManager::setPlayerAlwaysOnTop(bool on) {
    changeSetting(&TeleprompterSettings::playerAlwaysOnTop, on);
}

void TeleprompterManager::setFontSize(int pixels) {
    changeSetting(&TeleprompterSettings::fontSize, pixels);
}

void TeleprompterManager::setTextColor(const QString& color) {
    if (!color.isEmpty()) changeSetting(&TeleprompterSettings::textColor, color);
}

void TeleprompterManager::setBackgroundColor(const QString& color) {
    if (!color.isEmpty()) changeSetting(&TeleprompterSettings::backgroundColor, color);
}

void TeleprompterManager::setBackgroundOpacity(double opacity) {
    changeSetting(&TeleprompterSettings::backgroundOpacity, opacity);
}

}  // namespace Webcam

#include "moc_teleprompter_manager.cpp"
