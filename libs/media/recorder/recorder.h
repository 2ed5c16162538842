#pragma once

#include <chrono>
#include <condition_variable>
#include <cstddef>
#include <cstdint>
#include <filesystem>
#include <fstream>
#include <functional>
#include <limits>
#include <memory>
#include <mutex>
#include <optional>
#include <span>
#include <thread>
#include <vector>

#include "media/camera_stream.h"
#include "media/microphone_capture.h"

namespace media {

enum class RecorderState {
    Idle,
    Starting,  ///< Waits for the first picture and the first sound.
    Recording,
    Paused,
    Stopping
};

enum class RecorderError {
    NoError,
    ResourceError,  ///< The file or an encoder failed.
    CameraDisconnected,
    AudioDeviceLost,
    InsufficientDiskSpace,
    AudioDeviceOpenError,  ///< The microphone doesn't open, or is silent.
    Unknown
};

struct RecorderParams {
    std::filesystem::path path;
    bool isMp4 = true;            ///< H.264 and AAC; else AVI with MJPEG and PCM.
    AudioInputDeviceInfo device;  ///< AudioInputDeviceInfo::kNone: silence.
    bool keepsRawSound = false;   ///< Writes the microphone's samples into a second file.
};

/// Writes a camera's live picture and the sound of a microphone into a video file. Pictures are pushed in;
/// the microphone it opens itself. A recording ends by itself when something fails, the camera sends no
/// picture for 5 s or the disk is nearly full, and its file is closed properly whatever the reason. Without a
/// picture there is no file.
///
/// Any thread may call, but one thread alone starts and finishes recordings.
class Recorder {
public:
    /// Called while the recorder is locked: they have to pass the word on and return.
    struct Callbacks {
        /// The error is that of the recording so far; the first one ends it. With Idle and NoError the file
        /// is whole.
        std::function<void(RecorderState, RecorderError)> onState;
        std::function<void(std::chrono::milliseconds length)> onDuration;
    };

    explicit Recorder(Callbacks callbacks);
    ~Recorder();
    Recorder(const Recorder&) = delete;
    Recorder& operator=(const Recorder&) = delete;

    /// False while another recording goes on.
    bool start(RecorderParams params);
    void pause();
    void resume();
    /// Returns at once; the recording has ended when the state is Idle.
    void stop(RecorderError error = RecorderError::NoError);
    /// Stops, and returns when the file is closed.
    void finish();

    /// Takes the sound away, also while recording.
    void setMute(bool mute);
    bool mute() const;

    /// Whether it wants pictures.
    bool isActive() const;
    /// The recorder can't keep up: new pictures should be dropped before they cost more time.
    bool isBacklogged() const;
    /// The PC was too slow for many of the camera's pictures in this recording, or in the last one.
    bool stutters() const;
    /// A picture of a CameraStream, decoded and as the camera sent it; give both, it takes what it needs.
    void add(const std::shared_ptr<AVFrame>& frame, const VideoSourceInfo& source);
    void add(const std::shared_ptr<AVPacket>& sample, const VideoSourceInfo& source);

private:
    struct File;

    void run();
    std::unique_ptr<MicrophoneCapture> listen();
    void onSound(std::span<const std::byte> samples, const platform::AudioFormat& format);
    bool canOpenFile() const;
    void openFile(std::unique_lock<std::mutex>& lock);
    void checkPictures(int second);
    void checkDisk(std::unique_lock<std::mutex>& lock);
    void closeFile();

    bool hasMicrophone() const { return params_.device.name != AudioInputDeviceInfo::kNone; }
    std::optional<std::int64_t> place(std::int64_t time, std::int64_t sample, const VideoSourceInfo& source);
    std::int64_t timeOf(std::int64_t picture) const { return picture * 1000 / source_->fps; }
    void setState(RecorderState state);
    void end(RecorderError error);

    const Callbacks callbacks_;
    RecorderParams params_;

    mutable std::mutex mutex_;
    std::condition_variable changed_;
    RecorderState state_ = RecorderState::Idle;
    RecorderError error_ = RecorderError::NoError;
    bool mute_ = false;
    std::unique_ptr<File> file_;

    std::optional<VideoSourceInfo> source_;
    std::int64_t pictures_ = 0;    ///< How many fit into the recording until now.
    std::int64_t lastSample_ = 0;  ///< The number of the last picture among those that the camera sent.
    std::int64_t lost_ = 0;        ///< Pictures between those that came.
    std::int64_t duplicates_ = 0;
    int secondsWithoutPicture_ = 0;
    /// When the recording would have begun, had it never paused. Unknown until the first picture after the
    /// start or a pause, which follows the last one before as if nothing had been.
    std::optional<std::int64_t> begin_;

    std::optional<platform::AudioFormat> soundFormat_;
    std::int64_t samples_ = 0;  ///< Came from the microphone, recorded or not.
    std::int64_t soundBegin_ = std::numeric_limits<std::int64_t>::max();  ///< When the first one was heard.
    std::int64_t placedFrom_ = 0;  ///< After a hole, soundBegin_ is only known when so many samples came.
    std::vector<std::byte> silence_;
    std::ofstream rawSound_;

    std::thread thread_;  ///< Opens, watches and closes the recording.
};

}  // namespace media
