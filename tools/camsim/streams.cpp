/*
 * Each of the two functions serves one connection from its request to its end: it answers whether
 * the stream can begin, then sends pictures or sound at the moments of a Pace. Both read the same
 * steady clock and ask frame_code::flashes about the moment of what they send, which keeps flash
 * and beep in step. Pictures go through shared memory, with only a short message on the link for
 * each, while samples travel in the message itself. A loop ends when the link stirs or fails, or
 * when the camera is no longer there under the plugging it began with.
 */
#include "camsim/streams.h"

#include <algorithm>
#include <cmath>
#include <numbers>
#include <thread>

#include <poll.h>

#include "camsim/frame_code.h"
#include "camsim/picture/lens.h"
#include "platform/devices/video_stream.h"
#include "platform/simulated/devices/camera_microphone.h"
#include "platform/simulated/devices/frame_memory.h"

using namespace platform::simulated;

namespace {

using frame_code::kSecond;

/// The machine's steady clock in 100 ns.
std::int64_t now() {
    return std::chrono::duration_cast<std::chrono::duration<std::int64_t, std::ratio<1, kSecond>>>(
               std::chrono::steady_clock::now().time_since_epoch())
        .count();
}

/// Waits for a moment; false when the other end hung up before.
bool waitUntil(std::int64_t moment, const Link& link) {
    // A moment that has passed gives a wait of zero, so a late sender still looks at the link once
    // before it goes on.
    const std::int64_t left = std::max<std::int64_t>(moment - now(), 0);
    // Units of 100 ns become seconds and nanoseconds: 25,000,000 is 2 s and 500,000,000 ns.
    const timespec time{.tv_sec = left / kSecond, .tv_nsec = left % kSecond * 100};
    pollfd end{.fd = link.descriptor(), .events = POLLIN};
    // Only a timeout returns 0. Bytes to read, a hang-up and an error of ppoll all count as the
    // end, so the other end must stay quiet while it receives.
    return ::ppoll(&end, 1, &time, nullptr) == 0;
}

/// Moments at an even pace that meet each full second, so that flash and beep begin together.
class Pace {
public:
    // Begins with the moment after the current one, so that the first wait isn't for something
    // already past.
    explicit Pace(int perSecond) : perSecond_(perSecond), next_(countAt(now()) + 1) {}

    std::int64_t index() const { return next_; }
    // Counts whole seconds apart from the rest, so the rounding never adds up and each full second
    // is met exactly. At 30 a second, index 31 is 10,000,000 + 333,333.
    std::int64_t time(std::int64_t index) const {
        return index / perSecond_ * kSecond + index % perSecond_ * kSecond / perSecond_;
    }
    /// The next moment; what can't be made in time is left out.
    void advance(std::int64_t mostLate) {
        // If the clock is further ahead than mostLate, the pace jumps to the current index. With
        // 0, a sender at 100 that finds the clock at 103 goes on with 103; with 100 it would still
        // make up for 101 and 102.
        ++next_;
        if (const std::int64_t current = countAt(now()); current - next_ > mostLate) next_ = current;
    }

private:
    // The reverse of time(), rounded down: at 30 a second, 333,333 still counts as 0 and 333,334
    // as 1.
    std::int64_t countAt(std::int64_t time) const {
        return time / kSecond * perSecond_ + time % kSecond * perSecond_ / kSecond;
    }

    int perSecond_;
    std::int64_t next_;
};

// The eyes are closed for the first 0.13 s of every 4.1 s, which is about four pictures at 30 a
// second.
bool blinks(std::int64_t time) {
    return time % (kSecond * 41 / 10) < kSecond * 13 / 100;
}

// Only the product of the sides counts as the limit, so the same size lying on its side fits too.
// The shared memory is made for this many bytes a slot.
constexpr PictureSize kLargest{2176, 3840};

// Also turns down an interval of zero or less, for which the caller has set the pace to 0; a Pace
// must not be made with that.
bool canSend(PictureSize size, int interval) {
    constexpr int kFastest = 100'000;  // 100 pictures a second
    return size.width >= 320 && size.height >= 320 && size.width % 16 == 0 && size.height % 2 == 0 &&
           size.width * size.height <= kLargest.width * kLargest.height && interval >= kFastest;
}

/// Until the other end hangs up, or the camera is pulled out.
void sendPictures(Camera& camera, Link& link, std::uint64_t plugging, int fps, const FrameMemory& memory) {
    std::optional<Lens> lens;
    Footage footage;
    Pace pace(fps);
    // Pictures are numbered by their moments, not by how many were sent, so a lost one leaves a
    // gap in the numbers.
    const std::int64_t first = pace.index();
    std::size_t slot = 0;
    for (; waitUntil(pace.time(pace.index()), link) && camera.isThere(plugging); pace.advance(0)) {
        // The slot stays the same after a lost picture, because slots are filled in a ring and the
        // next one to use is the one that was handed over longest ago.
        if (memory.taken(slot)) continue;  // The receiver is slow: this picture is lost.
        if (camera.obstacle("stream").silent) continue;
        // The lens is made for the first picture that is really taken, and again whenever the
        // footage changes in the middle of a stream.
        if (Footage wanted = camera.footage(); !lens || wanted != footage) {
            footage = std::move(wanted);
            lens.emplace(footage, fps);
        }
        const std::int64_t time = pace.time(pace.index());
        const auto number = static_cast<std::uint32_t>(pace.index() - first);
        View view = camera.view();
        view.eyesClosed = blinks(time) && !view.dark;
        const std::size_t bytes = lens->take(view, number, frame_code::flashes(time), memory.slot(slot));
        // Nothing was made, so the slot isn't marked and serves for the next picture.
        if (bytes == 0) continue;
        // Marked before the message leaves: the receiver may give the slot back as soon as it has
        // the message, and a later mark would undo that.
        memory.taken(slot) = 1;
        // The second time is the start of the next moment, so that pictures follow each other
        // without a gap in time.
        const Head frame{.call = Call::Frame,
                         .numbers = {static_cast<std::int32_t>(slot), static_cast<std::int32_t>(bytes)},
                         .times = {time, pace.time(pace.index() + 1)}};
        if (!link.send(frame)) return;
        slot = (slot + 1) % FrameMemory::kSlots;
    }
}

}  // namespace

