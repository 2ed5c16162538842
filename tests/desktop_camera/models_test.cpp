/*
 * Checks what a camera's model, firmware and state make of it in the program: its flags, name,
 * type and pictures, and what is left when a command fails. The tests connect a simulated camera,
 * give it a serial number or prepared answers where these matter, and read CameraKorva after its
 * initialisation. The firmware limits need no camera: Capabilities works them out from a model and
 * a version text.
 */
#include <gmock/gmock.h>

#include "connected_camera.h"
#include "desktop/camera/device/camera_device.h"
#include "desktop/camera/device/camera_link.h"
#include "desktop/camera/device/camera_monitor.h"
#include "desktop/camera/list/camera_zeruzezera.h"
#include "desktop/common/services.h"
#include "uvc/camera_model.h"

using namespace Webcam;

namespace {

/// The supportXxx properties that are true, without their common word.
QStringList supported(const CameraKorva& camera) {
    QStringList names;
    // The class is named here instead of asking the camera for its own, so the loop covers the
    // properties that CameraDeviceSupporter itself declares, while the values still come from the
    // camera.
    const QMetaObject& type = CameraDeviceSupporter::staticMetaObject;
    for (int i = type.propertyOffset(); i < type.propertyCount(); ++i) {
        // Moves the pointer past the first seven characters, so supportPTZDrag becomes PTZDrag. A
        // property that doesn't begin with that word would come out mutilated.
        if (type.property(i).read(&camera).toBool())
            names.append(type.property(i).name() + std::strlen("support"));
    }
    return names;
}

// Shared by 4c03, 4c04, 4c05 and 4c06 in the table below; kGimbal is shared by 4c01, 4c04 and
// 4c06.
const QStringList kNewer{"Mirrorvertically"};
const QStringList kGimbal{"PTZDrag", "TrackSpeed", "SmartAdjustment"};

}  // namespace

TEST(CameraModels, ComeUpWithTheirFlags) {
    struct Case {
        const char* camera;
        QStringList supported;
        const char* name;
        const char* device_type;
        int type;
    };
    // The serial number decides two of the expected values. Its last six characters end the name,
    // so KV3GE0001 gives GE0001, and its fifth character chooses between the types of a model: C
    // and E lead to those ending in W here.
    const Case cases[] = {
        {"4c01:KVOAB0001", kGimbal + QStringList{"RollAdjustment"}, "Ostrel-AB0001", "ostrel1",
         CameraKorva::OSTREL},
        {"4c03:KV2HC0001", kNewer + QStringList{"AudioCaptureMode", "AllowHostAdjustVolume"},
         "Ostrel 2C-HC0001", "ostrel2_main", CameraKorva::VZT2HOSTW},
        {"4c04:KV2GB0001",
         kNewer + kGimbal +
             QStringList{"AreaTrack", "AudioCaptureMode", "HorizontalCorrection", "AllowHostAdjustVolume"},
         "Ostrel 2-GB0001", "ostrel2_gimbal", CameraKorva::VZT2PTZB},
        {"4c05:KV3HB0001", kNewer + QStringList{"SoundWall", "AllowHostAdjustVolume"}, "Ostrel 2C Pro-HB0001",
         "ostrel2C_pro", CameraKorva::VZT3HOSTB},
        {"4c06:KV3GE0001",
         kNewer + kGimbal +
             QStringList{"AreaTrack", "SoundWall", "HorizontalCorrection", "AllowHostAdjustVolume"},
         "Ostrel 2 Pro-GE0001", "ostrel2_pro", CameraKorva::VZT3PTZW},
    };
    for (const Case& expected : cases) {
        SCOPED_TRACE(expected.camera);
        // Destroyed before the trace above, so a complaint about unknown commands still names the
        // camera.
        ConnectedCamera camera(expected.camera);
        EXPECT_TRUE(camera->initSucceeded());
        // The flags come in the order of their declaration, which the table needn't follow.
        EXPECT_THAT(supported(*camera), testing::UnorderedElementsAreArray(expected.supported));
        EXPECT_EQ(camera->displayName(), expected.name);
        EXPECT_STREQ(camera->link().model().inEvents, expected.device_type);
        EXPECT_EQ(camera->GetCameraType(), expected.type);
    }
}

