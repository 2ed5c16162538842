#pragma once

#include <chrono>
#include <memory>
#include <stop_token>
#include <string>

struct AVCodecContext;
struct AVFormatContext;
struct AVFrame;
struct AVPacket;
struct AVStream;

namespace media {

/// The decoded pictures of a video file, from its start again and again. Failures are logged.
class LoopingVideo {
public:
    /// Null when the file has no video that can be decoded. The path is UTF-8.
    [[nodiscard]] static std::unique_ptr<LoopingVideo> open(const std::string& path);
    ~LoopingVideo();
    LoopingVideo(const LoopingVideo&) = delete;
    LoopingVideo& operator=(const LoopingVideo&) = delete;

    /// Null when no more will come: the file is damaged or has no pictures, or a stop was requested.
    [[nodiscard]] std::shared_ptr<AVFrame> nextFrame(std::stop_token stop);

    [[nodiscard]] std::chrono::milliseconds timeOf(const AVFrame& frame) const;
    /// Never 0: where the frame doesn't say, the average rate does, or else it is 40 ms.
    [[nodiscard]] std::chrono::milliseconds durationOf(const AVFrame& frame) const;

private:
    LoopingVideo();
    bool openFile(const std::string& path);
    bool openDecoder();
    bool feedDecoder(std::stop_token stop);
    bool rewind();

    AVFormatContext* file_ = nullptr;
    AVCodecContext* decoder_ = nullptr;
    const AVStream* stream_ = nullptr;
    std::shared_ptr<AVPacket> packet_;
    int packetsInPass_ = 0;
    int packetsWithoutFrame_ = 0;
};

}  // namespace media
