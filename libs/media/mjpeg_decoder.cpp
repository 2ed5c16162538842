/*
 * Decodes camera samples on one worker thread and hands the pictures to a callback. post() copies
 * a sample into a packet, gives it its times and puts it into the single slot `waiting`; run()
 * takes it out, offers it to onSample, decodes it by the stream's format and passes the frame to
 * onFrame. The mutex guards the slot, the stop flag and the counters, while decoding and callbacks
 * run without it, so post() doesn't have to wait for a picture to be finished.
 */
#include "media/mjpeg_decoder.h"

#include <algorithm>
#include <condition_variable>
#include <cstring>
#include <limits>
#include <mutex>
#include <utility>
#include <vector>

#include <libyuv.h>
#include <turbojpeg.h>

extern "C" {
#include <libavcodec/packet.h>
#include <libavutil/buffer.h>
#include <libavutil/frame.h>
#include <libavutil/imgutils.h>
}

#include "foundation/log.h"
#include "media/frame_util.h"
#include "platform/system/thread_name.h"

namespace media {
namespace {

// Holds for each side by itself, and is checked before a frame is asked for, so a damaged header
// can't demand a huge one.
constexpr int kLargestSide = 7680;
// Divisions by it drop the remainder: 333,333 ticks become 33 ms.
constexpr int kTicksPerMillisecond = 10'000;  // A sample's times count 100 ns.

/// Frames whose planes are used again once nobody refers to them, not even through a copy of the frame.
class FramePool {
public:
    // Frames may outlive the pool: FFmpeg frees it for good only when the last buffer has come
    // back.
    ~FramePool() { av_buffer_pool_uninit(&buffers_); }

    std::shared_ptr<AVFrame> take(int width, int height, int pixelFormat) {
        constexpr int kAlignment = 32;
        const auto format = static_cast<AVPixelFormat>(pixelFormat);
        // The decoder fills odd pictures up to the next even size.
        const int size = av_image_get_buffer_size(format, width + 1, height + 1, kAlignment);
        // A negative size is FFmpeg's error code, for instance for a pixel format or size that it
        // refuses.
        if (size < 0) return nullptr;
        // Only the number of bytes counts, since a buffer has no layout of its own. When it
        // changes, frames still in use keep their old buffers.
        if (size != size_) {
            av_buffer_pool_uninit(&buffers_);
            buffers_ = av_buffer_pool_init(static_cast<std::size_t>(size), nullptr);
            size_ = size;
        }
        auto frame = FrameUtil::NewAVFrame();
        frame->buf[0] = av_buffer_pool_get(buffers_);
        if (!frame->buf[0]) return nullptr;
        // The frame states the true size, while its planes are laid out for one more column and
        // row.
        frame->width = width;
        frame->height = height;
        frame->format = pixelFormat;
        // Size, format and alignment must be the same as in the calculation above, or the planes
        // would not fit the buffer.
        av_image_fill_arrays(frame->data, frame->linesize, frame->buf[0]->data, format, width + 1, height + 1,
                             kAlignment);
        return frame;
    }

private:
    AVBufferPool* buffers_ = nullptr;
    int size_ = 0;
};

// The J formats are those of full range, as JPEG has it. Any other sampling, such as 4:1:1, gives
// AV_PIX_FMT_NONE, and decodeJpeg() then drops the picture.
int pixelFormat(int subsampling) {
    switch (subsampling) {
        case TJSAMP_420:
            return AV_PIX_FMT_YUVJ420P;
        case TJSAMP_422:
            return AV_PIX_FMT_YUVJ422P;
        case TJSAMP_444:
            return AV_PIX_FMT_YUVJ444P;
        case TJSAMP_440:
            return AV_PIX_FMT_YUVJ440P;
        case TJSAMP_GRAY:
            return AV_PIX_FMT_GRAY8;
        default:
            return AV_PIX_FMT_NONE;
    }
}

}  // namespace

/// What the decoder and its thread share. The thread holds it until it has ended, since a callback may
/// destroy the decoder.
struct MjpegDecoder::Work {
    Work(const platform::VideoStreamConfig& config, Callbacks receivers, Form wanted)
        : stream(config), form(wanted), callbacks(std::move(receivers)), jpeg(tjInitDecompress()) {
        // From here on newFrame can be called without a check. The lambda may hold `this` because
        // it is stored in the same object as the pool.
        if (!callbacks.newFrame) {
            callbacks.newFrame = [this](int width, int height, int format) {
                return pool.take(width, height, format);
            };
        }
    }
    ~Work() { tjDestroy(jpeg); }

