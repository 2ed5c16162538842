#pragma once

#include <QTimer>

#include "desktop/common/property_owner.h"
#include "desktop/teleprompter/store/teleprompter_manager.h"

namespace Webcam {

/// What the player does: which script it shows, and whether it counts down, plays or pauses. The window
/// scrolls by itself and asks here how long that must take.
class TeleprompterZeruzezera : public PropertyOwner {
    Q_OBJECT
    Q_PROPERTY(PlayState playState READ playState NOTIFY playStateChanged)
    Q_PROPERTY(int activeScriptId READ activeScriptId NOTIFY activeScriptIdChanged)
    Q_PROPERTY(QString activeScriptTitle READ activeScriptTitle NOTIFY activeScriptTitleChanged)
    /// A long script that is opened comes in two steps, so that its beginning shows at once.
    Q_PROPERTY(QString activeScriptContent READ activeScriptContent NOTIFY activeScriptContentChanged)
    Q_PROPERTY(qint64 activeScriptUpdatedAt READ activeScriptUpdatedAt NOTIFY activeScriptUpdatedAtChanged)
    Q_PROPERTY(int remainingCountdownSec READ remainingCountdownSec NOTIFY remainingCountdownSecChanged)
    Q_PROPERTY(bool playerVisible READ playerVisible NOTIFY playerVisibleChanged)
    Q_PROPERTY(bool hasActiveScript READ hasActiveScript NOTIFY hasActiveScriptChanged)
    /// In lines a second.
    Q_PROPERTY(double scrollSpeed READ scrollSpeed NOTIFY activeScriptSettingsChanged)
    Q_PROPERTY(bool guideLineEnabled READ guideLineEnabled NOTIFY activeScriptSettingsChanged)
    Q_PROPERTY(bool loopEnabled READ loopEnabled NOTIFY activeScriptSettingsChanged)
    Q_PROPERTY(int fontSize READ fontSize NOTIFY activeScriptSettingsChanged)
    Q_PROPERTY(QString textColor READ textColor NOTIFY activeScriptSettingsChanged)
    Q_PROPERTY(QString backgroundColor READ backgroundColor NOTIFY activeScriptSettingsChanged)
    Q_PROPERTY(double backgroundOpacity READ backgroundOpacity NOTIFY activeScriptSettingsChanged)
    /// The time played since the start, without countdown and pauses.
    Q_PROPERTY(double elapsedSec READ elapsedSec NOTIFY playbackProgressChanged)
    /// The same as a clock shows it: "59:59", then "01:00:00".
    Q_PROPERTY(QString elapsedText READ elapsedText NOTIFY playbackProgressChanged)

    // No view reads this; its name is kept.
    Q_PROPERTY(bool isExpanded READ isExpanded CONSTANT)

public:
    enum PlayState { Idle, Countdown, Playing, Paused };
    Q_ENUM(PlayState)

    explicit TeleprompterZeruzezera(TeleprompterManager& store);

    PlayState playState() const { return playState_; }
    int activeScriptId() const { return active_.id; }
    QString activeScriptTitle() const { return active_.title; }
    QString activeScriptContent() const { return active_.content; }
    qint64 activeScriptUpdatedAt() const { return active_.updatedAt; }
    int remainingCountdownSec() const { return remainingCountdownSec_; }
    bool playerVisible() const { return playerVisible_; }
    bool hasActiveScript() const { return active_.id >= 0; }
    double scrollSpeed() const { return store_.settings().scrollSpeed; }
    bool guideLineEnabled() const { return store_.settings().guideLineEnabled; }
    bool loopEnabled() const { return store_.settings().loopEnabled; }
    int fontSize() const { return store_.settings().fontSize; }
    QString textColor() const { return store_.settings().textColor; }
    QString backgroundColor() const { return store_.settings().backgroundColor; }
    double backgroundOpacity() const { return store_.settings().backgroundOpacity; }
    double elapsedSec() const { return std::chrono::duration<double>(elapsed_).count(); }
    QString elapsedText() const { return clockText(std::chrono::floor<std::chrono::seconds>(elapsed_)); }
    bool isExpanded() const { return true; }  ///< The player has no folded form.

    [[nodiscard]] static QString clockText(std::chrono::seconds time);

    /// Shows the script and plays it, after the countdown. An unknown id is ignored, as in the next two.
    Q_INVOKABLE void start(int script_id);
    /// As startPaused(), but a player that shows this script already is only asked to the front.
    Q_INVOKABLE void startPausedOrActivate(int script_id);
    Q_INVOKABLE void pause();
    Q_INVOKABLE void resume();
    Q_INVOKABLE void stop();
    Q_INVOKABLE void closePlayer() { stop(); }
    Q_INVOKABLE void reportPromptControlAction(const QString& action_type) const;
    /// How long the way between two offsets takes at the chosen speed; 0 when there is nothing to scroll.
    Q_INVOKABLE int computeAutoScrollDurationMs(double current_offset, double max_offset,
                                                double line_height) const;

    // No view calls this; its name is kept.
    /// Shows the script; the countdown comes with the first resume().
    Q_INVOKABLE void startPaused(int script_id);

signals:
    void playStateChanged();
    void activeScriptIdChanged();
    void activeScriptTitleChanged();
    void activeScriptContentChanged();
    void activeScriptUpdatedAtChanged();
    void remainingCountdownSecChanged();
    void playerVisibleChanged();
    void hasActiveScriptChanged();
    void activeScriptSettingsChanged();
    void playbackProgressChanged();
    void playerActivationRequested();

private:
    void setUpTimers();
    void followStore();

    void open(int id);
    void resetPlayback();
    void setActiveScriptId(int id);
    void showHeading(const TeleprompterScript& script);
    void showContent(const QString& content);
    void loadInSteps(const QString& content);
    void loadNextStep();

    void armCountdown();
    void countDown();
    void play();
    void setPlayState(PlayState state);

    TeleprompterManager& store_;
    QTimer countdownTimer_;
    QTimer elapsedTimer_;
    QTimer contentLoadTimer_;
    PlayState playState_ = Idle;
    TeleprompterScript active_;   ///< As far as it is shown.
    QStringList pendingContent_;  ///< The steps in which its text is still to come.
    int remainingCountdownSec_ = 0;
    bool playerVisible_ = false;
    std::chrono::milliseconds elapsed_{};
    bool startedPaused_ = false;
};

}  // namespace Webcam
