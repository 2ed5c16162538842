#pragma once

#include "desktop/shell/beginner_guide.h"
#include "desktop/shell/qml_helper.h"

namespace Webcam {

class CameraPreviewer;

/// What the frame round all features needs: the main window, the toolbar, the tray and the beginner guide.
class Shell {
public:
    explicit Shell(const CameraPreviewer& previewer);

    QmlHelper helper;
    BeginnerGuide guide;
};

}  // namespace Webcam
