/*
 * These tests check the upkeep around the cameras: offers of new firmware and the log of the
 * virtual camera. An offer is matched to a camera and shows up in its row and in the red dot. The
 * log is copied into a folder for the day and deleted at the source when it is old enough. All of
 * it runs on a scratch PC with a simulated camera.
 */
#include <QSignalSpy>
#include <QTest>

#include <gtest/gtest.h>

#include "desktop/camera/camera_korva.h"
#include "desktop/camera/list/camera_zeruzezera.h"
#include "desktop/common/app_settings.h"
#include "desktop/common/event_tracker.h"
#include "desktop/common/files.h"
#include "desktop/common/settings/virtual_cam_params.h"
#include "support/camsim.h"
#include "support/patience.h"
#include "support/scratch_pc.h"

using namespace Webcam;

namespace {

// Holds the list without a watch for plugging, so a test has to call onDeviceChanged itself.
class Hub : public testing::Test {
protected:
    // Looks the role up by its name. Without a row the result is an invalid value.
    QVariant ofFirstCamera(const QByteArray& role) {
        const CameraDeviceInfo& rows = cameras.deviceInfo();
        return rows.index(0, 0).data(rows.roleNames().key(role));
    }

    const ScratchPc pc;
    AppSettings settings;
    EventTracker events;
    VirtualCamParams records;
    CameraZeruzezera cameras{records};
};

TEST_F(Hub, MarksTheCameraForWhichNewerFirmwareWaits) {
    const Camsim camsim({"--camera", "4c06:A1:v1.2.3.4_build5"});
    cameras.onRefreshingCameras();
    ASSERT_TRUE(eventually([&] { return cameras.camera(); }));
    // This version is already on the PC, so an offer of it can be installed without a download.
    ASSERT_TRUE(AppSettings::UpdateDownloadedFirmware("v1.3.0.0_build1", "image", 0x4c06));
    const struct {
        bool success, important;
        const char* version;
        bool update, upgrade;
    } cases[] = {
        {true, false, "v1.2.3.4_build5", false, false},  {true, false, "v1.4.0.0_build1", true, false},
        {false, false, "v1.4.0.0_build1", false, false}, {true, true, "v1.3.0.0_build1", true, false},
        {true, false, "nonsense", false, false},         {true, false, "v1.3.0.0_build1", false, true}};
    for (const auto& offer : cases) {
        SCOPED_TRACE(&offer - cases);
        // Otherwise the dot of the case before could pass for this one's.
        cameras.setShowRedDot(false);
        cameras.EnableUpdateVersionInfo({.success = offer.success,
                                         .important = offer.important,
                                         .version = offer.version,
                                         .device_serial = "A1",
                                         .note = "faster\n\nsharper\n",
                                         .product_id = 0x4c06});
        EXPECT_EQ(ofFirstCamera("cameraUpdate"), offer.update);
        EXPECT_EQ(ofFirstCamera("cameraUpgrade"), offer.upgrade);
        EXPECT_EQ(cameras.property("showRedDot"), offer.update || offer.upgrade);
    }

    // Builds the rows anew. The notes come from the last offer, one entry for each line, with the
    // empty lines left out.
    cameras.updateCameraDeviceInfo();
    EXPECT_EQ(ofFirstCamera("cameraUpdateNotes"), QStringList({"faster", "sharper"}))
        << "new rows know the offer";
    EXPECT_EQ(cameras.property("showRedDot"), true);

    EXPECT_FALSE(cameras.IsCameraOpened());
    Camsim::tell({"set", "A1", "streaming=1"});
    EXPECT_TRUE(cameras.IsCameraOpened());

    Camsim::tell({"unplug", "A1"});
    cameras.onDeviceChanged();
    // The dot goes out with the camera it was for.
    EXPECT_TRUE(eventually([&] { return cameras.property("showRedDot") == false; }));
}

TEST_F(Hub, CollectsTodaysLogOfTheVirtualCameraAndDeletesOldOnes) {
    const QDateTime now = QDateTime::currentDateTime();
    const QDir source(Helper::GetVirtualCameraLogDir());
    for (const char* name : {"system_extension.log", "other.log"})
        pc.write(source.filePath(name).toStdString(), "words");
    // Passing the day lets the test play a later date while the files stay as new as they are.
    const auto collected = [&](const QDateTime& day) {
        cameras.copyVirtualCameraLogFolder(day);
        return QDir(Helper::GetLogDir() + day.toString("/yyyy_MM_dd")).entryList(QDir::Files);
    };
    EXPECT_EQ(collected(now), QStringList("system_extension.log"));
    // Nine days on, the log isn't from that day, so nothing is copied, but it is still kept.
    EXPECT_EQ(collected(now.addDays(9)), QStringList());
    EXPECT_EQ(source.entryList(QDir::Files).size(), 2);
    // On the tenth day the log is deleted at the source. The other file is as old but isn't
    // touched.
    EXPECT_EQ(collected(now.addDays(10)), QStringList());
    EXPECT_EQ(source.entryList(QDir::Files), QStringList("other.log"));
}

}  // namespace
