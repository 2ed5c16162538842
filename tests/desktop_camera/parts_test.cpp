/*
 * Checks that camera settings work on a link and a monitor built by hand, with no camera object
 * around them. The link has to identify the device before the settings are initialized, and the
 * monitor is started before the first change is made.
 */
#include <QSignalSpy>

#include <gtest/gtest.h>

#include "desktop/camera/device/camera_monitor.h"
#include "desktop/camera/settings/camera_settings.h"
#include "support/camsim.h"
#include "support/patience.h"
#include "support/scratch_pc.h"
#include "uvc/camera_list.h"

using namespace Webcam;

/// There is no camera object here, and neither settings nor usage statistics.
TEST(CameraParts, WorkWithOnlyWhatTheyAreGiven) {
    const ScratchPc pc;
    const Camsim camsim({"--camera", "4c04"});
    std::vector<uvc::UVCCameraInfo> found;
    bool hasVirtual = false;
    uvc::GetCameraList(found, hasVirtual);
    CameraLink link(found.at(0));
    ASSERT_TRUE(link.identify());
    CameraMonitor monitor(link);
    CameraSettings settings(link, monitor);
    ASSERT_TRUE(settings.Init());
    monitor.start(std::chrono::hours(1));

    QSignalSpy left(&settings, &CameraPart::presetLeft);
    QSignalSpy taken(&settings, &CameraSettings::taken);
    // Hdr is flipped on each turn, so each asker brings a real change and not a repeated value.
    for (const Asker asker : {Asker::User, Asker::Hotkey, Asker::RemoteControl}) {
        settings.set(CameraSetting::Hdr, !settings.on(CameraSetting::Hdr), asker);
        EXPECT_TRUE(taken.wait(kPatience));
    }
    EXPECT_EQ(left.count(), 3);
    EXPECT_EQ(taken.count(), 3);
}
