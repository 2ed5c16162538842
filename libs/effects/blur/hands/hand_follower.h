#pragma once

#include <future>
#include <memory>
#include <optional>
#include <vector>

#include <opencv2/core/mat.hpp>

#include "effects/blur/hands/hand_shape.h"
#include "vision/common/image_format.h"
#include "vision/hands/hand_networks.h"

namespace vexa::bokeh {

/// Follows raised hands from frame to frame and puts them into the mattes, which often lack them. One thread
/// at a time; the networks run on threads of their own, beside the matting.
///
///     follower.look(frame);
///     ... the frame's matte is made ...
///     follower.draw(matte);
class HandFollower {
public:
    /// `load` is called on a thread of its own. Until it is done, and if it gives nothing, no hand is drawn.
    HandFollower(ImageFormat format, hands::LoadNetworks load);

    /// Doesn't need the frame after it has returned.
    void look(const cv::Mat& frame);
    /// Takes the last frame's matte. Waits only a little for hands that haven't been found yet, and gives up
    /// for some time if they always come too late. Returns places in the matte that show a near hand for
    /// certain.
    [[nodiscard]] std::vector<cv::Point> draw(cv::Mat& matte);

private:
    struct Followed {
        hands::Square square;  ///< Where the next frame should show it.
        hands::Hand hand;
        int seen = 0;    ///< In so many frames in a row, up to the last one.
        int misses = 0;  ///< In so many frames since then.
        std::optional<Arm> arm;
        float joined = 0;  ///< How much speaks for it that it belongs to somebody in the matte.

        [[nodiscard]] bool isJoined() const;
    };

    [[nodiscard]] bool isAwake();
    void lookForPalms(const cv::Mat& frame);
    void follow(const std::vector<hands::Square>& palms);
    void lookAtHands(const cv::Mat& frame);
    void takeHands();
    void rest();
    [[nodiscard]] bool isNear(const hands::Square& square) const;

    ImageFormat format_;
    std::unique_ptr<hands::Networks> networks_;
    std::vector<Followed> followed_;
    cv::Size2f picture_;
    bool isCurrent_ = false;  ///< The hands that are being looked for are those of the last frame.
    int frames_ = 0;
    int late_ = 0;  ///< So many frames in a row had their hands too late.
    int rest_ = 0;  ///< So many frames are still to pass without hands.

    // These come last, since the end of each waits for its thread.
    std::future<std::unique_ptr<hands::Networks>> loading_;
    std::future<std::vector<hands::Square>> palms_;
    std::future<std::vector<hands::Hand>> hands_;
};

}  // namespace vexa::bokeh
