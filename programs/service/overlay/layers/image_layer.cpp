/*
 * Decodes an image file into memory when the path in the settings changes, and afterwards only
 * picks a picture by the frame's time. A small reader decodes, converts, turns and premultiplies
 * one picture per call; the loaders store the results as frames with their end times.
 * UploadIfNeeded comes before GetTexture, which knows only what the last load left. The one
 * texture shares the pixels of the frame it shows, so stored frames are not written to again.
 */
#include "service/overlay/layers/image_layer.h"

extern "C" {
#include <libavutil/frame.h>
}

#include <algorithm>

#include "foundation/log.h"
#include "foundation/text.h"
#include "media/frame_util.h"
#include "service/overlay/layers/picture_decoder.h"

namespace korva::vcam {
namespace {

using namespace std::chrono_literals;

/// All frames of an animation are kept, and a file of a few megabytes can hold thousands.
constexpr std::size_t kMostAnimationBytes = std::size_t{1} << 30;

/// The pictures of an image file, one after the other.
class ImageFile {
public:
    struct Picture {
        cv::Mat pixels;  ///< As a texture takes them.
        std::chrono::milliseconds delay;
    };

    explicit ImageFile(const std::string& path)
        : failedStep_(decoder_.open(path, PictureDecoder::Kind::Image)) {}

    /// Nothing at the end of the file, or of what can be read of it.
    std::optional<Picture> next() {
        // A packet may yield no picture, so reading goes on until one does. After a failed open
        // nothing is read.
        while (!failedStep_ && decoder_.readPacket() >= 0) {
            if (const auto decoded = decoder_.takePicture()) return convert(decoded);
        }
        return std::nullopt;
    }

    /// Why there was no first picture.
    std::string error() const { return failedStep_.value_or("no picture"); }

private:
    std::optional<Picture> convert(const std::shared_ptr<AVFrame>& decoded) {
        const auto bgra = FrameUtil::NewAVFrameWithBuffer(decoded->width, decoded->height, AV_PIX_FMT_BGRA);
        const auto scaler = scalers_.GetScaler(decoded, bgra);
        // Callers see a failed conversion as the end of the file and keep the pictures before it.
        if (!scaler || scaler->ScaleFrameInto(decoded, bgra) < 0) return std::nullopt;
        cv::Mat pixels;
        // The inner matrix only borrows the frame's memory. The turned copy has its own, so it
        // outlives the frame.
        decoder_.orientationOf(*decoded).turn(
            cv::Mat(bgra->height, bgra->width, CV_8UC4, bgra->data[0], bgra->linesize[0]), pixels);
        Texture::premultiply(pixels);
        return Picture{pixels, decoder_.durationOf(*decoded)};
    }

    // Stands before failedStep_, whose initialiser already opens it.
    PictureDecoder decoder_;
    std::optional<std::string> failedStep_;
    FrameUtil::ScalerCache scalers_{1};
};

}  // namespace

bool ImageLayer::UploadIfNeeded(const OverlayLayerSettings& settings) {
    // The path is remembered before loading, so after a failure this answers false without
    // touching the file.
    if (settings.content == path_) return !frames_.empty();
    Clear();
    path_ = settings.content;
    id_ = settings.id;
    if (path_.empty()) return false;
    const bool animated = text::lowerCase(path_).ends_with(".gif");
    animated ? LoadAnimated() : LoadStatic();
    if (frames_.empty()) return false;
    LOG_I() << "ImageLayer: loaded, id=" << id_ << ", animated=" << animated << ", frames=" << frames_.size();
    return true;
}

Texture* ImageLayer::GetTexture(std::chrono::milliseconds time) {
    if (frames_.empty()) return nullptr;
    // The first request starts the animation. A clock that went back starts it anew, which also
    // keeps the elapsed time from being negative.
    if (!start_ || time < *start_) start_ = time;
    const auto length = frames_.back().end;
    // The remainder is below the last end, so a frame is always found. With ends at 100 and 250
    // ms, 350 ms after the start leaves 100, which is the second frame. A still has length 0 and
    // must not reach the division.
    const auto frame = length > 0ms
                           ? std::ranges::upper_bound(frames_, (time - *start_) % length, {}, &Frame::end)
                           : frames_.begin();
    texture_.show(frame->picture);
    return &texture_;
}

void ImageLayer::LoadStatic() {
    ImageFile file(path_);
    if (const auto picture = file.next()) {
        frames_.push_back({.picture = picture->pixels});
    } else {
        LOG_E() << "ImageLayer: IMG_Load failed: id=" << id_ << ", err=" << file.error();
    }
}

/// A frame without a delay is left out, unless it is the only one.
void ImageLayer::LoadAnimated() {
    const auto fail = [this](const std::string& reason) {
        LOG_E() << "ImageLayer: IMG_LoadAnimation failed: id=" << id_ << ", err=" << reason;
        frames_.clear();
    };
    ImageFile file(path_);
    cv::Mat last;
    int count = 0;
    std::size_t bytes = 0;
    for (auto end = 0ms; const auto picture = file.next(); ++count) {
        last = picture->pixels;
        if (picture->delay <= 0ms) continue;
        // Only kept frames count. At 1000 by 1000 pixels each takes 4,000,000 bytes, so 268 fit
        // and one more fails the whole load.
        bytes += last.total() * last.elemSize();
        if (bytes > kMostAnimationBytes) return fail("too large");
        end += picture->delay;
        frames_.push_back({last, end});
    }
    if (!frames_.empty()) return;
    if (count != 1) return fail(count == 0 ? file.error() : "no frame has a delay");
    frames_.push_back({.picture = last});
}

void ImageLayer::Clear() {
    frames_.clear();
    start_.reset();
    texture_ = {};
}

}  // namespace korva::vcam
