#pragma once

#include <QObject>
#include <memory>
#include <span>

#include "desktop/meeting/recorder/mixed_signal.h"

namespace Webcam {

class OpusFile;

/// Cuts a meeting's sound into slices, each an Opus file that gets its name "audio_media_N.opus" when it is
/// whole. The sound is encoded as it comes, so that five minutes of it needn't wait in memory, and the last
/// slice needn't be waited for. One thread at a time calls.
class SliceWriter : public QObject {
    Q_OBJECT

public:
    explicit SliceWriter(std::size_t sliceSamples = mixedSamplesIn(std::chrono::minutes(5)));
    ~SliceWriter() override;

    void start(const QString& meetingId, const QString& folder);
    void append(std::span<const float> samples);
    /// What there is since the last cut becomes the last slice.
    void finish();
    /// Deletes the slice that is being written; none is announced any more.
    void cancel();

signals:
    /// It comes in the object's thread: at once, or through its event loop when another thread appends.
    void oggSliceReady(const QString& meeting_id, const QString& slice_name, const QString& slice_path,
                       int slice_index, bool check_disk_space);

private:
    enum class Place { Within, Last };

    void complete(Place place);
    [[nodiscard]] QString nameOfSlice() const;

    const std::size_t sliceSamples_;
    QString meetingId_;
    QString folder_;
    std::unique_ptr<OpusFile> slice_;  ///< Null until its first sample comes.
    std::size_t writtenSamples_ = 0;   ///< Into this slice.
    int slice_index_ = 0;
};

}  // namespace Webcam
