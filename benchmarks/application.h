#pragma once

#include "desktop/app/webcam_application.h"

/// Makes the one application object of the process: Qt Quick doesn't survive a second one.
inline void needApplication() {
    static int count = 1;
    static char name[] = "bench";
    static char* arguments[] = {name, nullptr};
    if (qApp) return;
    qputenv("QT_QPA_PLATFORM", "offscreen");
    new Webcam::WebcamApplication(count, arguments);  // Lives as long as the process.
}
