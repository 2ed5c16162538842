#include "desktop/meeting/recorder/speaker_audio_capture.h"

#include <utility>

#include "desktop/common/log.h"
#include "desktop/meeting/recorder/capture_stream.h"
#include "platform/system/clock.h"
#include "platform/system/sound_priority.h"
#include "platform/system/thread_name.h"

namespace Webcam {
namespace {

using namespace std::chrono_literals;
using platform::AudioSource;
using std::chrono::milliseconds;

constexpr auto kLongestStart = 10s;
/// A clock that lags less catches up with blocks back to back; one that lags more skips them.
constexpr auto kLongestLag = 50ms;

void logFailure(const char* stream, const platform::AudioFailure& failure) {
    static constexpr struct {
        std::string_view step;
        const char* verb;
        const char* object;
    } kSteps[] = {{"Create enumerator", "create", "enumerator"},
                  {"Get device", "get", "device"},
                  {"Activate IAudioClient", "activate", "client"}};
    for (const auto& [step, verb, object] : kSteps) {
        if (step != failure.step) continue;
        LOG_E() << "Failed to " << verb << " " << stream << " " << object
                << " in capture thread, hr=" << failure.result;
    }
    LOG_E() << "Failed to start " << stream << " client in capture thread, hr=0x" << std::hex
            << failure.result;
}

CaptureStream openStream(const OpenAudioStream& open, AudioSource source, const std::string& id) {
    const bool isSpeaker = source == AudioSource::Loudspeaker;
    platform::AudioFailure failure;
    auto device = open(source, id, failure);
    if (!device) {
        logFailure(isSpeaker ? "speaker" : "mic", failure);
        return CaptureStream();
    }
    const platform::AudioFormat& format = device->format();
    LOG_I() << (isSpeaker ? "Speaker" : "Microphone") << " capture Initialize format:"
            << " channels=" << format.channels << " sampleRate=" << format.rate << " bits=" << format.bits
            << " blockAlign=" << format.frameBytes();
    if (!ToAudioFormatInfo(format).isValid()) {
        LOG_E() << "Unsupported " << (isSpeaker ? "speaker" : "microphone") << " capture format";
        return CaptureStream();
    }
    return CaptureStream(std::move(device));
}

void logStart(const CaptureStream& speaker, const CaptureStream& mic) {
    LOG_I() << "AI recording audio streams started, speaker_started=" << speaker.runs()
            << ", mic_started=" << mic.runs();
    LOG_I() << "Slice frames: speaker=" << speaker.blockFrames() << " frames (10ms@"
            << speaker.format().sampleRate << "Hz), mic=" << mic.blockFrames() << " frames (10ms@"
            << mic.format().sampleRate
            << "Hz), output_frame_count=" << (speaker.runs() ? speaker : mic).blockFrames();
}

void logArrivals(const CaptureStream& speaker, const CaptureStream& mic) {
    LOG_I() << "[SyncTimeSlice][Packet] speaker_frames=" << speaker.arrivals().frames
            << ", mic_frames=" << mic.arrivals().frames
            << ", speaker_has_data=" << (speaker.arrivals().frames > 0)
            << ", mic_has_data=" << (mic.arrivals().frames > 0)
            << ", spk_accum_frames=" << speaker.waitingFrames()
            << ", mic_accum_frames=" << mic.waitingFrames()
            << ", speaker_success=" << speaker.arrivals().packetsSinceStart
            << ", mic_success=" << mic.arrivals().packetsSinceStart;
    for (const auto& [name, stream] : {std::pair("speaker", &speaker), std::pair("mic", &mic)}) {
        if (!stream->runs() || stream->arrivals().wasFull) continue;
        LOG_W() << "Using silence for " << name << ": have=" << stream->waitingFrames()
                << " frames, need=" << stream->blockFrames();
    }
}

milliseconds onWallClock(platform::clock::Duration moment) {
    const auto now = std::chrono::system_clock::now().time_since_epoch();
    return std::chrono::round<milliseconds>(now + (moment - platform::clock::now()));
}

/// The steady clock paces it, so that setting the PC's clock changes the time stamps and nothing else.
void deliverBlocks(CaptureStream& speaker, CaptureStream& mic,
                   const SpeakerAudioCapture::SyncCallback& callback, const std::stop_token& stop) {
    const auto skip = [&](milliseconds time) {
        speaker.skip(time);
        mic.skip(time);
    };
    skip(kLongestStart);  // The device that opened first has a head start.
    auto tick = platform::clock::now();
    for (std::uint64_t blocks = 1; !stop.stop_requested(); ++blocks, tick += kCaptureBlockTime) {
        const auto early = tick - platform::clock::now();
        if (early > 0us && !platform::clock::sleep(early, stop)) return;
        const auto lag = std::chrono::floor<milliseconds>(platform::clock::now() - tick);
        if (lag > kLongestLag + kCaptureBlockTime) {
            skip(lag);
            tick += lag;
        }
        callback({.speaker = speaker.takeBlock(), .mic = mic.takeBlock(), .timestamp = onWallClock(tick)});
        if (blocks % kBlocksBetweenLogLines == 0) logArrivals(speaker, mic);
    }
}

}  // namespace

SpeakerAudioCapture::SpeakerAudioCapture(OpenAudioStream open) : open_(std::move(open)) {}

SpeakerAudioCapture::~SpeakerAudioCapture() {
    if (capture_thread_.joinable()) StopCapture();
}

bool SpeakerAudioCapture::StartCaptureSync(const std::string& speakerId, const std::string& micId,
                                           SyncCallback callback) {
    if (capture_thread_.joinable()) {
        LOG_W() << "Already capturing, stop first";
        return false;
    }
    if (!callback) {
        LOG_E() << "Sync callback is null";
        return false;
    }
    StartDeviceMonitoring();
    Request request{.speakerId = speakerId, .micId = micId, .callback = std::move(callback)};
    std::future<Formats> started = request.started.get_future();
    capture_thread_ = std::jthread(std::bind_front(&SpeakerAudioCapture::capture, this), std::move(request));
    LOG_I() << "Sync time-slice mode started (waiting for thread initialization...)";

    const bool inTime =
        started.wait_for(platform::clock::onMachine(kLongestStart)) == std::future_status::ready;
    if (!inTime) LOG_E() << "Thread initialization timeout after 10 seconds";
    formats_ = inTime ? started.get() : Formats{};
    const bool micFailed = !formats_.mic.isValid();
    const bool speakerFailed = !formats_.speaker.isValid();
    if (micFailed || speakerFailed) {
        LOG_W() << "AI recording audio source start failed, microphone_failed=" << micFailed
                << ", speaker_failed=" << speakerFailed;
        emit audioSourceStartFailed(micFailed, speakerFailed);
    }
    if (micFailed && speakerFailed) {
        LOG_E() << "Thread initialization failed, stopping capture";
        StopCapture();
        return false;
    }
    LOG_I() << "Thread initialization completed";
    return true;
}

void SpeakerAudioCapture::StopCapture() {
    LOG_I() << "Stopping audio capture...";
    capture_thread_ = {};
    StopDeviceMonitoring();
    LOG_I() << "Sync capture stopped";
}

void SpeakerAudioCapture::capture(const std::stop_token& stop, Request request) const {
    platform::nameThisThread("meeting capture");
    platform::preferThisThreadForSound();
    LOG_I() << "Sync time-slice thread started";
    CaptureStream speaker = openStream(open_, AudioSource::Loudspeaker, request.speakerId);
    // The caller may have given up meanwhile, and now waits for this thread's end.
    CaptureStream mic =
        stop.stop_requested() ? CaptureStream() : openStream(open_, AudioSource::Microphone, request.micId);
    request.started.set_value({.speaker = speaker.format(), .mic = mic.format()});
    if (!speaker.runs() && !mic.runs()) {
        LOG_E() << "Both speaker and microphone failed to initialize";
        LOG_I() << "Sync time-slice thread stopped (initialization failed)";
        return;
    }
    logStart(speaker, mic);
    deliverBlocks(speaker, mic, request.callback, stop);
    LOG_I() << "Sync time-slice thread stopped";
}

void SpeakerAudioCapture::StartDeviceMonitoring() {
    notification_client_ = platform::DefaultAudioWatch::create(AudioSource::Loudspeaker, [this] {
        LOG_I() << "Default speaker device changed (role=eConsole)";
        QMetaObject::invokeMethod(this, &SpeakerAudioCapture::OnDeviceChanged, Qt::QueuedConnection);
    });
    if (notification_client_) {
        LOG_I() << "Device monitoring started";
    } else {
        LOG_E() << "Failed to register device notification callback";
    }
}

void SpeakerAudioCapture::StopDeviceMonitoring() {
    if (!notification_client_) return;
    notification_client_.reset();
    LOG_I() << "Device monitoring stopped";
}

void SpeakerAudioCapture::OnDeviceChanged() {
    LOG_I() << "Speaker device changed, emitting deviceChanged signal";
    emit deviceChanged();
}

}  // namespace Webcam

#include "moc_speaker_audio_capture.cpp"
