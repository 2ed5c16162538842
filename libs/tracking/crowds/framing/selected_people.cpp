/*
 * Follows everybody in view and sees to it that the people whose ids are in ids_ keep their
 * tracks. Update looks for people, puts the detections that suit the selected ones first, hands
 * them to people_, and then clears away tracks that could take a selected person's place. Where it
 * looks depends on the tracks as the last update left them. If the detector fails, Update ends
 * before people_ is touched. MergeSameTrack is a step of its own, which keeps ids_ in line with
 * the tracks that remain.
 */
#include "tracking/crowds/framing/selected_people.h"

#include <algorithm>

#include <opencv2/imgproc.hpp>

#include "tracking/common/debug_pictures.h"
#include "tracking/crowds/framing/regions.h"
#include "tracking/geometry/box_measures.h"
#include "tracking/geometry/boxes.h"
#include "tracking/matching/assignment.h"
#include "vision/common/log.h"

namespace vexa {
namespace {

using mot_frame::TrackList;
using mot_frame::TrackSeq;
using mot_frame::TrackState;

/// Who isn't selected continues a track only if he is found with this score.
constexpr float kMinScoreOfOthers = 0.3f;

// Where someone who is lost is expected back, in sizes of his last box: the longer he is away, the wider.
constexpr double kNarrowestRegion = 3;
constexpr double kWidestRegion = 10;
constexpr int kMostMissesWithRegion = 30;
/// A new track of which so much lies there may be his, and isn't begun.
constexpr double kCoverOfNewTrack = 0.3;

// The part of the frame in which people are looked for grows while someone is missing.
constexpr double kPersonRegionScale = 1.25;
constexpr double kPersonRegionGrowth = 0.2;
constexpr int kSearchesPerGrowth = 3;
constexpr int kMostSearches = 30;

/// What it costs to take a detection for someone who is selected, from 0 to 5.
double selectionCost(const cv::Rect2d& person, const cv::Rect2d& found) {
    // Brings the GIoU from -1..1 to 0..1. The extra 2 and 1 below set plausible pairs clearly
    // apart from the rest: a nearness of 0.6 and a likeness of 0.8 cost 5 - 0.6 - 2 - 0.8 - 1 =
    // 0.6, but with a nearness of 0.1 it is 3.1. The same box costs 0.
    const double nearness = (util::BoxGIoU(person, found) + 1) / 2;
    const double likeness = std::min({person.height / found.height, found.height / person.height,
                                      person.width / found.width, found.width / person.width});
    return 5 - nearness - (nearness > 0.2 ? 2 : 0) - likeness - (likeness > 0.3 ? 1 : 0);
}

cv::Rect regionAround(const TrackSeq& lost, cv::Size image) {
    const cv::Rect2d& box = lost.LastBox();
    // For a last box of 100 by 200 the side is 600 at first, 1300 after 15 misses and 2000 after
    // 30. The caller asks for no region beyond that.
    const double growth = (kWidestRegion - kNarrowestRegion) * lost.LostCount() / kMostMissesWithRegion;
    const double side = std::max(box.width, box.height) * (kNarrowestRegion + growth);
    return MakeSearchRegion(centreOf(box), side, image);
}

}  // namespace

// Only reads ids_: someone who is away for too long stops counting as selected, but keeps his
// place there and counts again once his track is active.
bool SelectedPeople::IsSelected(const TrackSeq& person) const {
    if (!ids_.contains(person.TrackId())) return false;
    return person.State() == TrackState::kActive ||
           (person.State() == TrackState::kLostShortTime &&
            person.LostCount() <= view_.config.missed_frames_selected_limit);
}

TrackList SelectedPeople::GetAllPersonTracks() const {
    TrackList all = people_.GetActiveTracks();
    for (const TrackList* lost : {&people_.GetLostTracks(), &people_.GetLostLongTracks()})
        all.insert(all.end(), lost->begin(), lost->end());
    return all;
}

TrackList SelectedPeople::selectedTracks() const {
    TrackList tracks = GetAllPersonTracks();
    std::erase_if(tracks, [&](const auto& track) { return !ids_.contains(track->TrackId()); });
    return tracks;
}

cv::Rect2d SelectedPeople::LastPlaces() const {
    // OpenCV's union with an empty rectangle gives the other one, so the frame's corner isn't
    // drawn in. If nobody is selected the result stays empty.
    cv::Rect2d places;
    for (const auto& track : selectedTracks())
        places |= track->LastBox();
    return places;
}

void SelectedPeople::Update(const cv::Mat& image) {
    if (!UpdatePersonDetection(image, view_.config.person_score_threshold)) {
        VEXA_LOG_E("OrqLeadMultiPersonTracker::UpdatePersonMot: update person detection failed.");
        return;
    }
    const std::vector<ObjectDetection> chosen = SelectMotDetections();
    // The number goes up only here, so frames in which the detector failed leave no gap in the
    // tracker's count.
    people_.Update(image, chosen, /*faces=*/{}, ++updates_);
    // Has to come after the tracker's update, as it deals with the tracks that were begun or lost
    // in this very frame.
    const std::vector<cv::Rect> regions = ProtectLostSelectedTracks(image.size());
    if (view_.config.debug_draw) draw(image, chosen, regions);
}

bool SelectedPeople::UpdatePersonDetection(const cv::Mat& image, float minScore) {
    const cv::Rect region =
        view_.config.person_region_from_selected ? regionToSearch(image.size()) : cv::Rect();
    return view_.DetectPeople(image, region, minScore);
}

cv::Rect SelectedPeople::regionToSearch(cv::Size image) {
    cv::Rect2d places;
    bool isSomeoneMissing = false;
    for (const auto& track : selectedTracks()) {
        if (track->State() != TrackState::kActive) {
            // After 30 misses his last place no longer stretches the region, nor does he count as
            // missing.
            if (track->LostCount() >= kMostSearches) continue;
            isSomeoneMissing = true;
        }
        places |= track->LastBox();
    }
    // Every third search in a row with someone missing widens the region by a step, from a scale
    // of 1.25 up to 3.05 at a count of 27. After 29 the count returns to 0 and the region is
    // narrow again.
    searchesInVain_ = isSomeoneMissing ? (searchesInVain_ + 1) % kMostSearches : 0;
    const int steps = searchesInVain_ / kSearchesPerGrowth;
    // With no places the box has no size and the region comes out empty, which means that the
    // whole image is searched.
    return ComputeContextRegion(places, image, kPersonRegionScale + kPersonRegionGrowth * steps);
}

/// The selected people come first, so that a limit costs others their places.
std::vector<ObjectDetection> SelectedPeople::SelectMotDetections() const {
    const std::vector<ObjectDetection>& found = view_.person_detections;
    std::vector<int> foundOf;
    // Pairs selected tracks with detections at the least total cost. The pairs only settle which
    // detections go in and in what order; they aren't handed to the tracker.
    HungarianAlgorithm::Solve(costsOf(selectedTracks(), found,
                                      [](const auto& track, const ObjectDetection& one) {
                                          return selectionCost(track->LastBox(), one.box);
                                      }),
                              foundOf);
    std::vector<ObjectDetection> result;
    for (const int i : foundOf)
        if (i >= 0) result.push_back(found[i]);
    // The rest follow in the order they were found. Those taken above needed no more than the
    // score that the detection itself asked for.
    for (int i = 0; i < std::ssize(found); ++i)
        if (found[i].score >= kMinScoreOfOthers && std::ranges::count(foundOf, i) == 0)
            result.push_back(found[i]);
    if (std::ssize(result) > view_.config.max_mot_detections) result.resize(view_.config.max_mot_detections);
    return result;
}

/// Forgets others who are lost for long, and new tracks where someone who is selected may turn up again.
/// Returns those regions.
std::vector<cv::Rect> SelectedPeople::ProtectLostSelectedTracks(cv::Size image) {
    std::vector<cv::Rect> regions;
    // The list is a copy, so tracks can be removed from people_ while it is walked through.
    for (const auto& track : GetAllPersonTracks()) {
        if (track->State() == TrackState::kActive) continue;
        if (!ids_.contains(track->TrackId())) {
            // Others who were lost only a short time ago may still come back. Selected people
            // aren't removed here however long they are away; after 30 misses they merely have no
            // region any more.
            if (track->State() != TrackState::kLostShortTime) people_.RemoveTrack(track->TrackId());
        } else if (track->LostCount() <= kMostMissesWithRegion) {
            regions.push_back(regionAround(*track, image));
        }
    }
    // A new track in such a region would take the detections of the person who returns there, and
    // he would go on under an id that isn't selected.
    for (const auto& track : people_.GetNewTracks()) {
        const auto holdsTrack = [&](const cv::Rect& region) {
            return util::BoxCoverRatio(track->LastBox(), region) >= kCoverOfNewTrack;
        };
        if (std::ranges::any_of(regions, holdsTrack)) people_.RemoveTrack(track->TrackId());
    }
    return regions;
}

std::vector<mot_frame::MergedTrack> SelectedPeople::MergeSameTrack() {
    const std::vector<mot_frame::MergedTrack> merged = people_.MergeSameTrack();
    // If the replaced id was selected, the one that stays takes over. If both were, the set simply
    // ends up with one. The list is returned because whatever else is kept by id, such as the
    // heads in PersonHeads, needs the same change.
    for (const auto& [id, replacedId] : merged)
        if (ids_.erase(replacedId) > 0) ids_.insert(id);
    return merged;
}

void SelectedPeople::draw(const cv::Mat& image, const std::vector<ObjectDetection>& people,
                          const std::vector<cv::Rect>& regions) const {
    // Drawn on a copy, so that the lines don't get into the caller's image.
    cv::Mat picture = image.clone();
    const auto outline = [&](const cv::Rect& box, const cv::Scalar& colour) {
        cv::rectangle(picture, box, colour, 2, cv::LINE_AA);
    };
    for (const ObjectDetection& one : people)
        outline(one.box, {127, 127, 127});
    for (const auto& track : GetAllPersonTracks()) {
        const bool isChosen = ids_.contains(track->TrackId());
        const cv::Scalar colour = isChosen ? cv::Scalar(255, 144, 0) : cv::Scalar(255, 0, 255);
        const cv::Rect box = track->LastBox();
        outline(box, colour);
        // The number after "status" is 1 for someone selected and 0 for others, not the state of
        // the track.
        cv::putText(picture, cv::format("track_id: %d | status: %d", track->TrackId(), isChosen),
                    {box.x, box.y - 10}, cv::FONT_HERSHEY_SIMPLEX, 0.8, colour, 2, cv::LINE_AA);
    }
    for (const cv::Rect& region : regions)
        outline(region, {144, 144, 180});
    debug::show("mot and detection", picture);
}

}  // namespace vexa
