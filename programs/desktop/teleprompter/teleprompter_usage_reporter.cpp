/*
 * Turns what the user does in the teleprompter into named events with a few properties and hands
 * them to the EventTracker. The Report functions all go through one helper, which has the camera's
 * information added. provideState() goes another way: it reports no event but leaves the present
 * script count and switches with the tracker under fixed names.
 */
#include "desktop/teleprompter/teleprompter_usage_reporter.h"

#include <array>
#include <cmath>

#include "desktop/common/event_tracker.h"
#include "desktop/teleprompter/store/teleprompter_records.h"

namespace Webcam::TeleprompterUsageReporter {
namespace {

void report(const char* event, const QVariantMap& properties = {}) {
    EventTracker::instance()->ReportEventWithCameraInfo(event, properties);
}

// Trims and ignores case, so " #fa9947" becomes "orange". A colour outside the table, such as
// "#123abc", is sent as it is, only trimmed.
QString ColorNameForReport(const QString& color) {
    static const QHash<QString, QString> names{
        {"DEFAULT", "default"}, {"#FFFFFF", "white"},  {"#292929", "black"}, {"#000000", "black"},
        {"#222528", "gray"},    {"#FF6B8A", "red"},    {"#F48CA2", "red"},   {"#FA9947", "orange"},
        {"#F4B773", "orange"},  {"#23F29B", "green"},  {"#5AEBAE", "green"}, {"#4CCCFF", "blue"},
        {"#76D0F4", "blue"},    {"#A97DFF", "purple"}, {"#B799F4", "purple"}};
    const QString trimmed = color.trimmed();
    return names.value(trimmed.toUpper(), trimmed);
}

}  // namespace

void ReportClickEntry() {
    report("click_teleprompter");
}

void ReportScriptListAction(const QString& action) {
    report("dialogue_list_managemen", {{"action_type", action}});  // The service knows it by this spelling.
}

void ReportScriptCreated(const QString& creationMethod) {
    report("finish_creating_script", {{"creation_method", creationMethod}});
}

void ReportColorSetting(const QString& parameter, const QString& color) {
    report("prompt_color_settings", {{"param_name", parameter}, {"param_color", ColorNameForReport(color)}});
}

void ReportControlAction(const QString& action) {
    report("prompt_control_actions", {{"action_type", action}});
}

void ReportDisplaySetting(const QString& parameter, double value) {
    report("prompt_display_settings", {{"param_name", parameter}, {"param_value", value}});
}

void ReportPlaybackSetting(PlaybackSwitch kind, bool on) {
    // The enum's value is the index, so the names must stand in the order of PlaybackSwitch: Loop
    // is 3 and gives "loop_scrolling". A new switch needs its name at the same place.
    constexpr std::array names{"Reading_Line", "Keep_Floating_Window_on_Top", "Countdown", "loop_scrolling"};
    report("prompt_playback_settings",
           {{"param_name", names[std::size_t(kind)]}, {"switch_state", onOrOff(on)}});
}

void ReportStartPrompting(int characterCount) {
    report("start_prompting", {{"script_character_count", characterCount}});
}

void ReportStopPrompting(double seconds) {
    // Rounded to hundredths of a second: 12.346 becomes 1234.6, then 1235, then 12.35. A negative
    // duration is sent as 0.
    report("stop_prompting", {{"prompting_duration", std::round(std::max(seconds, 0.0) * 100) / 100}});
}

// These are values of one moment, so the caller has to provide them again after each change, as
// Teleprompter does on its two signals.
void provideState(int scriptCount, const TeleprompterSettings& settings) {
    EventTracker& events = *EventTracker::instance();
    events.Provide("script_count", scriptCount);
    events.Provide("prompt_floating_window_switch", onOrOff(settings.playerAlwaysOnTop));
    events.Provide("prompt_countdow_switch", onOrOff(settings.countdownEnabled));
    events.Provide("prompt_reading_line_switch", onOrOff(settings.guideLineEnabled));
    events.Provide("prompt_loop_scrolling_switch", onOrOff(settings.loopEnabled));
}

}  // namespace Webcam::TeleprompterUsageReporter
