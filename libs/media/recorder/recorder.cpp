/*
 * Leads a recording from the first picture to the closed file. A thread of its own runs it: it
 * opens the file once both the picture source and the sound format are known, looks after camera
 * and disk every second, and closes the file at the end. Pictures, sound and the user's calls come
 * from other threads and meet it under mutex_, with changed_ to wake it. The state goes from Idle
 * through Starting, Recording or Paused, and Stopping back to Idle. Pictures set the timeline, and
 * sound is placed against it by the clock.
 */
#include "media/recorder/recorder.h"

#include <algorithm>

extern "C" {
#include <libavcodec/codec_id.h>
#include <libavcodec/packet.h>
#include <libavutil/frame.h>
}

#include "foundation/log.h"
#include "media/recorder/disk_room.h"
#include "media/recorder/picture_track.h"
#include "media/recorder/sound_track.h"
#include "platform/system/clock.h"
#include "platform/system/thread_name.h"

namespace media {
namespace {

using namespace std::chrono_literals;

// When these happen, in seconds since the start.
constexpr int kMicrophoneReopened = 2;
// Counted in full seconds of waiting in run; the time spent opening the file isn't among them.
constexpr int kPicturesExpected = 5;
constexpr int kDiskCheck = 3;  // And again after as many.

// For a source that gives a rate below 1, which could neither divide nor make a time base.
constexpr int kDefaultFps = 30;
// Known from the start, so a recording without a microphone waits only for its first picture.
constexpr platform::AudioFormat kSilence{.bits = 16, .channels = 2, .rate = 48'000};
/// After so many seconds without sound from the microphone silence takes its place.
constexpr int kLongestHole = 2;
/// In ms. Systems keep no more sound for us than this: what comes later follows a hole.
constexpr std::int64_t kMostSoundKept = 1000;

}  // namespace

// The writer is declared first because both tracks refer to it: it is built before them and
// destroyed after them.
struct Recorder::File {
    explicit File(const std::function<void()>& onFailed)
        : writer(onFailed),
          pictures(writer, onFailed),
          sound(std::bind_front(&PacketWriter::write, &writer)) {}

    bool open(const RecorderParams& params, const VideoSourceInfo& source,
              const platform::AudioFormat& format) {
        const std::u8string path = params.path.u8string();
        // The order matters: the streams must be there before begin writes the header. The first
        // failure stops the chain.
        return writer.muxer().Open({path.begin(), path.end()}, params.isMp4 ? "mp4" : "avi") ==
                   hwcodec::result::kOk &&
               pictures.open(params.isMp4, source) &&
               sound.open(writer.muxer(),
                          {.id = params.isMp4 ? AV_CODEC_ID_AAC : AV_CODEC_ID_PCM_S16LE,
                           .rate = format.rate,
                           .bitRate = 128'000,
                           .globalHeader = params.isMp4},
                          format) &&
               writer.begin();
    }

    bool close() {
        // Both tracks still hand over packets while they finish, so the writer comes last.
        sound.finish();
        pictures.finish();
        return writer.finish();
    }

