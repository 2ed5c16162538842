/*
 * Carries out two camera commands: one records a camera's picture, with sound unless told
 * otherwise, for a set time; the other saves a single JPEG. Recording turns the words into a
 * Wanted, opens the stream, lets some pictures pass, starts the recorder and waits until it is
 * idle again. Stream and recorder report through callbacks, which share counters and states with
 * the waiting thread under one mutex. That thread lets go of the mutex before it calls the
 * recorder, since the recorder's callbacks take it too.
 */
#include <algorithm>
#include <condition_variable>
#include <cstdio>
#include <mutex>
#include <utility>

extern "C" {
#include <libavcodec/packet.h>
#include <libavutil/log.h>
}

#include "camctl/commands.h"
#include "foundation/files.h"
#include "foundation/number.h"
#include "media/recorder/recorder.h"
#include "platform/system/end_request.h"

namespace camctl {
namespace {

using namespace std::chrono_literals;
using media::RecorderError;
using media::RecorderState;

struct Wanted {
    media::RecorderParams file;
    // Stays 0 unless --seconds gives a number, and parse refuses 0: the length has to be stated,
    // while size and rate have defaults.
    int seconds = 0;
    int width = 1920;
    int height = 1080;
    int fps = 30;
};

/// Without a name the camera's own.
std::optional<media::AudioInputDeviceInfo> findMicrophone(const Camera& camera, const std::string& name) {
    // The first match wins. A given name may be just a part of the device's name, and case counts:
    // "Mic" fits "USB Mic", "mic" doesn't.
    for (auto& device : media::GetAudioInputDevices()) {
        if (name.empty() ? device.camera == camera.info.display_name : device.name.find(name) != name.npos)
            return device;
    }
    return std::nullopt;
}

// Splits at the first x: "1280x720" has it at 4, which gives 1280 and 720. A half that is no
// number becomes 0 and fails the last test. By then wanted is already overwritten, so the caller
// has to give up on false, as parse does.
bool parseSize(const std::string& text, Wanted& wanted) {
    const auto x = text.find('x');
    if (x == std::string::npos) return false;
    const auto width = text::number<int>(text.substr(0, x)), height = text::number<int>(text.substr(x + 1));
    wanted.width = width.value_or(0);
    wanted.height = height.value_or(0);
    return wanted.width > 0 && wanted.height > 0;
}

/// Says what is wrong with the words.
Result parse(Camera& camera, Words words, Wanted& wanted) {
    // The words must hold at least the file's name, which is read here without a check.
    wanted.file.path = words[0];
    const std::string type = wanted.file.path.extension().string();
    // Compared exactly, so a name ending in .MP4 is refused.
    if (type != ".mp4" && type != ".avi") return fail(kWrongWords, "FILE ends in .mp4 or .avi");
    wanted.file.isMp4 = type == ".mp4";

    std::string microphone;
    // Options come in pairs, and the size check at the top of each round keeps subspan(2) within
    // bounds. Of "--fps 30 --size" the second round finds one word left and fails. An option given
    // twice keeps its last value.
    for (words = words.subspan(1); !words.empty(); words = words.subspan(2)) {
        if (words.size() < 2) return fail(kWrongWords, words[0] + " needs a value");
        const std::string& value = words[1];
        if (words[0] == "--seconds") {
            // Text that is no number becomes 0 and is caught after the loop, together with a
            // missing --seconds.
            wanted.seconds = text::number<int>(value).value_or(0);
        } else if (words[0] == "--fps") {
            wanted.fps = text::number<int>(value).value_or(0);
            if (wanted.fps <= 0) return fail(kWrongWords, value + " is no frame rate");
        } else if (words[0] == "--size") {
            if (!parseSize(value, wanted)) return fail(kWrongWords, value + " is no size as 1920x1080");
        } else if (words[0] == "--mic") {
            microphone = value;
        } else {
            return fail(kWrongWords, "there is no option " + words[0]);
        }
    }
    if (wanted.seconds <= 0) return fail(kWrongWords, "say how long, as --seconds 10");
    // Leaves the device unassigned. With another name, or without --mic, a microphone has to be
    // found or the command fails.
    if (microphone == "none") return kDone;
    const auto device = findMicrophone(camera, microphone);
    // Comes after the search because these words are for the message only; set earlier, they would
    // be looked up as a device name.
    if (microphone.empty()) microphone = "of " + camera.info.friendly_name;
    if (!device) return fail(kFailed, "there is no microphone " + microphone + "; choose one with --mic");
    wanted.file.device = *device;
    return kDone;
}

// Finds the video device whose path is the tail of the camera's display name, then opens it. Every
// result but kDone carries a sentence for the user.
Result open(media::CameraStream& stream, const Camera& camera, int width, int height, int fps) {
    const auto devices = platform::listVideoStreamDevices();
    const auto device = std::ranges::find_if(devices, [&](const platform::VideoStreamDevice& one) {
        return camera.info.display_name.ends_with(one.path);
    });
    if (device == devices.end()) return fail(kFailed, "the camera has no picture");
    switch (stream.open(*device, width, height, fps)) {
        case platform::VideoStreamStart::Success:
            return kDone;
        case platform::VideoStreamStart::InUse:
            return fail(kFailed, "another program uses the camera");
        default:
            return fail(kFailed, "the camera's picture can't be opened");
    }
}

// run asks only when there is an error, so the empty text for NoError isn't shown.
const char* describe(RecorderError error) {
    switch (error) {
        case RecorderError::NoError:
            return "";
        case RecorderError::ResourceError:
            return "the file can't be written";
        case RecorderError::CameraDisconnected:
            return "the camera's picture has ended";
        case RecorderError::InsufficientDiskSpace:
            return "stopped, the disk is nearly full";
        case RecorderError::AudioDeviceOpenError:
            return "no sound came from the microphone";
        default:
            return "failed";
    }
}

/// So many pictures pass first: the camera finds its exposure by then, and we its clock.
constexpr int kSettling = 15;
// The longest wait for the settling pictures; at 30 a second they take half a second. When it runs
// out, takePhoto fails, but run starts the recorder all the same.
constexpr auto kPatience = 5s;

/// A camera's picture on its way into a file.
class Recording {
public:
    explicit Recording(const Wanted& wanted) : wanted_(wanted) {}

