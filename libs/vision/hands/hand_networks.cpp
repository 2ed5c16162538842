/*
 * Finds hands in two stages. `PalmNetwork` looks for palms in a picture cut from a square and
 * gives a turned square around each hand; `HandNetwork` finds the joints in the picture of such a
 * square. Both work in fractions of their input picture and map the results back through the
 * square, so that these are in the coordinates the square was given in. `squareAround` makes a
 * square from joints already found.
 */
#include "vision/hands/hand_networks.h"

#include <algorithm>
#include <cmath>

#include "vision/common/status.h"
#include "vision/models/model_dencrypt.h"
#include "vision/tensors/util_functions.h"

namespace vexa::hands {
namespace {

constexpr float kLeastScore = 0.5F;
constexpr float kSamePalm = 0.3F;  ///< The overlap of two boxes around one palm.

engine::Network load(const std::string& file) {
    std::vector<std::uint8_t> model;
    if (const int code = loadModel(file, model))
        throw std::runtime_error(file + " can't be loaded: " + std::to_string(code));
    return {model, {.threads = 1, .parallelOperators = 1}};
}

void run(engine::Network& network, const cv::Mat& picture, int side) {
    static constexpr float kMean[3] = {};
    static constexpr float kNormal[3] = {1.0F / 255, 1.0F / 255, 1.0F / 255};
    const auto memory = network.inputs().front().memory;
    // The matrix lies over the network's own input memory, so preparing the picture fills the
    // input without another copy. The check below ensures that the model takes three floats for
    // each pixel of this size.
    cv::Mat input(side, side, CV_32FC3, memory.data());
    if (memory.size() != util::byteSizeOf(input)) throw std::runtime_error("no network for hands");
    if (util::PrepareInputTensor(picture, input.size(), input, {.mean = kMean, .normal = kNormal}) !=
        status::kOk)
        throw std::invalid_argument("no picture of three colours");
    network.run();
}

/// What the network tells of a palm, in fractions of the picture.
struct Palm {
    float score;
    cv::Rect2f box;
    cv::Point2f wrist;
    cv::Point2f middle;  ///< The root of the middle finger.
};

/// The network looks from the middles of these cells, from several in each.
std::vector<cv::Point2f> cells() {
    struct Grid {
        int cells;
        int looks;
    };
    // Gives 24 * 24 * 2 + 12 * 12 * 6 = 2016 centres, row by row. The order must match that of the
    // network's results, which `palmsOf` pairs with them by index.
    std::vector<cv::Point2f> centres;
    for (const auto& [cells, looks] : {Grid{24, 2}, Grid{12, 6}}) {
        for (int i = 0; i < cells * cells; ++i) {
            const cv::Point cell(i % cells, i / cells);
            centres.insert(centres.end(), looks, (cv::Point2f(cell) + cv::Point2f(0.5F, 0.5F)) / cells);
        }
    }
    return centres;
}

// Both spans must cover all the centres: 18 numbers for each in `places` and one in `scores`. The
// points are offsets from the centre in pixels of the input, and become fractions here.
std::vector<Palm> palmsOf(std::span<const float> places, std::span<const float> scores) {
    static const std::vector<cv::Point2f> centres = cells();
    constexpr std::size_t kNumbers = 18;  // A box's centre and size, and seven points.
    std::vector<Palm> palms;
    for (std::size_t i = 0; i < centres.size(); ++i) {
        // Squeezes the raw score into 0 to 1. A raw 0 becomes 0.5 and is just kept.
        const float score = 1 / (1 + std::exp(-scores[i]));
        if (score < kLeastScore) continue;
        const auto point = [&](int index) {
            const float* const values = &places[i * kNumbers + 2 * index];
            return cv::Point2f(values[0], values[1]) / PalmNetwork::kSide;
        };
        const cv::Point2f size = point(1);
        palms.push_back({.score = score,
                         .box = {centres[i] + point(0) - size / 2, cv::Size2f(size)},
                         .wrist = centres[i] + point(2),
                         .middle = centres[i] + point(4)});
    }
    // The best come first, so that `find` keeps the strongest of several boxes around one palm.
    std::ranges::sort(palms, std::greater(), &Palm::score);
    return palms;
}

// The shared area over the joint area. Two equal boxes that share half of each give 0.5 / 1.5 =
// 0.33, which counts as one palm.
float overlap(const cv::Rect2f& one, const cv::Rect2f& other) {
    const float shared = (one & other).area();
    return shared / (one.area() + other.area() - shared);
}

// Zero is straight up, as y grows downwards, and the angle grows clockwise: (1, 0) gives a quarter
// turn.
float angleOf(cv::Point2f fromWrist) {
    return std::atan2(fromWrist.x, -fromWrist.y);
}

// Goes with `angleOf`: (0, -1) turned by a quarter becomes (1, 0).
cv::Point2f turned(cv::Point2f point, float angle) {
    const float c = std::cos(angle), s = std::sin(angle);
    return {c * point.x - s * point.y, s * point.x + c * point.y};
}

Square squareAround(const Palm& palm) {
    const float angle = angleOf(palm.middle - palm.wrist);
    const cv::Point2f centre = (palm.box.tl() + palm.box.br()) / 2;
    // Moves half a box towards the fingers and widens. An upright palm of 0.2 x 0.2 gives a centre
    // 0.1 higher and a side of 0.52.
    return {.centre = centre + turned({0, -palm.box.height / 2}, angle),
            .side = 2.6F * std::max(palm.box.width, palm.box.height),
            .angle = angle};
}

}  // namespace

// `inner` is measured from the middle in sides, so (0, 0) is the centre and 0.5 lies on an edge.
cv::Point2f Square::at(cv::Point2f inner) const {
    return centre + turned(inner * side, angle);
}

Square squareAround(const Joints& joints) {
    // Joint 10 counts half, and joints 6 and 14 a quarter each.
    const cv::Point2f knuckles = ((joints[6] + joints[14]) / 2 + joints[10]) / 2;
    const float angle = angleOf(knuckles - joints[kWrist]);
    std::vector<cv::Point2f> upright;  // Fingertips tell little of where the hand goes.
    // Turning the joints back by the angle makes the box below follow the hand and not the
    // picture's axes.
    for (const int joint : {0, 1, 2, 3, 5, 6, 9, 10, 13, 14, 17, 18})
        upright.push_back(turned(joints[joint], -angle));
    const auto [left, right] = std::ranges::minmax(upright, {}, &cv::Point2f::x);
    const auto [top, bottom] = std::ranges::minmax(upright, {}, &cv::Point2f::y);
    const float width = right.x - left.x, height = bottom.y - top.y;
    // The centre is above the middle of the box, towards the fingers. It is still in the turned
    // coordinates, so the next line turns it back.
    const cv::Point2f centre(left.x + width / 2, top.y + height * 0.4F);
    return {.centre = turned(centre, angle), .side = 2 * std::max(width, height), .angle = angle};
}

PalmNetwork::PalmNetwork(const std::string& model) : network_(load(model)) {}

std::vector<Square> PalmNetwork::find(const cv::Mat& picture, const Square& square) {
    run(network_, picture, kSide);
    const auto outputs = network_.outputs();
    const std::vector<Palm> palms =
        palmsOf({outputs[0].data<float>(), outputs[0].memory.size() / sizeof(float)},
                {outputs[1].data<float>(), outputs[1].memory.size() / sizeof(float)});
    std::vector<Square> squares;
    std::vector<cv::Rect2f> taken;
    for (const Palm& palm : palms) {
        // Compares with the kept palms only, so a dropped box can't suppress another.
        if (std::ranges::any_of(taken, [&](const auto& box) { return overlap(box, palm.box) > kSamePalm; }))
            continue;
        taken.push_back(palm.box);
        const Square hand = squareAround(palm);
        // Half is taken off because `at` measures from the middle. Sides multiply and angles add:
        // a hand of 0.5 in a square of 400 gets a side of 200.
        squares.push_back({.centre = square.at(hand.centre - cv::Point2f(0.5F, 0.5F)),
                           .side = square.side * hand.side,
                           .angle = square.angle + hand.angle});
    }
    return squares;
}

HandNetwork::HandNetwork(const std::string& model) : network_(load(model)) {}

Hand HandNetwork::find(const cv::Mat& picture, const Square& square) {
    run(network_, picture, kSide);
    const auto outputs = network_.outputs();
    // The second output's first value is the certainty. The first output holds three floats for
    // each joint, in pixels of the input.
    Hand hand{.certainty = *outputs[1].data<float>()};
    const float* value = outputs[0].data<float>();
    for (cv::Point2f& joint : hand.joints) {
        joint = square.at(cv::Point2f(value[0], value[1]) / kSide - cv::Point2f(0.5F, 0.5F));
        value += 3;  // The third is the depth.
    }
    return hand;
}

}  // namespace vexa::hands
