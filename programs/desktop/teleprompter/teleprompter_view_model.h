#pragma once

#include <QStandardItemModel>

#include "desktop/teleprompter/store/teleprompter_manager.h"

namespace Webcam {

/// The store as QML sees it: a row for each script, the current script, the import and the player's settings.
/// It reports what the user does with them as usage events.
class TeleprompterViewModel : public QStandardItemModel {
    Q_OBJECT
    Q_PROPERTY(int count READ rowCount NOTIFY countChanged)
    Q_PROPERTY(bool hasScripts READ hasScripts NOTIFY hasScriptsChanged)
    Q_PROPERTY(int currentScriptId READ currentScriptId NOTIFY currentScriptIdChanged)
    Q_PROPERTY(QString currentScriptTitle READ currentScriptTitle NOTIFY currentScriptTitleChanged)
    Q_PROPERTY(QString currentScriptContent READ currentScriptContent NOTIFY currentScriptContentChanged)
    Q_PROPERTY(qint64 currentScriptUpdatedAt READ currentScriptUpdatedAt NOTIFY currentScriptUpdatedAtChanged)
    Q_PROPERTY(int currentScriptWordCount READ currentScriptWordCount NOTIFY currentScriptWordCountChanged)
    Q_PROPERTY(int importState READ importState NOTIFY importStateChanged)
    Q_PROPERTY(bool importInProgress READ importInProgress NOTIFY importInProgressChanged)
    Q_PROPERTY(QString importStatusKey READ importStatusKey NOTIFY importStatusKeyChanged)
    Q_PROPERTY(int maxScriptChars READ maxScriptChars CONSTANT)
    /// The last changes are lost when the program ends now.
    Q_PROPERTY(bool unsaved READ unsaved NOTIFY unsavedChanged)
    /// From 0, the slowest, to 100; written in whole steps.
    Q_PROPERTY(double scrollSpeed READ scrollSpeed WRITE setScrollSpeed NOTIFY scrollSpeedChanged)
    Q_PROPERTY(
        bool countdownEnabled READ countdownEnabled WRITE setCountdownEnabled NOTIFY countdownEnabledChanged)
    Q_PROPERTY(int countdownSec READ countdownSec WRITE setCountdownSec NOTIFY countdownSecChanged)
    Q_PROPERTY(
        bool guideLineEnabled READ guideLineEnabled WRITE setGuideLineEnabled NOTIFY guideLineEnabledChanged)
    Q_PROPERTY(bool loopEnabled READ loopEnabled WRITE setLoopEnabled NOTIFY loopEnabledChanged)
    Q_PROPERTY(bool playerAlwaysOnTop READ playerAlwaysOnTop WRITE setPlayerAlwaysOnTop NOTIFY
                   playerAlwaysOnTopChanged)
    Q_PROPERTY(int fontSize READ fontSize WRITE setFontSize NOTIFY fontSizeChanged)
    Q_PROPERTY(QString textColor READ textColor WRITE setTextColor NOTIFY textColorChanged)
    Q_PROPERTY(
        QString backgroundColor READ backgroundColor WRITE setBackgroundColor NOTIFY backgroundColorChanged)
    Q_PROPERTY(double backgroundOpacity READ backgroundOpacity WRITE setBackgroundOpacity NOTIFY
                   backgroundOpacityChanged)

    // No view reads these; their names are kept.
    Q_PROPERTY(qint64 currentScriptCreatedAt READ currentScriptCreatedAt NOTIFY currentScriptCreatedAtChanged)
    Q_PROPERTY(int currentScriptEstimatedDurationSec READ currentScriptEstimatedDurationSec NOTIFY
                   currentScriptEstimatedDurationSecChanged)

public:
    enum Roles {
        RoleID = Qt::UserRole + 1,
        RoleTitle,
        RoleContentPreview,
        RoleContent,
        RoleCreatedAt,
        RoleUpdatedAt,
        RoleWordCount,
        RoleEstimatedDurationSec,
        RoleSelect,
    };
    Q_ENUM(Roles)
    enum ImportState {
        ImportIdle = TeleprompterManager::ImportIdle,
        ImportRunning = TeleprompterManager::ImportRunning,
        ImportFailed = TeleprompterManager::ImportFailed,
        ImportCancelled = TeleprompterManager::ImportCancelled,
    };
    Q_ENUM(ImportState)
    enum ContentSource {
        ContentSourceManualInput = TeleprompterManager::SourceManualInput,
        ContentSourcePaste = TeleprompterManager::SourcePaste,
        ContentSourceImport = TeleprompterManager::SourceImport,
    };
    Q_ENUM(ContentSource)

    explicit TeleprompterViewModel(TeleprompterManager& store);

