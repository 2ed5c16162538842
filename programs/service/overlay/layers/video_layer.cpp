#include "service/overlay/layers/video_layer.h"

extern "C" {
#include <libavutil/frame.h>
}

#include <utility>

#include "foundation/log.h"
#include "media/frame_util.h"
#include "media/result.h"
#include "platform/system/thread_name.h"
#include "service/overlay/layers/picture_decoder.h"

namespace korva::vcam {
namespace {

using Time = VideoQueue::Time;

/// After a longer time without being drawn, as in privacy mode, a video goes on from where it was. To catch
/// up, it would have to race through every picture that it missed.
constexpr Time kLongestGap = std::chrono::seconds(2);

/// Gives the pictures of all passes through a file one run of times.
class Timeline {
public:
    explicit Timeline(Time frameDuration) : frameDuration_(frameDuration) {}

    /// The first picture of a pass, and any without a time, comes one frame after the one before it.
    Time place(std::optional<Time> timeInFile) {
        const Time next = last_ + frameDuration_;
        if (timeInFile && !std::exchange(hasOffset_, true)) offset_ = next - *timeInFile;
        last_ = timeInFile ? *timeInFile + offset_ : next;
        passIsEmpty_ = false;
        return last_;
    }
    void beginPass() {
        hasOffset_ = false;
        passIsEmpty_ = true;
    }
    [[nodiscard]] bool passIsEmpty() const { return passIsEmpty_; }

private:
    Time frameDuration_;
    Time last_{};
    Time offset_{};  ///< Of this pass.
    bool hasOffset_ = false;
    bool passIsEmpty_ = true;
};

/// As a texture takes it; null when FFmpeg can't convert it. Each picture may have another size and format.
std::shared_ptr<AVFrame> toLimitedI420(std::shared_ptr<AVFrame> picture, FrameUtil::ScalerCache& scalers) {
    constexpr int kLeastHdLines = 720;
    if (picture->colorspace == AVCOL_SPC_UNSPECIFIED && picture->height >= kLeastHdLines)
        picture->colorspace = AVCOL_SPC_BT709;
    if (picture->format == AV_PIX_FMT_YUV420P && picture->color_range != AVCOL_RANGE_JPEG) return picture;
    auto converted = FrameUtil::NewVideoFrame(picture->width, picture->height, AV_PIX_FMT_YUV420P,
                                              AVCOL_RANGE_MPEG, picture->colorspace);
    const auto scaler = scalers.GetScaler(picture, converted);
    return scaler && scaler->ScaleFrameInto(picture, converted) >= 0 ? converted : nullptr;
}

cv::Mat planeOf(const AVFrame& picture, int plane) {
    const auto side = [plane](int pixels) { return plane == 0 ? pixels : (pixels + 1) / 2; };
    return {side(picture.height), side(picture.width), CV_8U, picture.data[plane],
            static_cast<std::size_t>(picture.linesize[plane])};
}

/// Null for none, and without memory.
std::shared_ptr<AVFrame> turnedUpright(std::shared_ptr<AVFrame> i420, Orientation orientation) {
    if (!i420 || orientation.isUpright()) return i420;
    const cv::Size size = orientation.uprightSize({i420->width, i420->height});
    auto upright = FrameUtil::NewVideoFrame(size.width, size.height, AV_PIX_FMT_YUV420P, AVCOL_RANGE_MPEG,
                                            i420->colorspace);
    for (int plane = 0; upright && plane < 3; ++plane) {
        cv::Mat target = planeOf(*upright, plane);
        orientation.turn(planeOf(*i420, plane), target);
    }
    return upright;
}

/// At the end of the file: false when the video ends here.
bool beginAgain(PictureDecoder& decoder, bool loop, int id) {
    if (!loop) {
        LOG_I() << "VideoLayer: EOF without loop, decoder exits, id=" << id;
        return false;
    }
    const int result = decoder.rewind();
    if (result < 0) {
        LOG_E() << "VideoLayer: loop seek failed (" << hwcodec::AvErrorString(result)
                << "), stop looping, id=" << id;
    }
    return result >= 0;
}

}  // namespace

bool VideoLayer::UploadIfNeeded(const OverlayLayerSettings& settings) {
    loop_ = !settings.no_loop;
    if (settings.content != path_) {
        StopDecode();
        path_ = settings.content;
        id_ = settings.id;
        if (!path_.empty()) StartDecode();
    } else if (!path_.empty()) {
        follow(settings.paused);
    }
    return !path_.empty() && !decodeFailed_;
}

/// Pauses or resumes, and begins a finished video again where the settings ask for more.
void VideoLayer::follow(bool paused) {
    const bool wasPaused = std::exchange(paused_, paused);
    const bool finished = GetStatus().finished;
    if (paused) {
        if (!wasPaused) LOG_I() << "VideoLayer: paused, id=" << id_;
    } else if (finished && (wasPaused || loop_)) {
        StopDecode();
        StartDecode();
        LOG_I() << "VideoLayer: " << (wasPaused ? "resume" : "loop re-enabled")
                << " after finish → restart, id=" << id_;
    } else if (wasPaused) {
        rebasePending_ = true;
        LOG_I() << "VideoLayer: resume, will rebase, id=" << id_;
    }
}

Texture* VideoLayer::GetTexture(Time time) {
    const bool frozen = paused_ && videoMinusClock_;
    if (const auto earliest = queue_.earliest(); earliest && !frozen) {
        const bool rebase =
            std::exchange(rebasePending_, false) || !videoMinusClock_ || time - lastFrameTime_ > kLongestGap;
        const bool clockWentBack = !rebase && time < lastFrameTime_;
        if (clockWentBack) LOG_I() << "VideoLayer: main timeline reset detected, rebase, id=" << id_;
        if (rebase || clockWentBack) videoMinusClock_ = *earliest - time;
        lastFrameTime_ = time;
        texture_.show(queue_.advanceTo(time + *videoMinusClock_));
    }
    return texture_.empty() ? nullptr : &texture_;
}

void VideoLayer::StartDecode() {
    paused_ = false;
    videoMinusClock_.reset();
    decodeFailed_ = false;
    decodeThread_ = std::jthread([this](std::stop_token stop) { DecodeLoop(stop); });
    LOG_I() << "VideoLayer: start decode, id=" << id_;
}

/// The texture stays, so that nothing flickers until the next picture is there.
void VideoLayer::StopDecode() {
    decodeThread_ = {};
    queue_.clear();
}

void VideoLayer::DecodeLoop(std::stop_token stop) {
    platform::nameThisThread("overlay video");
    const auto fail = [this](const std::string& step) {
        LOG_E() << "VideoLayer decode failed: " << step << ", id=" << id_;
        decodeFailed_ = true;
    };
    PictureDecoder decoder;
    if (const auto failedStep = decoder.open(path_, PictureDecoder::Kind::Video)) return fail(*failedStep);
    Timeline timeline(decoder.frameDuration());
    FrameUtil::ScalerCache scalers(1);
    while (!stop.stop_requested()) {
        if (const auto decoded = decoder.takePicture()) {
            const auto picture =
                turnedUpright(toLimitedI420(decoded, scalers), decoder.orientationOf(*decoded));
            if (!picture) return fail("sws_getContext");
            queue_.push(timeline.place(decoder.timeOf(*decoded)), picture, stop);
        } else if (const int result = decoder.readPacket(); result == AVERROR_EOF) {
            if (timeline.passIsEmpty()) return fail("no picture");
            if (!beginAgain(decoder, loop_, id_)) return queue_.end();
            timeline.beginPass();
        } else if (result < 0) {
            LOG_E() << "VideoLayer: av_read_frame failed (" << hwcodec::AvErrorString(result)
                    << "), decoder exits, id=" << id_;
            return;
        }
    }
}

}  // namespace korva::vcam
