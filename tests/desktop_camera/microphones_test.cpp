/*
 * Checks which microphone AudioZeruzezera uses after a detection, what it keeps in the settings as
 * the user's choice, and when it says that a recording has lost its input. The tests plug and
 * unplug simulated cameras, start a detection and wait for audioDevicesChanged. The list arrives
 * later through the event loop, so a spy has to exist before the detection starts, and indexes are
 * read after the signal.
 */
#include <QSignalSpy>
#include <QTest>

#include <gtest/gtest.h>

#include "desktop/camera/sound/audio_zeruzezera.h"
#include "desktop/common/app_settings.h"
#include "desktop/common/kor_translator.h"
#include "platform/system/clock.h"
#include "support/camsim.h"
#include "support/patience.h"
#include "support/scratch_pc.h"

using namespace Webcam;

namespace {

class Microphones : public testing::Test {
protected:
    /// Runs a detection to its end.
    void detect() {
        QSignalSpy found(&audio, &AudioZeruzezera::audioDevicesChanged);
        audio.detectAudioDevice();
        EXPECT_TRUE(found.wait(kPatience));
    }

    // The order matters: audio is built last and destroyed first, so the settings, the translator
    // and the simulated cameras outlive it. Its hasActive reads cameraActive at the time of the
    // call, which lets a test switch it in between.
    const ScratchPc pc;
    const Camsim cameras{{"--camera", "4c05", "--camera", "4c02"}};
    AppSettings settings;
    KorTranslator translator;
    bool cameraActive = true;
    AudioZeruzezera audio{{.hasActive = [this] { return cameraActive; },
                           .isMicrophoneValid = [](const QString& name) { return name.contains("2C"); }}};
};

TEST_F(Microphones, KeepTheUsersChoiceWhileItIsThere) {
    cameraActive = false;
    QSignalSpy found(&audio, &AudioZeruzezera::audioDevicesChanged);
    audio.detectAudioDevice();
    EXPECT_FALSE(found.wait(200)) << "nobody looks without a camera";
    cameraActive = true;

    QSignalSpy lost(&audio, &AudioZeruzezera::audioInputLostDuringRecording);
    detect();
    ASSERT_EQ(audio.audioDevices().size(), 2);
    EXPECT_EQ(audio.audioDeviceIndex(), 0) << "the first camera's, as nothing was chosen yet";
    EXPECT_EQ(settings.getSelectedAudioDevice(), audio.audioDevices()[0]);
    // Drops what the first detection may have sent, so that the count below belongs to the second
    // one.
    lost.clear();
    // The stored choice isn't in the list now, but the microphone at index 0 was in use before
    // this detection and still is after it, so nothing is lost.
    settings.setSelectedAudioDevice("Gone", "gone");
    detect();
    EXPECT_EQ(lost.count(), 0) << "what stands in for it is still there: a recording goes on";

    const QString second = audio.audioDevices()[1];
    audio.setAudioDeviceIndex(-1);
    EXPECT_EQ(audio.audioDeviceIndex(), 0);
    audio.setAudioDeviceIndex(1);
    EXPECT_EQ(settings.getSelectedAudioDevice(), second);
    detect();
    EXPECT_EQ(audio.audioDeviceIndex(), 1);
    EXPECT_EQ(lost.count(), 0);

    // With two microphones the valid indexes are 0 and 1. Index 2 is past the end and means no
    // microphone, unlike -1 above, which ended at the first one.
    audio.setAudioDeviceIndex(2);
    EXPECT_EQ(settings.getSelectedAudioDevice(), "None");
    EXPECT_FALSE(audio.audioDeviceValid());
    EXPECT_FALSE(audio.isSelectedMicrophoneFromCamera());
}

TEST_F(Microphones, FallBackOnceForSeveralChanges) {
    detect();
    audio.setAudioDeviceIndex(1);
    const QString first = audio.audioDevices()[0], second = audio.audioDevices()[1];
    const platform::clock::Faster faster(5);
    QSignalSpy found(&audio, &AudioZeruzezera::audioDevicesChanged);
    QSignalSpy lost(&audio, &AudioZeruzezera::audioInputLostDuringRecording);
    Camsim::tell({"unplug", cameras.serial(1)});
    // Together with detectAudioDeviceIfIdle() these are four requests, and they must end in a
    // single list: one signal arrives, then none for another 400 ms.
    for (int change = 0; change < 3; ++change)
        audio.onDeviceChanged();
    audio.detectAudioDeviceIfIdle();
    ASSERT_TRUE(found.wait(kPatience));
    EXPECT_FALSE(found.wait(400));
    EXPECT_EQ(found.count(), 1);
    EXPECT_EQ(lost.count(), 1);
    // The microphone in use and the stored choice differ from here on: the index points to the
    // first, the settings keep the second. That is how the choice can come back once both are
    // plugged in again.
    EXPECT_EQ(audio.audioDevices()[audio.audioDeviceIndex()], first);
    EXPECT_EQ(settings.getSelectedAudioDevice(), second);

    // A list that is empty for a moment loses nothing.
    Camsim::tell({"unplug", cameras.serial(0)});
    detect();
    EXPECT_TRUE(audio.audioDevices().isEmpty());
    EXPECT_FALSE(audio.hasOstrelAudioDevice());
    EXPECT_EQ(settings.getSelectedAudioDevice(), second);
    for (int camera = 0; camera < 2; ++camera)
        Camsim::tell({"plug", cameras.serial(camera)});
    detect();
    EXPECT_EQ(audio.audioDevices()[audio.audioDeviceIndex()], second) << "the choice is back";
    EXPECT_TRUE(audio.hasOstrelAudioDevice());
    EXPECT_EQ(lost.count(), 1);
}

// Both microphones have the same name, so a name and even an index can't prove which one is in
// use. The test tells them apart by the serial number in the device id and by a volume that was
// set on one of them.
TEST(MicrophonesOfOneModel, AreToldApart) {
    const ScratchPc pc;
    const Camsim cameras{{"--camera", "4c06", "--camera", "4c06"}};
    AppSettings settings;
    KorTranslator translator;
    const auto yes = [](auto&&...) { return true; };
    const auto detect = [](AudioZeruzezera& audio) {
        QSignalSpy found(&audio, &AudioZeruzezera::audioDevicesChanged);
        audio.detectAudioDevice();
        EXPECT_TRUE(found.wait(kPatience));
    };
    AudioZeruzezera audio{{.hasActive = yes, .isMicrophoneValid = yes}};
    detect(audio);
    ASSERT_EQ(audio.audioDevices().value(0), audio.audioDevices().value(1));
    audio.setAudioDeviceIndex(1);
    // Marks the second microphone, so that its volume shows below which of the two nextStart has
    // opened.
    audio.inputDevice().setVolume(0.5f);
    detect(audio);
    EXPECT_EQ(audio.audioDeviceIndex(), 1);
    EXPECT_TRUE(QString::fromStdString(audio.selectedDevice().id).contains(cameras.serial(1).c_str()));
    // A second object with the same settings stands for the next start of the program: it has no
    // memory of its own and must find the microphone by what was stored.
    AudioZeruzezera nextStart{{.hasActive = yes, .isMicrophoneValid = yes}};
    detect(nextStart);
    EXPECT_EQ(nextStart.audioDeviceIndex(), 1);
    EXPECT_TRUE(eventually([&] { return nextStart.microphoneVolume() == 0.5f; })) << "the other one's is 1";

    QSignalSpy lost(&audio, &AudioZeruzezera::audioInputLostDuringRecording);
    Camsim::tell({"unplug", cameras.serial(1)});
    detect(audio);
    EXPECT_EQ(lost.count(), 1) << "its namesake is another microphone";
}

// The first detection may or may not have noticed the unplugging, so its list can't be relied on.
// The two requests made while it runs are merged into one more detection, which gives two lists in
// all, the last with one microphone.
TEST_F(Microphones, LookOnceMoreAfterAChangeDuringADetection) {
    QSignalSpy found(&audio, &AudioZeruzezera::audioDevicesChanged);
    audio.detectAudioDevice();
    Camsim::tell({"unplug", cameras.serial(1)});
    audio.detectAudioDevice();  // The first one hasn't delivered its list yet.
    audio.detectAudioDevice();
    ASSERT_TRUE(eventually([&] { return found.count() == 2; }));
    EXPECT_EQ(audio.audioDevices().size(), 1);
    EXPECT_FALSE(found.wait(200));
}

TEST_F(Microphones, ShareTheirVolumeWithTheSystem) {
    AudioInputDeviceZeruzezera& device = audio.inputDevice();
    QSignalSpy changed(&device, &AudioInputDeviceZeruzezera::volumeChanged);
    detect();
    // The volume may have been reported during detect() already; wait() alone would miss that
    // signal and run into its timeout.
    EXPECT_TRUE(!changed.isEmpty() || changed.wait(kPatience));
    EXPECT_EQ(audio.microphoneVolume(), 1);

    platform::AudioFailure failure;
    // A second access to the same microphone, independent of the device under test, shows what the
    // system really has.
    const auto system = platform::AudioVolume::open(
        audio.selectedDevice().id, [] {}, failure);
    ASSERT_TRUE(system);
    changed.clear();
    device.setVolume(0.5f);
    device.setVolume(0.5f);
    // The signal for 0.5 is sent within setVolume(), before this wait begins, and the repeated
    // value adds none. A change by the system, as below, arrives later and has to be waited for.
    EXPECT_FALSE(changed.wait(200));
    EXPECT_EQ(changed.count(), 1);
    EXPECT_EQ(system->get(), 0.5f);
    system->set(0.75f);
    EXPECT_TRUE(changed.wait(kPatience));
    EXPECT_EQ(device.volume(), 0.75f);

    audio.setAudioDeviceIndex(99);
    EXPECT_TRUE(changed.wait(kPatience));
    EXPECT_EQ(device.volume(), 0);
}

}  // namespace
