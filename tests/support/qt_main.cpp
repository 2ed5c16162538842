#include <gmock/gmock.h>

#include "desktop/app/webcam_application.h"

/// Tests of the desktop program run with its application object and, unless they name a platform, on two
/// screens that nobody sees.
int main(int argc, char* argv[]) {
    if (qEnvironmentVariableIsEmpty("QT_QPA_PLATFORM"))
        qputenv("QT_QPA_PLATFORM", "offscreen:configfile=" SCREENS_FILE);
    Webcam::WebcamApplication application(argc, argv);
    testing::InitGoogleMock(&argc, argv);
    return RUN_ALL_TESTS();
}
