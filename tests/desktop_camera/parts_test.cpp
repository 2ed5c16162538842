#include <QSignalSpy>

#include <gtest/gtest.h>

#include "desktop/camera/device/camera_monitor.h"
#include "desktop/camera/device/camera_switches.h"
#include "desktop/camera/picture/camera_picture.h"
#include "support/camsim.h"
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
    CameraPicture picture(link);
    CameraSwitches switches(link, monitor, picture);
    ASSERT_TRUE(picture.Init() && switches.Init());

    struct Case {
        Asker asker;
        int leavesPreset;
        int counts;
    };
    QSignalSpy left(&switches, &CameraPart::presetLeft);
    QSignalSpy adjusted(&switches, &CameraPart::adjusted);
    for (const Case& expected :
         {Case{Asker::User, 1, 1}, Case{Asker::Hotkey, 1, 1}, Case{Asker::RemoteControl, 1, 0},
          Case{Asker::Preset, 0, 1}, Case{Asker::Reset, 1, 0}}) {
        SCOPED_TRACE(static_cast<int>(expected.asker));
        left.clear();
        adjusted.clear();
        switches.setHdr(!switches.on(uvc::ExtendFunc::Hdr), expected.asker);
        EXPECT_EQ(left.count(), expected.leavesPreset);
        EXPECT_EQ(adjusted.count(), expected.counts);
    }
}
