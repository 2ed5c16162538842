#include "desktop/shell/shell.h"

#include "desktop/camera/list/camera_zeruzezera.h"
#include "desktop/meeting/ai_recording_view_model.h"
#include "desktop/preview/camera_previewer.h"

namespace Webcam {

Shell::Shell(const CameraZeruzezera& cameras, const CameraPreviewer& previewer,
             const AiRecordingViewModel& meetings)
    : helper([&previewer, &meetings] {
          return RunningWork{.preview = previewer.state() == PreviewState::Previewing,
                             .recording = previewer.recorderState() != RecorderState::Idle,
                             .meetingState = int(meetings.currentState()),
                             .meetingUploads = AiRecordingViewModel::uploadProcessorCount()};
      }) {
    QObject::connect(&cameras, &CameraZeruzezera::restartRequested, &helper, &QmlHelper::restartApp);
}

}  // namespace Webcam
