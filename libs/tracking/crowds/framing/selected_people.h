#pragma once

#include <set>

#include "tracking/crowds/framing/people_in_view.h"
#include "tracking/crowds/people/orq_person_mot_wrapper.h"

namespace vexa {

/// Everybody in view by his id, and which of them are framed. Those are looked for first, and have the best
/// chance to keep their ids.
class SelectedPeople {
public:
    /// The wrapper is ready for its first `Update`.
    SelectedPeople(PeopleInView& view, OrqPersonMotWrapper people)
        : view_(view), people_(std::move(people)) {}

    void Select(int id) { ids_.insert(id); }
    [[nodiscard]] const std::set<int>& Ids() const { return ids_; }
    /// Whether he is framed now: he is in view, or was so lately.
    [[nodiscard]] bool IsSelected(const mot_frame::TrackSeq& person) const;

    /// Those in view come first.
    [[nodiscard]] mot_frame::TrackList GetAllPersonTracks() const;
    [[nodiscard]] const mot_frame::TrackList& GetActiveTracks() const { return people_.GetActiveTracks(); }
    /// The union of the last places of all who are selected.
    [[nodiscard]] cv::Rect2d LastPlaces() const;

    /// Looks for people in the next frame. If the detector fails, everybody stays as he was.
    void Update(const cv::Mat& image);
    [[nodiscard]] bool UpdatePersonDetection(const cv::Mat& image, float minScore);
    std::vector<mot_frame::MergedTrack> MergeSameTrack();

private:
    [[nodiscard]] mot_frame::TrackList selectedTracks() const;
    [[nodiscard]] cv::Rect regionToSearch(cv::Size image);
    [[nodiscard]] std::vector<ObjectDetection> SelectMotDetections() const;
    std::vector<cv::Rect> ProtectLostSelectedTracks(cv::Size image);
    void draw(const cv::Mat& image, const std::vector<ObjectDetection>& people,
              const std::vector<cv::Rect>& regions) const;

    PeopleInView& view_;
    OrqPersonMotWrapper people_;
    std::set<int> ids_;
    int updates_ = 0;
    int searchesInVain_ = 0;  ///< In a row, while someone who is selected was missing.
};

}  // namespace vexa
