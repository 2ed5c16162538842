#include <gmock/gmock.h>

#include "connected_camera.h"

using namespace Webcam;

namespace {

/// The supportXxx properties that are true, without their common word.
QStringList supported(const CameraKorva& camera) {
    QStringList names;
    const QMetaObject& type = CameraDeviceSupporter::staticMetaObject;
    for (int i = type.propertyOffset(); i < type.propertyCount(); ++i) {
        if (type.property(i).read(&camera).toBool())
            names.append(type.property(i).name() + std::strlen("support"));
    }
    return names;
}

const QStringList kNewer{"AutoFraming",   "Highlighting", "Mirrorvertically",
                         "ImageTemplate", "PrivacyMode",  "AiDenoise"};
const QStringList kGimbal{"PTZDrag", "TrackSpeed", "AutoTrack", "SmartAdjustment"};

}  // namespace

TEST(CameraModels, ComeUpWithTheirFlags) {
    struct Case {
        const char* camera;
        QStringList supported;
        const char* name;
        const char* device_type;
        int type;
    };
    const Case cases[] = {
        {"4c01:KVOAB0001", kGimbal + QStringList{"RollAdjustment"}, "Ostrel-AB0001", "ostrel1",
         CameraKorva::OSTREL},
        {"4c03:KV2HC0001", kNewer + QStringList{"AudioCaptureMode", "AllowHostAdjustVolume"},
         "Ostrel 2C-HC0001", "ostrel2_main", CameraKorva::VZT2HOSTW},
        {"4c04:KV2GB0001",
         kNewer + kGimbal +
             QStringList{"AreaTrack", "SpeakTracking", "AudioCaptureMode", "HorizontalCorrection",
                         "AllowHostAdjustVolume"},
         "Ostrel 2-GB0001", "ostrel2_gimbal", CameraKorva::VZT2PTZB},
        {"4c05:KV3HB0001", kNewer + QStringList{"SoundWall", "AllowHostAdjustVolume"}, "Ostrel 2C Pro-HB0001",
         "ostrel2C_pro", CameraKorva::VZT3HOSTB},
        {"4c06:KV3GE0001",
         kNewer + kGimbal +
             QStringList{"AreaTrack", "SpeakTracking", "SoundWall", "HorizontalCorrection",
                         "AllowHostAdjustVolume"},
         "Ostrel 2 Pro-GE0001", "ostrel2_pro", CameraKorva::VZT3PTZW},
    };
    for (const Case& expected : cases) {
        SCOPED_TRACE(expected.camera);
        ConnectedCamera camera(expected.camera);
        EXPECT_TRUE(camera->initSucceeded());
        EXPECT_THAT(supported(*camera), testing::UnorderedElementsAreArray(expected.supported));
        EXPECT_EQ(camera->displayName(), expected.name);
        EXPECT_EQ(camera->GetDeviceType(), expected.device_type);
        EXPECT_EQ(camera->GetCameraType(), expected.type);
    }
}

TEST(CameraModels, DependOnTheirFirmware) {
    struct Case {
        std::uint16_t product;
        const char* version;
        bool smart_adjustment;
        bool horizontal_correction;
        bool adjust_volume;
    };
    for (const Case& expected : {Case{0x4C01, "v1.3.1.0_build1", true, false, false},
                                 Case{0x4C01, "v1.3.1.9_build0", false, false, false},
                                 Case{0x4C04, "v2.5.8.8_build1", true, false, false},
                                 Case{0x4C04, "v2.5.8.8_build2", true, true, false},
                                 Case{0x4C04, "v3.1.0.8_build2", true, true, true},
                                 Case{0x4C04, "v3.1_build2", true, false, false}}) {
        SCOPED_TRACE(expected.version);
        CameraDeviceSupporter camera;
        camera.UpdateSupportInfo(expected.product, expected.version, "Unknown");
        EXPECT_EQ(camera.supportSmartAdjustment(), expected.smart_adjustment);
        EXPECT_EQ(camera.supportHorizontalCorrection(), expected.horizontal_correction);
        EXPECT_EQ(camera.supportAllowHostAdjustVolume(), expected.adjust_volume);
    }
}

TEST(CameraModels, ACameraThatRefusesOneCommandShowsTheRest) {
    ConnectedCamera camera("4c06", {"fail.A27=1", "A18=02", "A5=03"});
    EXPECT_FALSE(camera->initSucceeded());
    EXPECT_EQ(camera->serialNum().toStdString(), camera.serial());
    EXPECT_EQ(camera->trackingSpeed(), 2);
    EXPECT_TRUE(camera->useGestureOK());
    EXPECT_TRUE(camera->monitor().running());
}

TEST(CameraModels, ACameraWithoutSerialNumberIsUnknown) {
    const char kOutOfItsFolder[] = "A12=782f2e2e2f2e2e2f78";  // x/../../x
    for (const char* serial : {"fail.A12=1", kOutOfItsFolder}) {
        ConnectedCamera camera("4c06", {serial});
        EXPECT_FALSE(camera->initSucceeded());
        EXPECT_EQ(camera->displayName(), "Ostrel-Unknown");
    }
}

TEST(CameraModels, GesturesGoOffWithTheirMasterSwitch) {
    ConnectedCamera camera("4c06", {"A27=0000"});
    EXPECT_FALSE(camera->useGestureL() || camera->useGestureV() || camera->useGesturePalm());
    EXPECT_TRUE(camera->useGestureOK() && camera->useGestureRock());
}

TEST(CameraModels, UserNamesReplaceTheirOwn) {
    ConnectedCamera camera("4c06");
    AppSettings::instance()->setHotkeyDeviceName(1, "Desk");
    camera->setDisplayName(1);
    EXPECT_EQ(camera->displayName(), "Desk");
    camera->setDisplayName(0);
    EXPECT_EQ(camera->displayName(), "Ostrel 2 Pro-GB0001");
}
