#include "effects/blur/hands/hand_follower.h"

#include <algorithm>

#include "effects/blur/hands/square_cut.h"
#include "effects/blur/i420.h"
#include "platform/system/thread_name.h"
#include "vision/common/log.h"

namespace vexa::bokeh {
namespace {

using namespace std::chrono_literals;
using hands::Hand;
using hands::HandNetwork;
using hands::PalmNetwork;
using hands::Square;

constexpr std::size_t kMostHands = 2;
constexpr float kLeastCertainty = 0.5F;
constexpr auto kLongestWait = 4ms;

// In frames.
constexpr int kPalmInterval = 5;
constexpr int kLeastSeen = 3;  ///< What is seen only now and then would blink.
constexpr int kMostMisses = 5;
constexpr int kMostLate = 30;
constexpr int kRest = 1800;

/// So much of the forearm must be in the matte. That may lose the arm as well, so what has been there counts
/// for some time, in each frame a little less.
constexpr float kJoined = 0.7F, kForgetting = 0.985F;
/// The part of a picture's shorter side that the square around a hand takes, if its owner sits at the camera.
constexpr float kNear = 0.35F;

/// What fails gives nothing.
template <class Work>
auto beside(Work work) {
    return std::async(std::launch::async, [work = std::move(work)]() -> decltype(work()) {
        platform::nameThisThread("hands");
        try {
            return work();
        } catch (const std::exception& error) {
            VEXA_LOG_E("no hands: %s", error.what());
            return {};
        }
    });
}

template <class Result>
bool isReady(const std::future<Result>& result, std::chrono::milliseconds wait = 0ms) {
    return result.valid() && result.wait_for(wait) == std::future_status::ready;
}

/// As large as the picture allows, with the place as near to its middle as can be.
Square squareWith(cv::Point2f place, cv::Size2f picture) {
    const float side = std::min(picture.width, picture.height);
    return {.centre = {std::clamp(place.x, side / 2, picture.width - side / 2),
                       std::clamp(place.y, side / 2, picture.height - side / 2)},
            .side = side};
}

bool areSame(const Square& one, const Square& other) {
    return cv::norm(one.centre - other.centre) < std::max(one.side, other.side) / 4;
}

}  // namespace

HandFollower::HandFollower(ImageFormat format, hands::LoadNetworks load)
    : format_(format), loading_(beside(std::move(load))) {}

void HandFollower::look(const cv::Mat& frame) {
    isCurrent_ = false;
    if (!isAwake()) return;
    picture_ = format_ == ImageFormat::I420 ? qorm::pictureSizeOfI420(frame) : frame.size();
    if (isReady(palms_)) follow(palms_.get());
    if (!palms_.valid()) lookForPalms(frame);
    if (isReady(hands_)) takeHands();  // Too late for the frame before.
    isCurrent_ = !followed_.empty() && !hands_.valid();
    if (isCurrent_) lookAtHands(frame);
}

bool HandFollower::isAwake() {
    if (isReady(loading_)) networks_ = loading_.get();
    if (rest_ > 0) --rest_;
    return networks_ && rest_ == 0;
}

/// A hand that has just been lost in its motion is looked for at once. Else one half of the picture and the
/// other have turns.
void HandFollower::lookForPalms(const cv::Mat& frame) {
    const auto lost = std::ranges::find_if(followed_, [](const Followed& each) { return each.misses > 0; });
    const int interval = kPalmInterval * (1 + static_cast<int>(followed_.size()));
    if (++frames_ % interval != 0 && lost == followed_.end()) return;
    const bool first = frames_ / interval % 2 == 0;
    const cv::Point2f corner = first ? cv::Point2f() : cv::Point2f(picture_.width, picture_.height);
    const Square square = squareWith(lost == followed_.end() ? corner : lost->square.centre, picture_);
    palms_ = beside([this, square, small = cutSquare(frame, format_, square, PalmNetwork::kSide)] {
        return networks_->palms.find(small, square);
    });
}

void HandFollower::follow(const std::vector<Square>& palms) {
    for (const Square& palm : palms) {
        const auto isThis = [&](const Followed& known) { return areSame(known.square, palm); };
        if (followed_.size() < kMostHands && std::ranges::none_of(followed_, isThis))
            followed_.push_back({.square = palm});
    }
}

void HandFollower::lookAtHands(const cv::Mat& frame) {
    struct Part {
        Square square;
        cv::Mat picture;
    };
    std::vector<Part> parts;
    for (const Followed& each : followed_)
        parts.push_back({each.square, cutSquare(frame, format_, each.square, HandNetwork::kSide)});
    hands_ = beside([this, parts = std::move(parts)] {
        std::vector<Hand> hands;
        for (const auto& [square, picture] : parts)
            hands.push_back(networks_->joints.find(picture, square));
        return hands;
    });
}

void HandFollower::takeHands() {
    const std::vector<Hand> found = hands_.get();
    for (std::size_t i = 0; i < found.size(); ++i) {
        Followed& each = followed_[i];
        if (found[i].certainty < kLeastCertainty) {
            each.seen = 0;
            ++each.misses;
            continue;
        }
        each.square = hands::squareAround(found[i].joints);
        if (each.seen > 0)  // It goes on as it has moved.
            each.square.centre += each.square.centre - hands::squareAround(each.hand.joints).centre;
        each.hand = found[i];
        each.misses = 0;
        ++each.seen;
    }
    // What has never been drawn may be no hand at all.
    std::erase_if(followed_,
                  [](const Followed& each) { return each.misses > (each.isJoined() ? kMostMisses : 0); });
}

std::vector<cv::Point> HandFollower::draw(cv::Mat& matte) {
    if (rest_ > 0 || !hands_.valid()) return {};
    const bool inTime = isCurrent_ && isReady(hands_, late_ == 0 ? kLongestWait : 0ms);
    if (inTime) takeHands();
    late_ = inTime ? 0 : late_ + 1;
    if (late_ > kMostLate) rest();
    // One frame later a hand is hardly elsewhere, but the room must not come with it.
    if (late_ > 1 || rest_ > 0) return {};

    const cv::Mat found = matte.clone();
    std::vector<cv::Point> places;
    const auto addPlace = [&](cv::Point place) {
        if (cv::Rect({}, matte.size()).contains(place)) places.push_back(place);
    };
    for (Followed& each : followed_) {
        const bool isSeen = each.seen >= kLeastSeen;
        if (isSeen) {
            each.arm = armOf(each.hand.joints, each.arm, found, picture_);
            each.joined = std::max(each.arm->share, each.joined * kForgetting);
        }
        if (!each.isJoined()) continue;
        if (isSeen) drawHand(matte, each.hand.joints, *each.arm, picture_);
        if (!isNear(each.square)) continue;
        addPlace(each.arm->end);  // It is still there when the hand is lost for a moment.
        if (isSeen) addPlace(each.hand.joints[9] * static_cast<float>(matte.cols) / picture_.width);
    }
    return places;
}

/// Only the places of the hands are worth another look afterwards.
void HandFollower::rest() {
    rest_ = kRest;
    late_ = 0;
    for (Followed& each : followed_)
        each = {.square = each.square};
}

bool HandFollower::Followed::isJoined() const {
    return joined > kJoined;
}

bool HandFollower::isNear(const Square& square) const {
    return square.side > kNear * std::min(picture_.width, picture_.height);
}

}  // namespace vexa::bokeh
