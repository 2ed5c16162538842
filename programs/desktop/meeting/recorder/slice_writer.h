#pragma once

#include <QObject>
#include <QThreadPool>
#include <span>
#include <stop_token>
#include <vector>

#include "desktop/meeting/recorder/mixed_signal.h"

namespace Webcam {

/// Cuts a meeting's sound into slices and writes each as an Opus file, on a pool of threads. A file gets its
/// name "audio_media_N.opus" only when it is whole. One thread at a time calls, but any may wait.
class SliceWriter : public QObject {
    Q_OBJECT

public:
    explicit SliceWriter(std::size_t sliceSamples = mixedSamplesIn(std::chrono::minutes(5)));

    void start(const QString& meetingId, const QString& folder);
    /// A full slice is handed to the pool without being copied.
    void append(std::span<const float> samples);
    /// Hands what is left, if anything, to the pool as the last slice.
    void finish();
    /// Breaks off the slices that are being written and deletes them; none is announced any more.
    void cancel();
    void waitUntilWritten();

signals:
    /// It comes through the event loop of the object's thread.
    void oggSliceReady(const QString& meeting_id, const QString& slice_name, const QString& slice_path,
                       int slice_index, bool check_disk_space);

private:
    struct Slice;
    enum class Place { Within, Last };

    void cut(Place place);
    void write(const Slice& slice);

    const std::size_t sliceSamples_;
    QString meetingId_;
    QString folder_;
    std::stop_source cancelled_;  ///< Each recording has its own.
    std::vector<float> slice_buffer_;
    int slice_index_ = 0;
    QThreadPool slice_pool_;  ///< Last, so that its tasks end before the other members do.
};

}  // namespace Webcam
