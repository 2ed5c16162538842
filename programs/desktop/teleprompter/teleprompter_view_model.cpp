/*
 * Keeps a row for each script of the store and passes the store's signals on to QML. Writes go to
 * the store first; rows and script properties change only when the store's signals come back, so
 * there is one path for changes from the user, an import or other code. A copy of the current
 * script as last announced is compared with the present one, to emit just the signals that are
 * due. Setters and some of the script actions also report a usage event once the store has been
 * called.
 */
#include "desktop/teleprompter/teleprompter_view_model.h"

#include <QDateTime>
#include <cmath>

#include "desktop/teleprompter/teleprompter_usage_reporter.h"

namespace Webcam {

using namespace TeleprompterUsageReporter;
using Store = TeleprompterManager;

// store_ has to be initialised before told_, because current() reads it. As told_ starts with the
// present script, the first sync announces only what has changed since construction.
TeleprompterViewModel::TeleprompterViewModel(Store& store) : store_(store), told_(current()) {
    setItemRoleNames({{RoleID, "teleprompterId"},
                      {RoleTitle, "teleprompterTitle"},
                      {RoleContentPreview, "teleprompterContentPreview"},
                      {RoleContent, "teleprompterContent"},
                      {RoleCreatedAt, "teleprompterCreatedAt"},
                      {RoleUpdatedAt, "teleprompterUpdatedAt"},
                      {RoleWordCount, "teleprompterWordCount"},
                      {RoleEstimatedDurationSec, "teleprompterEstimatedDurationSec"},
                      {RoleSelect, "teleprompterSelect"}});
    // The rows are filled before the signals are connected. From here on a row number means the
    // same script in this model and in the store, and the handlers below rely on that.
    for (int row = 0; row < store.scripts().size(); ++row)
        insertItem(row);
    followScripts();
    followImport();
    connect(&store, &Store::settingsChanged, this, &TeleprompterViewModel::emitSettingsSignals);
    connect(&store, &Store::startRequested, this, &TeleprompterViewModel::startRequested);
    connect(&store, &Store::unsavedChanged, this, &TeleprompterViewModel::unsavedChanged);
}

/// Only the row in question changes, so that a list keeps its scroll position while the user types.
void TeleprompterViewModel::followScripts() {
    // The new row is already in when the count is taken, so the count before is one less: for the
    // first script rowCount() is 1 and `before` is 0.
    connect(&store_, &Store::scriptAdded, this, [this](int row) {
        insertItem(row);
        tellCountChanged(rowCount() - 1);
    });
    // After the last script is removed rowCount() is 0 and `before` is 1, which makes
    // tellCountChanged() announce that there are no scripts left.
    connect(&store_, &Store::scriptRemoved, this, [this](int row) {
        removeRow(row);
        tellCountChanged(rowCount() + 1);
    });
    connect(&store_, &Store::scriptUpdated, this, [this](int row) {
        fillItem(*item(row), *store_.scriptAt(row));
        syncCurrentScript();
    });
    // The script has to be synced and the settings announced as well, since the getters read both
    // from the store anew.
    connect(&store_, &Store::currentIndexChanged, this, [this] {
        refreshSelection();
        syncCurrentScript();
        emitSettingsSignals();
    });
    // Clipping in a script other than the current one stays silent here.
    connect(&store_, &Store::scriptContentClipped, this, [this](int id, int source) {
        if (id == currentScriptId()) emit scriptContentLimitReached(source);
    });
    // Any source but an import, pasting included, is reported as manual input.
    connect(&store_, &Store::scriptCreationCompleted, this, [](int, int source) {
        ReportScriptCreated(source == Store::SourceImport ? "import_file" : "manual_input");
    });
}

void TeleprompterViewModel::followImport() {
    // importInProgress is derived from the import state, so its signal must go out with that of
    // the state.
    connect(&store_, &Store::importStateChanged, this, [this] {
        emit importStateChanged();
        emit importInProgressChanged();
    });
    connect(&store_, &Store::importSucceeded, this, &TeleprompterViewModel::importSucceeded);
    connect(&store_, &Store::importStatusKeyChanged, this, &TeleprompterViewModel::importStatusKeyChanged);
}

// The rows

void TeleprompterViewModel::insertItem(int row) {
    // The item is filled while it belongs to no model, so views first see the row complete.
    // insertRow() then takes ownership, hence the release().
    auto item = std::make_unique<QStandardItem>();
    fillItem(*item, *store_.scriptAt(row));
    insertRow(row, item.release());
}

// Serves new items and those already in the model. QStandardItem ignores a value equal to the one
// it holds, so roles that stay the same don't notify the views.
void TeleprompterViewModel::fillItem(QStandardItem& item, const TeleprompterScript& script) {
    item.setData(script.id, RoleID);
    item.setData(script.title, RoleTitle);
    item.setData(Store::contentPreview(script.content), RoleContentPreview);
    item.setData(script.content, RoleContent);
    item.setData(script.createdAt, RoleCreatedAt);
    item.setData(script.updatedAt, RoleUpdatedAt);
    item.setData(Store::wordCount(script.content), RoleWordCount);
    item.setData(Store::estimatedDurationSec(script.content), RoleEstimatedDurationSec);
    item.setData(script.id == store_.currentScriptId(), RoleSelect);
}

// `before` is the number of rows before the change. hasScriptsChanged goes out only on the step
// between none and some: from 0 to 1 or from 1 to 0, but not from 2 to 1. hasScripts() asks the
// store, which must have made the change by then.
void TeleprompterViewModel::tellCountChanged(int before) {
    refreshSelection();
    emit countChanged();
    if ((before > 0) != hasScripts()) emit hasScriptsChanged();
    syncCurrentScript();
}

// Walks through all rows because the old selection must be cleared as well as the new one set.
void TeleprompterViewModel::refreshSelection() {
    for (int row = 0; row < rowCount(); ++row)
        item(row)->setData(item(row)->data(RoleID) == store_.currentScriptId(), RoleSelect);
}

// Reports the user's action in the list; the created script has its own report, sent on
// scriptCreationCompleted.
int TeleprompterViewModel::createScript(const QString& title, const QString& content) {
    const int id = store_.createScript(title, content);
    ReportScriptListAction("add");
    return id;
}

bool TeleprompterViewModel::deleteScript(int id) {
    if (!store_.deleteScript(id)) return false;
    ReportScriptListAction("delete");
    return true;
}

void TeleprompterViewModel::reportClickTeleprompterEntry() const {
    ReportClickEntry();
}

// The signal must come before save(), so that edits handed over by directly connected slots are in
// the store when it is saved. A queued connection would deliver them too late.
void TeleprompterViewModel::flush() {
    emit aboutToFlush();
    store_.save();
}

// The current script

TeleprompterScript TeleprompterViewModel::current() const {
    const TeleprompterScript* const script = store_.currentScript();
    return script ? *script : TeleprompterScript{};
}

// Compares the current script with the one last announced and emits a signal for each property
// that differs. Calling it without a change emits nothing, so handlers may call it freely.
void TeleprompterViewModel::syncCurrentScript() {
    using Self = TeleprompterViewModel;
    const TeleprompterScript now = current();
    // told_ is renewed before the first signal. If a slot causes another sync, that one compares
    // with the new state and doesn't repeat these signals.
    const TeleprompterScript before = std::exchange(told_, now);
    // All comparisons are done before any signal goes out. Word count and duration are compared by
    // value: an edit that swaps one word for another changes the content but may leave both as
    // they were.
    const std::pair<bool, void (Self::*)()> changes[] = {
        {now.id != before.id, &Self::currentScriptIdChanged},
        {now.title != before.title, &Self::currentScriptTitleChanged},
        {now.content != before.content, &Self::currentScriptContentChanged},
        {now.createdAt != before.createdAt, &Self::currentScriptCreatedAtChanged},
        {now.updatedAt != before.updatedAt, &Self::currentScriptUpdatedAtChanged},
        {Store::wordCount(now.content) != Store::wordCount(before.content),
         &Self::currentScriptWordCountChanged},
        {Store::estimatedDurationSec(now.content) != Store::estimatedDurationSec(before.content),
         &Self::currentScriptEstimatedDurationSecChanged}};
    bool anyChange = false;
    for (const auto& [changed, signal] : changes) {
        if (changed) emit(this->*signal)();
        anyChange |= changed;
    }
    if (anyChange) emit currentScriptChanged();
}

// The settings

void TeleprompterViewModel::emitSettingsSignals() {
    // Nothing here knows which setting has changed, so each of them is announced and QML reads
    // them again. A new setting needs its signal in this list.
    emit scrollSpeedChanged();
    emit countdownEnabledChanged();
    emit countdownSecChanged();
    emit guideLineEnabledChanged();
    emit loopEnabledChanged();
    emit playerAlwaysOnTopChanged();
    emit fontSizeChanged();
    emit textColorChanged();
    emit backgroundColorChanged();
    emit backgroundOpacityChanged();
}

double TeleprompterViewModel::scrollSpeed() const {
    return mapRange(store_.settings().scrollSpeed, TeleprompterSettings::kSlowest,
                    TeleprompterSettings::kFastest, 0, 100);
}

// Bounds first, then rounds: 42.6 becomes 43 and 130 becomes 100. The store gets the speed that
// lies 43 percent of the way from slowest to fastest, while the report gets the step itself.
void TeleprompterViewModel::setScrollSpeed(double percent) {
    const double step = std::round(qBound(0.0, percent, 100.0));
    store_.setScrollSpeed(
        mapRange(step, 0, 100, TeleprompterSettings::kSlowest, TeleprompterSettings::kFastest));
    ReportDisplaySetting("scroll_speed", step);
}

void TeleprompterViewModel::setCountdownEnabled(bool on) {
    store_.setCountdownEnabled(on);
    ReportPlaybackSetting(PlaybackSwitch::Countdown, on);
}

void TeleprompterViewModel::setCountdownSec(int seconds) {
    store_.setCountdownSec(seconds);
    // Read back after the write, so the report carries the value the store holds, which need not
    // be the one passed in.
    ReportDisplaySetting("countdown", countdownSec());
}

void TeleprompterViewModel::setGuideLineEnabled(bool on) {
    store_.setGuideLineEnabled(on);
    ReportPlaybackSetting(PlaybackSwitch::ReadingLine, on);
}

void TeleprompterViewModel::setLoopEnabled(bool on) {
    store_.setLoopEnabled(on);
    ReportPlaybackSetting(PlaybackSwitch::Loop, on);
}

void TeleprompterViewModel::setPlayerAlwaysOnTop(bool on) {
    store_.setPlayerAlwaysOnTop(on);
    ReportPlaybackSetting(PlaybackSwitch::AlwaysOnTop, on);
}

void TeleprompterViewModel::setFontSize(int pixels) {
    store_.setFontSize(pixels);
    ReportDisplaySetting("font_size", fontSize());
}

void TeleprompterViewModel::setTextColor(const QString& color) {
    // A blank colour changes nothing and isn't reported.
    if (color.trimmed().isEmpty()) return;
    store_.setTextColor(color.trimmed());
    ReportColorSetting("font_color", color);
}

void TeleprompterViewModel::setBackgroundColor(const QString& color) {
    if (color.trimmed().isEmpty()) return;
    store_.setBackgroundColor(color.trimmed());
    ReportColorSetting("background_color", color);
}

void TeleprompterViewModel::setBackgroundOpacity(double opacity) {
    store_.setBackgroundOpacity(opacity);
    // Reported as a whole percentage of what the store holds: 0.8 becomes 80.
    ReportDisplaySetting("background_opacity", std::round(backgroundOpacity() * 100));
}

// Texts and numbers

QString TeleprompterViewModel::formatTimestamp(qint64 timestamp_ms) {
    return timestamp_ms > 0 ? QDateTime::fromMSecsSinceEpoch(timestamp_ms).toString("yyyy-MM-dd HH:mm")
                            : QString();
}

// Negative times show as 00:00. Minutes don't roll over into hours: 3725 seconds give 62:05.
QString TeleprompterViewModel::formatDuration(int total_seconds) {
    const int seconds = std::max(total_seconds, 0);
    return QString::asprintf("%02d:%02d", seconds / 60, seconds % 60);
}

// An input scale without length gives out_min instead of a division by zero. Scales may run
// backwards: 25 on 0 to 100 becomes 7.5 on 10 to 0.
double TeleprompterViewModel::mapRange(double val, double in_min, double in_max, double out_min,
                                       double out_max) {
    return in_min == in_max ? out_min : (val - in_min) / (in_max - in_min) * (out_max - out_min) + out_min;
}

}  // namespace Webcam

#include "moc_teleprompter_view_model.cpp"
