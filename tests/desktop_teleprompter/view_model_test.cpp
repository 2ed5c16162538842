/*
 * Checks the view model of the teleprompter through the fixture that runs the feature without
 * windows. The tests change scripts and settings through the model, then compare what it gives
 * back, which signals it emits and which events are reported. The last test covers the functions
 * that turn durations and points in time into text.
 */
#include <QSignalSpy>

#include "teleprompter_test.h"

using namespace Webcam;
using Model = TeleprompterViewModel;
using testing::ElementsAre;

namespace {

class ViewModel : public TeleprompterTest {
protected:
    /// The titles, that of the selected row in brackets.
    std::string rows() {
        QStringList all;
        for (int row = 0; row < model.rowCount(); ++row) {
            const QString title = model.index(row, 0).data(Model::RoleTitle).toString();
            all += model.index(row, 0).data(Model::RoleSelect).toBool() ? "[" + title + "]" : title;
        }
        return all.join(' ').toStdString();
    }

    // The base class is constructed before this member, so the feature exists when the reference
    // is bound.
    Model& model = feature->viewModel;
};

TEST_F(ViewModel, MirrorsTheScripts) {
    // Two creations and two deletions make four changes of the count, but the list turns from
    // empty to filled and back only once each, hence two signals for the second spy.
    const QSignalSpy counted(&model, &Model::countChanged);
    const QSignalSpy emptiness(&model, &Model::hasScriptsChanged);
    const int a = model.createScript("a");
    const int b = model.createScript("b", "text");
    EXPECT_EQ(rows(), "[b] a");
    model.selectScript(a);
    model.renameScript(b, "c");
    EXPECT_EQ(rows(), "c [a]");
    model.deleteScript(a);
    EXPECT_EQ(rows(), "[c]");
    EXPECT_EQ(model.currentScriptContent(), "text");
    model.deleteScript(b);
    // The script is gone already, and without a current script the import is refused as well.
    // Neither call may add to the signals or events counted below.
    EXPECT_FALSE(model.deleteScript(b));
    EXPECT_FALSE(model.startImportTextFileToCurrentScript("a.txt"));

    EXPECT_EQ(model.currentScriptId(), -1);
    EXPECT_EQ(counted.size(), 4);
    EXPECT_EQ(emptiness.size(), 2);
    const std::string listEvent = "dialogue_list_managemen action_type=";
    // Only creating and deleting leave lines here; selecting and renaming report nothing.
    EXPECT_THAT(events, ElementsAre(listEvent + "add", "finish_creating_script creation_method=manual_input",
                                    listEvent + "add", listEvent + "delete", listEvent + "delete"));
}

TEST_F(ViewModel, TellsOnlyWhatChangedInTheCurrentScript) {
    const int other = model.createScript("other");
    const int current = model.createScript("current", "one");
    const QSignalSpy any(&model, &Model::currentScriptChanged);
    const QSignalSpy content(&model, &Model::currentScriptContentChanged);
    const QSignalSpy count(&model, &Model::currentScriptWordCountChanged);
    const QSignalSpy limit(&model, &Model::scriptContentLimitReached);

    // The text is long enough to hit the limit, but a script that isn't current causes neither
    // signal.
    model.updateScriptContent(other, QString(100001, 'x'));
    EXPECT_EQ(any.size() + limit.size(), 0);
    model.updateScriptContent(current, "two");
    // Both texts hold one word, so the content has changed while the word count has not.
    EXPECT_THAT((std::vector{any.size(), content.size(), count.size()}), ElementsAre(1, 1, 0));
    model.updateScriptContent(current, QString(100001, 'x'), Model::ContentSourcePaste);
    EXPECT_EQ(limit, QList<QVariantList>({{int(Model::ContentSourcePaste)}}));
}

TEST_F(ViewModel, AdjustsAndReportsEachSetting) {
    struct Case {
        const char* property;
        QVariant written, read;
        std::string event;
    };
    const std::string display = "prompt_display_settings param_name=",
                      playback = "prompt_playback_settings param_name=";
    // The cases run in order on one model, so the blank text colour must leave the white of the
    // case before it. Numbers are brought into range: a speed of 150 becomes 100 and a font size
    // of 10 becomes 24. The opacity 0.555 is kept as it is but reported as 56 percent.
    const Case cases[] = {
        {"scrollSpeed", 150, 100.0, display + "scroll_speed param_value=100"},
        {"scrollSpeed", 49.6, 50.0, display + "scroll_speed param_value=50"},
        {"fontSize", 10, 24, display + "font_size param_value=24"},
        {"countdownSec", -1, 0, display + "countdown param_value=0"},
        {"backgroundOpacity", 0.555, 0.555, display + "background_opacity param_value=56"},
        {"backgroundOpacity", 2, 1.0, display + "background_opacity param_value=100"},
        {"textColor", " #ffffff ", "#ffffff",
         "prompt_color_settings param_color=white param_name=font_color"},
        {"textColor", "  ", "#ffffff", ""},
        {"backgroundColor", "#12345f", "#12345f",
         "prompt_color_settings param_color=#12345f param_name=background_color"},
        {"countdownEnabled", true, true, playback + "Countdown switch_state=on"},
        {"guideLineEnabled", false, false, playback + "Reading_Line switch_state=off"},
        {"loopEnabled", true, true, playback + "loop_scrolling switch_state=on"},
        {"playerAlwaysOnTop", false, false, playback + "Keep_Floating_Window_on_Top switch_state=off"}};
    for (const Case& one : cases) {
        SCOPED_TRACE(one.property);
        // The empty line stands for no event: where nothing is reported it is still the last one,
        // and back() has something to return.
        events = {""};
        model.setProperty(one.property, one.written);
        EXPECT_EQ(model.property(one.property), one.read);
        EXPECT_EQ(events.back(), one.event);
    }
    // The last speed written was 49.6, which the model rounds to 50; the store keeps that as 1.4
    // on a scale of its own.
    EXPECT_DOUBLE_EQ(store().settings().scrollSpeed, 1.4);

    model.createScript();
    // The last argument names properties that the feature fills in itself: looping was switched on
    // by a case above, and one script has just been created.
    tracker.Report("connected", {}, {"script_count", "prompt_loop_scrolling_switch"});
    EXPECT_EQ(events.back(), "connected prompt_loop_scrolling_switch=on script_count=1");
}

TEST_F(ViewModel, WritesTimes) {
    EXPECT_EQ(Model::formatDuration(-5), "00:00");
    // 6001 seconds are 100 minutes and 1 second; the minutes run on past 59 and no hours appear,
    // unlike in clockText below.
    EXPECT_EQ(Model::formatDuration(6001), "100:01");
    EXPECT_EQ(Model::formatTimestamp(0), "");
    // The 59 seconds are cut off and not rounded up to 16:06.
    EXPECT_EQ(Model::formatTimestamp(QDateTime({2031, 2, 3}, {16, 5, 59}).toMSecsSinceEpoch()),
              "2031-02-03 16:05");
    EXPECT_EQ(TeleprompterZeruzezera::clockText(std::chrono::seconds(3599)), "59:59");
    EXPECT_EQ(TeleprompterZeruzezera::clockText(std::chrono::seconds(3600)), "01:00:00");
}

}  // namespace
