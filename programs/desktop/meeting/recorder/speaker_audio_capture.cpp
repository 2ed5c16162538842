/*
 * Opens the loudspeaker and the microphone on one thread and hands a block of each to a callback
 * every 10 ms. StartCaptureSync() starts that thread and waits until it reports the formats
 * through a promise; one running stream is enough to go on. The thread then stays in
 * deliverBlocks() until StopCapture() stops and joins it. Meanwhile a watch on the default
 * loudspeaker leads to deviceChanged, which is only a signal: the streams stay as they are.
 */
#include "desktop/meeting/recorder/speaker_audio_capture.h"

#include <algorithm>
#include <utility>

#include "desktop/common/log.h"
#include "desktop/meeting/recorder/capture_stream.h"
#include "media/recorder/sound_track.h"
#include "platform/system/clock.h"
#include "platform/system/sound_priority.h"
#include "platform/system/thread_name.h"

namespace Webcam {
namespace {

using namespace std::chrono_literals;
using platform::AudioSource;
using std::chrono::milliseconds;

// Covers both devices, as the thread answers only after it has tried the second.
constexpr auto kLongestStart = 10s;
/// After a stall the clock catches up, since the devices keep so much sound for us. It skips what is beyond.
constexpr milliseconds kLongestLag = 1s;
/// Between two blocks, so that those of a stall don't flood whoever gets them.
constexpr platform::clock::Duration kShortestPause = 1ms;

/// One of the two streams, with the words that the log has for it.
struct Side {
    AudioSource source;
    const char* shortName;
    const char* shortTitle;
    const char* name;
    const char* title;
};
constexpr Side kSpeaker{AudioSource::Loudspeaker, "speaker", "Speaker", "speaker", "Speaker"};
constexpr Side kMic{AudioSource::Microphone, "mic", "Mic", "microphone", "Microphone"};

/// The stages that a stream passes on its way to running, in their order.
enum class Stage { Initialization, FormatCheck, Start };

// The stage matters only when the stream doesn't run; it then picks the wording in
// logBothFailed().
struct Attempt {
    CaptureStream stream;
    Stage reached = Stage::Initialization;
};

void logFailedStart(const Side& side, platform::DeviceResult result = platform::device_result::kFailed) {
    LOG_E() << "Failed to start " << side.shortName << " client in capture thread, hr=0x" << std::hex
            << result;
}

/// Answers in which stage the device failed.
Stage logFailedOpen(const Side& side, const platform::AudioFailure& failure) {
    // Maps the step named in the failure to words for the log. The text must match exactly; a step
    // that isn't listed is logged with its result code and counts as a failure in the Start stage.
    static constexpr struct {
        std::string_view step;
        const char* verb;
        const char* object;
    } kSteps[] = {{"Create enumerator", "create", "enumerator"},
                  {"Get device", "get", "device"},
                  {"Activate IAudioClient", "activate", "client"}};
    for (const auto& [step, verb, object] : kSteps) {
        if (step != failure.step) continue;
        LOG_E() << "Failed to " << verb << " " << side.shortName << " " << object
                << " in capture thread, hr=" << failure.result;
        logFailedStart(side);
        return Stage::Initialization;
    }
    logFailedStart(side, failure.result);
    return Stage::Start;
}

// The average is bytes per second: 48000 Hz with 8 bytes a frame gives 384000. The cbSize is fixed
// text, not read from the device.
void LogWaveFormat(const Side& side, const platform::AudioFormat& format) {
    constexpr int kPcmTag = 1;
    constexpr int kFloatTag = 3;
    LOG_I() << side.title << " capture Initialize format: tag="
            << (format.samples == platform::AudioFormat::Samples::Float ? kFloatTag : kPcmTag)
            << " channels=" << format.channels << " sampleRate=" << format.rate << " bits=" << format.bits
            << " blockAlign=" << format.frameBytes() << " avgBytes=" << format.rate * format.frameBytes()
            << " cbSize=0";
}

// Always returns a stream, which doesn't run if anything failed. The format is checked before the
// device is handed over, because CaptureStream needs a valid one; a refused device is released on
// return.
Attempt openStream(const OpenAudioStream& open, const Side& side, const std::string& id) {
    platform::AudioFailure failure;
    auto device = open(side.source, id, failure);
    if (!device) return {.stream = CaptureStream(), .reached = logFailedOpen(side, failure)};
    LogWaveFormat(side, device->format());
    if (!media::SoundTrack::canRecord(device->format())) {
        LOG_E() << "Unsupported " << side.name << " capture format";
        logFailedStart(side);
        return {.stream = CaptureStream(), .reached = Stage::FormatCheck};
    }
    return {.stream = CaptureStream(std::move(device)), .reached = Stage::Start};
}

void closeStream(const Side& side, CaptureStream& stream) {
    // Also true for a stream whose device has gone, since it keeps its format.
    if (stream.runs()) LOG_I() << "Stopping " << side.shortName << " client...";
    // Destroys the old stream, and its device with it, on the thread that opened it.
    stream = CaptureStream();
    LOG_I() << side.shortTitle << " client stopped";
}

void logBothFailed(Stage furthest) {
    LOG_E() << "Both speaker and microphone "
            << (furthest == Stage::Initialization ? "failed to initialize"
                : furthest == Stage::FormatCheck  ? "capture formats are unsupported"
                                                  : "audio streams failed to start");
    LOG_E() << "Failed to initialize WASAPI in capture thread, cleaning up...";
}

void logStart(const CaptureStream& speaker, const CaptureStream& mic) {
    const auto blockOf = [](const CaptureStream& stream) {
        return qelog::StringPrintf("%zu frames (10ms@%dHz)", stream.blockFrames(), stream.format().rate);
    };
    const auto rateOf = [](const CaptureStream& stream) {
        return qelog::StringPrintf("%d Hz (%dch)", stream.format().rate, stream.format().channels);
    };
    LOG_I() << "AI recording audio streams started, speaker_started=" << speaker.runs()
            << ", mic_started=" << mic.runs();
    LOG_I() << "Silence buffers configured: speaker=" << blockOf(speaker) << ", mic=" << blockOf(mic);
    LOG_I() << "Thread initialization completed, ready to capture audio";
    LOG_I() << " Sample Rates in SyncB thread: Speaker=" << rateOf(speaker) << ", Mic=" << rateOf(mic);
    LOG_I() << "Slice frames: speaker=" << blockOf(speaker) << ", mic=" << blockOf(mic)
            << ", output_frame_count=" << (speaker.runs() ? speaker : mic).blockFrames();
}

// Has to follow takeBlock() of both streams: the arrivals are those of the last tick, while the
// waiting frames are what was left after its block was taken.
void logArrivals(const CaptureStream& speaker, const CaptureStream& mic) {
    LOG_I() << "[SyncTimeSlice][Packet] speaker_frames=" << speaker.arrivals().frames
            << ", mic_frames=" << mic.arrivals().frames
            << ", speaker_has_data=" << (speaker.arrivals().frames > 0)
            << ", mic_has_data=" << (mic.arrivals().frames > 0)
            << ", spk_accum_frames=" << speaker.waitingFrames()
            << ", mic_accum_frames=" << mic.waitingFrames()
            << ", speaker_success=" << speaker.arrivals().packetsSinceStart
            << ", mic_success=" << mic.arrivals().packetsSinceStart;
    for (const auto& [name, stream] :
         {std::pair(kSpeaker.shortName, &speaker), std::pair(kMic.shortName, &mic)}) {
        if (!stream->runs() || stream->arrivals().wasFull) continue;
        LOG_W() << "Using silence for " << name << ": have=" << stream->waitingFrames()
                << " frames, need=" << stream->blockFrames();
    }
}

// Applies the moment's distance from the steady clock's now to the wall clock's now: a tick 20 ms
// ago gets the present wall time less 20 ms.
milliseconds onWallClock(platform::clock::Duration moment) {
    const auto now = std::chrono::system_clock::now().time_since_epoch();
    return std::chrono::round<milliseconds>(now + (moment - platform::clock::now()));
}

/// The steady clock paces it, so that setting the PC's clock changes the time stamps and nothing else.
void deliverBlocks(CaptureStream& speaker, CaptureStream& mic,
                   const SpeakerAudioCapture::SyncCallback& callback, const std::stop_token& stop) {
    // The device that opened first has a head start.
    speaker.clear();
    mic.clear();
    // The moment at which the next block is due. It advances by the block time rather than being
    // read anew, so small delays don't add up.
    auto tick = platform::clock::now();
    for (std::uint64_t blocks = 1; !stop.stop_requested(); ++blocks, tick += kCaptureBlockTime) {
        const auto early = tick - platform::clock::now();
        // When the tick is already 35 ms past, early is negative and only the shortest pause is
        // made, so the following passes catch up by nearly 10 ms each.
        if (!platform::clock::sleep(std::max(early, kShortestPause), stop)) return;
        const auto late = std::chrono::floor<milliseconds>(platform::clock::now() - tick);
        const milliseconds lag = std::clamp(late, 0ms, kLongestLag);
        // After a stall of 1300 ms the lag is held at 1000 ms and the tick jumps by the other 300
        // ms, so the time of 30 blocks is skipped.
        tick += std::max(late - kLongestLag, 0ms);
        // Members of a braced list are evaluated in order, so micGone already tells of a device
        // lost in this very read; it is also true when the mic never opened. The blocks last only
        // until the next takeBlock(), so the callback must copy what it keeps.
        callback({.speaker = speaker.takeBlock(lag),
                  .mic = mic.takeBlock(lag),
                  .timestamp = onWallClock(tick),
                  .micGone = !mic.hasDevice()});
        if (blocks % kBlocksBetweenLogLines == 0) logArrivals(speaker, mic);
    }
}

}  // namespace

SpeakerAudioCapture::SpeakerAudioCapture(OpenAudioStream open) : open_(std::move(open)) {}

SpeakerAudioCapture::~SpeakerAudioCapture() {
    // Joins the thread while the members it uses, such as open_, still exist.
    if (capture_thread_.joinable()) StopCapture();
}

bool SpeakerAudioCapture::StartCaptureSync(const std::string& speakerId, const std::string& micId,
                                           SyncCallback callback) {
    // Stays true even when the thread has returned by itself, so each start needs a StopCapture()
    // before the next.
    if (capture_thread_.joinable()) {
        LOG_W() << "Already capturing, stop first";
        return false;
    }
    if (!callback) {
        LOG_E() << "Sync callback is null";
        return false;
    }
    // Begins before the streams open, so that a change of the default device during the opening is
    // noticed too.
    StartDeviceMonitoring();
    Request request{.speakerId = speakerId, .micId = micId, .callback = std::move(callback)};
    // Must be taken before the request, and the promise in it, moves into the thread.
    std::future<Formats> started = request.started.get_future();
    // The jthread passes its stop token first, ahead of the bound function's request.
    capture_thread_ =
        std::jthread(std::bind_front(&SpeakerAudioCapture::SyncTimeSliceThreadWin, this), std::move(request));
    LOG_I() << "Sync time-slice mode started (waiting for thread initialization...)";

    formats_ = awaitStart(std::move(started));
    // A rate of 0 is the format of a stream without a device, and of both when the wait timed out.
    const bool micFailed = formats_.mic.rate == 0;
    const bool speakerFailed = formats_.speaker.rate == 0;
    if (micFailed || speakerFailed) {
        LOG_W() << "AI recording audio source start failed, microphone_failed=" << micFailed
                << ", speaker_failed=" << speakerFailed;
        // Emitted for a single failure too, in which case capture goes on with the other stream.
        emit audioSourceStartFailed(micFailed, speakerFailed);
    }
    if (micFailed && speakerFailed) {
        LOG_E() << "Thread initialization failed, stopping capture";
        // After a timeout this join still waits for the device call under way, so the whole start
        // can take longer than ten seconds.
        StopCapture();
        return false;
    }
    LOG_I() << "Thread initialization completed";
    return true;
}

/// There is no stream when the thread doesn't answer in time.
SpeakerAudioCapture::Formats SpeakerAudioCapture::awaitStart(std::future<Formats> started) {
    LOG_I() << "Waiting for thread initialization... thread_init_complete_=0, thread_init_failed_=0";
    // Giving up here is harmless to the thread: its later set_value() goes to a state that nobody
    // reads.
    if (started.wait_for(platform::clock::onMachine(kLongestStart)) != std::future_status::ready) {
        LOG_E() << "Thread initialization timeout after 10 seconds";
        return {};
    }
    const Formats formats = started.get();
    const bool complete = formats.speaker.rate > 0 || formats.mic.rate > 0;
    LOG_I() << "Thread initialization finished: complete=" << complete << ", failed=" << !complete;
    return formats;
}

void SpeakerAudioCapture::StopCapture() {
    LOG_I() << "Stopping audio capture...";
    // Requests the stop and joins. It must not be called from the sync callback, which runs on the
    // very thread that is joined.
    capture_thread_ = {};
    StopDeviceMonitoring();
    LOG_I() << "Sync capture stopped";
}

void SpeakerAudioCapture::SyncTimeSliceThreadWin(const std::stop_token& stop, Request request) const {
    platform::nameThisThread("meeting capture");
    platform::preferThisThreadForSound();
    LOG_I() << "Sync time-slice thread started";
    LOG_I() << "Starting audio streams simultaneously in capture thread...";
    auto [speaker, speakerReached] = openStream(open_, kSpeaker, request.speakerId);
    // The caller may have given up meanwhile, and now waits for this thread's end.
    auto [mic, micReached] = stop.stop_requested() ? Attempt() : openStream(open_, kMic, request.micId);
    // Set before the check for failure, so that the caller is released in either case. Only the
    // formats cross over; the streams stay with this thread.
    request.started.set_value({.speaker = speaker.format(), .mic = mic.format()});
    if (!speaker.runs() && !mic.runs()) {
        // Takes the larger stage, which relies on the order of the enumerators in Stage.
        logBothFailed(std::max(speakerReached, micReached));
        LOG_I() << "Sync time-slice thread stopped (initialization failed)";
        return;
    }
    logStart(speaker, mic);
    deliverBlocks(speaker, mic, request.callback, stop);
    LOG_I() << "Cleaning up WASAPI resources in capture thread...";
    closeStream(kSpeaker, speaker);
    closeStream(kMic, mic);
    LOG_I() << "Sync time-slice thread stopped";
}

void SpeakerAudioCapture::StartDeviceMonitoring() {
    notification_client_ = platform::DefaultAudioWatch::create(AudioSource::Loudspeaker, [this] {
        LOG_I() << "Default speaker device changed (role=eConsole)";
        // Queued, so that OnDeviceChanged() runs in this object's thread and not inside the
        // watch's callback.
        QMetaObject::invokeMethod(this, &SpeakerAudioCapture::OnDeviceChanged, Qt::QueuedConnection);
    });
    // Without a watch the capture still runs; only deviceChanged is never emitted.
    if (notification_client_) {
        LOG_I() << "Device monitoring started";
    } else {
        LOG_E() << "Failed to register device notification callback";
    }
}

void SpeakerAudioCapture::StopDeviceMonitoring() {
    // Nothing to do when the registration failed or the watch has already been released.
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
