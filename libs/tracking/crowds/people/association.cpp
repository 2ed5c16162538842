/*
 * Matches tracks to people in three passes, from the strongest evidence to the weakest. Each pass
 * fills a cost matrix of tracks by people, picks pairs from it greedily or optimally, and keeps
 * those whose cost passes the gate of the stage. The list `personOf` carries the result from pass
 * to pass, so whoever is matched early is left out later. Costs are negative for plausible pairs
 * and 0 for impossible ones, which is why the gates are negative.
 */
#include "tracking/crowds/people/association.h"

#include <algorithm>

#include "tracking/crowds/people/association_dump.h"
#include "tracking/matching/assignment.h"

namespace vexa::mot_frame {
namespace {

constexpr double kMinVotes = 0.4;
constexpr double kIouWeight = 0.05;
// Shrinks the say of the place once a track has been lost for more than `kLostDecayFrames` frames,
// as its box is then out of date.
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

// Divides the tracks between the stages: those seen lately compete in the first and third, those
// lost for long in the second.
bool wasSeenLately(const TrackSeq& track) {
    return track.State() != TrackState::kLostLongTime;
}

bool isAlike(const Candidate& pair) {
    // With five neighbours, two votes are enough, since 2 / 5 = 0.4. Overlapped people are refused
    // because their features may show somebody else as well.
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
    // When greedy, the weight fades step by step: 0.05 at 0 lost frames, 0.03 at 2, and 0 from 5
    // on. Otherwise it stays at 0.05 up to 5 lost frames and is 0.005 after that.
    const int lost = pair.track.LostCount();
    if (pair.config.greedy_association)
        return kIouWeight * std::max(kLostDecayFrames - lost, 0) / kLostDecayFrames;
    return kIouWeight * (lost > kLostDecayFrames ? kStaleIouFactor : 1);
}

// The more speaks for a pair, the lower its cost. Pairs out of the question have cost 0.

double costOfSeenLately(const Candidate& pair) {
    if (!wasSeenLately(pair.track) || !isAlike(pair)) return 0;
    // With max_iou 0.1, likeness 0.8, weight 0.05 and overlap 0.6 the cost is -(0.9 * 0.8 + 0.05 *
    // 0.6) = -0.75, which passes the gate of -0.7.
    return -((1 - pair.sighting.max_iou) * likeness(pair.looks) + placeWeight(pair) * overlap(pair));
}

double costOfLongLost(const Candidate& pair) {
    return wasSeenLately(pair.track) || !isAlike(pair) ? 0 : -likeness(pair.looks);
}

double costOfPlace(const Candidate& pair) {
    if (!wasSeenLately(pair.track)) return 0;
    const double place = overlap(pair) * (pair.track.LostCount() > kLostDecayFrames ? kStaleIouFactor : 1);
    // Without features on both sides the place decides alone: an overlap of 0.4 costs -0.4 and
    // passes the gate of -0.3, but for a track lost for 6 frames it shrinks to -0.04 and fails.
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

/// The person of each track, whatever the pair costs.
std::vector<int> cheapestPairs(const CostMatrix& costs, bool greedy) {
    if (greedy) return assignGreedily(costs);
    std::vector<int> personOf;
    std::vector<int> trackOf;
    lapjv(costs, kHighestCost, personOf, trackOf);
    return personOf;
}

TrackPersonPairs pairUp(const CostMatrix& costs, float gate, bool greedy) {
    // The assignment may also return pairs of cost 0, so the gate below is what keeps impossible
    // pairs out.
    const std::vector<int> personOf = cheapestPairs(costs, greedy);
    TrackPersonPairs pairs;
    for (int track = 0; track < std::ssize(costs); ++track) {
        const int person = personOf[track];
        if (person == kNobody) continue;
        const float cost = costs[track][person];
        // A cost that equals the gate passes in the optimal mode but not in the greedy one.
        if (cost < gate || (cost == gate && !greedy)) pairs.emplace_back(track, person);
    }
    return pairs;
}

/// Pairs that were decided in an earlier stage are out of the question.
CostMatrix costsOf(const Stage& stage, const TrackList& tracks, const DetBatch& batch, const LooksMap& looks,
                   const std::vector<int>& personOf, const MotFrameConfig& config) {
    // The matrix starts with zeros and keeps its full size in each stage, so skipped pairs count
    // as impossible and the indices remain those of `tracks` and `batch.people`.
    CostMatrix costs(tracks.size(), std::vector<float>(batch.people.size()));
    for (int person = 0; person < std::ssize(batch.people); ++person) {
        const Sighting& sighting = batch.people[person];
        // A weak detection continues no track in the greedy mode; the optimal mode ignores the
        // score here.
        const bool isTooWeak = config.greedy_association && sighting.person.score < config.assoc_min_score;
        if (isTooWeak || std::ranges::count(personOf, person) > 0) continue;
        for (std::size_t track = 0; track < tracks.size(); ++track) {
            if (personOf[track] != kNobody) continue;
            const Candidate pair{*tracks[track], sighting, looks[track][person], config};
            costs[track][person] = static_cast<float>(stage.cost(pair));
        }
    }
    return costs;
}

}  // namespace

std::vector<int> Associate(int frame, const TrackList& tracks, const DetBatch& batch,
                           const MotFrameConfig& config) {
    std::vector<int> personOf(tracks.size(), kNobody);
    // Later code relies on this return: the dump reads the first row of the costs, which has to
    // exist.
    if (tracks.empty() || batch.people.empty()) return personOf;
    LooksMap looks;
    for (const auto& track : tracks)
        looks.push_back(track->PersonBank().Compare(batch.person_feats));
    if (config.debug_dump) debug_log_status(frame, tracks, batch, looks);

    for (const Stage& stage : kStages) {
        const CostMatrix costs = costsOf(stage, tracks, batch, looks, personOf, config);
        const TrackPersonPairs pairs = pairUp(costs, stage.gate, config.greedy_association);
        // Stored before the next stage builds its costs, which then leave out these tracks and
        // people.
        for (const auto& [track, person] : pairs)
            personOf[track] = person;
        if (config.debug_dump) PrintAssociationStep(stage.name, stage.step, tracks, costs, pairs, personOf);
    }
    return personOf;
}

}  // namespace vexa::mot_frame
