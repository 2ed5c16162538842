#pragma once

#include <QString>
#include <span>

#include "desktop/meeting/recorder/audio_encoder_ffmpeg.h"

namespace Webcam {

/// A piece of a meeting's sound as an Opus file. It is written beside its place, with "unfinished_" before
/// its name, and renamed when it is whole: whatever happens, no broken file has the name asked for.
class OpusFile {
public:
    enum class Outcome { Written, StartFailed, WriteFailed };

    explicit OpusFile(const QString& path);
    /// Deletes a file that wasn't finished.
    ~OpusFile();

    void write(std::span<const float> samples);
    /// Ends the file; it takes no more samples.
    [[nodiscard]] Outcome finish();
    /// Counts the encoded packets, not the file's own structure.
    [[nodiscard]] std::uint64_t BytesWritten() const { return encoder_.BytesWritten(); }

private:
    const QString path_;
    const QString unfinishedPath_;
    AudioEncoderFFmpeg encoder_;
    bool started_ = false;
};

/// Writes the clip of a mark as such a file; the log tells why it failed.
[[nodiscard]] bool EncodePcm48kMonoToOpusAtPath(const QString& path, std::span<const float> pcm);

}  // namespace Webcam
