#pragma once

#include <QTimer>

#include "desktop/common/file_writer.h"
#include "desktop/teleprompter/store/teleprompter_files.h"
#include "desktop/teleprompter/store/teleprompter_import_service.h"

namespace Webcam {

/// The store of the teleprompter: the scripts, which of them is current, the player's settings and the state
/// of an import. It saves itself shortly after a change. GUI thread only; each signal comes after the
/// change that it tells.
class TeleprompterManager : public QObject {
    Q_OBJECT

public:
    enum ImportState { ImportIdle, ImportRunning, ImportFailed, ImportCancelled };
    Q_ENUM(ImportState)
    enum ContentUpdateSource { SourceManualInput, SourcePaste, SourceImport };
    Q_ENUM(ContentUpdateSource)

    TeleprompterManager();
    ~TeleprompterManager() override;

    /// The newest first. A pointer to one of them, null where there is none, holds until the next change.
    [[nodiscard]] const QList<TeleprompterScript>& scripts() const { return data_.scripts; }
    [[nodiscard]] const TeleprompterScript* scriptAt(int row) const;
    [[nodiscard]] const TeleprompterScript* findScript(int id) const { return scriptAt(rowOf(id)); }
    [[nodiscard]] const TeleprompterScript* currentScript() const { return scriptAt(currentRow()); }
    [[nodiscard]] int currentScriptId() const { return data_.currentScriptId; }
    [[nodiscard]] bool hasScripts() const { return !scripts().isEmpty(); }

    /// The beginning of a text as one line.
    [[nodiscard]] static QString contentPreview(const QString& content);
    [[nodiscard]] static int wordCount(const QString& content) { return int(content.size()); }
    [[nodiscard]] static int estimatedDurationSec(const QString& content);

    /// Returns the id of the new script, which becomes the current one.
    int createScript(const QString& title, const QString& content);
    /// These four return false when no script has the id.
    bool deleteScript(int id);
    bool renameScript(int id, const QString& title);
    bool updateScriptContent(int id, const QString& content, int source);
    bool selectScript(int id);
    void requestStartForCurrentScript();

    /// True when the import has begun, or has already failed and said so in importState().
    [[nodiscard]] bool startImportTextFileToScript(int id, const QString& fileUrlOrPath);
    void cancelImport() { importService_.cancel(); }
    [[nodiscard]] ImportState importState() const { return importState_; }
    /// The key of a text that explains the state; empty while idle.
    [[nodiscard]] QString importStatusKey() const { return importStatusKey_; }

    [[nodiscard]] const TeleprompterSettings& settings() const { return data_.settings; }
    [[nodiscard]] bool playerAlwaysOnTop() const { return settings().playerAlwaysOnTop; }
    /// Numbers are brought into their range, and an empty colour is ignored.
    void setScrollSpeed(double linesPerSecond);
    void setCountdownEnabled(bool on);
    void setCountdownSec(int seconds);
    void setGuideLineEnabled(bool on);
    void setLoopEnabled(bool on);
    void setPlayerAlwaysOnTop(bool on);
    void setFontSize(int pixels);
    void setTextColor(const QString& color);
    void setBackgroundColor(const QString& color);
    void setBackgroundOpacity(double opacity);

    /// Has both files written now, on another thread.
    void save();
    /// Returns when all changes are written. False when something that the user has changed couldn't be.
    bool flush();
    /// The user's last changes are in memory only, since the disk takes no more. It is tried again and again.
    [[nodiscard]] bool unsaved() const { return unsaved_; }

signals:
    void scriptAdded(int row);
    void scriptRemoved(int row);
    void scriptUpdated(int row);
    /// A script that was blank has got a text.
    void scriptCreationCompleted(int id, int source);
    /// A text was longer than a script may be.
    void scriptContentClipped(int id, int source);
    void currentIndexChanged(int previous_row, int current_row);
    void importSucceeded();
    /// Also when the state is the same as before, as after a second failure.
    void importStateChanged();
    void importStatusKeyChanged();
    void settingsChanged();
    void startRequested(int script_id);
    void unsavedChanged();

private:
    [[nodiscard]] int rowOf(int id) const;
    [[nodiscard]] int currentRow() const { return rowOf(currentScriptId()); }
    [[nodiscard]] int smallestFreeId() const;
    void sortAndRestoreCurrent(int id);
    void markUpdated(int row);
    /// The user has changed something that is worth a question if it can't be saved.
    void saveSoon();
    void onSaved(int changes, bool written);

    template <class Value>
    void changeSetting(Value TeleprompterSettings::*setting, const Value& value);

    void onImportEvent(TeleprompterImportService::ImportEvent event, const TeleprompterImportResult& result);
    void storeImported(const QString& content);
    void setImportStatus(ImportState state, const QString& key);
    void resetImportStatus() { setImportStatus(ImportIdle, {}); }

    TeleprompterFiles files_;  ///< After the loading only the writer's thread uses it.
    TeleprompterData data_;
    FileWriter writer_;
    QTimer saveTimer_;
    QTimer retryTimer_;
    int changes_ = 0;       ///< How often saveSoon() was called,
    int savedChanges_ = 0;  ///< and up to which call all is on the disk.
    bool unsaved_ = false;
    TeleprompterImportService importService_;
    ImportState importState_ = ImportIdle;
    QString importStatusKey_;
    int importTargetScriptId_ = -1;
};

}  // namespace Webcam
