/*
 * Writes packets through FFmpeg into one of a few container files, chosen from a table by format
 * word or file extension. Open allocates the context that the other steps work on, streams are
 * added to it, and WriteHeader opens the file and lets packets in. An MP4 goes through
 * Mp4Fragments for its header, packets and end, other kinds straight through libavformat. Before
 * the header and each packet, room is booked on the disk for their bytes and for their share of
 * the index. Free ends each life of the object, so it can be opened again.
 */
#include "media/muxer.h"

#include <algorithm>
#include <vector>

extern "C" {
#include <libavcodec/avcodec.h>
#include <libavformat/avformat.h>
}

#include "foundation/log.h"
#include "foundation/text.h"
#include "media/mp4_fragments.h"
#include "platform/system/disk_room.h"

namespace hwcodec {

struct Container {
    const char* name;
    const char* format;  ///< The word that names it.
    std::vector<std::string> extensions;
    const char* muxer;  ///< FFmpeg's; null where files of this kind can't be written.
    // AddPassthroughStream refuses a stream whose codec isn't in this list.
    std::vector<int> codecs;
};

namespace {

// Upper bounds, in bytes, of what a container adds to the packets.
constexpr std::uint64_t kHeaderRoom = 64 << 10;
// Comes on top of the packet's own bytes: one of 1000 bytes books 1064.
constexpr std::uint64_t kIndexRoomOfPacket = 64;
constexpr std::uint64_t kRoomStep = 1 << 20;  // The disk isn't asked for each packet.

// MOV stands here with a null muxer so that Open recognises it and refuses it with a message of
// its own, not as an unknown kind.
const std::vector<Container>& containers() {
    static const std::vector<Container> kContainers = {
        {"MP4",
         "mp4",
         {"mp4", "m4v", "m4a"},
         "mp4",
         {AV_CODEC_ID_MJPEG, AV_CODEC_ID_H264, AV_CODEC_ID_HEVC, AV_CODEC_ID_MP3, AV_CODEC_ID_AAC,
          AV_CODEC_ID_OPUS}},
        {"MOV", "mov", {"mov"}, nullptr, {}},
        {"AVI",
         "avi",
         {"avi"},
         "avi",
         {AV_CODEC_ID_MJPEG, AV_CODEC_ID_H264, AV_CODEC_ID_HEVC, AV_CODEC_ID_MP3, AV_CODEC_ID_PCM_S16LE}},
        {"OGG", "ogg", {"ogg", "oga"}, "ogg", {AV_CODEC_ID_VORBIS, AV_CODEC_ID_OPUS}},
        {"OPUS", "opus", {"opus"}, "ogg", {AV_CODEC_ID_OPUS}},
        {"MP3", "mp3", {"mp3"}, "mp3", {AV_CODEC_ID_MP3}},
    };
    return kContainers;
}

template <class List, class Value>
bool contains(const List& list, const Value& value) {
    return std::find(list.begin(), list.end(), value) != list.end();
}

// Looks for the last dot and lowers the case: "clip.MP4" gives "mp4". Without a dot the result is
// empty, which matches no container.
std::string extensionOf(const std::string& path) {
    const auto dot = path.rfind('.');
    return dot == std::string::npos ? "" : text::lowerCase(path.substr(dot + 1));
}

// The format word goes first over the whole table, so "avi" wins for a path that ends in ".mp4".
// An empty or unknown word matches no row, and then the extension decides.
const Container* findContainer(const std::string& path, const std::string& format) {
    for (const Container& container : containers()) {
        if (format == container.format) return &container;
    }
    const std::string extension = extensionOf(path);
    for (const Container& container : containers()) {
        if (contains(container.extensions, extension)) return &container;
    }
    return nullptr;
}

}  // namespace

Muxer::Muxer() = default;

Muxer::~Muxer() {
    Free();
}

// The fragments go first, as they were begun on the context that is freed below. The file is
// closed before its reserved room is released. Without a context there is nothing to undo, so a
// second call does nothing.
void Muxer::Free() {
    if (!context_) return;
    fragments_.reset();
    avio_closep(&context_->pb);
    if (roomReserved_ > 0) platform::releaseDiskRoom(file_);
    roomNeeded_ = roomReserved_ = 0;
    avformat_free_context(context_);
    context_ = nullptr;
    headerWritten_ = false;
}

// Books bytes ahead of writing them. The header needs 65,536 bytes and reserves 1,114,112; the
// disk is asked again only when the sum passes that. A refusal leaves both counters as they were,
// so the refused bytes aren't counted.
bool Muxer::makeRoom(std::uint64_t bytes) {
    const std::uint64_t needed = roomNeeded_ + bytes;
    if (needed > roomReserved_) {
        if (!platform::reserveDiskRoom(file_, roomReserved_, needed + kRoomStep)) {
            LOG_E() << "no room on the disk after " << roomNeeded_ << " bytes";
            return false;
        }
        roomReserved_ = needed + kRoomStep;
    }
    roomNeeded_ = needed;
    return true;
}

// A file that is still open is dropped here without its end; call Close first to keep it whole.
// After an error context_ is null, and the steps that follow answer kWrongState.
int Muxer::Open(const std::string& path, const std::string& format) {
    Free();
    container_ = findContainer(path, format);
    if (!container_) {
        LOG_E() << "unknown/unsupported container for " << path << " fmt=" << format;
        return result::kNotSupported;
    }
    if (!container_->muxer) {
        LOG_E() << "container " << container_->name << " not available on this platform";
        return result::kNotSupported;
    }
    file_ = text::pathFromUtf8(path);
    // Without this prefix FFmpeg takes what stands before a colon in the name for a protocol.
    const std::string address = "file:" + path;
    const int answer = avformat_alloc_output_context2(&context_, nullptr, container_->muxer, address.c_str());
    if (answer < 0) {
        LOG_E() << "alloc_output_context2 failed for " << path << " fmt=" << container_->muxer << ": "
                << AvErrorString(answer);
        return result::kOpenFailed;
    }
    return result::kOk;
}

// The encoder must be open already, since its parameters are copied now. The frame rate is kept in
// the stream because WritePacket derives missing durations from it.
int Muxer::AddStream(const AVCodecContext* encoder) {
    if (!context_) return result::kWrongState;
    if (!encoder) return result::kInvalidArgument;
    AVCodecParameters* parameters = avcodec_parameters_alloc();
    int answer = avcodec_parameters_from_context(parameters, encoder);
    if (answer < 0) {
        LOG_E() << "parameters_from_context failed: " << AvErrorString(answer);
        answer = result::kLibraryFailed;
    } else {
        answer = AddPassthroughStream(parameters, encoder->time_base);
        if (answer >= 0) context_->streams[answer]->avg_frame_rate = encoder->framerate;
    }
    avcodec_parameters_free(&parameters);
    return answer;
}

int Muxer::AddPassthroughStream(const AVCodecParameters* parameters, AVRational timeBase) {
    if (!context_) return result::kWrongState;
    if (!parameters) return result::kInvalidArgument;
    if (!contains(container_->codecs, parameters->codec_id)) {
        LOG_E() << "codec id " << parameters->codec_id << " not allowed in container " << container_->name;
        return result::kNotSupported;
    }
    AVStream* stream = avformat_new_stream(context_, nullptr);
    if (!stream) return result::kLibraryFailed;
    const int answer = avcodec_parameters_copy(stream->codecpar, parameters);
    if (answer < 0) {
        LOG_E() << "parameters_copy failed: " << AvErrorString(answer);
        return result::kLibraryFailed;
    }
    // Only a proposal: the muxer may choose another time base when it writes the header.
    // WritePacket therefore reads it from the stream again.
    stream->time_base = timeBase;
    stream->codecpar->codec_tag = 0;  // The container has its own.
    return stream->index;
}

// The streams must be complete by now. A second call changes nothing and succeeds. After a failure
// the file is closed again and headerWritten_ stays false, so no packet is taken.
int Muxer::WriteHeader() {
    if (!context_) return result::kWrongState;
    if (headerWritten_) return result::kOk;
    int answer = avio_open(&context_->pb, context_->url, AVIO_FLAG_WRITE);
    if (answer < 0) {
        LOG_E() << "avio_open failed: " << AvErrorString(answer);
        return result::kInputOutput;
    }
    if (!makeRoom(kHeaderRoom)) {
        avio_closep(&context_->pb);
        return result::kInputOutput;
    }
    // Compares the text, not the pointers. From here on fragments_ alone decides which way header,
    // packets and end take, and the three must agree.
    if (container_->muxer == std::string("mp4")) fragments_ = std::make_unique<Mp4Fragments>();
    answer = fragments_ ? fragments_->begin(*context_, file_) : avformat_write_header(context_, nullptr);
    if (answer < 0) {
        LOG_E() << "avformat_write_header failed: " << AvErrorString(answer);
        avio_closep(&context_->pb);
        return result::kInputOutput;
    }
    headerWritten_ = true;
    return result::kOk;
}

int Muxer::WritePacket(AVPacket* packet, AVRational timeBase) {
    if (!headerWritten_) return result::kWrongState;
    if (!packet) return result::kInvalidArgument;
    if (packet->stream_index < 0 || packet->stream_index >= static_cast<int>(context_->nb_streams)) {
        LOG_E() << "WritePacket bad stream_index " << packet->stream_index;
        return result::kInvalidArgument;
    }
    // Booked before the packet is touched: when the disk is full the caller gets it back
    // unchanged, and the room for the index of the earlier packets remains.
    if (!makeRoom(static_cast<std::uint64_t>(packet->size) + kIndexRoomOfPacket)) return result::kInputOutput;
    const AVStream& stream = *context_->streams[packet->stream_index];
    // A time of 3 at 1/30 becomes 1536 in a stream that counts in 1/15360.
    av_packet_rescale_ts(packet, timeBase, stream.time_base);
    // An MP4 ends with its last packet: without a duration that picture would never show.
    if (packet->duration == 0 && stream.avg_frame_rate.num > 0) {
        // One picture at the average rate: at 30 a second and 1/15360 that is 512. Passthrough
        // streams get no rate from this class, so their packets should bring a duration.
        packet->duration = av_rescale_q(1, av_inv_q(stream.avg_frame_rate), stream.time_base);
    }
    const int answer = fragments_ ? fragments_->write(*packet) : av_interleaved_write_frame(context_, packet);
    if (answer < 0) {
        LOG_W() << "interleaved_write_frame failed: " << AvErrorString(answer);
        return result::kInputOutput;
    }
    return result::kOk;
}

int Muxer::Flush() {
    if (!headerWritten_) return result::kWrongState;
    // avio_flush returns nothing; a failed write shows only in the error field of the context.
    avio_flush(context_->pb);
    return context_->pb->error < 0 ? result::kInputOutput : result::kOk;
}

// Without a header there is no end to write, and the context is just freed. The first error is the
// one that counts, but the file is closed and everything freed in either case. A further call
// finds no context and succeeds.
int Muxer::Close() {
    if (!context_) return result::kOk;
    int answer = 0;
    if (headerWritten_) {
        answer = fragments_ ? fragments_->end() : av_write_trailer(context_);
        // What the disk refused shows only when the buffer is written out.
        const int closed = avio_closep(&context_->pb);
        if (answer >= 0) answer = closed;
        if (answer < 0) LOG_W() << "av_write_trailer failed: " << AvErrorString(answer);
    }
    Free();
    return answer < 0 ? result::kInputOutput : result::kOk;
}

}  // namespace hwcodec
