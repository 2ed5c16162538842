#pragma once

#include <chrono>
#include <memory>
#include <optional>
#include <string>

#include "service/overlay/layers/orientation.h"

struct AVCodecContext;
struct AVFormatContext;
struct AVFrame;
struct AVPacket;
struct AVStream;

namespace korva::vcam {

/// The first video stream of a file, packet by packet. Images and animations are such streams too. It logs
/// nothing; a number that it returns is FFmpeg's, negative for a failure.
class PictureDecoder {
public:
    enum class Kind {
        Video,
        Image,  ///< Durations are the file's own, also those of 0.
    };

    PictureDecoder();
    ~PictureDecoder();
    PictureDecoder(const PictureDecoder&) = delete;
    PictureDecoder& operator=(const PictureDecoder&) = delete;

    /// The name of the step that failed, or nothing. The path is UTF-8 and never a protocol or a pattern.
    [[nodiscard]] std::optional<std::string> open(const std::string& path, Kind kind);

    /// Reads one packet and hands it to the decoder; one that is damaged is passed over. AVERROR_EOF at the
    /// file's end.
    [[nodiscard]] int readPacket();
    /// Null when the decoder needs another packet first.
    [[nodiscard]] std::shared_ptr<AVFrame> takePicture();
    /// Goes back to the start. What the decoder still holds is lost.
    [[nodiscard]] int rewind();

    [[nodiscard]] Orientation orientationOf(const AVFrame& picture) const;
    /// Nothing for a picture without a time.
    [[nodiscard]] std::optional<std::chrono::milliseconds> timeOf(const AVFrame& picture) const;
    [[nodiscard]] std::chrono::milliseconds durationOf(const AVFrame& picture) const;
    /// By the average frame rate; 33 ms where there is none.
    [[nodiscard]] std::chrono::milliseconds frameDuration() const;

private:
    int openFile(const std::string& path, Kind kind);
    std::optional<std::string> openDecoder();

    AVFormatContext* file_ = nullptr;
    AVCodecContext* decoder_ = nullptr;
    const AVStream* stream_ = nullptr;
    std::shared_ptr<AVPacket> packet_;
};

}  // namespace korva::vcam
