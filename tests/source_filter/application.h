/*
 * Connects the installed virtual camera to a capture graph and reduces what arrives to records
 * that a test can poll. run() chooses a format, connects and starts the filter; from then on the
 * graph hands its samples to note(), which examines the bytes and appends a record under lock_.
 * Tests read copies through samples() or wait in seesLivePicture(). The atomics end and stall pass
 * between test and callback without that lock.
 */
#pragma once

#include <algorithm>
#include <atomic>
#include <mutex>
#include <vector>

#include "camsim/frame_code.h"
#include "platform/filter/capture_graph.h"
#include "support/eventually.h"

inline constexpr platform::Guid kVirtualCameraClass =
    platform::guid("{B6FB98A8-05A4-49DC-99E4-11905FD7E26F}");

/// A video application that holds the installed virtual camera, and notes what it gets.
class Application {
public:
    struct Sample {
        std::size_t size = 0;
        bool black = false;
        int blackRows = 0;                    ///< Above the picture.
        std::optional<std::uint32_t> number;  ///< That of a simulated camera's frame.
        bool flash = false;
        std::optional<platform::filter::MediaSample::Times> times;
        std::chrono::steady_clock::time_point arrival;
    };

    Application()
        : graph_(platform::filter::CaptureGraph::create(
              kVirtualCameraClass, {.onSample = [this](const auto& sample) { note(sample); },
                                    .onEnd = [this](auto reason) { end = reason; }})) {}

    platform::filter::CaptureGraph& graph() { return *graph_; }
    platform::filter::IPin& pin() { return *graph_->pin().get(); }
    auto formats() { return graph_->filter().as<platform::filter::IAMStreamConfig>(); }

    // Starts from the current format and replaces just size and frame time, so the other fields
    // stay as the filter gave them. Times are in units of 100 ns: 333333 is 30 frames a second.
    platform::filter::MediaType type(int width, int height, std::int64_t frameTime = 333333) {
        platform::filter::MediaType type;
        formats()->GetFormat(&type);
        auto header = *type.videoInfo();
        header.bitmap.biWidth = width;
        header.bitmap.biHeight = height;
        header.AvgTimePerFrame = frameTime;
        type.setVideoInfo(header);
        return type;
    }

    /// Forgets the samples of the run before.
    bool run(int width, int height, std::int64_t frameTime = 333333) {
        // The filter has to be stopped here: it refuses a new format otherwise, and size_ and
        // samples_ change without the lock.
        const auto wanted = type(width, height, frameTime);
        if (formats()->SetFormat(&wanted) != 0 || graph_->connect() != 0) return false;
        size_ = {width, height};
        samples_.clear();
        return graph_->filter()->Run() == 0;
    }

    std::vector<Sample> samples() {
        const std::lock_guard lock(lock_);
        return samples_;
    }
    /// Waits for two different frames of the camera, from now on.
    bool seesLivePicture() {
        // Records are appended during a run, so this index stays valid. Neighbours must both carry
        // a number; a black sample between two frames makes no pair.
        const std::size_t before = samples().size();
        return eventually([&] {
            const auto all = samples();
            const auto differ = [](const Sample& a, const Sample& b) {
                return a.number && b.number && a.number != b.number;
            };
            return std::adjacent_find(all.begin() + before, all.end(), differ) != all.end();
        });
    }

    // Stays 0 until the graph reports an end; run() doesn't reset it.
    std::atomic<platform::filter::HResult> end = 0;  ///< Why the stream has ended.
    std::atomic<std::chrono::milliseconds> stall{};  ///< The next sample is kept this long.

private:
    void note(const platform::filter::MediaSample& sample) {
        const auto* bytes = reinterpret_cast<const std::uint8_t*>(sample.buffer.data());
        // For bars of 329 rows at width 540, the first differing byte lies in row 329, and
        // dividing its offset by 1080 gives 329. A wholly black sample gives its full height.
        const std::size_t size = sample.buffer.size();
        // Each pair of bytes is like the one before.
        const auto picture = std::mismatch(bytes + 2, bytes + size, bytes).first;
        const bool startsBlack = bytes[0] == 0 && bytes[1] == 0x80;
        const auto code = frame_code::read(bytes, size_.width * 2, size_.width, size_.height, 2);
        const Sample noted{
            .size = size,
            .black = startsBlack && picture == bytes + size,
            .blackRows = startsBlack ? static_cast<int>((picture - bytes) / (size_.width * 2)) : 0,
            .number = code ? std::optional(code->number) : std::nullopt,
            .flash = code && code->flash,
            .times = sample.times,
            .arrival = std::chrono::steady_clock::now()};
        // The exchange makes a stall count once. Sleeping before the lock is taken keeps samples()
        // usable meanwhile.
        std::this_thread::sleep_for(stall.exchange({}));
        const std::lock_guard lock(lock_);
        samples_.push_back(noted);
    }

    platform::filter::Size size_;
    std::mutex lock_;
    std::vector<Sample> samples_;
    // Declared last, so that it is destroyed first: its callbacks use the fields above.
    std::unique_ptr<platform::filter::CaptureGraph> graph_;
};