    Result run(const Camera& camera);

private:
    bool takeSample(const std::shared_ptr<AVPacket>& sample, const media::VideoSourceInfo& source);
    void takeFrame(const std::shared_ptr<AVFrame>& frame, const media::VideoSourceInfo& source);

    // Only a reference: the Wanted has to outlive this object, as the local in record does.
    const Wanted& wanted_;
    // Guards the four values below, which the callbacks write and run reads.
    std::mutex mutex_;
    std::condition_variable changed_;
    int frames_ = 0;
    RecorderState state_ = RecorderState::Idle;
    RecorderError error_ = RecorderError::NoError;
    std::chrono::milliseconds length_{0};

    // Stands before stream_ and is therefore destroyed after it, as the stream's callbacks use the
    // recorder. The members above come earlier still, because the recorder's own callbacks lock
    // and write them.
    media::Recorder recorder_{{.onState =
                                   [this](RecorderState state, RecorderError error) {
                                       std::lock_guard lock(mutex_);
                                       state_ = state;
                                       error_ = error;
                                       changed_.notify_one();
                                   },
                               .onDuration =
                                   [this](std::chrono::milliseconds length) {
                                       std::lock_guard lock(mutex_);
                                       length_ = length;
                                       changed_.notify_one();
                                   }}};
    media::CameraStream stream_{
        {.onFrame = [this](const auto& frame, const auto& source) { takeFrame(frame, source); },
         .onSample = [this](const auto& sample, const auto& source) { return takeSample(sample, source); },
         .onLost = [this] { recorder_.stop(RecorderError::CameraDisconnected); },
         .keepsPace = [this] { return recorder_.isActive(); }}};
};

// Returns false when the recorder is behind and the sample was not handed on.
bool Recording::takeSample(const std::shared_ptr<AVPacket>& sample, const media::VideoSourceInfo& source) {
    if (recorder_.isBacklogged()) return false;
    recorder_.add(sample, source);
    return true;
}

void Recording::takeFrame(const std::shared_ptr<AVFrame>& frame, const media::VideoSourceInfo& source) {
    // Called before the lock is taken, because the recorder's callbacks lock the same mutex.
    recorder_.add(frame, source);
    std::lock_guard lock(mutex_);
    // Tests for equality so that the waiting thread is woken once, at the fifteenth picture, and
    // not by each one after it.
    if (++frames_ == kSettling) changed_.notify_one();
}

Result Recording::run(const Camera& camera) {
    const Result opened = open(stream_, camera, wanted_.width, wanted_.height, wanted_.fps);
    if (opened != kDone) return opened;
    std::unique_lock lock(mutex_);
    changed_.wait_for(lock, kPatience, [this] { return frames_ >= kSettling; });
    // A state reported from within start would lock this mutex in onState and block for good if it
    // were still held.
    lock.unlock();
    recorder_.start(wanted_.file);
    // What is recorded by then is kept.
    const auto interruption = platform::EndRequestWatch::create([this] { recorder_.stop(); });
    lock.lock();
    // Runs until the recorder reports Idle, be it after a stop, an end request or an error. As
    // state_ begins as Idle, start has to have reported another state by now. Waiting releases the
    // mutex, which lets the callbacks in.
    for (std::int64_t shown = -1; state_ != RecorderState::Idle; changed_.wait_for(lock, 100ms)) {
        // Rounds down: 9,999 ms count as 9, so with --seconds 10 the stop comes at 10,000 ms or
        // later.
        const std::int64_t seconds = length_ / 1s;
        // Starting from -1, the first round prints 0; later ones print only when the second has
        // changed.
        if (std::exchange(shown, seconds) != seconds) {
            std::printf("\r%d of %d s", static_cast<int>(seconds), wanted_.seconds);
            std::fflush(stdout);
        }
        if (seconds >= wanted_.seconds) {
            // Released for the same reason as before start. Until Idle is reported, later rounds
            // call stop again.
            lock.unlock();
            recorder_.stop();
            lock.lock();
        }
    }
    // Ends the line that \r kept rewriting.
    std::puts("");
    return error_ == RecorderError::NoError ? kDone : fail(kFailed, describe(error_));
}

}  // namespace

Result record(Camera& camera, Words words) {
    // libav writes its messages to stderr by default, where they would break into the progress
    // line.
    av_log_set_level(AV_LOG_QUIET);
    Wanted wanted;
    const Result parsed = parse(camera, words, wanted);
    return parsed == kDone ? Recording(wanted).run(camera) : parsed;
}

/// Saves the camera's own JPEG: no encoder makes it better.
Result takePhoto(Camera& camera, Words words) {
    std::mutex mutex;
    std::condition_variable changed;
    std::shared_ptr<AVPacket> sample;
    int frames = 0;
    // The variables above are declared first because the callbacks refer to them: the stream has
    // to be gone before they are.
    media::CameraStream stream({.onFrame =
                                    [&](const auto&, const auto&) {
                                        std::lock_guard lock(mutex);
                                        if (++frames == kSettling) changed.notify_one();
                                    },
                                .onSample =
                                    [&](const auto& next, const auto&) {
                                        std::lock_guard lock(mutex);
                                        // Each new sample replaces the last until fifteen pictures
                                        // have passed. From then on the kept one is left alone
                                        // while it is written to the file.
                                        if (frames < kSettling) sample = next;
                                        return frames < kSettling;
                                    }});
    if (const Result opened = open(stream, camera, 1920, 1080, 30); opened != kDone) return opened;
    // Declared after the stream, so on return it is released before the stream is destroyed, and a
    // callback waiting for the mutex can finish.
    std::unique_lock lock(mutex);
    if (!changed.wait_for(lock, kPatience, [&] { return frames == kSettling; }))
        return fail(kFailed, "no picture came from the camera");
    const std::string_view jpeg(reinterpret_cast<const char*>(sample->data),
                                static_cast<std::size_t>(sample->size));
    return files::replace(words[0], jpeg) ? kDone : fail(kFailed, words[0] + " can't be written");
}

}  // namespace camctl
