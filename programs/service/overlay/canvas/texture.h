#pragma once

#include <memory>
#include <optional>

#include <opencv2/core/mat.hpp>

struct AVFrame;

namespace korva::vcam {

/// Where and how a texture is drawn, in pixels.
struct Placement {
    bool operator==(const Placement&) const = default;

    cv::Rect2f source;              ///< The part of the texture that is shown.
    cv::Rect2f box;                 ///< Its place on the canvas before it is turned.
    cv::Point2f pivot;              ///< From the box's top left corner.
    float degrees = 0;              ///< Clockwise.
    bool flipHorizontally = false;  ///< Inside the box, before the turn.
    bool flipVertically = false;
    float opacity = 1;
};

/// A texture as it shows on the canvas.
struct Sprite {
    cv::Mat pixels;  ///< BGRA with premultiplied alpha, all inside the canvas. Empty when nothing shows.
    cv::Point corner;
    bool opaque = false;
};

/// The picture that a layer shows now. It keeps its last sprite, so a picture that neither changes nor moves
/// is scaled and turned only once.
class Texture {
public:
    /// Turns BGRA with straight alpha into what `show` takes.
    static void premultiply(cv::Mat& picture);

    /// BGRA with premultiplied alpha. The pixels are shared and must not change any more.
    void show(const cv::Mat& picture);
    /// YUV420P of limited range: BT.709 where its colour space says so, else BT.601. Shared likewise.
    void show(std::shared_ptr<const AVFrame> picture);

    [[nodiscard]] cv::Size size() const;
    [[nodiscard]] bool empty() const { return size().empty(); }

    /// Valid until the next call on this texture.
    [[nodiscard]] const Sprite& sprite(const Placement& placement, cv::Size canvas);

private:
    Sprite makeSprite(const Placement& placement, cv::Size canvas);
    void fit(const Placement& placement, cv::Size size);
    void fitVideo(cv::Rect source, cv::Size size);

    cv::Mat picture_;  ///< At most one of these two is set.
    std::shared_ptr<const AVFrame> video_;

    cv::Mat scaledPlanes_;  ///< These three keep their memory from one picture to the next.
    cv::Mat fitted_;
    cv::Mat turned_;

    Sprite sprite_;
    std::optional<std::pair<Placement, cv::Size>> spriteIsFor_;
};

}  // namespace korva::vcam
