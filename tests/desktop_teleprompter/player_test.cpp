/*
 * Tests the player of the teleprompter, which follows the scripts and settings in the store, and
 * the layout that breaks its text into lines. The playback tests change the store and watch the
 * player's signals, its state and the recorded usage events. The layout tests measure in multiples
 * of the line height where they can, so they depend little on the font.
 */
#include <QSignalSpy>

#include "teleprompter_test.h"

using namespace Webcam;
using Player = TeleprompterZeruzezera;
using testing::ElementsAre;

namespace {

class Playback : public TeleprompterTest {
protected:
    Playback() {
        // Notes the length of the text at each change, which shows whether a script appeared in
        // one step or in two.
        QObject::connect(&player, &Player::activeScriptContentChanged,
                         [this] { shownLengths.push_back(player.activeScriptContent().size()); });
    }

    bool showsWhole(int id) {
        return eventually([&] { return player.activeScriptContent() == store().findScript(id)->content; });
    }

    Player& player = feature->player;
    std::vector<qsizetype> shownLengths;
};

TEST_F(Playback, CountsDownAsSetAtTheFirstResumeAndOnlyThen) {
    const int id = store().createScript("talk", "hello");
    events.clear();
    player.startPausedOrActivate(id);
    EXPECT_EQ(player.playState(), Player::Paused);
    EXPECT_EQ(player.remainingCountdownSec(), 3);

    std::vector<int> counted;
    QObject::connect(&player, &Player::remainingCountdownSecChanged,
                     [&] { counted.push_back(player.remainingCountdownSec()); });
    store().setCountdownSec(2);
    player.resume();
    player.pause();
    // Comes too late: the countdown took its 2 seconds at the first resume, and the pause in
    // between doesn't start it anew. So the signals give 2, 1, 0 and no 9.
    store().setCountdownSec(9);
    player.resume();
    EXPECT_EQ(player.playState(), Player::Countdown);
    ASSERT_TRUE(eventually([&] { return player.elapsedSec() > 0; }));
    EXPECT_THAT(counted, ElementsAre(2, 1, 0));

    player.pause();
    // A pause while paused does nothing, and neither does stop() after closePlayer(). The events
    // below therefore hold two pauses and one stop.
    player.pause();
    player.resume();
    // Once the text has moved, a resume goes straight on without a second countdown.
    EXPECT_EQ(player.playState(), Player::Playing);
    // Read before the player closes, to compare it with the duration in the last event.
    const std::string played = QString::number(player.elapsedSec()).toStdString();
    player.closePlayer();
    player.stop();
    EXPECT_FALSE(player.playerVisible() || player.hasActiveScript());
    const std::string play = "prompt_control_actions action_type=play",
                      pause = "prompt_control_actions action_type=pause";
    EXPECT_THAT(events, ElementsAre("start_prompting script_character_count=5", play, pause, play, pause,
                                    play, "stop_prompting prompting_duration=" + played));
}

TEST_F(Playback, GoesOnWhenItsScriptIsStartedAgainAndEndsWhenThatIsDeleted) {
    const int other = store().createScript("other", "text");
    const int id = store().createScript("talk", "text");
    store().setCountdownEnabled(false);
    // The script created last is the current one, so this starts "talk", and without a countdown
    // it plays at once.
    store().requestStartForCurrentScript();
    const QSignalSpy activation(&player, &Player::playerActivationRequested);
    player.startPausedOrActivate(id);
    // No script has this ID, so the call must leave the running one alone. Of the three calls here
    // only the one before asks for the player's window.
    player.start(99);
    store().deleteScript(other);
    EXPECT_EQ(activation.size(), 1);
    EXPECT_EQ(player.playState(), Player::Playing);

    events.clear();
    store().deleteScript(id);
    EXPECT_EQ(player.playState(), Player::Idle);
    EXPECT_FALSE(player.playerVisible());
    // A deleted script ends the playback without a "stop_prompting" event.
    EXPECT_TRUE(events.empty());
}

TEST_F(Playback, ShowsTheBeginningOfALongScriptFirst) {
    const auto text = [](int length, int lineFeed) {
        return QString(length, 'x').replace(lineFeed, 1, '\n');
    };
    // Up to 4096 characters are shown at once. A longer text first shows a part that ends at a
    // line feed if there is one up to 512 characters further on: one at 4608 is still used, one at
    // 4609 is too far, and the part is cut at 4096.
    const std::pair<QString, std::vector<qsizetype>> cases[] = {
        {text(4096, 9), {4096}}, {text(5000, 4608), {4608, 5000}}, {text(5000, 4609), {4096, 5000}}};
    for (const auto& [content, steps] : cases) {
        shownLengths.clear();
        const int id = store().createScript({}, content);
        player.startPaused(id);
        ASSERT_TRUE(showsWhole(id));
        EXPECT_EQ(shownLengths, steps);
    }
}

TEST_F(Playback, NeverGoesBackToTheBeginningAloneForAnEdit) {
    const int other = store().createScript({}, {});
    const int id = store().createScript({}, QString(9000, 'x'));
    player.startPaused(id);
    ASSERT_TRUE(showsWhole(id));
    shownLengths.clear();
    store().renameScript(id, "renamed");
    store().updateScriptContent(id, QString(9001, 'x'), 0);
    // Neither a new title nor an edit of another script may announce new content. The edit of the
    // shown script appears whole, as 9001 characters, without a first part of 4096.
    store().updateScriptContent(other, "other", 0);
    ASSERT_TRUE(showsWhole(id));
    EXPECT_EQ(player.activeScriptTitle(), "renamed");
    EXPECT_THAT(shownLengths, ElementsAre(9001));
}

TEST_F(Playback, KnowsHowLongAScrollTakes) {
    EXPECT_EQ(player.computeAutoScrollDurationMs(0, 1000, 50), 20000);
    // A position before the start counts as 0: 100 at 20 per second take 5000 ms, not 5500.
    EXPECT_EQ(player.computeAutoScrollDurationMs(-10, 100, 20), 5000);
    // The remaining 0.001 would take 0.05 ms. It is rounded up to 1, so that 0 is left for the
    // cases with nothing to scroll or no speed.
    EXPECT_EQ(player.computeAutoScrollDurationMs(99.999, 100, 20), 1);
    EXPECT_EQ(player.computeAutoScrollDurationMs(100, 100, 20), 0);
    EXPECT_EQ(player.computeAutoScrollDurationMs(0, 100, 0), 0);
    store().setScrollSpeed(2.5);
    // The speed setting divides the time: 20000 ms at 2.5 make 8000.
    EXPECT_EQ(player.computeAutoScrollDurationMs(0, 1000, 50), 8000);
}

class TextLayout : public testing::Test {
protected:
    TextLayout() { layout.setFont("Noto Sans", 32); }

