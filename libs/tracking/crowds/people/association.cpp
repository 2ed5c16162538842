#include "tracking/crowds/people/association.h"

#include <algorithm>
#include <tuple>

#include "tracking/crowds/people/association_dump.h"
#include "tracking/matching/assignment.h"

namespace vexa::mot_frame {
namespace {

constexpr double kMinVotes = 0.4;
constexpr double kIouWeight = 0.05;
constexpr double kStaleIouFactor = 0.1;
constexpr int kLostDecayFrames = 5;
/// Looks that differ more than this speak against a person who is in the right place.
constexpr double kSpaceMaxMinDist = 0.55;
constexpr double kSpaceMaxMeanDist = 0.65;
constexpr double kSpaceReidWeight = 0.3;
/// The optimal assignment leaves dearer pairs alone.
constexpr float kHighestCost = 0.01f;

struct Candidate {
    const TrackSeq& track;
    const Sighting& sighting;
    const ReidStat& looks;
    const MotFrameConfig& config;
};

bool wasSeenLately(const TrackSeq& track) {
    return track.State() != TrackState::kLostLongTime;
}

bool isAlike(const Candidate& pair) {
    return pair.looks.pos_vote_acc >= kMinVotes && pair.sighting.status != CorrStatus::kOverlapped;
}

double likeness(const ReidStat& looks) {
    return ((1 - looks.min_dist) + (1 - looks.mean_dist)) / 2;
}

double overlap(const Candidate& pair) {
    return 1 - pair.track.IouDistance(pair.sighting.person);
}

/// How much the place counts beside the looks.
double placeWeight(const Candidate& pair) {
    const int lost = pair.track.LostCount();
    if (pair.config.greedy_association)
        return kIouWeight * std::max(kLostDecayFrames - lost, 0) / kLostDecayFrames;
    return kIouWeight * (lost > kLostDecayFrames ? kStaleIouFactor : 1);
}

// The more speaks for a pair, the lower its cost. Pairs out of the question have cost 0.

double costOfSeenLately(const Candidate& pair) {
    if (!wasSeenLately(pair.track) || !isAlike(pair)) return 0;
    return -((1 - pair.sighting.max_iou) * likeness(pair.looks) + placeWeight(pair) * overlap(pair));
}

double costOfLongLost(const Candidate& pair) {
    return wasSeenLately(pair.track) || !isAlike(pair) ? 0 : -likeness(pair.looks);
}

double costOfPlace(const Candidate& pair) {
    if (!wasSeenLately(pair.track)) return 0;
    const double place = overlap(pair) * (pair.track.LostCount() > kLostDecayFrames ? kStaleIouFactor : 1);
    if (pair.track.PersonBank().IsEmpty() || pair.sighting.person_feat.empty()) return -place;
    if (pair.looks.min_dist > kSpaceMaxMinDist || pair.looks.mean_dist > kSpaceMaxMeanDist) return 0;
    return -((1 - pair.sighting.max_iou) * kSpaceReidWeight * likeness(pair.looks) + place);
}

struct Stage {
    const char* name;
    int step;
    double (*cost)(const Candidate&);
    float gate;  ///< Only pairs with a lower cost are accepted.
};

constexpr Stage kStages[] = {
    {"PersonAss--ActiveAndLostShortime", 1, costOfSeenLately, -0.7f},
    {"PersonAss--LostLongTime", 2, costOfLongLost, -0.7f},
    {"space_reid", 4, costOfPlace, -0.3f},
};

/// The best pair comes first. Of equal ones it is that of the earlier person, then that of the earlier track.
TrackPersonPairs greedyPairs(const cv::Mat1d& costs, float gate) {
    std::vector<std::tuple<double, int, int>> candidates;
    for (int track = 0; track < costs.rows; ++track) {
        for (int person = 0; person < costs.cols; ++person) {
            if (costs(track, person) < gate) candidates.emplace_back(costs(track, person), person, track);
        }
    }
    std::ranges::sort(candidates);
    TrackPersonPairs pairs;
    for (const auto& [cost, person, track] : candidates) {
        const bool isFree =
            std::ranges::none_of(pairs, [&, track = track, person = person](const auto& pair) {
                return pair.first == track || pair.second == person;
            });
        if (isFree) pairs.emplace_back(track, person);
    }
    return pairs;
}

/// The pairs whose costs have the lowest sum, without those that cost too much.
TrackPersonPairs optimalPairs(const cv::Mat1d& costs, float gate) {
    CostMatrix rows;
    for (int track = 0; track < costs.rows; ++track)
        rows.emplace_back(costs.ptr<double>(track), costs.ptr<double>(track) + costs.cols);
    std::vector<int> personOf;
    std::vector<int> trackOf;
    lapjv(rows, kHighestCost, personOf, trackOf);
    TrackPersonPairs pairs;
    for (int track = 0; track < costs.rows; ++track) {
        const int person = personOf[track];
        if (person >= 0 && costs(track, person) <= gate) pairs.emplace_back(track, person);
    }
    return pairs;
}

/// Pairs that were decided in an earlier stage are out of the question.
cv::Mat1d costsOf(const Stage& stage, const TrackList& tracks, const DetBatch& batch, const LooksMap& looks,
                  const std::vector<int>& personOf, const MotFrameConfig& config) {
    cv::Mat1d costs =
        cv::Mat1d::zeros(static_cast<int>(tracks.size()), static_cast<int>(batch.people.size()));
    for (int person = 0; person < costs.cols; ++person) {
        const Sighting& sighting = batch.people[person];
        const bool isTooWeak = config.greedy_association && sighting.person.score < config.assoc_min_score;
        if (isTooWeak || std::ranges::count(personOf, person) > 0) continue;
        for (int track = 0; track < costs.rows; ++track) {
            if (personOf[track] == kNobody)
                costs(track, person) = stage.cost({*tracks[track], sighting, looks[track][person], config});
        }
    }
    return costs;
}

}  // namespace

std::vector<int> Associate(int frame, const TrackList& tracks, const DetBatch& batch,
                           const MotFrameConfig& config) {
    std::vector<int> personOf(tracks.size(), kNobody);
    if (tracks.empty() || batch.people.empty()) return personOf;
    LooksMap looks;
    for (const auto& track : tracks)
        looks.push_back(track->PersonBank().Compare(batch.person_feats));
    if (config.debug_dump) debug_log_status(frame, tracks, batch, looks);

    for (const Stage& stage : kStages) {
        const cv::Mat1d costs = costsOf(stage, tracks, batch, looks, personOf, config);
        const TrackPersonPairs pairs =
            config.greedy_association ? greedyPairs(costs, stage.gate) : optimalPairs(costs, stage.gate);
        for (const auto& [track, person] : pairs)
            personOf[track] = person;
        if (config.debug_dump) PrintAssociationStep(stage.name, stage.step, tracks, costs, pairs, personOf);
    }
    return personOf;
}

}  // namespace vexa::mot_frame
