/*
 * Carries a camera's pictures and sound to a host, which has to ask for data before any can be
 * sent. Pictures arrive by a callback of the camera's stream and are cut into payloads; what the
 * host hasn't asked for yet waits in picture_ until a later flush(). Sound has a thread of its
 * own, which reads the microphone and hands on packets as they are wanted.
 */
#include "camsim/usb/senders.h"

#include <linux/usb/video.h>

#include "camsim/usb/descriptors.h"
#include "platform/simulated/devices/camera_microphone.h"
#include "platform/simulated/devices/simulated_video.h"
#include "platform/system/thread_name.h"

namespace usb {

using namespace platform::simulated;

bool PictureSender::start(const platform::VideoInputEntry& camera, platform::VideoStreamConfig mode) {
    stream_ = createCameraStream(camera);
    return stream_->configure(mode, [this](auto picture, auto, auto) { take(picture); }, {}) &&
           stream_->connect() && stream_->start() == platform::VideoStreamStart::Success;
}

/// A host that is slow misses whole pictures.
void PictureSender::take(std::span<const std::byte> picture) {
    // Replaces the picture only when the last one has gone out completely. The lock ends with this
    // if, which it must, since flush() takes the same mutex.
    if (const std::lock_guard lock(mutex_); sent_ == picture_.size()) {
        const auto* begin = reinterpret_cast<const std::uint8_t*>(picture.data());
        picture_.assign(begin, begin + picture.size());
        sent_ = 0;
        oddPicture_ = !oddPicture_;
    }
    flush();
}

void PictureSender::flush() {
    constexpr std::size_t kHeader = 2;
    const std::lock_guard lock(mutex_);
    while (sent_ < picture_.size()) {
        // A piece holds up to 16,382 bytes beside its header, so a picture of 40,000 goes out as
        // 16,382, 16,382 and 7,236.
        const std::size_t size = std::min(picture_.size() - sent_, kPayload - kHeader);
        const bool last = sent_ + size == picture_.size();
        Bytes payload(kHeader + size);
        payload[0] = kHeader;
        // The FID bit is the same in all pieces of a picture and flips with the next, which shows
        // the host where one begins.
        payload[1] = UVC_STREAM_EOH | (oddPicture_ ? UVC_STREAM_FID : 0) | (last ? UVC_STREAM_EOF : 0);
        std::memcpy(&payload[kHeader], &picture_[sent_], size);
        // sent_ hasn't moved yet, so the next flush() makes this same piece again.
        if (!link_.send(kPictureEndpoint, payload)) return;
        sent_ += size;
    }
}

std::jthread sendSound(UsbIpLink& link, const std::string& serial) {
    return std::jthread([&link, serial](const std::stop_token& stop) {
        platform::nameThisThread("usb sound");
        constexpr int kWaitMilliseconds = 20;
        // Half a second of sound. When that much is waiting, newly read samples are dropped.
        constexpr std::size_t kMostUnsent = 500 * kSoundPacket;
        const auto microphone = CameraMicrophone::open(serial, 1);
        Bytes unsent;
        while (microphone && !stop.stop_requested()) {
            std::vector<std::int16_t> samples;
            std::int64_t time = 0;
            if (microphone->read(samples, time, kWaitMilliseconds) == CameraMicrophone::Read::Gone) return;
            const auto* begin = reinterpret_cast<const std::uint8_t*>(samples.data());
            if (unsent.size() < kMostUnsent) unsent.insert(unsent.end(), begin, begin + samples.size() * 2);
            for (;;) {
                // Sends just the amount asked for or nothing: a request for 960 bytes waits until
                // 960 have been read.
                const std::size_t size = link.wantedPackets(kSoundEndpoint) * kSoundPacket;
                if (size == 0 || size > unsent.size()) break;
                link.send(kSoundEndpoint, std::span(unsent).first(size));
                unsent.erase(unsent.begin(), unsent.begin() + static_cast<std::ptrdiff_t>(size));
            }
        }
    });
}

}  // namespace usb