    bool hasScripts() const { return store_.hasScripts(); }
    int currentScriptId() const { return current().id; }
    QString currentScriptTitle() const { return current().title; }
    QString currentScriptContent() const { return current().content; }
    qint64 currentScriptCreatedAt() const { return current().createdAt; }
    qint64 currentScriptUpdatedAt() const { return current().updatedAt; }
    int currentScriptWordCount() const { return TeleprompterManager::wordCount(current().content); }
    int currentScriptEstimatedDurationSec() const {
        return TeleprompterManager::estimatedDurationSec(current().content);
    }
    int importState() const { return store_.importState(); }
    bool importInProgress() const { return importState() == ImportRunning; }
    QString importStatusKey() const { return store_.importStatusKey(); }
    int maxScriptChars() const { return TeleprompterScript::kMaxChars; }
    bool unsaved() const { return store_.unsaved(); }

    double scrollSpeed() const;
    bool countdownEnabled() const { return store_.settings().countdownEnabled; }
    int countdownSec() const { return store_.settings().countdownSec; }
    bool guideLineEnabled() const { return store_.settings().guideLineEnabled; }
    bool loopEnabled() const { return store_.settings().loopEnabled; }
    bool playerAlwaysOnTop() const { return store_.playerAlwaysOnTop(); }
    int fontSize() const { return store_.settings().fontSize; }
    QString textColor() const { return store_.settings().textColor; }
    QString backgroundColor() const { return store_.settings().backgroundColor; }
    double backgroundOpacity() const { return store_.settings().backgroundOpacity; }

    /// Each reports its value, also when that is the same as before.
    void setScrollSpeed(double percent);
    void setCountdownEnabled(bool on);
    void setCountdownSec(int seconds);
    void setGuideLineEnabled(bool on);
    void setLoopEnabled(bool on);
    void setPlayerAlwaysOnTop(bool on);
    void setFontSize(int pixels);
    void setTextColor(const QString& color);
    void setBackgroundColor(const QString& color);
    void setBackgroundOpacity(double opacity);

    Q_INVOKABLE int createScript(const QString& title = {}, const QString& content = {});
    Q_INVOKABLE bool deleteScript(int id);
    Q_INVOKABLE bool renameScript(int id, const QString& title) { return store_.renameScript(id, title); }
    Q_INVOKABLE bool updateScriptContent(int id, const QString& content,
                                         int source = ContentSourceManualInput) {
        return store_.updateScriptContent(id, content, source);
    }
    Q_INVOKABLE bool selectScript(int id) { return store_.selectScript(id); }
    Q_INVOKABLE void reportClickTeleprompterEntry() const;
    Q_INVOKABLE bool startImportTextFileToCurrentScript(const QString& fileUrlOrPath) {
        return store_.startImportTextFileToScript(currentScriptId(), fileUrlOrPath);
    }
    Q_INVOKABLE void cancelImport() { store_.cancelImport(); }
    Q_INVOKABLE void requestStartForCurrentScript() { store_.requestStartForCurrentScript(); }
    /// Takes in what the editor still holds, and has everything written now. It doesn't wait for the disk.
    Q_INVOKABLE void flush();

    /// Local date and time; empty for an unknown time.
    Q_INVOKABLE static QString formatTimestamp(qint64 timestamp_ms);

    // No view calls these; their names are kept.
    /// Minutes and seconds.
    Q_INVOKABLE static QString formatDuration(int total_seconds);
    /// From one linear scale to another, also beyond their ends.
    Q_INVOKABLE static double mapRange(double val, double in_min, double in_max, double out_min,
                                       double out_max);

signals:
    void countChanged();
    void hasScriptsChanged();
    void currentScriptIdChanged();
    void currentScriptTitleChanged();
    void currentScriptContentChanged();
    void currentScriptCreatedAtChanged();
    void currentScriptUpdatedAtChanged();
    void currentScriptWordCountChanged();
    void currentScriptEstimatedDurationSecChanged();
    /// Once after any of the seven above.
    void currentScriptChanged();
    void importSucceeded();
    void importStateChanged();
    void importInProgressChanged();
    void importStatusKeyChanged();
    /// A text for the current script was cut to the limit.
    void scriptContentLimitReached(int source);
    void scrollSpeedChanged();
    void countdownEnabledChanged();
    void countdownSecChanged();
    void guideLineEnabledChanged();
    void loopEnabledChanged();
    void playerAlwaysOnTopChanged();
    void fontSizeChanged();
    void textColorChanged();
    void backgroundColorChanged();
    void backgroundOpacityChanged();
    void startRequested(int script_id);
    void unsavedChanged();
    /// Whoever holds back edits hands them over now.
    void aboutToFlush();

private:
    /// Without a current script it is an empty one with the id -1.
    [[nodiscard]] TeleprompterScript current() const;
    void followScripts();
    void followImport();
    void insertItem(int row);
    void fillItem(QStandardItem& item, const TeleprompterScript& script);
    void tellCountChanged(int before);
    void refreshSelection();
    void syncCurrentScript();
    void emitSettingsSignals();

    TeleprompterManager& store_;
    TeleprompterScript told_;  ///< The current script as the signals have told it.
};

}  // namespace Webcam
