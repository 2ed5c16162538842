/*
 * Moves a caller's box onto a detected person, one frame at a time. `Detect` shows the detector
 * the search region on an otherwise black image, `TrackMatching` picks a person by overlap or,
 * among several, by looks, and `confirm` stores the looks and the region for the next frame.
 * Settings have to be given first, then comes `Init`, which loads the engines, and then `Update`.
 * New settings end the track until `Init` is called again.
 */
#include "tracking/controllers/person/person_tracker.h"

#include <algorithm>
#include <tuple>

#include "tracking/controllers/refusals.h"
#include "tracking/controllers/settings/settings_file.h"
#include "tracking/detection/detections.h"
#include "tracking/geometry/box_measures.h"
#include "tracking/geometry/boxes.h"
#include "vision/common/constants.h"
#include "vision/common/log.h"

namespace vexa {
namespace {

constexpr float kLeastScore = 0.2f;
constexpr double kSamePersonDistance = 0.2;

/// Three times the box's width and height.
cv::Rect ComputeSearchRegion(const cv::Rect2d& box, cv::Size image) {
    return pixelsOf(boxAround(centreOf(box), box.size() * 3.0), image - cv::Size(1, 1));
}

}  // namespace

int PersonTrackerv2::SetParameter(const std::string& path, const std::string& modelDirectory) {
    return readSettings(path, modelDirectory, [&](const Settings& file) {
        const Settings section = file["DetectPersonTracker"];
        const auto detector = SearchEngines::DetectorModel::readFrom(section["model_path"]);
        const auto reid = SearchEngines::ReIDModel::readFrom(section["model_path"]);
        std::ignore = section["param"].integer("detect_interval");  // Each update detects.
        // This is the last value to be read, and no member changes before it.
        maxUnknownTryNum_ = section["param"].integer("max_unknown_try_num");
        engines_.set(detector);
        engines_.set(reid);
        isInitialised_ = false;
    });
}

int PersonTrackerv2::SetParameterFromObject(const TrackerConfig& config) {
    const auto* own = dynamic_cast<const DetectPersonTrackerConfig*>(&config);
    if (!own) return status::kRecordNotSupported;
    // Checked before anything is set, so a refused record leaves a running track as it was.
    if (!kModelSizes.contains(own->roi_reid_task_type)) return refuse("Unknown type of re-id model.");
    isInitialised_ = false;
    engines_.set(SearchEngines::DetectorModel{
        .path = own->detector_model, .engine = own->detector_engine, .modelId = own->detector_check_engine});
    engines_.set(SearchEngines::ReIDModel{.path = own->roi_reid,
                                          .size = own->roi_reid_task_type,
                                          .engine = own->roi_reid_engine,
                                          .modelId = own->roi_reid_check_engine});
    maxUnknownTryNum_ = own->max_unknown_try_num;
    return status::kOk;
}

int PersonTrackerv2::Init(const cv::Mat& image, std::int64_t frameIndex, const cv::Rect2d& box,
                          const std::string& targetClass) {
    if (const int refusal = checkThinTarget(image, box)) return refusal;
    if (targetClass != label::kPerson) return refuse("target class is not person.");
    // The refusals above leave a running track alone. From here on a failed load leaves the
    // tracker uninitialised, and `Update` refuses.
    isInitialised_ = false;
    if (const int failure = engines_.load()) return failure;
    VEXA_LOG_I("Initialize PersonTrackerv2 at frame %ld, with box: [%f, %f] from [%f, %f].",
               printedIndex(frameIndex), box.width, box.height, box.x, box.y);
    box_ = box;
    looks_.forget();
    confirm(image);
    isInitialised_ = true;
    return status::kOk;
}

int PersonTrackerv2::Update(const cv::Mat& image, std::int64_t frameIndex, const cv::Rect2d& box) {
    if (!isInitialised_) return refuse("the tracker is not initialized.");
    VEXA_LOG_TRACE("Tracking frame %ld.", printedIndex(frameIndex));
    // The caller's box stands as the result if nobody is matched. The search region is still the
    // one around the last confirmed box.
    box_ = box;
    if (TrackMatching(image, Detect(image))) {
        confirm(image);
        return status::kOk;
    }
    return countFailure(failures_, maxUnknownTryNum_);
}

void PersonTrackerv2::confirm(const cv::Mat& image) {
    looks_.remember(image, box_);
    searchRegion_ = ComputeSearchRegion(box_, image.size());
    // Each confirmed person starts the count again, so failures must come in a row to add up.
    failures_ = 0;
}

std::vector<ObjectDetection> PersonTrackerv2::Detect(const cv::Mat& image) {
    // Blackening the last region instead of the whole image saves most of the work.
    if (searchedImage_.size() == image.size() && searchedImage_.type() == image.type())
        searchedImage_(shownRegion_).setTo(0);
    else
        searchedImage_ = cv::Mat::zeros(image.size(), image.type());
    shownRegion_ = clippedTo(searchRegion_, image.size());
    if (shownRegion_.empty()) return {};
    // The black image has the full size, so the detector's boxes are already in image coordinates
    // and need no shift.
    image(shownRegion_).copyTo(searchedImage_(shownRegion_));

    std::vector<ObjectDetection> people = detectClass(*engines_.detector(), searchedImage_, label::kPerson);
    for (ObjectDetection& one : people)
        one.box = clippedTo(one.box, image.size());
    std::erase_if(people, [](const ObjectDetection& one) {
        // Written as a negation so that a score that is not a number is dropped too.
        return !(one.score > kLeastScore) || truncated(one.box).empty();
    });
    return people;
}

bool PersonTrackerv2::TrackMatching(const cv::Mat& image, const std::vector<ObjectDetection>& people) {
    const auto overlapping = std::ranges::count_if(
        people, [&](const ObjectDetection& one) { return util::BoxIoU(one.box, box_) > kLeastOverlap; });
    if (overlapping > 1) return matchByLooks(image, people);
    if (overlapping == 0) return false;
    // Exactly one person is above the least overlap here, so the best overlap must be that
    // person's.
    box_ = people[findBestOverlap(people, box_).index].box;
    return true;
}

bool PersonTrackerv2::matchByLooks(const cv::Mat& image, const std::vector<ObjectDetection>& people) {
    std::vector<cv::Rect2d> boxes;
    for (const ObjectDetection& one : people)
        boxes.push_back(one.box);
    // The candidates are all the people found, not just those who overlap the box. If nobody is
    // recognised, `box_` keeps the caller's box.
    const auto person = looks_.recognise(image, boxes, *engines_.reid(), kSamePersonDistance);
    if (person) box_ = *person;
    return person.has_value();
}

}  // namespace vexa