    PacketWriter writer;
    PictureTrack pictures;
    SoundTrack sound;
};

Recorder::Recorder(Callbacks callbacks) : callbacks_(std::move(callbacks)) {}

Recorder::~Recorder() {
    finish();
}

bool Recorder::start(RecorderParams params) {
    {
        std::lock_guard lock(mutex_);
        if (state_ != RecorderState::Idle) return false;
    }
    // The thread of the last recording has set Idle but may not be joined yet, and assigning to a
    // joinable std::thread ends the program.
    if (thread_.joinable()) thread_.join();
    std::lock_guard lock(mutex_);
    params_ = std::move(params);
    source_.reset();
    pictures_ = 0;
    lost_ = 0;
    duplicates_ = 0;
    secondsWithoutPicture_ = 0;
    begin_.reset();
    soundFormat_.reset();
    if (!hasMicrophone()) soundFormat_ = kSilence;
    samples_ = 0;
    // The largest value, so that the first sound always lowers it.
    soundBegin_ = std::numeric_limits<std::int64_t>::max();
    placedFrom_ = 0;
    error_ = RecorderError::NoError;
    LOG_I() << "device name " << params_.device.name << "; has video : " << hasMicrophone();
    setState(RecorderState::Starting);
    thread_ = std::thread([this] { run(); });
    return true;
}

void Recorder::pause() {
    std::lock_guard lock(mutex_);
    if (state_ != RecorderState::Recording) return;
    // The next recorded picture sets a new beginning, which closes the gap of the pause.
    begin_.reset();
    setState(RecorderState::Paused);
}

void Recorder::resume() {
    std::lock_guard lock(mutex_);
    if (state_ == RecorderState::Paused) setState(RecorderState::Recording);
}

void Recorder::stop(RecorderError error) {
    std::lock_guard lock(mutex_);
    end(error);
}

// Waits until the file is closed. It must not be called from the recorder's own thread, nor from a
// callback, which may run under the mutex.
void Recorder::finish() {
    stop();
    if (thread_.joinable()) thread_.join();
}

void Recorder::setMute(bool mute) {
    std::lock_guard lock(mutex_);
    mute_ = mute;
}

bool Recorder::mute() const {
    std::lock_guard lock(mutex_);
    return mute_;
}

bool Recorder::isActive() const {
    std::lock_guard lock(mutex_);
    return state_ != RecorderState::Idle && state_ != RecorderState::Stopping;
}

bool Recorder::isBacklogged() const {
    std::lock_guard lock(mutex_);
    // file_ is set whenever the state is Recording: openFile stores it first, and closeFile drops
    // it only after Stopping.
    return state_ == RecorderState::Recording && file_->pictures.isBacklogged();
}

bool Recorder::stutters() const {
    constexpr int kNoticed = 20;  // One picture of so many.
    std::lock_guard lock(mutex_);
    // Of 600 pictures 30 may be lost, and the 31st counts as stuttering. Below 20 pictures a
    // single one is enough.
    return lost_ > pictures_ / kNoticed;
}

// Needs mutex_ held. The callback runs under it, so it must not call back into methods that lock.
void Recorder::setState(RecorderState state) {
    state_ = state;
    callbacks_.onState(state, error_);
}

// Needs mutex_ held. The first reason stands: once the recorder is stopping, later errors change
// nothing.
void Recorder::end(RecorderError error) {
    if (state_ == RecorderState::Idle || state_ == RecorderState::Stopping) return;
    error_ = error;
    setState(RecorderState::Stopping);
    changed_.notify_all();
}

// Pictures

void Recorder::add(const std::shared_ptr<AVFrame>& frame, const VideoSourceInfo& source) {
    std::lock_guard lock(mutex_);
    // This overload and the one for packets refuse exactly what the other takes, so a picture that
    // arrives in both forms is counted once.
    if (PictureTrack::takesSamples(params_.isMp4, source)) return;
    if (const auto number = place(frame->pts, frame->pkt_pos, source)) file_->pictures.add(frame, *number);
}

void Recorder::add(const std::shared_ptr<AVPacket>& sample, const VideoSourceInfo& source) {
    std::lock_guard lock(mutex_);
    if (!PictureTrack::takesSamples(params_.isMp4, source)) return;
    if (const auto number = place(sample->pts, sample->pos, source)) file_->pictures.add(sample, *number);
}

/// The number under which a picture of this time is recorded, if it is: at most one for each moment of the
/// camera's rate.
std::optional<std::int64_t> Recorder::place(std::int64_t time, std::int64_t sample,
                                            const VideoSourceInfo& source) {
    // Reset in every state, so a pause doesn't look like a silent camera.
    secondsWithoutPicture_ = 0;
    // Only the first source counts, as run reads it without the lock while it opens the file.
    if (state_ == RecorderState::Starting && !source_) {
        source_ = source;
        if (source_->fps < 1) source_->fps = kDefaultFps;
        changed_.notify_all();
    }
    if (state_ != RecorderState::Recording) return std::nullopt;
    // Sample 13 after sample 10 means that two are missing.
    const std::int64_t missing = sample - std::exchange(lastSample_, sample) - 1;
    if (!begin_) {
        // Places this picture right after the last recorded one. With 90 pictures at 30 a second
        // it counts as 3000 ms after the beginning and gets number 90.
        begin_ = time - timeOf(pictures_);
    } else if (missing < source_->fps) {  // Else it is another stream, which counts anew.
        lost_ += std::max<std::int64_t>(missing, 0);
    }
    // Rounds to the nearest moment. At 30 a second both 33 ms and 40 ms give 1, and the second of
    // them is dropped.
    const std::int64_t number = av_rescale(time - *begin_, source_->fps, 1000);
    if (number < pictures_) {
        constexpr int kRare = 100;
        if (duplicates_++ % kRare == 0)
            LOG_W() << "[venc-frame] duplicate timestamp slot, drop frame. pts=" << number
                    << ", last=" << pictures_ - 1 << ", total=" << duplicates_;
        return std::nullopt;
    }
    // The end of the timeline rather than a count: numbers that were skipped are included.
    pictures_ = number + 1;
    // With a microphone the sound may lag two seconds behind the pictures. At 48,000 samples a
    // second and 5 seconds of pictures, the position is 144,000; without a microphone it is
    // 240,000.
    const int hole = hasMicrophone() ? kLongestHole : 0;
    file_->sound.add({}, timeOf(pictures_) * soundFormat_->rate / 1000 - hole * soundFormat_->rate);
    callbacks_.onDuration(std::chrono::milliseconds(timeOf(pictures_)));
    return number;
}

// Sound

std::unique_ptr<MicrophoneCapture> Recorder::listen() {
    if (!hasMicrophone()) return nullptr;
    LOG_I() << "start record audio frame";
    return std::make_unique<MicrophoneCapture>(
        params_.device, MicrophoneCapture::Callbacks{
                            .onSound = [this](auto samples, const auto& format) { onSound(samples, format); },
                            .onFailed =
                                [this] {
                                    LOG_I() << "failed to open audio device (WASAPI mic)";
                                    stop(RecorderError::AudioDeviceOpenError);
                                }});
}

void Recorder::onSound(std::span<const std::byte> sound, const platform::AudioFormat& format) {
    // Read before the lock, so that waiting for it doesn't make the sound seem later.
    const std::int64_t now = CameraStream::now();
    std::lock_guard lock(mutex_);
    if (!soundFormat_) {
        if (!SoundTrack::canRecord(format)) return end(RecorderError::AudioDeviceOpenError);
        soundFormat_ = format;
        changed_.notify_all();
    }
    // The piece's first sample, counted over everything the microphone has sent; length below is
    // the time up to its last one.
    const std::int64_t first = samples_;
    samples_ += static_cast<std::int64_t>(sound.size()) / format.frameBytes();
    const std::int64_t length = samples_ * 1000 / format.rate;
    // Sound comes late by chance, never early. Once its place is known its own pace counts alone.
    if (pictures_ == 0 || samples_ < placedFrom_) soundBegin_ = std::min(soundBegin_, now - length);
    if (state_ != RecorderState::Recording) return;
    if (rawSound_.is_open()) {
        rawSound_.write(reinterpret_cast<const char*>(sound.data()),
                        static_cast<std::streamsize>(sound.size()));
    }
    // After the start or a pause there is no timeline until the next picture.
    if (!begin_) return;
    // The sound ends over a second before the pictures, so some is missing. The piece is placed
    // anew as if it ended now, and for the next second of samples the minimum above may correct
    // that.
    if (*begin_ + timeOf(pictures_) - (soundBegin_ + length) > kMostSoundKept) {
        soundBegin_ = now - length;
        placedFrom_ = samples_ + format.rate;
    }
    if (mute_) {
        // Silence of the same length keeps the sound that follows in its place.
        silence_.assign(sound.size(), std::byte{});
        sound = silence_;
    }
    // From the clock to samples: if sound began at 4000 ms and the pictures at 4200, sample 48,000
    // at 48 kHz goes to 38,400.
    file_->sound.add(sound, first + (soundBegin_ - *begin_) * format.rate / 1000);
}

// The course of a recording

void Recorder::run() {
    platform::nameThisThread("recorder");
    auto microphone = listen();
    std::unique_lock lock(mutex_);
    // second grows only when a whole second passed without a stop or a file to open, so the checks
    // below run once a second.
    for (int second = 1; state_ != RecorderState::Stopping;) {
        if (canOpenFile()) {
            openFile(lock);
            continue;
        }
        if (platform::clock::waitFor(changed_, lock, 1s,
                                     [this] { return state_ == RecorderState::Stopping || canOpenFile(); })) {
            continue;
        }
        if (second == kMicrophoneReopened && !soundFormat_) {
            LOG_I() << "reopen audio device";
            lock.unlock();
            microphone.reset();
            microphone = listen();
            lock.lock();
        }
        checkPictures(second);
        if (second % kDiskCheck == 0) checkDisk(lock);
        ++second;
    }
    // The capture ends before the file closes, and without the lock, since its callbacks may be
    // waiting for it.
    lock.unlock();
    if (microphone) LOG_I() << "stop audio capture";
    microphone.reset();
    closeFile();
}

bool Recorder::canOpenFile() const {
    return state_ == RecorderState::Starting && source_ && soundFormat_;
}

void Recorder::openFile(std::unique_lock<std::mutex>& lock) {
    // An encoder may take long to open; neither the picture on the screen nor the user is to wait for it.
    lock.unlock();
    // Read without the lock: source and format are set only once for each recording, and the
    // parameters change only in start.
    LOG_I() << "[InitEncoders] is_mp4=" << params_.isMp4 << " is_mjpeg=" << source_->is_mjpeg
            << " need_encode=" << !PictureTrack::takesSamples(params_.isMp4, *source_) << " "
            << source_->width << "x" << source_->height << "@" << source_->fps;
    auto file = std::make_unique<File>([this] { stop(RecorderError::ResourceError); });
    const bool opened = file->open(params_, *source_, *soundFormat_);
    if (opened && hasMicrophone() && params_.keepsRawSound) {
        const std::string stem = params_.path.filename().string();
        // "clip.mp4" with two channels at 48,000 gives "clip-2_48000_16.pcm" beside it.
        rawSound_.open(params_.path.parent_path() /
                           (stem.substr(0, stem.find('.')) + "-" + std::to_string(soundFormat_->channels) +
                            "_" + std::to_string(soundFormat_->rate) + "_16.pcm"),
                       std::ios::binary);
    }
    lock.lock();
    if (!opened) {
        LOG_E() << "[InitEncoders] failed to init encoders / write header";
        end(RecorderError::ResourceError);
        return;
    }
    // Kept even if a stop came while it was opening, so that closeFile can end it; the state then
    // stays Stopping.
    file_ = std::move(file);
    if (state_ == RecorderState::Starting) setState(RecorderState::Recording);
}

void Recorder::checkPictures(int second) {
    // With a source but no sound format the microphone is what held up the file; otherwise the
    // camera is blamed.
    if (second == kPicturesExpected && pictures_ == 0) {
        end(source_ && !soundFormat_ ? RecorderError::AudioDeviceOpenError
                                     : RecorderError::CameraDisconnected);
    } else if (secondsWithoutPicture_++ >= CameraStream::kLongestSilence.count()) {
        LOG_W() << "the camera sends no more pictures";
        end(RecorderError::CameraDisconnected);
    }
}

void Recorder::checkDisk(std::unique_lock<std::mutex>& lock) {
    // The question may take the disk a while, and pictures and sound shouldn't wait for it.
    lock.unlock();
    const bool hasRoom = hasRoomToRecord(params_.path.parent_path());
    lock.lock();
    if (!hasRoom && state_ != RecorderState::Starting) end(RecorderError::InsufficientDiskSpace);
}

void Recorder::closeFile() {
    // Nobody else touches it while the recorder is stopping.
    const bool whole = file_ && file_->close();
    const bool begun = file_ != nullptr;
    file_.reset();
    rawSound_.close();
    std::error_code ignored;
    // A file without pictures is removed if this recording opened it or if it is empty. When the
    // size can't be read, file_size gives its largest value, not 0, so nothing is removed on that
    // account.
    if (pictures_ == 0 && (begun || std::filesystem::file_size(params_.path, ignored) == 0))
        std::filesystem::remove(params_.path, ignored);

    std::lock_guard lock(mutex_);
    // An error given to end stays; these only explain an end that seemed in order.
    if (error_ == RecorderError::NoError && pictures_ == 0) {
        error_ = RecorderError::CameraDisconnected;
    } else if (error_ == RecorderError::NoError && !whole) {
        error_ = RecorderError::ResourceError;
    }
    // Comes last, because from Idle on start may begin the next recording with the same members.
    setState(RecorderState::Idle);
}

}  // namespace media
