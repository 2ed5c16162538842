/*
 * Drives the picture settings, filters and templates of a simulated camera and compares the
 * commands that reached it, the signals that were told and the usage events. The simulator is
 * prepared with camera.set, a value is changed through settings() or looks(), and the results are
 * looked at once the camera has settled. commands(), told() and events() hand out what has
 * gathered since their last call, so a call whose result is dropped clears the ground for the next
 * expectation. Two-byte values in the simulator's text have the low byte first: f401 is 0x01f4,
 * which is 500.
 */
#include <QSignalSpy>

#include "connected_camera.h"
#include "desktop/camera/device/camera_events.h"
#include "desktop/camera/device/camera_link.h"
#include "desktop/camera/device/camera_reset.h"
#include "desktop/camera/picture/camera_looks.h"
#include "desktop/camera/settings/camera_settings.h"
#include "platform/system/clock.h"
#include "uvc/uvc_camera_extend.h"

using namespace Webcam;
using enum CameraSetting;

namespace {

/// As when the camera has done it, with all that comes of it.
void set(ConnectedCamera& camera, CameraSetting setting, double value, Asker asker = Asker::Preset) {
    camera->settings().set(setting, value, asker);
    // Without this wait a caller could look at the commands before the change has reached the
    // camera.
    camera.settle();
}

}  // namespace

TEST(CameraPicture, ManualExposureBeginsWithWhatTheCameraUsed) {
    ConnectedCamera camera("4c06");
    const QSignalSpy curveOutdated(&camera->settings(), &CameraSettings::toneCurveOutdated);
    // The exposure that the camera found by itself: f401 is ISO 500, and 2300 is 0x23, so 1/35.
    camera.set({"A25=f401", "A29=2300"});
    set(camera, AutoExposure, 0);
    // Both values go out before A30 01 switches to manual, so manual mode begins with them. 1e00
    // is 30, the list entry next to 35.
    EXPECT_EQ(camera.commands(), QStringList({"A25 f401", "A29 1e00", "A30 01"})) << "1/35 is taken as 1/30";
    EXPECT_EQ(camera->settings().iso(), 500);
    EXPECT_EQ(camera->settings().shutter(), 30);
    const QStringList told = camera.told();
    for (const char* signal : {"autoExposureChanged", "isoChanged", "shutterChanged"})
        EXPECT_TRUE(told.contains(signal)) << signal;
    EXPECT_FALSE(curveOutdated.isEmpty());

    // 9cff is 0xff9c, which is -100 as a signed number, so -1 EV in hundredths. The return to
    // automatic has to pick it up from the camera.
    camera.set({"A9=9cff"});
    set(camera, AutoExposure, 1);
    EXPECT_EQ(camera.commands(), QStringList("A30 02"));
    EXPECT_EQ(camera->settings().value(Compensation), -1);
}

TEST(CameraPicture, ValuesThatCannotBeReadAreLeftAlone) {
    const platform::clock::Faster faster(100);
    ConnectedCamera camera("4c06", {"A25=f401"});
    // With neither value readable, just the switch to manual goes out, and ISO stays at the 500
    // that was read at the start.
    camera.set({"fail.A25=1", "fail.A29=1"});
    set(camera, AutoExposure, 0);
    EXPECT_EQ(camera.commands(), QStringList("A30 01"));
    EXPECT_EQ(camera->settings().iso(), 500);
}

TEST(CameraPicture, ARefusedValueGoesBackWithAWord) {
    const platform::clock::Faster faster(100);
    ConnectedCamera camera("4c06");
    set(camera, Brightness, 0.3);
    camera.set({"fail.brightness=1"});
    camera.told();
    // Two changes without a wait between them: the shown value follows at once, before the camera
    // has answered. The refusal then brings back 0.3, the last value the camera took, and not the
    // 0.6 in between, with one message for both.
    camera->settings().set(Brightness, 0.6);
    camera->settings().set(Brightness, 0.9);
    EXPECT_EQ(camera->settings().value(Brightness), 0.9) << "it follows the hand";
    camera.settle();
    EXPECT_EQ(camera->settings().value(Brightness), 0.3);
    EXPECT_EQ(camera.told().count("showToast"), 1);
}

