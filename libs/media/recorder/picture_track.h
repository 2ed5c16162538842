#pragma once

#include <cstdint>
#include <memory>
#include <optional>

#include "media/encoder.h"
#include "media/frame_util.h"
#include "media/recorder/packet_writer.h"
#include "media/recorder/recorder.h"

namespace media {

/// The pictures of a recording: encoded on a thread of their own, or the camera's MJPEG as it came. A picture
/// is placed by its number, counted at the camera's rate.
class PictureTrack {
public:
    /// AVI takes MJPEG as it is.
    static bool takesSamples(bool isMp4, const VideoSourceInfo& source) { return !isMp4 && source.is_mjpeg; }

    /// `onFailed` comes on the track's thread when the encoder gives up.
    PictureTrack(PacketWriter& file, std::function<void()> onFailed)
        : file_(file), onFailed_(std::move(onFailed)) {}

    /// Adds the stream to the file; false when there is no encoder for it.
    bool open(bool isMp4, const VideoSourceInfo& source);
    void add(const std::shared_ptr<AVFrame>& frame, std::int64_t number);
    void add(const std::shared_ptr<AVPacket>& sample, std::int64_t number);
    /// So many pictures wait that new ones should be left out.
    bool isBacklogged() const;
    /// Encodes what waits.
    void finish();

private:
    struct Item {
        std::shared_ptr<AVFrame> frame;
        std::int64_t number;
    };
    bool openEncoder(int codecId, hwcodec::VideoEncoderConfig config);
    bool openPassthrough(const VideoSourceInfo& source);
    void encode(const Item& item);
    void writePackets();

    PacketWriter& file_;
    const std::function<void()> onFailed_;
    int stream_ = -1;
    AVRational timeBase_{};
    std::unique_ptr<hwcodec::FfEncoder> encoder_;
    std::int64_t lastTime_ = -1;          ///< Of the last encoded packet.
    std::shared_ptr<AVFrame> converted_;  ///< In the encoder's size and format.
    FrameUtil::ScalerCache scalers_{5};
    std::optional<WorkThread<Item>> thread_;
};

}  // namespace media
