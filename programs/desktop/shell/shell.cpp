#include "desktop/shell/shell.h"

#include "desktop/preview/camera_previewer.h"

namespace Webcam {

Shell::Shell(const CameraPreviewer& previewer)
    : helper([&previewer] {
          return RunningWork{.preview = previewer.state() == PreviewState::Previewing,
                             .recording = previewer.recorderState() != RecorderState::Idle};
      }) {}

}  // namespace Webcam