TEST(CameraPicture, NoLevelLeavesItsRange) {
    ConnectedCamera camera("4c06");
    // Levels run from 0 to 1 here and from 0 to 100 in the camera, so 7 is cut to 1 and sent as
    // 100, and -1 is sent as 0.
    for (const auto& [value, sent] : {std::pair(7, "contrast 100"), {-1, "contrast 0"}}) {
        set(camera, Contrast, value);
        EXPECT_EQ(camera.commands(), QStringList(sent));
    }
}

TEST(CameraPicture, FindsTheNearestEntryOfItsLists) {
    ConnectedCamera camera("4c06");
    // The value changes in the camera without the program's doing, so it has to be read again.
    // This is repeated until the expected entry shows or the wait runs out.
    const auto becomes = [&](const char* value, int iso) {
        camera.set({value});
        return eventually([&] {
            camera->settings().readAgain({Iso});
            camera.settle();
            return camera->settings().iso() == iso;
        });
    };
    // The neighbours are 250 and 320, with 285 halfway between them. 2c01 is 300 and goes up, 1c01
    // is 284 and goes down, and the tie at 285 goes up. 3200 is 50 and ends at 100.
    EXPECT_TRUE(becomes("A25=2c01", 320)) << "300";
    EXPECT_TRUE(becomes("A25=1c01", 250)) << "284";
    EXPECT_TRUE(becomes("A25=1d01", 320)) << "285 lies in the middle";
    EXPECT_TRUE(becomes("A25=3200", 100)) << "50 is none";
}

TEST(CameraPicture, WhatIsBeyondItsLimitsIsNotSent) {
    ConnectedCamera camera("4c06");
    set(camera, Iso, 16);
    set(camera, Shutter, -1);
    set(camera, WhiteBalance, 1999);
    EXPECT_EQ(camera.commands(), QStringList());
    // Nothing was sent, yet each value is announced once. A slider that already stands at the
    // refused number learns the old one in this way.
    const QStringList told = camera.told();
    for (const char* signal : {"isoChanged", "shutterChanged", "whiteBalanceChanged"})
        EXPECT_EQ(told.count(signal), 1) << "so that the slider goes back";
}

TEST(CameraPicture, ComesUpAsTheCameraIs) {
    // The camera is in this state before the program connects. Reading it isn't a change made by
    // anyone, so no usage event may come of it.
    ConnectedCamera camera("4c06", {"A30=01", "A29=f401", "focus=30", "white_balance=4000", "contrast=20"});
    const CameraSettings& settings = camera->settings();
    EXPECT_FALSE(settings.on(AutoExposure) || settings.on(AutoFocus) || settings.on(AutoWhiteBalance));
    EXPECT_EQ(settings.shutter(), 500);
    EXPECT_EQ(settings.value(ManualFocus), 30);
    EXPECT_EQ(settings.told(ManualFocus).most, 100);
    EXPECT_EQ(settings.value(WhiteBalance), 4000);
    EXPECT_EQ(settings.value(Contrast), 0.2);
    EXPECT_EQ(camera.events(), QStringList());
}

TEST(CameraPicture, KnowsItsCompensationUnderManualExposure) {
    // 3200 is 0x32, so 50 hundredths of an EV. It has to be read at the start even though manual
    // exposure is on.
    ConnectedCamera camera("4c06", {"A30=01", "A9=3200"});
    EXPECT_EQ(camera->settings().value(Compensation), 0.5);
}

TEST(CameraPicture, EveryStepOfASliderReachesTheCamera) {
    for (const char* product : {"4c06", "4c01::v0.2.19.4_build1"}) {  // Hundredths of an EV, and tenths.
        ConnectedCamera camera(product);
        // Counting in whole tenths keeps rounding errors from adding up, as they would with
        // repeated steps of 0.1.
        for (int tenths = -30; tenths <= 30; ++tenths) {
            const float ev = static_cast<float>(tenths) / 10;
            set(camera, Compensation, ev);
            float inCamera = 0;
            ASSERT_TRUE(camera->link().vendor->GetExposureCompensation(inCamera));
            EXPECT_FLOAT_EQ(inCamera, ev) << product;
        }
        set(camera, Compensation, 2.95);
        EXPECT_EQ(camera->settings().value(Compensation), 3) << "half a step is none";
    }
    ConnectedCamera camera("4c06");
    // In floating point 0.29 * 100 is a little less than 29, so cutting off the fraction would
    // send 28. Reading the value back shows that each percent survives the way there and back.
    for (int percent = 0; percent <= 100; ++percent) {
        set(camera, Brightness, percent / 100.0);
        camera->settings().readAgain({Brightness});
        camera.settle();
        EXPECT_DOUBLE_EQ(camera->settings().value(Brightness), percent / 100.0);
    }
}

