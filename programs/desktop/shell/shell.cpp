/*
 * Builds the QML helper with a callback that reads, at the moment it is called, what leaving the
 * program would interrupt, and lets the view scroll to whatever item gets the focus.
 */
#include "desktop/shell/shell.h"

#include <QGuiApplication>

#include "desktop/meeting/ai_recording_view_model.h"
#include "desktop/preview/camera_previewer.h"
#include "desktop/shell/window/focus_scroller.h"
#include "desktop/teleprompter/teleprompter.h"

namespace Webcam {

Shell::Shell(const CameraPreviewer& previewer, const AiRecordingViewModel& meetings,
             Teleprompter& teleprompter)
    : helper([&previewer, &meetings, &teleprompter] {
          // The callback keeps references, so the three objects must outlive the helper. Asking
          // isn't free of effects: each call flushes the teleprompter, and a flush that returns
          // false counts as unsaved scripts.
          return RunningWork{.preview = previewer.state() == PreviewState::Previewing,
                             .recording = previewer.recordingOn(),
                             .meetingState = int(meetings.currentState()),
                             .meetingUploads = AiRecordingViewModel::uploadProcessorCount(),
                             .unsavedScripts = !teleprompter.flush()};
      }) {
    // Later, because a control learns how it got the focus after the application does.
    QObject::connect(
        qGuiApp, &QGuiApplication::focusObjectChanged, &helper,
        [] { scrollToFocus(QGuiApplication::focusObject()); }, Qt::QueuedConnection);
}

}  // namespace Webcam
