/*
 * Works out from a person's joints where his head is and whether it is seen well. The middle
 * between the ears carries most of it: it places the estimated head, is tested against boxes, and
 * shows that two detections are of one person. The number of joints is checked before one is read,
 * and with too few of them the answer is no, or nothing.
 */
#include "tracking/crowds/framing/person_pose.h"

#include <algorithm>
#include <numeric>

#include "tracking/geometry/boxes.h"

namespace vexa {
namespace {

enum Joint : std::size_t { kNose = 0, kLeftEar = 3, kRightEar = 4, kLeftShoulder = 5, kRightShoulder = 6 };
constexpr std::size_t kUpperJoints = 7;

constexpr double kReliableScore = 0.5;
constexpr double kTwinDistance = 16;

// The head's sides, as shares of the distance of the ears or of each other.
constexpr double kHeadWidth = 1.1;
constexpr double kHeadHeight = 1.2;
constexpr double kHeadAboveEars = 0.15;  ///< Its middle.
constexpr double kSmallestHead = 10;

bool isComplete(const PersonPose& pose) {
    return pose.keypoints.size() >= kUpperJoints && pose.keypoints.size() == pose.scores.size();
}

/// In a view from the side the ears are too close together to tell the head's size.
cv::Size2d headSizeOf(const PersonPose& pose, double personSize) {
    const double ears = cv::norm(pose.keypoints[kLeftEar] - pose.keypoints[kRightEar]) * kHeadWidth;
    const double shoulders = cv::norm(pose.keypoints[kLeftShoulder] - pose.keypoints[kRightShoulder]);
    double width = ears * kHeadWidth;
    // The shoulders stand in for the ears. For a person of size 100, shoulders 50 apart give a
    // width of 10 + 25 = 35, and shoulders 30 apart give 10 + 20 = 30.
    if (ears < 0.1 * personSize)
        width = 10 + (shoulders > 0.4 * personSize ? 0.5 * shoulders : 0.2 * personSize);
    return {width, width * kHeadHeight};
}

std::optional<cv::Point2f> middleOfEars(std::span<const cv::Point2f> keypoints) {
    if (keypoints.size() <= kRightEar) return std::nullopt;
    return (keypoints[kLeftEar] + keypoints[kRightEar]) / 2;
}

}  // namespace

bool IsPersonPoseReliable(const PersonPose& pose) {
    if (!isComplete(pose)) return false;
    const auto upper = pose.scores.first(kUpperJoints);
    // As it is the mean that counts, one hidden joint can be made up for: six scores of 0.6 and
    // one of 0 give 0.51, which is enough.
    return std::accumulate(upper.begin(), upper.end(), 0.f) / kUpperJoints > kReliableScore;
}

std::optional<cv::Rect2d> EstimateHeadBox(const PersonPose& pose) {
    if (!isComplete(pose) || pose.box.empty()) return std::nullopt;
    const double personSize = std::min(pose.box.width, pose.box.height);
    const cv::Size2d size = headSizeOf(pose, personSize);
    // isComplete has made sure of the ears, so the optional holds a value. As y grows downwards, a
    // head 40 high has its centre 6 above the ears.
    const cv::Point2d centre =
        cv::Point2d(*middleOfEars(pose.keypoints)) - cv::Point2d(0, kHeadAboveEars * size.height);
    // The person's size has the last word over the smallest head: in a box whose shorter side is
    // 8, the head is 8 by 8 and not 10 by 10.
    return boxAround(centre,
                     {std::min(personSize, std::max({0.1 * personSize, size.width, kSmallestHead})),
                      std::min(personSize, std::max({0.12 * personSize, size.height, kSmallestHead}))});
}

bool hasHeadIn(const cv::Rect2d& box, const PersonPose& pose) {
    const auto ears = middleOfEars(pose.keypoints);
    // If there is a middle of the ears there are at least five joints, so the nose can be read as
    // well.
    return ears && (box.contains(pose.keypoints[kNose]) || box.contains(*ears));
}

void dropTwins(std::vector<ObjectDetection>& people) {
    std::vector<std::size_t> order(people.size());
    std::iota(order.begin(), order.end(), 0);
    // The surest come first and so claim their place before their twins. Equal scores keep the
    // detector's order.
    std::ranges::stable_sort(order, std::greater(), [&](std::size_t i) { return people[i].score; });

    std::vector<cv::Point2f> heads;
    std::vector<std::size_t> stay;
    for (const std::size_t i : order) {
        const auto head = middleOfEars(people[i].keypoints);
        const auto isHere = [&](cv::Point2f other) { return cv::norm(*head - other) < kTwinDistance; };
        // Someone without ears to compare stays and pushes nobody out. `head` has to be tested
        // first, since isHere reads its value.
        if (head && std::ranges::any_of(heads, isHere)) continue;
        if (head) heads.push_back(*head);
        stay.push_back(i);
    }
    // Brings back the order in which the detector gave them.
    std::ranges::sort(stay);
    std::vector<ObjectDetection> remaining;
    for (const std::size_t i : stay)
        remaining.push_back(std::move(people[i]));
    people = std::move(remaining);
}

}  // namespace vexa