TEST(CameraPicture, ARangeUnknownAtTheStartIsAskedAgain) {
    // The range can't be read while brightness fails, so the start counts as failed. The later
    // change has to ask for the range again before 0.4 can become 40.
    ConnectedCamera camera("4c06", {"fail.brightness=1"});
    EXPECT_FALSE(camera->initSucceeded());
    camera.set({"fail.brightness=0"});
    set(camera, Brightness, 0.4);
    EXPECT_EQ(camera.commands(), QStringList("brightness 40"));
}

TEST(CameraPicture, ABurstOfChangesIsOneUsageEvent) {
    ConnectedCamera camera("4c06");
    set(camera, Brightness, 0.1, Asker::RemoteControl);
    // Seven more changes follow without a wait, all within one burst.
    for (int i = 2; i < 9; ++i)
        camera->settings().set(Contrast, i / 10.0);
    QStringList events;
    EXPECT_TRUE(eventually([&] { return (events += camera.events()).contains("adjust_image_settings"); }));
    // Leaves time for a second event that comes late; without it the count could look right too
    // early.
    QTest::qWait(200);
    EXPECT_EQ((events + camera.events()).count("adjust_image_settings"), 1);
}

TEST(CameraPicture, ResetGoesBackToAutomatic) {
    ConnectedCamera camera("4c06", {"A30=01", "focus=30", "white_balance=4000", "contrast=20", "A9=3200"});
    const QSignalSpy curveReset(&camera->settings(), &CameraSettings::toneCurvePointsReset);
    camera->resetImageSettings();
    // Looked at before settle(): the event belongs to the request and doesn't wait for the camera.
    EXPECT_EQ(camera.events(), QStringList("adjust_image_settings"));
    camera.settle();
    const CameraSettings& settings = camera->settings();
    EXPECT_TRUE(settings.on(AutoExposure) && settings.on(AutoFocus) && settings.on(AutoWhiteBalance));
    EXPECT_EQ(settings.value(Compensation), 0);
    EXPECT_EQ(settings.value(Contrast), 0.5);
    EXPECT_FALSE(curveReset.isEmpty());
    camera.events();
    // The same reset asked for by the remote control must not appear as a usage event.
    camera->resetImageSettings(Asker::RemoteControl);
    EXPECT_EQ(camera.events(), QStringList());
}

TEST(CameraPicture, HdrTakesTheExposureOver) {
    ConnectedCamera camera("4c04", {"A9=3200"});
    EXPECT_EQ(camera->settings().value(Compensation), 0.5);
    // With HDR on, compensation reads 0 in place of the 0.5 from the start.
    camera->setHdrChecked(true);
    camera.settle();
    EXPECT_EQ(camera->settings().value(Compensation), 0);
    // Changed in the camera while HDR is on. Switching HDR off has to read the exposure again, or
    // the settings would still show automatic.
    camera.set({"A30=01", "A29=f401"});
    camera.told();
    camera->setHdrChecked(false);
    camera.settle();
    EXPECT_FALSE(camera->settings().on(AutoExposure));
    EXPECT_EQ(camera->settings().shutter(), 500);
}

