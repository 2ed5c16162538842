#pragma once

#include <QString>

namespace Webcam {
struct TeleprompterSettings;
}

/// The teleprompter's usage events.
namespace Webcam::TeleprompterUsageReporter {

enum class PlaybackSwitch { ReadingLine, AlwaysOnTop, Countdown, Loop };

void ReportClickEntry();
void ReportScriptListAction(const QString& action);
void ReportScriptCreated(const QString& creationMethod);
/// A colour of the player's swatches is sent by its name.
void ReportColorSetting(const QString& parameter, const QString& color);
void ReportControlAction(const QString& action);
void ReportDisplaySetting(const QString& parameter, double value);
void ReportPlaybackSetting(PlaybackSwitch kind, bool on);
void ReportStartPrompting(int characterCount);
void ReportStopPrompting(double seconds);

/// What the event of a connected camera tells of the teleprompter.
void provideState(int scriptCount, const TeleprompterSettings& settings);

}  // namespace Webcam::TeleprompterUsageReporter
