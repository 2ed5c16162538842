/*
 * Takes one script at a time through countdown, playing and pause. start() and startPaused() go
 * through open(), which takes over the script and arms the countdown; play() then chooses between
 * counting down and playing by the seconds left, and setPlayState() keeps the two playback timers
 * in step with the state. A third timer brings in the text of an opened script, apart from the
 * play state. Changes in the store reach the player through the connections made in followStore(),
 * and resetPlayback() undoes what open() set up.
 */
#include "desktop/teleprompter/player/teleprompter_zeruzezera.h"

#include <cmath>
#include <limits>

#include "desktop/teleprompter/teleprompter_usage_reporter.h"

namespace Webcam {

using namespace std::chrono_literals;
using namespace TeleprompterUsageReporter;
using Self = TeleprompterZeruzezera;

namespace {

// elapsed_ grows by whole steps, so one cut short by a pause isn't counted, such as the 150 ms
// before a pause.
constexpr auto kElapsedStep = 200ms;
/// Time for the player to draw the first chunk before the whole text is laid out.
constexpr auto kWholeTextDelay = 32ms;
constexpr qsizetype kFirstChunkChars = 4096;
/// How much longer the first chunk may be, to end with a paragraph.
constexpr qsizetype kFirstChunkSlack = 512;

QString firstChunkOf(const QString& content) {
    const qsizetype lineFeed = content.indexOf('\n', kFirstChunkChars);
    // A line feed at 4300 ends the chunk there, while one at 4700 is beyond 4608 and the text is
    // cut at 4096. A text no longer than 4096 comes back whole.
    const bool isNear = lineFeed >= 0 && lineFeed <= kFirstChunkChars + kFirstChunkSlack;
    return content.left(isNear ? lineFeed : kFirstChunkChars);
}

}  // namespace

TeleprompterZeruzezera::TeleprompterZeruzezera(TeleprompterManager& store) : store_(store) {
    setUpTimers();
    followStore();
}

void TeleprompterZeruzezera::setUpTimers() {
    countdownTimer_.setTimerType(Qt::PreciseTimer);
    countdownTimer_.setInterval(1s);
    connect(&countdownTimer_, &QTimer::timeout, this, &Self::countDown);
    // The elapsed time is a count of ticks, not read from a clock, so errors of the timer would
    // add up.
    elapsedTimer_.setTimerType(Qt::PreciseTimer);
    elapsedTimer_.setInterval(kElapsedStep);
    connect(&elapsedTimer_, &QTimer::timeout, this,
            [this] { update(elapsed_, elapsed_ + kElapsedStep, &Self::playbackProgressChanged); });
    contentLoadTimer_.setSingleShot(true);
    connect(&contentLoadTimer_, &QTimer::timeout, this, &Self::loadNextStep);
}

void TeleprompterZeruzezera::followStore() {
    connect(&store_, &TeleprompterManager::startRequested, this, &Self::start);
    connect(&store_, &TeleprompterManager::scriptUpdated, this, [this](int row) {
        const TeleprompterScript script = *store_.scriptAt(row);
        if (script.id != active_.id) return;
        showHeading(script);
        // In one step: a reader further down would be past the end of a first chunk, and lose the place.
        showContent(script.content);
        emit activeScriptSettingsChanged();
    });
    connect(&store_, &TeleprompterManager::settingsChanged, this, [this] {
        if (hasActiveScript()) emit activeScriptSettingsChanged();
    });
    connect(&store_, &TeleprompterManager::scriptRemoved, this, [this] {
        // Whichever script went, the player closes only if the one it shows can't be found any
        // more.
        if (hasActiveScript() && !store_.findScript(active_.id)) resetPlayback();
    });
}

// What the user asks for

void TeleprompterZeruzezera::start(int script_id) {
    if (!store_.selectScript(script_id)) return;
    ReportControlAction("play");
    startedPaused_ = false;
    open(script_id);
    play();
}

void TeleprompterZeruzezera::startPaused(int script_id) {
    if (!store_.selectScript(script_id)) return;
    startedPaused_ = true;
    open(script_id);
    setPlayState(Paused);
}

void TeleprompterZeruzezera::startPausedOrActivate(int script_id) {
    const TeleprompterScript* const script = store_.findScript(script_id);
    if (!script) return;
    ReportStartPrompting(TeleprompterManager::wordCount(script->content));
    if (script_id == active_.id) {
        emit playerActivationRequested();
    } else {
        startPaused(script_id);
    }
}

void TeleprompterZeruzezera::pause() {
    if (playState_ != Countdown && playState_ != Playing) return;
    setPlayState(Paused);
    ReportControlAction("pause");
}

void TeleprompterZeruzezera::resume() {
    if (playState_ != Paused) return;
    // Only the first resume() after startPaused() arms the countdown anew; later ones go on with
    // what is left, such as 2 of 5 seconds.
    if (std::exchange(startedPaused_, false)) armCountdown();  // The settings may have changed meanwhile.
    ReportControlAction("play");
    play();
}

void TeleprompterZeruzezera::stop() {
    // Reported first, as resetPlayback() drops the script and sets the elapsed time to 0.
    if (hasActiveScript()) ReportStopPrompting(elapsedSec());
    resetPlayback();
}

void TeleprompterZeruzezera::reportPromptControlAction(const QString& action_type) const {
    if (const QString action = action_type.trimmed(); !action.isEmpty()) ReportControlAction(action);
}

int TeleprompterZeruzezera::computeAutoScrollDurationMs(double current_offset, double max_offset,
                                                        double line_height) const {
    // From offset 100 to 1100, at 2 lines a second of 50 pixels each, it takes 1000 / 100 * 1000 =
    // 10000 ms. A negative offset counts as 0.
    const double remaining = max_offset - std::max(current_offset, 0.0);
    if (!(line_height > 0 && remaining > 0)) return 0;
    const double milliseconds = std::ceil(remaining / (scrollSpeed() * line_height) * 1000);
    // Cut while still a double, because converting one beyond the range of int is undefined.
    return int(std::min<double>(milliseconds, std::numeric_limits<int>::max()));
}

QString TeleprompterZeruzezera::clockText(std::chrono::seconds time) {
    const std::chrono::hh_mm_ss clock(time);
    const QString rest =
        QString::asprintf("%02d:%02d", int(clock.minutes().count()), int(clock.seconds().count()));
    // Hours don't wrap after a day: 90000 seconds give "25:00:00".
    return time < 1h ? rest : QString::asprintf("%02d:", int(clock.hours().count())) + rest;
}

// The script

void TeleprompterZeruzezera::open(int id) {
    // The id must be known, which the callers check through selectScript(). The script is copied,
    // so handlers of the signals sent below may change the store meanwhile.
    const TeleprompterScript script = *store_.findScript(id);
    setActiveScriptId(id);
    update(playerVisible_, true, &Self::playerVisibleChanged);
    update(elapsed_, 0ms, &Self::playbackProgressChanged);
    showHeading(script);
    loadInSteps(script.content);
    emit activeScriptSettingsChanged();
    armCountdown();
}

void TeleprompterZeruzezera::resetPlayback() {
    // Goes first, to stop both playback timers before the values they count are reset.
    setPlayState(Idle);
    update(remainingCountdownSec_, 0, &Self::remainingCountdownSecChanged);
    update(playerVisible_, false, &Self::playerVisibleChanged);
    setActiveScriptId(-1);
    update(elapsed_, 0ms, &Self::playbackProgressChanged);
    startedPaused_ = false;
    showHeading({});
    showContent({});
}

void TeleprompterZeruzezera::setActiveScriptId(int id) {
    const bool hadOne = hasActiveScript();
    update(active_.id, id, &Self::activeScriptIdChanged);
    // Going from script 3 to script 7 changes the id but not this; only a step to or from -1 does.
    if (hasActiveScript() != hadOne) emit hasActiveScriptChanged();
}

void TeleprompterZeruzezera::showHeading(const TeleprompterScript& script) {
    update(active_.title, script.title, &Self::activeScriptTitleChanged);
    update(active_.updatedAt, script.updatedAt, &Self::activeScriptUpdatedAtChanged);
}

void TeleprompterZeruzezera::showContent(const QString& content) {
    // The timer has to stop along with the list, since loadNextStep() takes the first entry
    // without asking whether there is one.
    contentLoadTimer_.stop();
    pendingContent_.clear();
    update(active_.content, content, &Self::activeScriptContentChanged);
}

void TeleprompterZeruzezera::loadInSteps(const QString& content) {
    // There is nothing to bring in by steps, but showContent() still cancels those left from a
    // script opened before.
    if (content.isEmpty() || content == active_.content) return showContent(content);
    pendingContent_ = {firstChunkOf(content)};
    if (pendingContent_.first() != content) pendingContent_ += content;
    // Even the first step waits for the event loop, so the former text stays until the caller has
    // finished.
    contentLoadTimer_.start(0ms);
}

void TeleprompterZeruzezera::loadNextStep() {
    const QString content = pendingContent_.takeFirst();
    if (!pendingContent_.isEmpty()) contentLoadTimer_.start(kWholeTextDelay);
    update(active_.content, content, &Self::activeScriptContentChanged);
}

// Playing

void TeleprompterZeruzezera::armCountdown() {
    const TeleprompterSettings& settings = store_.settings();
    update(remainingCountdownSec_, settings.countdownEnabled ? settings.countdownSec : 0,
           &Self::remainingCountdownSecChanged);
}

void TeleprompterZeruzezera::countDown() {
    // Ticks come only in Countdown, which play() enters with at least 1 second left, so the count
    // meets 0 and doesn't pass it.
    update(remainingCountdownSec_, remainingCountdownSec_ - 1, &Self::remainingCountdownSecChanged);
    if (remainingCountdownSec_ == 0) play();
}

/// Goes on with what is left of the countdown, if anything is.
void TeleprompterZeruzezera::play() {
    setPlayState(remainingCountdownSec_ > 0 ? Countdown : Playing);
}

/// The state's timer starts afresh, also when the state is the same as before.
void TeleprompterZeruzezera::setPlayState(PlayState state) {
    // Stopping leaves remainingCountdownSec_ alone, so a pause keeps it; the second that was cut
    // short starts again in full.
    state == Countdown ? countdownTimer_.start() : countdownTimer_.stop();
    state == Playing ? elapsedTimer_.start() : elapsedTimer_.stop();
    update(playState_, state, &Self::playStateChanged);
}

}  // namespace Webcam

#include "moc_teleprompter_zeruzezera.cpp"
