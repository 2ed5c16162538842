#pragma once

#include <cstdint>
#include <filesystem>
#include <memory>
#include <string>

extern "C" {
#include <libavutil/rational.h>
}

#include "media/result.h"

struct AVCodecContext;
struct AVCodecParameters;
struct AVFormatContext;
struct AVPacket;

namespace hwcodec {

struct Container;
class Mp4Fragments;

/// Writes encoded packets into a file: MP4, AVI, Ogg, Opus or MP3. Open, add the streams, write the header,
/// then packets, then Close. The file exists from the header on. One thread at a time uses it.
///
/// It keeps room on the disk for the index at the file's end: when the disk fills up, packets are refused,
/// and after Close the file plays as far as it goes. An MP4 plays without Close too, but for its last
/// seconds.
class Muxer {
public:
    Muxer();
    /// Closes the file as it is, without its end.
    ~Muxer();
    Muxer(const Muxer&) = delete;
    Muxer& operator=(const Muxer&) = delete;

    /// The container follows from the format word ("mp4", "avi", "ogg", "opus", "mp3"), else from the file's
    /// extension. The path is in UTF-8.
    int Open(const std::string& path, const std::string& format = {});
    /// Returns the stream's index, or an error.
    int AddStream(const AVCodecContext* encoder);
    /// The same for packets that are written as they came; their times are in `timeBase`.
    int AddPassthroughStream(const AVCodecParameters* parameters, AVRational timeBase);
    int WriteHeader();
    /// Writes a packet whose times are in `timeBase`, and empties it.
    int WritePacket(AVPacket* packet, AVRational timeBase);
    /// Hands what the container has written so far to the system, where it outlives the process.
    int Flush();
    /// Ends the file. An error also when something that was written before didn't reach the disk.
    int Close();

private:
    void Free();
    [[nodiscard]] bool makeRoom(std::uint64_t bytes);

    AVFormatContext* context_ = nullptr;
    const Container* container_ = nullptr;
    std::unique_ptr<Mp4Fragments> fragments_;  ///< Of an MP4.
    bool headerWritten_ = false;
    std::filesystem::path file_;
    std::uint64_t roomNeeded_ = 0;  ///< The most that the file takes if it ends now.
    std::uint64_t roomReserved_ = 0;
};

}  // namespace hwcodec
