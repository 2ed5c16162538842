#pragma once

#include <QObject>

/// What the live picture and the recorder are doing. QML knows them as "PreviewRecordEnums".
namespace Webcam::PreviewRecordEnums {
Q_NAMESPACE
Q_CLASSINFO("RegisterEnumClassesUnscoped", "false")

enum class PreviewState {
    PreviewNull,  ///< Being opened, no picture yet.
    PreviewClosed,
    PreviewClosing,
    PreviewOccupied,  ///< Another program has the camera's picture.
    Previewing,
    PreviewVirtualStreamOccupied,    ///< A video application has the virtual camera's picture.
    PreviewVirtualStreamNotSupport,  ///< The camera sends an upright picture that it isn't set up for.
};
Q_ENUM_NS(PreviewState)

enum class RecorderState { Idle, Starting, Recording, Paused, Stopping };
Q_ENUM_NS(RecorderState)

enum class RecorderError {
    NoError,
    ResourceError,
    CameraDisconnected,
    AudioDeviceLost,
    InsufficientDiskSpace,
    AudioDeviceOpenError,
    Unknown
};
Q_ENUM_NS(RecorderError)

enum class FinishRecordReason {
    Default,
    MainWindowClicked,
    SwitchToolbar,
    AppClosed,
    CameraDisconnected,
    Minimum,
    InsufficientDiskSpace,
    Others
};
Q_ENUM_NS(FinishRecordReason)

}  // namespace Webcam::PreviewRecordEnums

namespace Webcam {
using PreviewRecordEnums::FinishRecordReason;
using PreviewRecordEnums::PreviewState;
using PreviewRecordEnums::RecorderError;
using PreviewRecordEnums::RecorderState;
}  // namespace Webcam
