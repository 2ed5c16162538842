#pragma once

#include <chrono>
#include <optional>

#include "desktop/overlays/editor/overlay_utils.h"

namespace Webcam {

/// One drag of an overlay's frame, from the press of the mouse button to its release.
class OverlayGesture {
public:
    using Time = std::chrono::steady_clock::time_point;

    /// A corner resizes: the opposite one stays where it is, and the frame keeps its shape.
    enum class Kind { Move, Resize, Rotate };
    struct Start {
        Kind kind = Kind::Move;
        overlayUtils::Frame frame;
        QPointF pointer;
        QSizeF picture;
        QSizeF largestFrame;
    };

    explicit OverlayGesture(const Start& start);

    void follow(QPointF pointer, Time now);

    [[nodiscard]] Kind kind() const { return start_.kind; }
    [[nodiscard]] const overlayUtils::Frame& frame() const { return frame_; }
    /// The present size as a multiple of the size at the start.
    [[nodiscard]] double scale() const { return scale_; }
    /// False for a mere click.
    [[nodiscard]] bool changedAnything() const { return changed_; }

private:
    void resize(QPointF pointer);
    void rotate(QPointF pointer, Time now);

    Start start_;
    overlayUtils::Frame frame_;
    QPointF fixedCorner_;
    double scale_ = 1;
    bool changed_ = false;
    std::optional<double>
        snappedTo_;  ///< The right angle that was taken last, until the pointer has left it.
    Time snapEnds_;
};

}  // namespace Webcam
