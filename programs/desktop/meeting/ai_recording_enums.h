#pragma once

#include <QObject>

/// What a meeting and its recorder are doing. QML knows them as "AiRecordingEnums".
namespace Webcam::AiRecordingEnums {
Q_NAMESPACE
Q_CLASSINFO("RegisterEnumClassesUnscoped", "false")

enum class RecordingState { Idle, Recording, Paused, Stopping, Cancelling };
Q_ENUM_NS(RecordingState)

enum class MeetingState { Idle, Recording, Paused, Uploading, Summarizing, SummaryCompleted };
Q_ENUM_NS(MeetingState)

}  // namespace Webcam::AiRecordingEnums

namespace Webcam {
using AiRecordingEnums::MeetingState;
using AiRecordingEnums::RecordingState;
}  // namespace Webcam
