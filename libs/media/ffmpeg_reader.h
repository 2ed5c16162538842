#pragma once

#include <chrono>
#include <condition_variable>
#include <deque>
#include <memory>
#include <mutex>
#include <optional>
#include <string>
#include <thread>

#include <opencv2/core/mat.hpp>

#include "media/frame_util.h"

namespace media {

class LoopingVideo;

/// Plays a video file in a loop, to the clock of its caller. A thread of its own decodes and converts up to
/// 30 pictures ahead, so that asking for one costs nothing. One caller at a time.
class FFmpegReader {
public:
    using Time = std::chrono::milliseconds;

    enum class Pixels { I420, Rgba };
    struct Target {
        cv::Size size;
        FrameUtil::Fit fit = FrameUtil::Fit::CropAndScale;
        Pixels pixels = Pixels::I420;
    };

    FFmpegReader();
    ~FFmpegReader();

    /// Closes the file before. The path is UTF-8 and never a protocol. A failure is logged.
    [[nodiscard]] bool Open(const std::string& path, const Target& target);
    void Close();

    /// The picture for this moment; the first call after Open gets the video's first one. False when that
    /// picture isn't at hand: `picture` then is the nearest one, or stays as it was when there is none, and
    /// the video goes on from there with the next call.
    bool GetAVFrame(Time now, cv::Mat& picture);

private:
    struct Queued {
        Time key;  ///< Grows through all loops.
        Time step;
        cv::Mat picture;
    };

    void decode(std::stop_token stop, const Target& target);
    bool find(Time wanted, cv::Mat& picture);

    std::unique_ptr<LoopingVideo> video_;

    std::mutex queueLock_;  ///< Guards the next three.
    std::condition_variable_any room_;
    std::deque<Queued> queue_;
    std::optional<Time> keyMinusClock_;  ///< Fixed by the first picture that is handed out.

    std::jthread thread_;
};

}  // namespace media
