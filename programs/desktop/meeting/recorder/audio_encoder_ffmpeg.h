#pragma once

#include <QString>
#include <atomic>
#include <cstdint>
#include <memory>

struct AVPacket;
struct AVRational;

namespace Webcam {

/// Writes interleaved floats as one compressed sound file. One thread at a time drives it; any may ask the
/// three questions at the end.
class AudioEncoderFFmpeg {
public:
    /// It chooses the codec; the container follows the file's extension, and there is none for WAV and FLAC.
    enum class Format { Auto, Wav, Mp3, Aac, Opus, Flac, Ogg };

    AudioEncoderFFmpeg();
    /// Finishes a running file.
    ~AudioEncoderFFmpeg();

    /// An input rate or channel count of 0 or less stands for the output's.
    [[nodiscard]] bool StartEncoding(const QString& path, Format format, int outputSampleRate,
                                     int outputChannels, int inputSampleRate, int inputChannels);
    /// Each whole second goes to the system at once, so that it plays even if the program is killed.
    void WriteSamples(const float* samples, std::size_t frameCount);
    void StopEncoding();

    [[nodiscard]] bool IsEncoding() const { return encoding_; }
    /// Some sound, or the file's end, was lost. It holds until the next successful start.
    [[nodiscard]] bool HasWriteError() const { return writeError_; }
    /// Counts the encoded packets, not the file's own structure. It holds until the next start.
    [[nodiscard]] std::uint64_t BytesWritten() const { return bytesWritten_; }

    [[nodiscard]] static Format DetectFormatFromExtension(const QString& path);

private:
    struct File;

    void writePacket(const std::shared_ptr<AVPacket>& packet, AVRational timeBase);
    void check(bool succeeded);

    std::unique_ptr<File> file_;
    std::atomic<bool> encoding_ = false;
    std::atomic<bool> writeError_ = false;
    std::atomic<std::uint64_t> bytesWritten_ = 0;
};

}  // namespace Webcam
