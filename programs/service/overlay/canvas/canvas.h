#pragma once

#include <memory>

#include "service/overlay/canvas/texture.h"

struct AVBufferPool;

namespace korva::vcam {

/// Makes BGRA pictures of one size on the processor: a camera's picture with textures over it.
class Canvas {
public:
    explicit Canvas(cv::Size size);
    ~Canvas();
    Canvas(const Canvas&) = delete;
    Canvas& operator=(const Canvas&) = delete;

    [[nodiscard]] cv::Size size() const { return size_; }

    /// Whether a picture of this AVPixelFormat can be the ground.
    [[nodiscard]] static bool takesFormat(int pixelFormat);
    /// Begins a new picture with a copy of `ground`, which has the canvas' size and gives its times. Planes
    /// count as BT.601 of limited range, as everywhere on a picture's way. False without memory.
    [[nodiscard]] bool begin(const AVFrame& ground);
    void draw(Texture& texture, const Placement& placement);
    /// The picture since `begin`. It may outlive the canvas.
    [[nodiscard]] std::shared_ptr<AVFrame> finish();

private:
    cv::Size size_;
    AVBufferPool* pool_;
    std::shared_ptr<AVFrame> picture_;
    cv::Mat pixels_;  ///< Those of `picture_`.
};

}  // namespace korva::vcam
