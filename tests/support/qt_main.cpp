#include <gmock/gmock.h>

#include "desktop/app/webcam_application.h"
#include "platform/system/heap.h"

/// Tests of the desktop program run with its application object and, unless they name a platform, on two
/// screens that nobody sees.
int main(int argc, char* argv[]) {
    // Both as the program itself does. The random user watches its memory, and Qt crashes on a cache that it
    // wrote to a full disk.
    platform::useOneHeap();
    qputenv("QML_DISABLE_DISK_CACHE", "1");
    if (qEnvironmentVariableIsEmpty("QT_QPA_PLATFORM"))
        qputenv("QT_QPA_PLATFORM", "offscreen:configfile=" SCREENS_FILE);
    qputenv("QT_QPA_OFFSCREEN_NO_GLX",
            "1");  // These screens draw alike with and without an X server at hand.
    Webcam::WebcamApplication application(argc, argv);
    testing::InitGoogleMock(&argc, argv);
    return RUN_ALL_TESTS();
}
