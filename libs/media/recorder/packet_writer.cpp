/*
 * Passes packets through a queue to one thread, which alone writes them to the muxer. Call begin
 * before write, as the queue doesn't exist earlier; finish ends the thread before it closes the
 * file. The first refused packet sets failed_, and later ones are dropped.
 */
#include "media/recorder/packet_writer.h"

extern "C" {
#include <libavcodec/packet.h>
}

#include "foundation/log.h"

namespace media {

bool PacketWriter::begin() {
    if (muxer_.WriteHeader() != hwcodec::result::kOk) return false;
    thread_.emplace("record writer", [this](const Item& item) { writeNow(item); });
    return true;
}

void PacketWriter::write(std::shared_ptr<AVPacket> packet, AVRational timeBase) {
    if (!failed_) thread_->post({std::move(packet), timeBase});
}

void PacketWriter::writeNow(const Item& item) {
    // Passes over what was queued before the failure, which also keeps onFailed_ to one call.
    if (failed_) return;
    const AVPacket& packet = *item.packet;
    // Put together beforehand, because WritePacket empties the packet.
    const auto describe = [stream = packet.stream_index, size = packet.size, pts = packet.pts] {
        return "stream_index=" + std::to_string(stream) + ", size=" + std::to_string(size) +
               ", pts=" + std::to_string(pts);
    }();
    const int answer = muxer_.WritePacket(item.packet.get(), item.timeBase);
    if (answer == hwcodec::result::kOk) return;
    LOG_E() << "failed to write packet to file, ret: " << answer << ", " << describe;
    failed_ = true;
    onFailed_();
}

bool PacketWriter::finish() {
    thread_.reset();
    return muxer_.Close() == hwcodec::result::kOk && !failed_;
}

}  // namespace media
