/*
 * Lists, opens and reads the microphones of simulated cameras and changes their volume. Camsim
 * plays the cameras and takes orders such as "unplug" while a capture is running; the facts in the
 * scratch folder set the format a microphone offers. The helpers go from listing to opening to
 * reading packets and report failures themselves, so the tests deal mostly with what was recorded.
 * ScratchPc is created before Camsim in each test and thus outlives it.
 */
#include <algorithm>
#include <cmath>
#include <cstring>
#include <future>

#include <gmock/gmock.h>

#include "platform/devices/audio_capture.h"
#include "platform/devices/audio_volume.h"
#include "support/camsim.h"
#include "support/scratch_pc.h"

namespace {

using namespace std::chrono_literals;
using namespace platform;
using Read = AudioCapture::Read;

std::vector<AudioEndpoint> microphones() {
    std::vector<AudioEndpoint> endpoints;
    EXPECT_EQ(listAudioEndpoints(AudioSource::Microphone, endpoints), device_result::kOk);
    return endpoints;
}

// An empty id names no particular microphone and leaves the choice to AudioCapture. On failure the
// message tells the step and the result, and the caller gets null.
std::unique_ptr<AudioCapture> open(const std::string& id = {}) {
    AudioFailure failure;
    auto capture = AudioCapture::open(AudioSource::Microphone, id, failure);
    EXPECT_TRUE(capture) << failure.step << " " << failure.result;
    return capture;
}

AudioPacket next(AudioCapture& capture) {
    AudioPacket packet;
    EXPECT_EQ(capture.read(packet, 60s), Read::Samples);
    return packet;
}

/// The loudest sample within a second, which holds one beep; 16 bits.
int loudest(AudioCapture& capture) {
    int loudest = 0;
    // As many frames as the rate make one second, whatever the size of the packets.
    for (int frames = 0; frames < capture.format().rate;) {
        const AudioPacket packet = next(capture);
        // A packet without frames would not bring the loop any nearer to its end, so -1 ends it.
        if (packet.frames == 0) return -1;
        frames += packet.frames;
        for (std::size_t i = 0; i < packet.data.size(); i += 2) {
            // The samples of all channels are looked at alike, two bytes each. They are copied out
            // because the bytes need not be aligned for a 16-bit number.
            std::int16_t sample;
            std::memcpy(&sample, &packet.data[i], 2);
            loudest = std::max(loudest, std::abs(sample));
        }
    }
    return loudest;
}

TEST(Audio, ListsTheMicrophonesOfCamerasWithoutASoundServer) {
    const ScratchPc pc;
    EXPECT_TRUE(microphones().empty());
    AudioFailure failure;
    EXPECT_FALSE(AudioCapture::open(AudioSource::Microphone, "", failure));
    EXPECT_STRNE(failure.step, "");

    const Camsim cameras({"--camera", "4c05", "--camera", "4c02"});
    const auto found = microphones();
    ASSERT_EQ(found.size(), 2u);
    EXPECT_THAT(found[0].friendlyName.value(), testing::StartsWith("Microphone (Korvel "));
    EXPECT_EQ(found[0].format->frameBytes(), 4);
    EXPECT_NE(found[0].id, found[1].id);
    Camsim::tell({"unplug", cameras.serial(0)});
    EXPECT_EQ(microphones().size(), 1u);
    Camsim::tell({"plug", cameras.serial(0)});
    // The id survives unplugging, so a stored choice still finds its microphone.
    EXPECT_EQ(microphones()[0].id, found[0].id);
}

TEST(Audio, CapturesWithTheProgramsVolume) {
    const ScratchPc pc;
    const Camsim camera;
    const std::string id = microphones().at(0).id;
    const auto capture = open();
    ASSERT_TRUE(capture);
    // Measured before the volume changes, as the measure for the quarter expected below.
    const int full = loudest(*capture);
    EXPECT_GT(full, 3000);

    AudioFailure failure;
    // Declared before the volumes, so it is still there while they can call back. A second call
    // would throw, since a promise can be set only once.
    std::promise<void> told;
    const auto volume = AudioVolume::open(
        id, [&] { told.set_value(); }, failure);
    const auto other = AudioVolume::open(
        id, [] {}, failure);
    ASSERT_TRUE(volume && other);
    EXPECT_EQ(volume->get(), 1.0f);
    // The change is made through the other object, so both must share one volume and the first
    // must be told of it.
    EXPECT_TRUE(other->set(0.25f));
    EXPECT_EQ(told.get_future().wait_for(60s), std::future_status::ready);
    EXPECT_EQ(volume->get(), 0.25f);
    // This packet may have been recorded before the change, so it is left out of the measurement.
    next(*capture);
    EXPECT_NEAR(loudest(*capture), full / 4, 50);
    EXPECT_FALSE(AudioVolume::open(
        "gone", [] {}, failure));
    EXPECT_FALSE(AudioVolume::open(
        "camera/gone", [] {}, failure));
}

TEST(Audio, DeliversWhatAMicrophoneOffers) {
    const ScratchPc pc;
    const Camsim camera;
    const struct {
        const char* facts;
        AudioFormat format;
        bool silent;
    } cases[] = {
        {R"({"channels": 6, "bits": 24})", {AudioFormat::Samples::Integer, 24, 6, 48000}, false},
        {R"({"channels": 1, "bits": 32, "float": true, "silent": true})",
         {AudioFormat::Samples::Float, 32, 1, 48000},
         true},
    };
    for (const auto& c : cases) {
        // The microphone is listed and opened anew after each change of its facts.
        pc.write("pc/facts.json", std::string(R"({"microphone": )") + c.facts + "}");
        const auto capture = open(microphones().at(0).id);
        ASSERT_TRUE(capture);
        EXPECT_EQ(capture->format().samples, c.format.samples);
        EXPECT_EQ(capture->format().frameBytes(), c.format.frameBytes());
        const AudioPacket packet = next(*capture);
        // Six channels of 24 bits make frames of 18 bytes, so 100 frames would be 1800 bytes.
        EXPECT_EQ(packet.data.size(), static_cast<std::size_t>(packet.frames * c.format.frameBytes()));
        EXPECT_EQ(packet.silent, c.silent);
    }
}

TEST(Audio, TellsADeadMicrophoneFromALostOne) {
    const ScratchPc pc;
    const Camsim camera;
    const auto capture = open();
    ASSERT_TRUE(capture);
    next(*capture);
    Camsim::tell({"set", camera.serial(), "hang.microphone=1"});
    AudioPacket packet;
    Read read = Read::Samples;
    // Packets recorded before the microphone fell silent may still come, so they are read away
    // first.
    while (read == Read::Samples)
        read = capture->read(packet, 500ms);
    EXPECT_EQ(read, Read::Nothing);
    Camsim::tell({"unplug", camera.serial()});
    EXPECT_EQ(capture->read(packet, 60s), Read::Failed);
    // A lost microphone stays lost: reading again must fail too and not wait or report silence.
    EXPECT_EQ(capture->read(packet, 60s), Read::Failed);
}

}  // namespace
