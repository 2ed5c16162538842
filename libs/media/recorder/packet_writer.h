#pragma once

#include <atomic>
#include <functional>
#include <memory>
#include <optional>

#include "media/muxer.h"
#include "media/recorder/work_thread.h"

namespace media {

/// Writes the packets of a recording on a thread of its own, so that nobody else waits for the disk.
class PacketWriter {
public:
    /// `onFailed` comes once, on the writer's thread, when the file takes no more.
    explicit PacketWriter(std::function<void()> onFailed) : onFailed_(std::move(onFailed)) {}

    /// Takes the streams until the file begins.
    hwcodec::Muxer& muxer() { return muxer_; }
    /// Writes the header. From then on packets may come, from any thread.
    bool begin();
    /// The packet's times are in `timeBase`.
    void write(std::shared_ptr<AVPacket> packet, AVRational timeBase);
    /// Packets that the disk hasn't taken yet.
    std::size_t waiting() const { return thread_ ? thread_->waiting() : 0; }
    /// Writes what waits, and the end of the file. False when something is missing in it.
    bool finish();

private:
    struct Item {
        std::shared_ptr<AVPacket> packet;
        AVRational timeBase;
    };
    void writeNow(const Item& item);

    const std::function<void()> onFailed_;
    hwcodec::Muxer muxer_;
    std::atomic<bool> failed_ = false;
    std::optional<WorkThread<Item>> thread_;
};

}  // namespace media
