#include <gmock/gmock.h>

#include "desktop/app/webcam_application.h"
#include "platform/system/heap.h"

/// Tests of the desktop program run with its application object and, unless they name a platform, on two
/// screens that nobody sees.
int main(int argc, char* argv[]) {
    platform::useOneHeap();  // As the program itself does; the random user watches its memory.
    if (qEnvironmentVariableIsEmpty("QT_QPA_PLATFORM"))
        qputenv("QT_QPA_PLATFORM", "offscreen:configfile=" SCREENS_FILE);
    qputenv("QT_QPA_OFFSCREEN_NO_GLX",
            "1");  // These screens draw alike with and without an X server at hand.
    Webcam::WebcamApplication application(argc, argv);
    testing::InitGoogleMock(&argc, argv);
    return RUN_ALL_TESTS();
}
