#include "connected_camera.h"

using namespace Webcam;

TEST(CameraPicture, ManualExposureBeginsWithWhatTheCameraUsed) {
    ConnectedCamera camera("4c06", {"A25=f401", "A29=2300"});
    camera->picture().setAutoExposure(false, Asker::Preset);
    EXPECT_EQ(camera.commands(), QStringList({"A25 f401", "A29 1e00", "A30 01"})) << "1/35 is taken as 1/30";
    EXPECT_EQ(camera->picture().iso(), 500);
    EXPECT_EQ(camera->picture().shutter(), 30);
    EXPECT_EQ(camera.told(),
              QStringList({"isoChanged", "shutterChanged", "toneCurveOutdated", "autoExposureChanged"}));

    camera.set({"A9=9cff"});
    camera->picture().setAutoExposure(true, Asker::Preset);
    EXPECT_EQ(camera.commands(), QStringList("A30 02"));
    EXPECT_EQ(camera->picture().compensation(), -1);
}

TEST(CameraPicture, ValuesThatCannotBeReadAreLeftAlone) {
    ConnectedCamera camera("4c06", {"A25=f401"});
    camera.set({"fail.A25=1", "fail.A29=1"});
    camera->picture().setAutoExposure(false, Asker::Preset);
    EXPECT_EQ(camera.commands(), QStringList("A30 01"));
    EXPECT_EQ(camera->picture().iso(), 500);

    Camsim::tell({"unplug", camera.serial()});
    camera.told();
    camera->picture().setShutter(3);
    EXPECT_EQ(camera->picture().shutterIndex(), 0);
    EXPECT_EQ(camera.told(), QStringList());
}

TEST(CameraPicture, FindsTheNearestEntryOfItsLists) {
    ConnectedCamera camera("4c06");
    const auto iso = [&](const char* value) {
        camera.set({value});
        EXPECT_TRUE(camera->picture().reread(CameraPicture::Iso));
        return camera->picture().iso();
    };
    EXPECT_EQ(iso("A25=2c01"), 320) << "300";
    EXPECT_EQ(iso("A25=1d01"), 320) << "285 lies in the middle";
    EXPECT_EQ(iso("A25=1c01"), 250) << "284";
    EXPECT_EQ(iso("A25=3200"), 100) << "50 is none";
}

TEST(CameraPicture, WhatIsNotInTheListsIsNotSent) {
    ConnectedCamera camera("4c06");
    camera->picture().setIso(16, Asker::Preset);
    camera->picture().setShutter(-1, Asker::Preset);
    camera->picture().setWhiteBalance(1999, Asker::Preset);
    EXPECT_EQ(camera.commands(), QStringList());
    EXPECT_EQ(camera.told(), QStringList("whiteBalanceChanged")) << "so that the slider goes back";
}

TEST(CameraPicture, ComesUpAsTheCameraIs) {
    ConnectedCamera camera("4c06", {"A30=01", "A29=f401", "focus=30", "white_balance=4000", "contrast=20"});
    const CameraPicture& picture = camera->picture();
    EXPECT_FALSE(picture.autoExposure() || picture.autoFocusChecked() || picture.autoWhiteBalance());
    EXPECT_EQ(picture.shutter(), 500);
    EXPECT_EQ(picture.manualFocusValue(), 30);
    EXPECT_EQ(picture.maxManualFocusValue(), 100);
    EXPECT_EQ(picture.whiteBalance(), 4000);
    EXPECT_EQ(picture.contrast(), 0.2);
    EXPECT_EQ(camera.events(), QStringList());
}

TEST(CameraPicture, KnowsItsCompensationUnderManualExposure) {
    ConnectedCamera camera("4c06", {"A30=01", "A9=3200"});
    EXPECT_EQ(camera->picture().compensation(), 0.5);
}

TEST(CameraPicture, EveryStepOfASliderReachesTheCamera) {
    for (const char* product : {"4c06", "4c01::v0.2.19.4_build1"}) {  // Hundredths of an EV, and tenths.
        ConnectedCamera camera(product);
        for (int tenths = -30; tenths <= 30; ++tenths) {
            const float ev = static_cast<float>(tenths) / 10;
            camera->picture().setCompensation(ev);
            float inCamera = 0;
            ASSERT_TRUE(camera->link().vendor->GetExposureCompensation(inCamera));
            EXPECT_FLOAT_EQ(inCamera, ev) << product;
        }
        camera->picture().setCompensation(2.95F);
        EXPECT_EQ(camera->picture().compensation(), 3) << "half a step is none";
    }
    ConnectedCamera camera("4c06");
    for (int percent = 0; percent <= 100; ++percent) {
        camera->picture().setBrightness(percent / 100.0);
        ASSERT_TRUE(camera->picture().reread(CameraPicture::Brightness));
        EXPECT_DOUBLE_EQ(camera->picture().brightness(), percent / 100.0);
    }
}

TEST(CameraPicture, ARangeUnknownAtTheStartIsAskedAgain) {
    ConnectedCamera camera("4c06", {"fail.brightness=1"});
    EXPECT_FALSE(camera->initSucceeded());
    camera.set({"fail.brightness=0"});
    camera->picture().setBrightness(0.4);
    EXPECT_EQ(camera.commands(), QStringList("brightness 40"));
}

