/*
 * Prints the evidence and the outcome of the association as text tables. debug_log_status comes
 * first in a frame and shows distances, overlaps and looks before anything is decided;
 * PrintAssociationStep then follows once for each stage. Both hand small callbacks to shared
 * printers, which walk over tracks and people and ask for one value at a time. Nothing here
 * changes the association.
 */
#include "tracking/crowds/people/association_dump.h"

#include <algorithm>
#include <cmath>
#include <iomanip>
#include <iostream>

#include "tracking/geometry/box_measures.h"
#include "vision/common/log.h"

namespace vexa::mot_frame {
namespace {

void printTitle(const std::string& title) {
    std::cout << "----------" << title << "------\n";
}

// The width holds for one value, while alignment, fixed notation and the four decimals stay set on
// the stream and also shape what is printed later.
void printValue(auto value) {
    std::cout << std::left << std::setw(10) << std::fixed << std::setprecision(4) << value;
}

// Flags come out as 1 or 0, separated by tabs, in the order of the indices.
void printBits(const std::string& title, std::size_t count, auto isSet) {
    printTitle(title);
    for (std::size_t i = 0; i < count; ++i)
        std::cout << isSet(i) << '\t';
    std::cout << '\n';
}

/// A row for each track and a column for each person.
void printTable(const std::string& title, const TrackList& tracks, std::size_t people, auto valueOf) {
    printTitle(title);
    for (std::size_t track = 0; track < tracks.size(); ++track) {
        // The sum is evaluated before the shift operators, so the width of 8 applies to the whole
        // name, such as "Trk-12", and the columns line up.
        std::cout << std::left << std::setw(8) << "Trk-" + std::to_string(tracks[track]->TrackId());
        for (std::size_t person = 0; person < people; ++person) {
            const auto value = valueOf(track, person);
            // A value that is not a number is reported in the middle of its row and in the log,
            // then printed all the same, so the row still has an entry for each person.
            if (std::isnan(static_cast<double>(value))) {
                std::cout << "value is not a number.\n";
                VEXA_LOG_V("value is not a number.");
            }
            printValue(value);
        }
        std::cout << '\n';
    }
}

// Serves body and face looks alike. `looks` needs a row for each track and in it an entry for each
// person, as nothing checks the indices.
void printLooks(const std::string& title, const TrackList& tracks, std::size_t people,
                const LooksMap& looks) {
    std::cout << "############## " << title << " ################\n";
    printTable("Reid-MinDist-Map", tracks, people,
               [&](std::size_t track, std::size_t person) { return looks[track][person].min_dist; });
    printTable("Reid-MeanDist-Map", tracks, people,
               [&](std::size_t track, std::size_t person) { return looks[track][person].mean_dist; });
    printTable("Reid-PosVotACC-Map", tracks, people,
               [&](std::size_t track, std::size_t person) { return looks[track][person].pos_vote_acc; });
}

void printOverlaps(const std::vector<Sighting>& people) {
    printTitle("Det-Det IouMap");
    for (const Sighting& one : people) {
        // Each person is compared with itself too, which max_iou leaves out; ignore the diagonal
        // when checking one against the other.
        for (const Sighting& other : people)
            printValue(util::BoxIoU(one.person.box, other.person.box));
        std::cout << '\n';
    }
    printTitle("Det-Corr Status");
    // The status appears as its number: 1 is isolated, 2 touching and 3 overlapped.
    for (const Sighting& one : people)
        std::cout << "(max_iou:" << one.max_iou << " ,status:" << static_cast<int>(one.status) << ")\t";
    std::cout << '\n';
}

LooksMap faceLooks(const TrackList& tracks, const std::vector<Sighting>& people) {
    LooksMap looks;
    for (const auto& track : tracks) {
        // The row starts with default looks, distances of 1 and no votes. People without a face
        // feature keep these, so the table has no gaps.
        auto& row = looks.emplace_back(people.size());
        for (std::size_t i = 0; i < people.size(); ++i) {
            // The feature is a single row, hence the bank answers with a single entry.
            if (!people[i].face_feat.empty()) row[i] = track->FaceBank().Compare(people[i].face_feat).front();
        }
    }
    return looks;
}

}  // namespace

// The body looks are those that the stages will use. The face looks are worked out here just for
// display and have no part in the costs.
void debug_log_status(int frame, const TrackList& tracks, const DetBatch& batch, const LooksMap& looks) {
    const std::vector<Sighting>& people = batch.people;
    std::cout << "<<<<<<<<<<<<<<<<<<<<<<<<<<<<<<< Debug Frame_ind: " << frame
              << "<<<<<<<<<<<<<<<<<<<<<<<<<<<<<<<<<\n";
    printTable("Trk-Det IouDistMap", tracks, people.size(), [&](std::size_t track, std::size_t person) {
        return tracks[track]->IouDistance(people[person].person);
    });
    printTable("Trk-Det EouDistMap", tracks, people.size(), [&](std::size_t track, std::size_t person) {
        return tracks[track]->EouDistance(people[person].person);
    });
    printOverlaps(people);
    printBits("Valid Front Face Index ", people.size(),
              [&](std::size_t person) { return !people[person].face_feat.empty(); });
    printLooks("person reid Map", tracks, people.size(), looks);
    std::cout << '\n';
    printLooks("face reid Map", tracks, people.size(), faceLooks(tracks, people));
}

void PrintAssociationStep(const std::string& stage, int step, const TrackList& tracks,
                          const CostMatrix& costs, const TrackPersonPairs& pairs,
                          const std::vector<int>& personOf) {
    std::cout << "\n*******Ass_type:" << stage << "    Ass_step:" << step << "*******\n";
    // Needs at least one track. Associate sees to that by returning early when there are no tracks
    // or no people.
    const std::size_t people = costs.front().size();
    // No stage masks a pair, but who reads these tables expects the section.
    printTable("PosAuc-OCCLU_Mask", tracks, people, [](std::size_t, std::size_t) { return -1; });
    // These are the costs themselves: the more negative, the better the pair, and 0 marks a pair
    // that this stage ruled out.
    printTable("PosAuc-OCCLU_Factor", tracks, people,
               [&](std::size_t track, std::size_t person) { return costs[track][person]; });
    printTitle("Trk-Det-Matched-Index Result");
    // These are positions in the two lists, whereas the rows of the tables are named after track
    // ids. Only the pairs of this stage appear.
    for (const auto& [track, person] : pairs)
        std::cout << '(' << track << ',' << person << ")\t";
    std::cout << '\n';
    // Earlier stages count as well, so the ones add up from stage to stage.
    printBits("Matched-Trk-Index-BoolStatus", tracks.size(),
              [&](std::size_t track) { return personOf[track] != kNobody; });
    // A column is set when some track holds that person; the cast matches the type of the stored
    // indices.
    printBits("Matched-Det-Index-BoolStatus", people,
              [&](std::size_t person) { return std::ranges::count(personOf, static_cast<int>(person)) > 0; });
}

}  // namespace vexa::mot_frame
