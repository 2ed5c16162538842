/*
 * Compares the processor time of recording a two-minute meeting with ffmpeg mixing and encoding
 * the same sound, and times the handing over of a block while a slice is cut. Meeting makes two
 * raw files with ffmpeg. PlayingDevice feeds them to the real recorder in place of capture
 * devices, while the peer reads them directly. The recorder is measured over all threads of this
 * process, ffmpeg over child processes that have ended.
 */
#include <QFile>
#include <QProcess>

#include "application.h"
#include "desktop/camera/sound/audio_zeruzezera.h"
#include "desktop/common/app_settings.h"
#include "desktop/common/kor_translator.h"
#include "desktop/meeting/recorder/ai_recorder.h"
#include "desktop/meeting/recorder/audio_task_queue.h"
#include "foundation/log.h"
#include "foundation/stopwatch.h"
#include "measuring.h"
#include "support/scratch_pc.h"
#include "support/speech.h"

namespace {

using namespace Webcam;
using namespace std::chrono_literals;

constexpr int kSeconds = 120;
// The two rates differ on purpose of the mix: at least one source has to be resampled before they
// can be added.
constexpr platform::AudioFormat kSpeakerFormat{.bits = 16, .channels = 2, .rate = 48000};
constexpr platform::AudioFormat kMicFormat{.bits = 16, .channels = 2, .rate = 44100};

bool ffmpeg(const QString& arguments) {
    // Waits for the program to end, which the measuring of child processes relies on. A failed
    // start or a crash gives a negative result and so counts as failure too. The arguments are
    // split at spaces, so a path with a space would need quotes.
    return QProcess::execute("ffmpeg", QProcess::splitCommand("-v error -y " + arguments)) == 0;
}

QString rawOptions(const platform::AudioFormat& format) {
    // The sample type is fixed at 16 bits, so a format with other samples would be misread. The
    // spaces at both ends let callers join the pieces directly.
    return QString(" -f s16le -ar %1 -ac %2 ").arg(format.rate).arg(format.channels);
}

/// Two people who talk without a break, each as a file of bare samples.
struct Meeting {
    Meeting() {
        needApplication();
        qelog::SetLowestLevel(qelog::Level::Error);
        const auto make = [](std::size_t speech, const platform::AudioFormat& format, const QString& file) {
            // The speech is repeated without end and cut at kSeconds, so a short recording fills
            // the two minutes too.
            return ffmpeg(
                QString("-stream_loop -1 -i %1 -t %2").arg(speechFiles().at(speech).c_str()).arg(kSeconds) +
                rawOptions(format) + file);
        };
        LOG_CHECK(make(0, kSpeakerFormat, speaker) && make(3, kMicFormat, mic));
    }

    const ScratchPc pc;
    const QString folder = pc.folder().c_str();
    const QString speaker = folder + "/speaker.raw";
    const QString mic = folder + "/mic.raw";
};

/// Plays its samples round and round, as fast as the platform's clock runs.
class PlayingDevice : public platform::AudioCapture {
public:
    PlayingDevice(const QString& path, const platform::AudioFormat& format) : file_(path), format_(format) {
        LOG_CHECK(file_.open(QIODevice::ReadOnly));
        // The span points into the mapped file, so file_ has to stay open as long as samples or
        // packets are in use.
        samples_ =
            std::as_bytes(std::span(file_.map(0, file_.size()), static_cast<std::size_t>(file_.size())));
    }

    const platform::AudioFormat& format() const override { return format_; }

