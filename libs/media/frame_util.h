#pragma once

#include <cstddef>
#include <cstdint>
#include <memory>
#include <string>
#include <vector>

struct AVFrame;
struct AVPacket;
struct SwsContext;
namespace cv {
class Mat;
template <class T>
class Size_;
using Size = Size_<int>;
}  // namespace cv

/// FFmpeg's frames and packets with shared ownership, their way to and from OpenCV's images, and their
/// scaling. Pixel formats, colour ranges and colour spaces are FFmpeg's numbers (AVPixelFormat, AVColorRange,
/// AVColorSpace).
namespace FrameUtil {

std::shared_ptr<AVFrame> NewAVFrame();
std::shared_ptr<AVPacket> NewAVPacket();
/// Null when there is no memory for the planes, or no such picture. An alignment of 0 leaves the choice to
/// FFmpeg.
std::shared_ptr<AVFrame> NewAVFrameWithBuffer(int width, int height, int pixelFormat, int alignment = 0);
/// A frame for the formats of graphics cards has no planes. Null as above.
std::shared_ptr<AVFrame> NewVideoFrame(int width, int height, int pixelFormat, int colorRange,
                                       int colorSpace);

/// Makes a YUVJ420P frame one of YUV420P, in place: its samples go from the full to the limited range.
void LimitRange(AVFrame& frame);

/// The frame as a BGR image; empty for a frame without size and for formats other than YUV420P, YUVJ420P,
/// UYVY422, NV12 and RGBA.
cv::Mat AVFrameToMat(const std::shared_ptr<AVFrame>& frame);
/// A BGR image as a frame. Only YUYV422 of limited range and BT.601 is asked for; null for anything else.
std::shared_ptr<AVFrame> MatToAVFrame(const cv::Mat& image, int pixelFormat, int colorRange, int colorSpace);

/// A small file can claim any size, and a program must not run out of memory over it.
inline constexpr std::int64_t kMostPixels = 8192 * 8192;

/// An image file (a path in UTF-8) as BGR; empty when it can't be read or has more than `kMostPixels`.
cv::Mat ReadImageFile(const std::string& path);

/// Whether two sizes have the same shape. The padded sizes of video files (1920x1088, 736x1280, 2176x3840)
/// count as the sizes that they stand for.
bool IsSameAspectRatio(cv::Size first, cv::Size second);

enum class Fit {
    CropOnly,      ///< The middle of the image, in the target's shape but at its own scale.
    CropAndScale,  ///< The same, at the target's size.
};
/// An image of the target's size is returned as it is and shares its pixels.
cv::Mat FitMat(const cv::Mat& image, cv::Size target, Fit fit = Fit::CropAndScale);

/// Converts frames of one size and format into another; made by a ScalerCache.
class Scaler {
public:
    ~Scaler();
    Scaler(const Scaler&) = delete;
    Scaler& operator=(const Scaler&) = delete;

    /// Scales into a new frame with the source's times and colours. Negative, and a null frame, on failure.
    int ScaleFrame(const std::shared_ptr<AVFrame>& source, std::shared_ptr<AVFrame>& scaled);
    /// Scales into a frame of the target's size and format; its times and colours stay. Negative on failure,
    /// -1 when one of the frames is missing.
    int ScaleFrameInto(const std::shared_ptr<AVFrame>& source, const std::shared_ptr<AVFrame>& target);

private:
    friend class ScalerCache;
    Scaler(const AVFrame& source, const AVFrame& target);
    void SetColorAttr(bool sourceFull, int colorSpace, bool targetFull);
    bool works() const { return planar_ || context_; }

    int width_;
    int height_;
    int format_;
    bool planar_ = false;     ///< From YUV420P to YUV420P; needs no context.
    bool toLimited_ = false;  ///< And from full to limited range.
    SwsContext* context_ = nullptr;
};

/// Keeps the last few scalers, since making one is expensive. Used by one thread.
class ScalerCache {
public:
    explicit ScalerCache(std::size_t capacity) : capacity_(capacity) {}

    /// The scaler for frames like the source into frames like the target; null when FFmpeg can't convert
    /// them. Its colours are those of the first pair; a target of unspecified range keeps the source's range.
    std::shared_ptr<Scaler> GetScaler(const std::shared_ptr<AVFrame>& source,
                                      const std::shared_ptr<AVFrame>& target);

private:
    struct Entry {
        std::shared_ptr<Scaler> scaler;
        int sourceFormat;
        int sourceWidth;
        int sourceHeight;
    };
    std::size_t capacity_;
    std::vector<Entry> entries_;  ///< Oldest first.
};

}  // namespace FrameUtil
