#pragma once

#include <cstdint>
#include <filesystem>
#include <fstream>
#include <limits>
#include <memory>
#include <vector>

struct AVFormatContext;
struct AVPacket;

namespace hwcodec {

/// An MP4 file that plays while it grows, also after a crash or a power failure: every two seconds it gets a
/// fragment with an index of its own. Its end makes a plain file of it, in place: one index of everything
/// is appended, and all that came before it counts as media data.
///
/// Errors are FFmpeg's, below 0.
class Mp4Fragments {
public:
    ~Mp4Fragments();

    /// Writes the header of `file`, which has its streams and is open at `path`.
    int begin(AVFormatContext& file, const std::filesystem::path& path);
    /// The packet's times are those of its stream. Empties it.
    int write(AVPacket& packet);
    int end();

private:
    int openIndex();
    int endFragment();
    int addToIndex();
    int appendIndex();
    int writeIndex(const std::uint8_t* data, int size);
    std::uint32_t sizeOfBox(std::int64_t position);

    AVFormatContext* file_ = nullptr;
    std::filesystem::path path_;
    std::ifstream written_;
    std::vector<std::shared_ptr<AVPacket>> packets_;  ///< Of the current fragment.
    std::int64_t time_ = 0;                           ///< When it began, in microseconds.
    std::int64_t position_ = 0;                       ///< Where it will begin in the file.

    /// A plain file of the same packets, of which only the index is kept.
    AVFormatContext* index_ = nullptr;
    std::int64_t indexPosition_ = 0;
    std::int64_t indexBegin_ = std::numeric_limits<std::int64_t>::max();
};

}  // namespace hwcodec