TEST(CameraPicture, ResetReachesTheCompensationThatHdrHides) {
    for (const char* product : {"4c01", "4c04::v2.5.6.8_build6"}) {
        for (const bool whole : {false, true}) {
            SCOPED_TRACE(testing::Message() << product << (whole ? ", the whole camera" : ", the picture"));
            // c800 is 200, so 2 EV. HDR hides this value, and a reset that trusted the shown 0
            // would leave it in the camera.
            ConnectedCamera camera(product, {"A9=c800"});
            camera->setHdrChecked(true);
            camera.settle();
            whole ? camera->resetCameraSettings() : camera->resetImageSettings();
            // HDR goes off after the reset has ended, so that the two don't get mixed.
            ASSERT_TRUE(eventually([&] { return !camera->reset().running(); }));
            camera->setHdrChecked(false);
            camera.settle();
            EXPECT_EQ(camera->settings().value(Compensation), 0);
            // Starts at 2, so the 0 below can only be the camera's answer.
            float inCamera = 2;
            ASSERT_TRUE(camera->link().vendor->GetExposureCompensation(inCamera));
            EXPECT_EQ(inCamera, 0);
        }
    }
}

TEST(CameraLooks, KeepTheFilterThatTheCameraTook) {
    ConnectedCamera camera("4c06", {"B22=04"}, kNoReports);
    EXPECT_EQ(camera->looks().filterTypeInUse(), 4);
    // A mode of -1 is ignored: it leads to no command and no usage event.
    camera->looks().setFilterMode(-1);
    camera.settle();
    EXPECT_TRUE(camera.events().isEmpty() && camera.commands().isEmpty());

    camera->looks().setFilterMode(5);
    camera.settle();
    EXPECT_EQ(camera.commands(), QStringList("B22 05"));
    EXPECT_EQ(camera.told(), QStringList({"filterModeChanged", "presetSceneCancelSelected"}));
    EXPECT_EQ(camera.events().filter("_filter"), QStringList({"switch_filter", "finish_filter"}));

    camera.set({"fail.B22=1"});
    camera->looks().setFilterMode(6);
    // Both choices are made before the camera answers. The shown filter is 0 at once and then
    // falls back to 5, the last one taken, with one message for the two refusals.
    camera->looks().setFilterMode(0);
    EXPECT_EQ(camera->looks().filterTypeInUse(), 0);
    camera.told();
    camera.settle();
    EXPECT_EQ(camera->looks().filterTypeInUse(), 5) << "the camera has taken neither";
    EXPECT_EQ(camera.told(), QStringList({"filterModeChanged", "showToast"}));
}

TEST(CameraLooks, TemplatesBringTheWholePictureBack) {
    ConnectedCamera camera("4c06");
    camera->settings().set(CameraSetting::Brightness, 0.8);
    camera.settle();
    CameraLooks& looks = camera->looks();
    // All three are stored, but the list after Init() shows just 2 and 7, with the number in front
    // of the name. The one in 8 is there for the last check.
    ASSERT_TRUE(looks.storeTemplate(2, "Evening") && looks.storeTemplate(7, "Träume") &&
                looks.storeTemplate(8, "beyond"));
    camera->looks().Init();
    EXPECT_EQ(camera->looks().imageTemplateInfos(),
              (std::map<int, QString>{{2, "2 Evening"}, {7, QString::fromUtf8("7 Träume")}}));

    // Moves the brightness away, so that 0.8 can only return through the template.
    camera->settings().set(CameraSetting::Brightness, 0.2);
    camera.settle();
    EXPECT_FALSE(camera->looks().useImageTemplate(-5));
    EXPECT_FALSE(camera->looks().useImageTemplate(3)) << "not stored";
    EXPECT_TRUE(camera->looks().useImageTemplate(2));
    EXPECT_EQ(camera->looks().currentTemplateInUse(), 2);
    // The template changes the picture inside the camera, so the settings have to read it again
    // until the new value shows.
    EXPECT_TRUE(eventually([&] {
        camera->settings().readPictureAgain();
        camera.settle();
        return camera->settings().value(CameraSetting::Brightness) == 0.8;
    }));

    EXPECT_TRUE(camera->looks().removeImageTemplate(2));
    EXPECT_EQ(camera->looks().imageTemplateInfos().size(), 1u);
    camera->looks().ClearTemplate();
    EXPECT_TRUE(camera->looks().imageTemplateInfos().empty());
    uvc::UVCTemplateInfo left;
    ASSERT_TRUE(camera->link().vendor->GetImageTemplateInfo(left));
    // ClearTemplate() deletes what the list shows, here 7. Template 8 isn't in the list, so its
    // bit, 1 << 8 = 256, stays set.
    EXPECT_EQ(left.template_mask, 1u << 8) << "only those that nobody knows of";
}
