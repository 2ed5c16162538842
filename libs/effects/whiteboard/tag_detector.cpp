/*
 * Runs AprilTag on a grey image and hands its results out as plain values. A detector is set up
 * once for the single tag family; detect then optionally caps bright pixels, lends the pixels to
 * the library and copies what it finds before the library's own list is freed. MergeDetections
 * joins the results of several such runs, using overlap to recognise a tag and a rank to choose
 * between two sightings. The detector and the capped image are shared by the calls, so one object
 * must not detect on two threads at once.
 */
#include "effects/whiteboard/tag_detector.h"

#include <algorithm>
#include <cmath>
#include <numbers>
#include <tuple>

#include <opencv2/imgproc.hpp>

#include "effects/whiteboard/tag9l.h"

namespace vexa {
namespace {

bool areSameTag(const TagDetection& first, const TagDetection& second) {
    const auto outline = [](const TagDetection& tag) {
        return std::vector<cv::Point2f>(tag.p.begin(), tag.p.end());
    };
    std::vector<cv::Point2f> common;
    // With one code in the family the id can't tell one tag on the board from another, so the
    // outlines have to overlap as well. Outlines that merely touch have a common area of 0 and
    // stay separate.
    return first.id == second.id && cv::intersectConvexConvex(outline(first), outline(second), common) > 0;
}

/// The smaller one is the better detection.
auto rankOf(const TagDetection& tag) {
    const auto& p = tag.p;
    // Compared from left to right: fewer wrong bits, then squarer, then the larger margin, which
    // is negated for that. The coordinates settle ties, so the choice doesn't depend on the order
    // of the detections.
    return std::tuple(tag.hamming, QuadRectangularityError(tag), -tag.decision_margin,
                      std::array{p[0].x, p[0].y, p[1].x, p[1].y, p[2].x, p[2].y, p[3].x, p[3].y});
}

TagDetection copyOf(const apriltag_detection_t& found) {
    TagDetection tag{.id = found.id,
                     .hamming = found.hamming,
                     .decision_margin = found.decision_margin,
                     .H = cv::Matx33d(found.H->data)};
    for (std::size_t k = 0; k < tag.p.size(); ++k)
        tag.p[k] = {found.p[k][0], found.p[k][1]};
    return tag;
}

}  // namespace

double angleBetween(cv::Point2d first, cv::Point2d second) {
    const double cosine = first.dot(second) / (cv::norm(first) * cv::norm(second));
    // Rounding can push the cosine of parallel vectors just past 1, where acos gives NaN. A vector
    // of length zero still gives NaN, and callers rely on comparisons with that being false.
    return std::acos(std::clamp(cosine, -1.0, 1.0)) * 180 / std::numbers::pi;
}

float QuadRectangularityError(const TagDetection& tag) {
    double error = 0;
    for (std::size_t k = 0; k < 4; ++k)
        error += std::abs(90 - angleBetween(tag.p[(k + 3) % 4] - tag.p[k], tag.p[(k + 1) % 4] - tag.p[k]));
    return static_cast<float>(error);
}

void MergeDetections(std::vector<TagDetection>& target, const std::vector<TagDetection>& source) {
    // `source` must be a different vector, because insert can't take a range from its own target.
    target.insert(target.end(), source.begin(), source.end());
    for (std::size_t first = 0; first < target.size(); ++first) {
        for (std::size_t second = first + 1; second < target.size();) {
            if (!areSameTag(target[first], target[second])) {
                ++second;
                continue;
            }
            const bool keepsFirst = rankOf(target[first]) < rankOf(target[second]);
            // The last item fills the loser's slot. If the first one won, `second` stays put, as
            // its slot holds an item not yet compared. If it lost, the comparisons start over:
            // when A loses to B in [A, B, C, D], the list becomes [D, B, C] and D has to meet B
            // and C.
            target[keepsFirst ? second : first] = target.back();
            target.pop_back();
            if (!keepsFirst) second = first + 1;
        }
    }
}

struct TagDetector::Library {
    // Declared before the detector and so destroyed after it, since the detector refers to the
    // family until its end.
    Tag9l tags;
    std::unique_ptr<apriltag_detector_t, decltype(&apriltag_detector_destroy)> detector{
        apriltag_detector_create(), apriltag_detector_destroy};
};

TagDetector::TagDetector() : library_(std::make_unique<Library>()) {
    apriltag_detector_t& detector = *library_->detector;
    apriltag_detector_add_family_bits(&detector, library_->tags.family(), /*bits_corrected=*/0);
    detector.nthreads = 1;
    detector.quad_sigma = 0;
    // Moves the outlines onto nearby strong gradients, which wins back precision lost by searching
    // a smaller image.
    detector.refine_edges = true;
    detector.qtp.min_white_black_diff = 30;
}

// Defined here because the unique_ptr needs the complete Library to destroy it.
TagDetector::~TagDetector() = default;

std::vector<TagDetection> TagDetector::detect(const cv::Mat& grey, Options options) {
    // No tag fits into a smaller image, and the library reads past the end of one without a whole tile.
    constexpr int kLeastSide = 8;
    // With a decimation of 2 the shorter side needs 16 pixels. An empty image ends here too.
    if (std::min(grey.cols, grey.rows) < kLeastSide * options.decimation) return {};

    // The library's threshold lies halfway between the darkest and the brightest pixel nearby.
    const bool caps = options.boardColour < 255;
    // With glare of 255 beside black of 40 the threshold is 147.5, and a board of 140 would count
    // as black; capped at 140, the threshold falls to 90. The caller's image isn't changed.
    if (caps) cv::threshold(grey, capped_, options.boardColour, 0, cv::THRESH_TRUNC);
    const cv::Mat& capped = caps ? capped_ : grey;
    image_u8_t image{.width = capped.cols,
                     .height = capped.rows,
                     .stride = static_cast<std::int32_t>(capped.step),
                     .buf = capped.data};
    library_->detector->quad_decimate = options.decimation;
    const std::unique_ptr<zarray_t, decltype(&apriltag_detections_destroy)> found(
        apriltag_detector_detect(library_->detector.get(), &image), apriltag_detections_destroy);

    std::vector<TagDetection> tags;
    for (int i = 0; i < zarray_size(found.get()); ++i) {
        apriltag_detection_t* detection = nullptr;
        // The array holds pointers, so this copies a pointer, and the detection still belongs to
        // `found`.
        zarray_get(found.get(), i, &detection);
        tags.push_back(copyOf(*detection));
    }
    return tags;
}

}  // namespace vexa
