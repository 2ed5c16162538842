#include "desktop/meeting/recorder/slice_writer.h"

#include <algorithm>
#include <utility>

#include "desktop/common/log.h"
#include "desktop/meeting/recorder/opus_file.h"

namespace Webcam {
namespace {

constexpr int kMostEncodingThreads = 4;

/// The lengths and rates of a slice, for the log.
std::string describe(std::size_t samples) {
    return qelog::StringPrintf(", input_samples=%zu, output_frames=%zu, input_sr=%d, output_sr=%d", samples,
                               samples * kMeetingFileRate / kMixedRate, kMixedRate, kMeetingFileRate);
}

/// True when the file is whole; otherwise there is none.
bool EncodeSlice(std::span<const float> samples, const QString& path, const std::stop_token& stop) {
    QElapsedTimer time;
    time.start();
    LOG_I() << "[Slice Thread] Starting slice encoding: file=" << path << describe(samples.size());
    const auto [outcome, bytes] = writeOpusFile(path, samples, stop);
    if (outcome == OpusFileResult::Outcome::StartFailed)
        LOG_E() << "[Slice Thread] Failed to start slice encoding: " << path
                << ", wall_ms=" << time.elapsed();
    if (outcome != OpusFileResult::Outcome::Written) return false;
    LOG_I() << "[Slice Thread] Slice encoding completed: file=" << path << ", input_frames=" << samples.size()
            << ", output_frames=" << samples.size() * kMeetingFileRate / kMixedRate << ", bytes=" << bytes
            << ", wall_ms=" << time.elapsed();
    return true;
}

}  // namespace

/// It has copies of all that it needs, since the next recording may have begun when it is written.
struct SliceWriter::Slice {
    std::vector<float> samples;
    int index = 0;
    bool isLast = false;
    QString meetingId;
    QString folder;
    std::stop_token cancelled;
};

SliceWriter::SliceWriter(std::size_t sliceSamples) : sliceSamples_(sliceSamples) {
    slice_pool_.setObjectName("meeting slices");
    slice_pool_.setMaxThreadCount(kMostEncodingThreads);
}

void SliceWriter::start(const QString& meetingId, const QString& folder) {
    meetingId_ = meetingId;
    folder_ = folder;
    cancelled_ = {};
    slice_buffer_.clear();
    slice_index_ = 0;
}

void SliceWriter::append(std::span<const float> samples) {
    while (!samples.empty()) {
        slice_buffer_.reserve(sliceSamples_);
        const auto fitting = samples.first(std::min(samples.size(), sliceSamples_ - slice_buffer_.size()));
        slice_buffer_.insert(slice_buffer_.end(), fitting.begin(), fitting.end());
        samples = samples.subspan(fitting.size());
        if (slice_buffer_.size() < sliceSamples_) return;
        LOG_I() << "Starting slice encoding: index=" << slice_index_ << describe(sliceSamples_);
        cut(Place::Within);
    }
}

void SliceWriter::finish() {
    if (!slice_buffer_.empty()) cut(Place::Last);
}

void SliceWriter::cancel() {
    cancelled_.request_stop();
    slice_buffer_ = std::vector<float>();
    waitUntilWritten();
}

void SliceWriter::waitUntilWritten() {
    slice_pool_.waitForDone();
}

void SliceWriter::cut(Place place) {
    // The pool copies its tasks, which mustn't copy the samples.
    const auto slice = std::make_shared<const Slice>(Slice{.samples = std::exchange(slice_buffer_, {}),
                                                           .index = slice_index_++,
                                                           .isLast = place == Place::Last,
                                                           .meetingId = meetingId_,
                                                           .folder = folder_,
                                                           .cancelled = cancelled_.get_token()});
    slice_pool_.start([this, slice] { write(*slice); });
}

void SliceWriter::write(const Slice& slice) {
    const QString name = QString("audio_media_%1.opus").arg(slice.index);
    const QString path = slice.folder + "/" + name;
    if (!EncodeSlice(slice.samples, path, slice.cancelled)) {
        if (!slice.cancelled.stop_requested())
            LOG_W() << (slice.isLast ? "Final slice" : "Slice") << " file not found after encoding: " << path;
        return;
    }
    // A cancel may come while this waits in the event loop.
    const auto announce = [this, name, path, meetingId = slice.meetingId, index = slice.index,
                           isLast = slice.isLast, cancelled = slice.cancelled] {
        if (!cancelled.stop_requested()) emit oggSliceReady(meetingId, name, path, index, !isLast);
    };
    QMetaObject::invokeMethod(this, announce, Qt::QueuedConnection);
    if (slice.isLast) LOG_I() << "Final slice encoded and recorded: " << path;
}

}  // namespace Webcam

#include "moc_slice_writer.cpp"