    void run();
    std::shared_ptr<AVFrame> decode(const AVPacket& sample);
    std::shared_ptr<AVFrame> decodeJpeg(const AVPacket& sample);
    bool decompress(const AVPacket& sample, int width, int height, std::uint8_t** planes,
                    int* rowBytes) const;
    bool decompressAs420(const AVPacket& sample, int subsampling, AVFrame& frame);
    std::shared_ptr<AVFrame> copyYuy2(const AVPacket& sample);
    std::shared_ptr<AVFrame> copyPlanes(const AVPacket& sample);

    const platform::VideoStreamConfig stream;
    const Form form;
    Callbacks callbacks;
    const tjhandle jpeg;
    FramePool pool;
    std::vector<std::uint8_t> sentChroma;  ///< Both colour planes, where the frame gets smaller ones.

    // Guards the members below it, which post() and the destructor change from other threads.
    // Those above are left to the worker once it runs.
    std::mutex mutex;
    std::condition_variable changed;
    bool stop = false;
    std::shared_ptr<AVPacket> waiting;
    // The lowest value means that no sample has come yet; 0 could be a real start time.
    std::int64_t firstStart = std::numeric_limits<std::int64_t>::min();
    // Counts samples that are replaced in the slot too, so a gap in pkt_pos shows how many were
    // passed over.
    std::int64_t samples = 0;
};

void MjpegDecoder::Work::run() {
    platform::nameThisThread("picture decoder");
    for (;;) {
        std::shared_ptr<AVPacket> sample;
        {
            std::unique_lock lock(mutex);
            changed.wait(lock, [this] { return stop || waiting; });
            // Tested before the slot, so a sample still waiting at the end is discarded.
            if (stop) return;
            // Empties the slot while the lock is held; the next sample can then wait while this
            // one is decoded.
            sample = std::exchange(waiting, nullptr);
        }
        if (callbacks.onSample && !callbacks.onSample(sample)) continue;
        auto frame = decode(*sample);
        if (!frame) continue;
        // Set here for all formats, since the decoding methods deal with pixels only. A frame that
        // newFrame supplies again loses its old times this way.
        frame->pts = sample->pts;
        frame->pkt_dts = sample->dts;
        frame->pkt_duration = sample->duration;
        frame->pkt_pos = sample->pos;
        callbacks.onFrame(std::move(frame));
    }
}

std::shared_ptr<AVFrame> MjpegDecoder::Work::decode(const AVPacket& sample) {
    switch (stream.format) {
        case platform::VideoFormat::I420:
        case platform::VideoFormat::NV12:
            return copyPlanes(sample);
        case platform::VideoFormat::YUY2:
            return copyYuy2(sample);
        // Every format not named above is taken for JPEG.
        default:
            return decodeJpeg(sample);
    }
}

std::shared_ptr<AVFrame> MjpegDecoder::Work::decodeJpeg(const AVPacket& sample) {
    const auto size = static_cast<unsigned long>(sample.size);
    // A sample that ends before its picture's size counts as read, and leaves these as they are.
    int width = 0, height = 0, subsampling = 0, colors = 0;
    if (tjDecompressHeader3(jpeg, sample.data, size, &width, &height, &subsampling, &colors) != 0 ||
        width == 0) {
        LOG_V() << "decoder error info: " << tjGetErrorStr2(jpeg);
        return nullptr;
    }
    // JPEGs in RGB or CMYK are refused, because their planes are not brightness and colour.
    const int format =
        colors == TJCS_YCbCr || colors == TJCS_GRAY ? pixelFormat(subsampling) : AV_PIX_FMT_NONE;
    if (format == AV_PIX_FMT_NONE || width > kLargestSide || height > kLargestSide) {
        LOG_V() << "decoder error info: a picture of " << width << "x" << height << ", sampling "
                << subsampling;
        return nullptr;
    }
    // Grey pictures take this way too, as they have no colour planes and YUV420P needs them.
    const bool resample = form == Form::Video && subsampling != TJSAMP_420;
    auto frame = callbacks.newFrame(width, height, resample ? AV_PIX_FMT_YUVJ420P : format);
    if (!frame) return nullptr;
    const bool decoded = resample ? decompressAs420(sample, subsampling, *frame)
                                  : decompress(sample, width, height, frame->data, frame->linesize);
    if (!decoded) return nullptr;
    // JPEG uses the full range and the matrix of BT.601, which FFmpeg calls BT470BG.
    frame->color_range = AVCOL_RANGE_JPEG;
    frame->colorspace = AVCOL_SPC_BT470BG;
    if (form == Form::Video) FrameUtil::LimitRange(*frame);
    return frame;
}

bool MjpegDecoder::Work::decompress(const AVPacket& sample, int width, int height, std::uint8_t** planes,
                                    int* rowBytes) const {
    // The size passed on is the JPEG's own, so TurboJPEG doesn't scale the picture.
    const auto size = static_cast<unsigned long>(sample.size);
    // A warning is no reason to lose the picture: many cameras leave stray bytes behind it.
    if (tjDecompressToYUVPlanes(jpeg, sample.data, size, planes, width, rowBytes, height, 0) == 0 ||
        tjGetErrorCode(jpeg) == TJERR_WARNING) {
        return true;
    }
    LOG_V() << "decoder error info: " << tjGetErrorStr2(jpeg);
    return false;
}

/// The brightness goes straight into the frame; only the colours take a second step.
bool MjpegDecoder::Work::decompressAs420(const AVPacket& sample, int subsampling, AVFrame& frame) {
    constexpr std::uint8_t kNoColour = 128;
    // A grey JPEG brings no colours, so one neutral pixel per plane is enough; scaling spreads it
    // over the whole plane.
    const bool grey = subsampling == TJSAMP_GRAY;
    const int width = grey ? 1 : tjPlaneWidth(1, frame.width, subsampling);
    const int height = grey ? 1 : tjPlaneHeight(1, frame.height, subsampling);
    const std::size_t planeBytes = static_cast<std::size_t>(width) * height;
    // Both planes lie in one block, the second right after the first. A 4:2:2 picture of 1280x720
    // has colour planes of 640x720, so 460,800 bytes each and 921,600 together.
    sentChroma.resize(2 * planeBytes);
    // Filled every time, since the vector may still hold the colours of an earlier picture.
    if (grey) std::ranges::fill(sentChroma, kNoColour);
    std::uint8_t* planes[] = {frame.data[0], sentChroma.data(), sentChroma.data() + planeBytes};
    int rowBytes[] = {frame.linesize[0], width, width};
    if (!decompress(sample, frame.width, frame.height, planes, rowBytes)) return false;
    for (const int plane : {1, 2}) {
        // Halves whichever direction was sent in full: 640x720 from 4:2:2 and 1280x360 from 4:4:0
        // both become 640x360. Odd sides are rounded up.
        libyuv::ScalePlane(planes[plane], width, width, height, frame.data[plane], frame.linesize[plane],
                           (frame.width + 1) / 2, (frame.height + 1) / 2,
                           grey ? libyuv::kFilterNone : libyuv::kFilterBilinear);
    }
    return true;
}

/// Into planes: a renderer that scales a packed picture mixes up its pairs of pixels, which frays every edge.
std::shared_ptr<AVFrame> MjpegDecoder::Work::copyYuy2(const AVPacket& sample) {
    // YUY2 takes two bytes per pixel, so 640x480 needs 614,400 bytes. A shorter sample is dropped;
    // bytes beyond that are ignored.
    const int rowBytes = stream.width * 2;
    if (sample.size < std::int64_t{rowBytes} * stream.height) return nullptr;
    auto frame = callbacks.newFrame(stream.width, stream.height, AV_PIX_FMT_YUV420P);
    if (!frame) return nullptr;
    libyuv::YUY2ToI420(sample.data, rowBytes, frame->data[0], frame->linesize[0], frame->data[1],
                       frame->linesize[1], frame->data[2], frame->linesize[2], stream.width, stream.height);
    return frame;
}

// Copies I420 and NV12, which both take one and a half bytes per pixel. At 1280x720, a sample of
// 1,382,400 bytes has rows of 1280; one of 1,451,520 has 1,451,520 * 2 / 2160 = 1344, of which the
// last 64 are padding.
std::shared_ptr<AVFrame> MjpegDecoder::Work::copyPlanes(const AVPacket& sample) {
    const std::int64_t rows = stream.height;
    // Some cameras pad their rows; the sample's size tells by how much.
    const std::int64_t stride =
        sample.size == stream.width * rows * 3 / 2 ? stream.width : sample.size * 2LL / (rows * 3);
    // Too few bytes for the configured size, as in a sample that was cut off.
    if (stride < stream.width) return nullptr;
    auto frame = callbacks.newFrame(stream.width, stream.height, AV_PIX_FMT_YUV420P);
    if (!frame) return nullptr;
    const auto rowBytes = static_cast<int>(stride);
    const std::uint8_t* chroma = sample.data + stride * rows;
    // NV12 has one plane of colour pairs, with rows as long as those of the brightness.
    if (stream.format == platform::VideoFormat::NV12) {
        libyuv::NV12ToI420(sample.data, rowBytes, chroma, rowBytes, frame->data[0], frame->linesize[0],
                           frame->data[1], frame->linesize[1], frame->data[2], frame->linesize[2],
                           stream.width, stream.height);
    } else {
        // The two colour planes follow each other with rows half as long, so the second starts a
        // quarter of the brightness plane later.
        libyuv::I420Copy(sample.data, rowBytes, chroma, rowBytes / 2, chroma + stride * rows / 4,
                         rowBytes / 2, frame->data[0], frame->linesize[0], frame->data[1], frame->linesize[1],
                         frame->data[2], frame->linesize[2], stream.width, stream.height);
    }
    return frame;
}

// The thread's function holds its own reference to the work, not the decoder's `this`, so it can
// go on after the decoder is gone.
MjpegDecoder::MjpegDecoder(const platform::VideoStreamConfig& stream, Callbacks callbacks, Form form)
    : work_(std::make_shared<Work>(stream, std::move(callbacks), form)),
      thread_([work = work_] { work->run(); }) {}

MjpegDecoder::~MjpegDecoder() {
    {
        // Without the lock, the flag could be set between the worker's test and its sleep, and the
        // notification would be lost.
        std::lock_guard lock(work_->mutex);
        work_->stop = true;
    }
    work_->changed.notify_one();
    // A callback is destroying the decoder. The thread can't join itself, so it is let go, and its
    // reference keeps the work alive until run() returns.
    if (thread_.get_id() == std::this_thread::get_id()) {
        thread_.detach();
    } else {
        thread_.join();
    }
}

void MjpegDecoder::post(std::span<const std::byte> sample, std::int64_t start, std::int64_t stop) {
    auto packet = FrameUtil::NewAVPacket();
    // FFmpeg counts a packet's bytes in an int. A sample that fails here gets no number and
    // doesn't set the first start time.
    if (sample.empty() || sample.size() > std::numeric_limits<int>::max() ||
        av_new_packet(packet.get(), static_cast<int>(sample.size())) < 0) {
        LOG_W() << "invalid packet size=" << sample.size();
        return;
    }
    std::memcpy(packet->data, sample.data(), sample.size());
    packet->stream_index = 0;
    packet->duration = (stop - start) / kTicksPerMillisecond;
    {
        std::lock_guard lock(work_->mutex);
        if (work_->firstStart == std::numeric_limits<std::int64_t>::min()) work_->firstStart = start;
        // Relative to the first sample: after a start at 5,000,000, one at 5,333,333 gets 33 ms.
        packet->pts = packet->dts = (start - work_->firstStart) / kTicksPerMillisecond;
        packet->pos = work_->samples++;
        // A packet that was still waiting is released here.
        work_->waiting = std::move(packet);
    }
    work_->changed.notify_one();
}

}  // namespace media
