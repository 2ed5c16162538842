/*
 * Lets FFmpeg open a file as MP3 and estimate its duration, which is rounded to milliseconds.
 */
#include "media/sound_length.h"

extern "C" {
#include <libavformat/avformat.h>
}

namespace media {

std::optional<std::chrono::milliseconds> soundLength(const std::filesystem::path& file) {
    // With the prefix, a colon in the path isn't taken for a protocol.
    const std::u8string address = u8"file:" + file.u8string();
    AVFormatContext* format = nullptr;
    if (avformat_open_input(&format, reinterpret_cast<const char*>(address.c_str()),
                            av_find_input_format("mp3"), nullptr) < 0)
        return std::nullopt;
    const bool plays = avformat_find_stream_info(format, nullptr) >= 0 && format->duration > 0;
    // FFmpeg counts in microseconds here; read before closing frees the context.
    const std::chrono::microseconds length(format->duration);
    avformat_close_input(&format);
    if (!plays) return std::nullopt;
    return std::chrono::round<std::chrono::milliseconds>(length);
}

}  // namespace media
