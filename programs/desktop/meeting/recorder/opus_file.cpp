#include "desktop/meeting/recorder/opus_file.h"

#include <QDir>
#include <QFile>
#include <QFileInfo>
#include <algorithm>

#include "desktop/common/log.h"
#include "desktop/meeting/recorder/audio_encoder_ffmpeg.h"
#include "desktop/meeting/recorder/mixed_signal.h"

namespace Webcam {
namespace {

using Outcome = OpusFileResult::Outcome;

constexpr std::size_t kPieceFrames = 1024;

OpusFileResult encode(const QString& path, std::span<const float> samples, const std::stop_token& stop) {
    AudioEncoderFFmpeg encoder;
    if (!encoder.StartEncoding(path, AudioEncoderFFmpeg::Format::Opus, kMeetingFileRate, 1, kMixedRate, 1))
        return {.outcome = Outcome::StartFailed};
    while (!samples.empty() && !encoder.HasWriteError()) {
        if (stop.stop_requested()) return {.outcome = Outcome::Stopped};
        const std::size_t frames = std::min(samples.size(), kPieceFrames);
        encoder.WriteSamples(samples.data(), frames);
        samples = samples.subspan(frames);
    }
    encoder.StopEncoding();
    return {.outcome = encoder.HasWriteError() ? Outcome::WriteFailed : Outcome::Written,
            .bytes = encoder.BytesWritten()};
}

}  // namespace

OpusFileResult writeOpusFile(const QString& path, std::span<const float> samples,
                             const std::stop_token& stop) {
    const QFileInfo whole(path);
    const QFileInfo unfinished(whole.dir(), "unfinished_" + whole.fileName());
    OpusFileResult result = encode(unfinished.filePath(), samples, stop);
    if (result.outcome == Outcome::Written) {
        std::error_code error;
        std::filesystem::rename(unfinished.filesystemFilePath(), whole.filesystemFilePath(), error);
        if (error) result.outcome = Outcome::WriteFailed;
    }
    if (result.outcome != Outcome::Written) QFile::remove(unfinished.filePath());
    return result;
}

bool EncodePcm48kMonoToOpusAtPath(const QString& path, std::span<const float> pcm) {
    if (path.isEmpty() || pcm.empty()) {
        LOG_W() << "EncodePcm48kMonoToOpusAtPath: empty path or pcm";
        return false;
    }
    const QString slashed = QString(path).replace('\\', '/');
    const Outcome outcome = writeOpusFile(slashed, pcm).outcome;
    if (outcome == Outcome::Written) return true;
    LOG_E() << "EncodePcm48kMonoToOpusAtPath: "
            << (outcome == Outcome::StartFailed ? "StartEncoding failed: " : "write error: ") << slashed;
    return false;
}

}  // namespace Webcam
