/*
 * Cuts incoming sound into numbered Opus files and announces each finished one by a signal.
 * append() opens a file when samples come and completes it at the limit; finish() completes a
 * shorter rest, and cancel() abandons it. start() sets the folder and must come before the first
 * append().
 */
#include "desktop/meeting/recorder/slice_writer.h"

#include <QCoreApplication>
#include <algorithm>
#include <utility>

#include "desktop/common/log.h"
#include "desktop/meeting/recorder/opus_file.h"

namespace Webcam {

// The size must be above zero, or append() would never get out of its loop.
SliceWriter::SliceWriter(std::size_t sliceSamples) : sliceSamples_(sliceSamples) {}

SliceWriter::~SliceWriter() = default;

// Leaves an open slice alone, so finish() or cancel() has to end the previous meeting first.
void SliceWriter::start(const QString& meetingId, const QString& folder) {
    meetingId_ = meetingId;
    folder_ = folder;
    slice_index_ = 0;
}

void SliceWriter::append(std::span<const float> samples) {
    while (!samples.empty()) {
        if (!slice_) slice_ = std::make_unique<OpusFile>(folder_ + "/" + nameOfSlice());
        // With 100 samples missing from the slice, a run of 480 gives it 100, and the other 380
        // open the next one.
        const auto fitting = samples.first(std::min(samples.size(), sliceSamples_ - writtenSamples_));
        slice_->write(fitting);
        writtenSamples_ += fitting.size();
        samples = samples.subspan(fitting.size());
        if (writtenSamples_ == sliceSamples_) complete(Place::Within);
    }
}

void SliceWriter::finish() {
    if (slice_) complete(Place::Last);
}

void SliceWriter::cancel() {
    slice_.reset();
    writtenSamples_ = 0;
    QCoreApplication::removePostedEvents(this);  // Announcements of slices that became whole just before.
}

/// A slice that failed leaves a gap in the numbers.
void SliceWriter::complete(Place place) {
    // Taken before slice_index_ moves on, because the name is made from it.
    const QString name = nameOfSlice();
    const QString path = folder_ + "/" + name;
    const int index = slice_index_++;
    const OpusFile::Outcome outcome = slice_->finish();
    const std::string described =
        qelog::StringPrintf(", input_samples=%zu, output_frames=%zu, input_sr=%d, output_sr=%d, bytes=%llu",
                            writtenSamples_, writtenSamples_ * kMeetingFileRate / kMixedRate, kMixedRate,
                            kMeetingFileRate, static_cast<unsigned long long>(slice_->BytesWritten()));
    slice_.reset();
    writtenSamples_ = 0;
    if (outcome != OpusFile::Outcome::Written) {
        LOG_W() << (place == Place::Last ? "Final slice" : "Slice")
                << " file not found after encoding: " << path;
        return;
    }
    LOG_I() << "Slice encoding completed: file=" << path << described;
    // The values are captured as copies, so a later start() can't change an announcement that is
    // still queued.
    QMetaObject::invokeMethod(this, [this, meetingId = meetingId_, name, path, index, place] {
        emit oggSliceReady(meetingId, name, path, index, place == Place::Within);
    });
}

QString SliceWriter::nameOfSlice() const {
    return QString("audio_media_%1.opus").arg(slice_index_);
}

}  // namespace Webcam

#include "moc_slice_writer.cpp"