void streamPictures(Camera& camera, Link& link, const Head& question) {
    using platform::VideoStreamStart;
    const PictureSize size{question.numbers[0], question.numbers[1]};
    const int interval = question.numbers[2];
    // Rounded, because intervals are cut to whole units: 333,333 gives 30.00003 and so 30.
    const int fps = interval > 0 ? static_cast<int>(std::lround(1e7 / interval)) : 0;
    const VideoStreamStart start =
        canSend(size, interval) ? camera.beginStream(question.plugging, size, fps) : VideoStreamStart::Error;
    Head answer{.call = Call::Stream, .result = static_cast<int>(start)};
    // No stream has begun here, so endStream must not be called.
    if (start != VideoStreamStart::Success) {
        link.send(answer);
        return;
    }
    // Room for the largest picture, since the size may change; what isn't used takes no memory.
    const auto memory = FrameMemory::create(static_cast<std::size_t>(kLargest.width) * kLargest.height);
    // The stream has already begun, so this failure is answered like the others but still runs on
    // to endStream below.
    if (!memory) answer.result = static_cast<int>(VideoStreamStart::Error);
    std::this_thread::sleep_for(camera.obstacle("stream").delay);
    // The memory's descriptor goes with the answer, so the receiver has it before the first frame
    // names a slot.
    if (link.send(answer, {}, memory ? memory->descriptor() : -1) && memory) {
        sendPictures(camera, link, question.plugging, fps, *memory);
    }
    camera.endStream();
    link.hangUp();  // Tells the receiver that the next program can stream, or that the camera is gone.
}

void streamSound(Camera& camera, Link& link, const Head& question) {
    constexpr int kPacketsPerSecond = 100;
    constexpr int kSamples = CameraMicrophone::kRate / kPacketsPerSecond;
    const int channels = question.numbers[0];
    // Remembered before the microphone is opened, so that a camera pulled out and plugged in again
    // ends this stream instead of carrying it on.
    const std::uint64_t plugging = camera.plugging();
    // The microphone is opened only for a number of channels that fits, so opened also tells
    // whether it has to be closed.
    const bool opened = channels >= 1 && channels <= 8 && camera.openMicrophone();
    if (!link.send({.call = Call::Microphone, .result = opened ? 0 : -1}) || !opened) {
        if (opened) camera.closeMicrophone();
        return;
    }
    std::vector<std::int16_t> samples(static_cast<std::size_t>(kSamples * channels));
    std::uint32_t noise = 1;
    Pace pace(kPacketsPerSecond);
    // A packet is sent when its last sample was heard.
    for (; waitUntil(pace.time(pace.index() + 1), link) && camera.isThere(plugging);
         pace.advance(kPacketsPerSecond)) {
        if (camera.obstacle("microphone").silent) continue;
        const std::int64_t time = pace.time(pace.index());
        for (int i = 0; i < kSamples; ++i) {
            // Unsigned overflow is meant here: it wraps and keeps the sequence of pseudo-random
            // numbers going.
            noise = noise * 1664525 + 1013904223;
            // The upper 16 bits become a level from -12 to just under 12, a faint noise that is
            // there without a beep too.
            double level = static_cast<double>(noise >> 16) / 65536 * 24 - 12;
            const double phase =
                2 * std::numbers::pi * 1000 * i / CameraMicrophone::kRate;  // 10 whole waves a packet
            // Each packet's wave starts at phase 0 and ends on a whole wave, so packets join
            // without a click. The packet's start decides for all of its samples.
            if (frame_code::flashes(time)) level += 12000 * std::sin(phase);
            // Channels lie interleaved, and each gets the same sample.
            std::fill_n(samples.begin() + i * channels, channels,
                        static_cast<std::int16_t>(std::lround(level)));
        }
        const Head packet{.call = Call::Samples, .times = {time, pace.time(pace.index() + 1)}};
        if (!link.send(packet, std::as_bytes(std::span(samples)))) break;
    }
    camera.closeMicrophone();
    link.hangUp();
}
