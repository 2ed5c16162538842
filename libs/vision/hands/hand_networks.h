#pragma once

#include <array>
#include <functional>
#include <memory>
#include <string>
#include <vector>

#include <opencv2/core/mat.hpp>

#include "vision/engine/network.h"

/// Two networks that find hands: one their palms in a whole picture, the other their joints in a part of it.
namespace vexa::hands {

/// A square part of a picture, in its pixels, turned clockwise by the angle in radians. In one that holds a
/// hand the fingers point to its upper side.
struct Square {
    cv::Point2f centre;
    float side = 0;
    float angle = 0;

    /// Where a point of the square lies in the picture; from -0.5 to 0.5 on both axes.
    [[nodiscard]] cv::Point2f at(cv::Point2f inner) const;
};

/// The wrist, then four joints of each finger from its root to its tip, from the thumb to the little finger.
using Joints = std::array<cv::Point2f, 21>;
inline constexpr int kWrist = 0;

struct Hand {
    Joints joints;
    float certainty = 0;  ///< That it is one, from 0 to 1.
};

/// Around the whole hand, also when it has moved a little.
[[nodiscard]] Square squareAround(const Joints& joints);

/// Both take a square of some picture, reduced and in RGB, and tell where in that picture something is. What
/// fails throws a std::exception. One thread at a time for each.
class PalmNetwork {
public:
    static constexpr int kSide = 192;  ///< Of the picture that it takes, in pixels.

    /// `model` is the file of the network.
    explicit PalmNetwork(const std::string& model);
    /// A square around each hand that shows its palm or back, the surest first.
    [[nodiscard]] std::vector<Square> find(const cv::Mat& picture, const Square& square);

private:
    engine::Network network_;
};

class HandNetwork {
public:
    static constexpr int kSide = 224;

    explicit HandNetwork(const std::string& model);
    [[nodiscard]] Hand find(const cv::Mat& picture, const Square& square);

private:
    engine::Network network_;
};

struct Networks {
    Networks(const std::string& palmModel, const std::string& handModel)
        : palms(palmModel), joints(handModel) {}

    PalmNetwork palms;
    HandNetwork joints;
};
/// Null when they can't be had.
using LoadNetworks = std::function<std::unique_ptr<Networks>()>;

}  // namespace vexa::hands
