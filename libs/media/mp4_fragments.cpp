/*
 * Writes an MP4 file in fragments and, at the end, turns it into an ordinary one with a single
 * index. A second muxer, index_, gets the same packets as the file, but what it writes is thrown
 * away until appendIndex() lets its closing index through. For that index to be right,
 * addToIndex() moves index_ to the place where each fragment's packets really lie. The calls go
 * begin(), write() for each packet, then end().
 */
#include "media/mp4_fragments.h"

#include <algorithm>
#include <span>

extern "C" {
#include <libavcodec/packet.h>
#include <libavformat/avformat.h>
}

#include "platform/system/disk_room.h"

namespace hwcodec {
namespace {

// Two seconds, in FFmpeg's microseconds.
constexpr std::int64_t kFragmentTime = 2 * AV_TIME_BASE;
// Four bytes of size and four of type.
constexpr int kBoxHeader = 8;

int writeHeader(AVFormatContext& file, const char* flags = nullptr) {
    AVDictionary* options = nullptr;
    av_dict_set(&options, "movie_timescale", "1000000", 0);
    av_dict_set(&options, "movflags", flags, 0);
    const int answer = avformat_write_header(&file, &options);
    // FFmpeg leaves the options that it didn't use in the dictionary, so it has to be freed either
    // way.
    av_dict_free(&options);
    return answer;
}

}  // namespace

Mp4Fragments::~Mp4Fragments() {
    if (!index_) return;
    // Freeing the context doesn't free its buffer. It is taken from the context because FFmpeg may
    // have replaced the one first given.
    if (index_->pb) av_freep(&index_->pb->buffer);
    avio_context_free(&index_->pb);
    avformat_free_context(index_);
}

// The file needs its streams and its output before this, and must stay alive until end(), as only
// a pointer is kept.
int Mp4Fragments::begin(AVFormatContext& file, const std::filesystem::path& path) {
    file_ = &file;
    path_ = path;
    // Comes before the file's own header, which may change the streams' time bases. Both muxers
    // thus start from the same ones, and packets go to both without conversion.
    if (const int answer = openIndex(); answer < 0) return answer;
    const int answer = writeHeader(file, "frag_custom+empty_moov+skip_trailer");
    avio_flush(file.pb);
    position_ = avio_tell(file.pb);
    written_.rdbuf()->pubsetbuf(nullptr, 0);  // What it reads is new each time.
    written_.open(path, std::ios::binary);
    return answer;
}

int Mp4Fragments::openIndex() {
    if (const int answer = avformat_alloc_output_context2(&index_, nullptr, "mp4", nullptr); answer < 0)
        return answer;
    for (const AVStream* stream : std::span(file_->streams, file_->nb_streams)) {
        AVStream* copy = avformat_new_stream(index_, nullptr);
        if (!copy) return AVERROR(ENOMEM);
        if (const int answer = avcodec_parameters_copy(copy->codecpar, stream->codecpar); answer < 0)
            return answer;
        copy->time_base = stream->time_base;
        copy->avg_frame_rate = stream->avg_frame_rate;
    }
    constexpr int kBuffer = 1 << 16;
    const auto write = [](void* self, std::uint8_t* data, int size) {
        return static_cast<Mp4Fragments*>(self)->writeIndex(data, size);
    };
    const auto seek = [](void* self, std::int64_t position, int whence) -> std::int64_t {
        // Only absolute positions are supported; questions such as the output's size are refused.
        if (whence != SEEK_SET) return AVERROR(ENOSYS);
        return static_cast<Mp4Fragments*>(self)->indexPosition_ = position;
    };
    // FFmpeg keeps `this` for the callbacks, so the object mustn't move from here on.
    index_->pb = avio_alloc_context(static_cast<std::uint8_t*>(av_malloc(kBuffer)), kBuffer, 1, this, nullptr,
                                    write, seek);
    return index_->pb ? writeHeader(*index_) : AVERROR(ENOMEM);
}

int Mp4Fragments::write(AVPacket& packet) {
    const std::int64_t time =
        av_rescale_q(packet.dts, file_->streams[packet.stream_index]->time_base, AV_TIME_BASE_Q);
    // With a first packet at 0 s, one at 1.96 s still belongs to the fragment, and one at 2 s
    // starts the next.
    if (!packets_.empty() && time - time_ >= kFragmentTime) {
        if (const int answer = endFragment(); answer < 0) return answer;
    }
    if (packets_.empty()) time_ = time;
    // Cloned first, because the interleaving call takes over the packet's data and leaves it
    // blank.
    std::shared_ptr<AVPacket> kept(av_packet_clone(&packet), [](AVPacket* last) { av_packet_free(&last); });
    if (!kept) return AVERROR(ENOMEM);
    packets_.push_back(std::move(kept));
    return av_interleaved_write_frame(file_, &packet);
}

int Mp4Fragments::endFragment() {
    // Empties the interleaving queue; only then does the next call make the muxer write the
    // fragment. The other way round, packets still queued would miss it.
    int answer = av_interleaved_write_frame(file_, nullptr);
    if (answer >= 0) answer = av_write_frame(file_, nullptr);
    if (answer >= 0) answer = addToIndex();
    platform::keepOnDisk(path_);
    return answer;
}

/// A fragment is its index and then the packets, one stream after the other.
int Mp4Fragments::addToIndex() {
    // sizeOfBox() reads the file itself, so the bytes must have left the buffer.
    avio_flush(file_->pb);
    // A fragment at 1000 with an index of 600 bytes has its first packet at 1000 + 600 + 8 = 1608.
    avio_seek(index_->pb, position_ + sizeOfBox(position_) + kBoxHeader, SEEK_SET);
    // The end of this fragment is the start of the next.
    position_ = avio_tell(file_->pb);
    // Gives the order in the file; being stable, it keeps each stream's packets in sequence.
    std::ranges::stable_sort(packets_, {}, [](const auto& packet) { return packet->stream_index; });
    int answer = 0;
    for (const auto& packet : packets_) {
        if (answer >= 0) answer = av_write_frame(index_, packet.get());
    }
    packets_.clear();
    return answer;
}

int Mp4Fragments::end() {
    int answer = av_write_trailer(file_);
    // The trailer has written the last fragment, which index_ doesn't know yet.
    if (answer >= 0 && !packets_.empty()) answer = addToIndex();
    return answer < 0 ? answer : appendIndex();
}

int Mp4Fragments::appendIndex() {
    avio_seek(index_->pb, position_, SEEK_SET);
    // Flushed before indexBegin_ is set, so that what is left of the packets is still thrown away.
    avio_flush(index_->pb);
    indexBegin_ = position_;
    int answer = av_write_trailer(index_);
    avio_flush(file_->pb);
    // Write errors are kept in the context, so they are asked for here.
    if (answer >= 0) answer = file_->pb->error;
    if (answer < 0) return answer;
    platform::keepOnDisk(path_);
    // From the first index on all becomes one box, with a size of 64 bits.
    const std::int64_t begin = sizeOfBox(0);
    avio_seek(file_->pb, begin, SEEK_SET);
    // A size of 1 says that the real one follows the type in 64 bits. This overwrites the start of
    // the first index, and the box then reaches up to the new one.
    avio_wb32(file_->pb, 1);
    avio_write(file_->pb, reinterpret_cast<const unsigned char*>("mdat"), 4);
    avio_wb64(file_->pb, static_cast<std::uint64_t>(position_ - begin));
    return 0;
}

int Mp4Fragments::writeIndex(const std::uint8_t* data, int size) {
    // Anything before indexBegin_ is dropped but reported as written, so the muxer carries on.
    if (indexPosition_ >= indexBegin_) {
        avio_seek(file_->pb, indexPosition_, SEEK_SET);
        avio_write(file_->pb, data, size);
    }
    indexPosition_ += size;
    return size;
}

// Sizes are stored with the highest byte first: 0, 0, 2, 88 is 600. If nothing can be read, the
// result is 0.
std::uint32_t Mp4Fragments::sizeOfBox(std::int64_t position) {
    std::uint8_t size[4] = {};
    written_.seekg(position);
    written_.read(reinterpret_cast<char*>(size), sizeof size);
    return std::uint32_t{size[0]} << 24 | std::uint32_t{size[1]} << 16 | std::uint32_t{size[2]} << 8 |
           size[3];
}

}  // namespace hwcodec