    Read read(platform::AudioPacket& packet, std::chrono::milliseconds) override {
        // One packet falls due every 10 ms, the first after 10 ms and not at once. A caller who is
        // late gets the missed packets one by one in the next calls. The timeout is ignored: with
        // nothing due, the call returns immediately.
        if (opened_.elapsed() / 10ms <= packets_) return Read::Nothing;
        const int frames = format_.rate / 100;
        const auto bytes = static_cast<std::size_t>(frames) * static_cast<std::size_t>(format_.frameBytes());
        // Wraps round at the end of the file. For the speaker a packet has 480 frames of 4 bytes,
        // 1920 bytes, and 120 s make 23,040,000 bytes or 12,000 packets, so packet 12,000 is
        // number 0 again.
        const auto number = static_cast<std::size_t>(packets_++) % (samples_.size() / bytes);
        packet = {.data = samples_.subspan(number * bytes, bytes), .frames = frames};
        return Read::Samples;
    }

private:
    QFile file_;
    const platform::AudioFormat format_;
    std::span<const std::byte> samples_;
    const Stopwatch opened_;
    std::int64_t packets_ = 0;
};

/// The real recorder with all its threads, aligning too, on a fast clock.
void recordOurs(benchmark::State& state) {
    const Meeting meeting;
    AppSettings settings;
    KorTranslator translator;
    AudioZeruzezera microphones({});
    // The factory refers to meeting, which is declared earlier and so outlives the recorder.
    AiRecorder recorder(microphones, [&](platform::AudioSource source, const auto&, auto&) {
        return source == platform::AudioSource::Loudspeaker
                   ? std::make_unique<PlayingDevice>(meeting.speaker, kSpeakerFormat)
                   : std::make_unique<PlayingDevice>(meeting.mic, kMicFormat);
    });
    const platform::clock::Faster faster(40);
    measureProcessorTime(state, [&] {
        LOG_CHECK(recorder.StartRecording("meeting", meeting.folder));
        // Waits for the recorded duration, not for real time. The sleep keeps this thread from
        // adding processor time of its own.
        while (recorder.GetRecordedDurationMs() < kSeconds * 1000)
            std::this_thread::sleep_for(5ms);
        recorder.StopRecording(true);
    });
}

void recordWithFfmpeg(benchmark::State& state) {
    const Meeting meeting;
    const QString mix =
        "[0]aformat=flt:48000:mono[a];[1]aformat=flt:48000:mono[b];[a][b]amix,asplit[mp3][opus]";
    // Bare samples have no header, so the options for each format must stand before its own input.
    // The mix is split in two because both an MP3 and an Opus file are encoded from it.
    const QString arguments = rawOptions(kSpeakerFormat) + "-i " + meeting.speaker + rawOptions(kMicFormat) +
                              "-i " + meeting.mic + " -filter_complex " + mix +
                              QString(
                                  " -map [mp3] -ar 16000 -c:a libmp3lame -b:a 96k %1/peer.mp3"
                                  " -map [opus] -c:a libopus -b:a 96k %1/peer.opus")
                                  .arg(meeting.folder);
    state.SetLabel("1.3");
    for (auto _ : state) {
        // The ffmpeg runs that made the meeting have ended by now, so the difference leaves them
        // out.
        const double start = processorTimeOfChildren();
        if (!ffmpeg(arguments)) state.SkipWithError("ffmpeg failed");
        state.SetIterationTime(processorTimeOfChildren() - start);
    }
}

/// How long the capture's thread needs to hand over a block just while a slice is cut.
void handOverDuringCut(benchmark::State& state) {
    const ScratchPc pc;
    needApplication();
    qelog::SetLowestLevel(qelog::Level::Error);
    const std::vector<float> block(kMixedRate / 100);
    // With a hundredth of a second missing, the next block fills the slice to one second and
    // brings on the cut.
    const std::vector<float> allButOneBlock(mixedSamplesIn(1s) - block.size());
    const SyncBlocks blocks{.mic = {.data = std::as_bytes(std::span(block)),
                                    .format = {.samples = platform::AudioFormat::Samples::Float,
                                               .bits = 32,
                                               .channels = 1,
                                               .rate = kMixedRate}}};
    SliceWriter slices(mixedSamplesIn(1s));
    AudioTaskQueue queue;
    for (auto _ : state) {
        slices.start("meeting", pc.folder().c_str());
        slices.append(allButOneBlock);
        std::atomic<bool> cutting = false;
        // The flag is set just before the append that completes the slice, so the other thread
        // sees it as the cut begins.
        queue.start([&](const AudioTask&) {
            cutting = true;
            slices.append(block);
        });
        queue.ProcessSyncAudioData(blocks);
        // Spins without sleeping, since a sleep could last longer than the cut and the hand-over
        // would miss it.
        while (!cutting) {
        }
        const Stopwatch handOver;
        queue.ProcessSyncAudioData(blocks);
        state.SetIterationTime(handOver.milliseconds() / 1000);
        // The task refers to slices and to the flag of this iteration, so the queue is stopped
        // before either goes away.
        queue.stop();
        slices.cancel();
    }
}

BENCHMARK(recordOurs)->Name("processor time to record two minutes: ours")->UseManualTime()->Iterations(1);
BENCHMARK(recordWithFfmpeg)
    ->Name("processor time to record two minutes: ffmpeg with amix")
    ->UseManualTime()
    ->Iterations(1);
BENCHMARK(handOverDuringCut)
    ->Name("capture held by the cut of a slice: ours")
    ->UseManualTime()
    ->Iterations(10);
BENCHMARK_CAPTURE(limit, cut, 100e-6)
    ->Name("capture held by the cut of a slice: 100 us")
    ->UseManualTime()
    ->Iterations(10);

}  // namespace