    static QVariantList all(const TeleprompterTextLayout& layout) {
        return layout.visibleLines(0, layout.totalHeight(), 0, 0);
    }

    static QVariantList column(const QVariantList& lines, const char* key) {
        QVariantList values;
        for (const QVariant& line : lines)
            values += line.toMap()[key];
        return values;
    }

    TeleprompterTextLayout layout;
};

TEST_F(TextLayout, BreaksAtSeparatorsAtBlanksAndInsideLongWords) {
    // A line feed at the end opens one more empty line, "\r\n" counts as one separator, and blanks
    // at a break stay with the line before it. An empty text has no line at all, so lineIndexAtY()
    // gives -1 after the last case.
    const std::pair<QString, QVariantList> cases[] = {
        {"a\n", {"a", ""}},
        {"a\r\nb\n\nc\u2028d\u2029e\rf", {"a", "b", "", "c", "d", "e", "f"}},
        {"wonderful   marvellous", {"wonderful   ", "marvellous"}},
        {"", {}}};
    layout.setWidth(220);
    for (const auto& [text, lines] : cases) {
        layout.setText(text);
        EXPECT_EQ(column(all(layout), "text"), lines) << text.toStdString();
    }
    EXPECT_EQ(layout.lineIndexAtY(0), -1);
    // A word without blanks that is wider than the line has to be broken inside.
    layout.setText(QString(40, 'm'));
    EXPECT_GT(layout.lineCount(), 3);
    layout.setWidth(0);
    EXPECT_EQ(layout.totalHeight(), 0);
}

TEST_F(TextLayout, FindsTheLinesInSightAndTheOneBeingRead) {
    layout.setText("0\n1\n2\n3\n4\n5\n6\n7\n8\n9");
    const double line = layout.lineHeight();
    // Positions outside the text are moved to its first or last line, and one exactly between two
    // lines belongs to the lower one.
    EXPECT_EQ(layout.lineIndexAtY(-5), 0);
    EXPECT_EQ(layout.lineIndexAtY(4 * line), 4);
    EXPECT_EQ(layout.lineIndexAtY(layout.totalHeight()), 9);

    const QVariantList lines = layout.visibleLines(4.5 * line, line, 5 * line, 1);
    EXPECT_EQ(column(lines, "text"), QVariantList({"3", "4", "5", "6"}));
    EXPECT_EQ(column(lines, "alpha"), QVariantList({0.2, 0.2, 1.0, 0.5}));
    // The view begins ten lines below the end, too far for a margin of 3 to reach back into the
    // text.
    EXPECT_TRUE(layout.visibleLines(20 * line, line, 0, 3).isEmpty());
}

TEST_F(TextLayout, IsAfterEditsWhatItWouldBeAtOnce) {
    // The long paragraph moves from the first place to the third, behind two equal ones. Lines
    // reused from the earlier layout must therefore get new positions, and duplicates must not be
    // mixed up.
    const QString kept = "a paragraph that is long enough for several lines",
                  last = "twice\ntwice\n" + kept + "\nnew";
    layout.setText(kept + "\nold");
    layout.setWidth(200);
    layout.setText(last);
    TeleprompterTextLayout fresh;
    fresh.setFont("Noto Sans", 32);
    fresh.setWidth(200);
    fresh.setText(last);
    EXPECT_EQ(all(layout), all(fresh));
}

TEST_F(TextLayout, GivesHtmlInThreeColours) {
    layout.setText("<b>\n&\nrest");
    // The position lies in the second line, so the first is past and the third is still to come,
    // each in its own shade. The line break goes into the element of the line it leads to.
    layout.updateStyledText(1.5 * layout.lineHeight(), "white");
    EXPECT_EQ(layout.styledText().toStdString(),
              "<font color='#999999'>&lt;b&gt;</font><font color='#ffffff'><br>&amp;</font>"
              "<font color='#c0c0c0'><br>rest</font>");
    layout.setText("all");
    // A position above the text means its first line, and an unknown colour becomes black. The
    // three elements are there even when empty.
    layout.updateStyledText(-1, "no colour");
    EXPECT_EQ(layout.styledText().toStdString(),
              "<font color='#666666'></font><font color='#000000'>all</font><font color='#404040'></font>");
}

}  // namespace
