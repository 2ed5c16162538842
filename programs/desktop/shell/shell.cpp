#include "desktop/shell/shell.h"

#include "desktop/camera/list/camera_zeruzezera.h"
#include "desktop/preview/camera_previewer.h"

namespace Webcam {

Shell::Shell(const CameraZeruzezera& cameras, const CameraPreviewer& previewer)
    : helper([&previewer] {
          return RunningWork{.preview = previewer.state() == PreviewState::Previewing,
                             .recording = previewer.recorderState() != RecorderState::Idle};
      }) {
    QObject::connect(&cameras, &CameraZeruzezera::restartRequested, &helper, &QmlHelper::restartApp);
}

}  // namespace Webcam
