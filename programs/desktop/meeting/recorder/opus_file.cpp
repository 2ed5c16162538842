/*
 * Encodes mono float samples into an Opus file under a temporary name and renames it on success.
 * The constructor starts the encoder, write() feeds it, and finish() stops it and renames the
 * file. EncodePcm48kMonoToOpusAtPath() runs this whole sequence for one buffer.
 */
#include "desktop/meeting/recorder/opus_file.h"

#include <QDir>
#include <QFile>
#include <QFileInfo>
#include <algorithm>

#include "desktop/common/log.h"
#include "desktop/meeting/recorder/mixed_signal.h"

namespace Webcam {
namespace {

constexpr std::size_t kPieceFrames = 1024;

// Stays in the same folder, so that the rename needn't cross volumes: "a/b.opus" gives
// "a/unfinished_b.opus".
QString besideIt(const QString& path) {
    const QFileInfo whole(path);
    return whole.dir().filePath("unfinished_" + whole.fileName());
}

}  // namespace

OpusFile::OpusFile(const QString& path) : path_(path), unfinishedPath_(besideIt(path)) {
    // A failed start is only remembered here; finish() reports it.
    started_ = encoder_.StartEncoding(unfinishedPath_, AudioEncoderFFmpeg::Format::Opus, kMeetingFileRate, 1,
                                      kMixedRate, 1);
}

OpusFile::~OpusFile() {
    encoder_.StopEncoding();
    // After a successful finish() the file no longer has this name, so nothing is deleted.
    QFile::remove(unfinishedPath_);
}

void OpusFile::write(std::span<const float> samples) {
    // 2500 samples go in as 1024, 1024 and 452. A write error drops the rest, and finish() reports
    // it.
    while (!samples.empty() && !encoder_.HasWriteError()) {
        const std::size_t frames = std::min(samples.size(), kPieceFrames);
        encoder_.WriteSamples(samples.data(), frames);
        samples = samples.subspan(frames);
    }
}

OpusFile::Outcome OpusFile::finish() {
    if (!started_) return Outcome::StartFailed;
    encoder_.StopEncoding();
    if (encoder_.HasWriteError()) return Outcome::WriteFailed;
    std::error_code error;
    // Replaces a file that already has the final name.
    std::filesystem::rename(QFileInfo(unfinishedPath_).filesystemFilePath(),
                            QFileInfo(path_).filesystemFilePath(), error);
    return error ? Outcome::WriteFailed : Outcome::Written;
}

bool EncodePcm48kMonoToOpusAtPath(const QString& path, std::span<const float> pcm) {
    if (path.isEmpty() || pcm.empty()) {
        LOG_W() << "EncodePcm48kMonoToOpusAtPath: empty path or pcm";
        return false;
    }
    const QString slashed = QString(path).replace('\\', '/');
    OpusFile file(slashed);
    file.write(pcm);
    const OpusFile::Outcome outcome = file.finish();
    if (outcome == OpusFile::Outcome::Written) return true;
    LOG_E() << "EncodePcm48kMonoToOpusAtPath: "
            << (outcome == OpusFile::Outcome::StartFailed ? "StartEncoding failed: " : "write error: ")
            << slashed;
    return false;
}

}  // namespace Webcam
