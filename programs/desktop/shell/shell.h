#pragma once

#include "desktop/shell/beginner_guide.h"
#include "desktop/shell/qml_helper.h"

namespace Webcam {

class AiRecordingViewModel;
class CameraPreviewer;
class Teleprompter;

/// What the frame round all features needs: the main window, the toolbar, the tray and the beginner guide.
class Shell {
public:
    Shell(const CameraPreviewer& previewer, const AiRecordingViewModel& meetings, Teleprompter& teleprompter);

    QmlHelper helper;
    BeginnerGuide guide;
};

}  // namespace Webcam