/// Tells what a new model still lacks.
TEST(CameraModels, HaveAllThatTheirRowsSpeakOf) {
    // Collects the types over all rows, because a type must lead back to one model.
    std::set<int> types;
    for (const uvc::CameraModel& model : uvc::cameraModels()) {
        if (!model.onPhone) continue;
        SCOPED_TRACE(model.inEvents);
        EXPECT_FALSE(services::common(model.productCode).isEmpty()) << model.productCode;
        // Two equal types mean one colour. The loop then checks the same camera twice, which costs
        // time but changes no result.
        const bool isAlsoWhite = model.types[0] != model.types[1];
        for (const bool white : {false, isAlsoWhite}) {
            const std::string serial = white ? "KVXXC0001" : "KVXXB0001";
            // The simulator wants the product id in hexadecimal, as in 4c06:KVXXC0001.
            ConnectedCamera camera(QString::number(model.productId, 16).toStdString() + ":" + serial);
            EXPECT_STREQ(camera->link().model().inEvents, model.inEvents);
            EXPECT_EQ(camera->GetCameraType(), model.types[white ? 1 : 0]);
            QVariantMap pictures = camera->pictures();
            pictures["portrait"] = CameraZeruzezera::getCameraImage(camera->GetCameraType());
            // QFile knows a resource as :/path and not as qrc:/path, so the first three characters
            // are cut off.
            for (const QVariant& picture : std::as_const(pictures))
                EXPECT_TRUE(QFile::exists(picture.toString().mid(3))) << picture.toString().toStdString();
        }
        // The set removes the second of two equal types; otherwise a model of one colour would
        // clash with itself.
        for (const int type : std::set(model.types.begin(), model.types.end()))
            EXPECT_TRUE(types.insert(type).second) << "another model has the type " << type;
    }
}

TEST(CameraModels, DependOnTheirFirmware) {
    using enum Capability;
    using namespace uvc::product;
    struct Case {
        Capability capability;
        std::uint16_t product;
        const char* without;
        const char* with;
    };
    // In each row the first version lacks the capability and the second has it, as close together
    // as the rule allows or in an order that shows how it compares. As text v2.10 comes before
    // v2.5, since 1 is less than 5; by numbers build14 comes before build100. For PositionWithMode
    // the fourth number does count.
    const Case cases[] = {
        {SmartAdjustment, kFirstModel, "v1.3.1.9_build0",
         "v1.3.1.0_build1"},  // The fourth number doesn't count.
        {HorizontalCorrection, kVzt2Gimbal, "v2.5.8.8_build1", "v2.5.8.8_build2"},
        {HostAdjustsVolume, kVzt2Gimbal, "v3.1_build2", "v3.1.0.8_build2"},
        {ResetsItself, kVzt2Host, "v2.10.0.0_build0", "v2.5.6.8_build7"},   // Compared as text.
        {UltraHd30, kFirstModel, "v1.1.3.5_build14", "v1.1.3.5_build100"},  // Compared by numbers.
        {PortraitResolutionText, kVzt2Host, "v3.2.7.8_build0", "v3.2.7.8_build1"},
        {FormatChangeReport, kVzt2Gimbal, "v3.0.8.8_build2", "v3.0.8.8_build1"},
        {FirmwarePreset, kVzt3Host, "v0.1.6.8_build0", "v0.1.6.8_build1"},
        {PositionWithMode, kFirstModel, "v0.2.20.4_build9", "v0.2.20.5_build0"},
    };
    for (const auto& [capability, product, without, with] : cases) {
        EXPECT_FALSE(Capabilities(uvc::modelOf(product), without).has(capability)) << without;
        EXPECT_TRUE(Capabilities(uvc::modelOf(product), with).has(capability)) << with;
    }
}

// One refused command makes initSucceeded() false, but the serial number, speed and gestures are
// still read and the monitor still starts.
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
    // A serial number that can't be read and one with path separators in it are treated alike:
    // neither gets into the name.
    for (const char* serial : {"fail.A12=1", kOutOfItsFolder}) {
        ConnectedCamera camera("4c06", {serial});
        EXPECT_FALSE(camera->initSucceeded());
        EXPECT_EQ(camera->displayName(), "Ostrel-Unknown");
    }
}

// A27 governs L, V and palm. OK and rock don't depend on it and stay on.
TEST(CameraModels, GesturesGoOffWithTheirMasterSwitch) {
    ConnectedCamera camera("4c06", {"A27=0000"});
    EXPECT_FALSE(camera->useGestureL() || camera->useGestureV() || camera->useGesturePalm());
    EXPECT_TRUE(camera->useGestureOK() && camera->useGestureRock());
}

TEST(CameraModels, UserNamesReplaceTheirOwn) {
    ConnectedCamera camera("4c06");
    AppSettings::instance()->setHotkeyDeviceName(1, "Desk");
    // The number selects the stored name: 1 has one, while 0 brings back the name made from model
    // and serial number.
    camera->device().setDisplayName(1);
    EXPECT_EQ(camera->displayName(), "Desk");
    camera->device().setDisplayName(0);
    EXPECT_EQ(camera->displayName(), "Ostrel 2 Pro-GB0001");
}