TEST(CameraPicture, ABurstOfChangesIsOneUsageEvent) {
    ConnectedCamera camera("4c06");
    camera->picture().setBrightness(0.1, Asker::RemoteControl);
    for (int i = 2; i < 9; ++i)
        camera->picture().setContrast(i / 10.0);
    QStringList events;
    EXPECT_TRUE(eventually([&] { return (events += camera.events()).contains("adjust_image_settings"); }));
    QTest::qWait(200);
    EXPECT_EQ((events + camera.events()).count("adjust_image_settings"), 1);
}

TEST(CameraPicture, ResetGoesBackToAutomatic) {
    ConnectedCamera camera("4c06", {"A30=01", "focus=30", "white_balance=4000", "contrast=20", "A9=3200"});
    camera->resetImageSettings();
    const CameraPicture& picture = camera->picture();
    EXPECT_TRUE(picture.autoExposure() && picture.autoFocusChecked() && picture.autoWhiteBalance());
    EXPECT_EQ(picture.compensation(), 0);
    EXPECT_EQ(picture.contrast(), 0.5);
    EXPECT_TRUE(camera.told().contains("toneCurvePointsReset"));
    EXPECT_EQ(camera.events(), QStringList("adjust_image_settings"));
    camera->resetImageSettings(Asker::RemoteControl);
    EXPECT_EQ(camera.events(), QStringList());
}

TEST(CameraPicture, HdrTakesTheExposureOver) {
    ConnectedCamera camera("4c04", {"A9=3200"});
    EXPECT_EQ(camera->picture().compensation(), 0.5);
    camera->setHdrChecked(true);
    EXPECT_EQ(camera->picture().compensation(), 0);
    camera.set({"A30=01"});
    camera.told();
    camera->setHdrChecked(false);
    EXPECT_FALSE(camera->picture().autoExposure());
    EXPECT_TRUE(camera.told().contains("shutterChanged"));
}

TEST(CameraLooks, KeepTheFilterThatTheCameraTook) {
    ConnectedCamera camera("4c06", {"B22=04"});
    EXPECT_EQ(camera->looks().filterTypeInUse(), 4);
    EXPECT_FALSE(camera->looks().setFilterMode(-1));
    EXPECT_TRUE(camera.events().isEmpty() && camera.commands().isEmpty());

    EXPECT_TRUE(camera->looks().setFilterMode(5));
    EXPECT_EQ(camera.commands(), QStringList("B22 05"));
    EXPECT_EQ(camera.told(), QStringList({"filterModeChanged", "presetSceneCancelSelected"}));
    EXPECT_EQ(camera.events(), QStringList({"switch_filter", "finish_filter"}));
    EXPECT_TRUE(camera->looks().setFilterMode(6, Asker::Preset));
    EXPECT_EQ(camera.told(), QStringList("filterModeChanged"));
    EXPECT_EQ(camera.events(), QStringList("switch_filter"));

    camera.set({"fail.B22=1"});
    EXPECT_FALSE(camera->looks().setFilterMode(0));
    EXPECT_EQ(camera->looks().filterTypeInUse(), 6);
    EXPECT_EQ(camera.told(), QStringList());
}

TEST(CameraLooks, TemplatesBringTheWholePictureBack) {
    ConnectedCamera camera("4c06");
    constexpr int kStore = 1;
    const auto store = [&](int id, const std::string& name) {
        return camera->link().vendor->SetImageTemplate(id, name) &&
               camera->link().vendor->SetImageTemplateInfo(id, kStore);
    };
    camera->picture().setBrightness(0.8);
    ASSERT_TRUE(store(2, "2 Evening") && store(7, "7 Träume") && store(8, "8 beyond"));
    camera->looks().Init();
    EXPECT_EQ(camera->looks().imageTemplateInfos(),
              (std::map<int, QString>{{2, "2 Evening"}, {7, QString::fromUtf8("7 Träume")}}));

    camera->picture().setBrightness(0.2);
    EXPECT_FALSE(camera->looks().useImageTemplate(-5));
    EXPECT_FALSE(camera->looks().useImageTemplate(3)) << "not stored";
    EXPECT_TRUE(camera->looks().useImageTemplate(2));
    EXPECT_EQ(camera->looks().currentTemplateInUse(), 2);
    EXPECT_TRUE(eventually([&] { return camera->picture().brightness() == 0.8; }));

    EXPECT_TRUE(camera->looks().removeImageTemplate(2));
    EXPECT_EQ(camera->looks().imageTemplateInfos().size(), 1u);
    camera->looks().setImageTemplateName(1, "1 Mine");
    camera->looks().ClearTemplate();
    EXPECT_TRUE(camera->looks().imageTemplateInfos().empty());
    uvc::UVCTemplateInfo left;
    ASSERT_TRUE(camera->link().vendor->GetImageTemplateInfo(left));
    EXPECT_EQ(left.template_mask, 1u << 8) << "only those that nobody knows of";
}
