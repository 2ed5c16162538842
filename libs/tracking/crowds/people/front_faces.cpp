/*
 * Finds the one face that clearly belongs to each person and stores its feature for later
 * comparison. Faces are first assigned by position alone, which keeps the engine from running on
 * doubtful ones. A person whose face fails at a later step keeps an empty `face_feat`.
 */
#include "tracking/crowds/people/front_faces.h"

#include <algorithm>

#include "tracking/faces/face_engine.h"
#include "tracking/faces/front_face.h"
#include "tracking/geometry/box_measures.h"
#include "tracking/geometry/boxes.h"
#include "tracking/reid/feature_rows.h"

namespace vexa::mot_frame {
namespace {

constexpr double kFaceInPerson = 0.8f;
constexpr int kNone = -1;

/// The index of the only face inside the person, if there is only one.
int onlyFaceOf(const Sighting& one, const std::vector<ObjectDetection>& faces) {
    int only = kNone;
    for (std::size_t face = 0; face < faces.size(); ++face) {
        if (util::BoxCoverRatio(faces[face].box, one.person.box) <= kFaceInPerson) continue;
        // A second face makes the choice ambiguous, so the search ends without one.
        if (only != kNone) return kNone;
        only = static_cast<int>(face);
    }
    return only;
}

/// The index of each person's face, or `kNone`.
std::vector<int> assignFacesToPersons(const std::vector<Sighting>& people,
                                      const std::vector<ObjectDetection>& faces) {
    std::vector<int> only;
    for (const Sighting& one : people)
        only.push_back(onlyFaceOf(one, faces));
    std::vector<int> result(people.size(), kNone);
    for (std::size_t i = 0; i < people.size(); ++i) {
        // Needs the choices of all people: if two of them have face 3 as their only one, neither
        // gets it.
        if (only[i] == kNone || std::ranges::count(only, only[i]) > 1) continue;
        // Image rows count downwards, so a smaller y is higher up.
        const bool isInUpperHalf = centreOf(faces[only[i]].box).y < centreOf(people[i].person.box).y;
        if (isInUpperHalf) result[i] = only[i];
    }
    return result;
}

}  // namespace

void ExtractFrontFaceFeatures(const cv::Mat& image, const std::vector<ObjectDetection>& faces,
                              face_recognition::FaceEngine& engine, std::vector<Sighting>& people) {
    const std::vector<int> faceOf = assignFacesToPersons(people, faces);
    for (std::size_t i = 0; i < people.size(); ++i) {
        if (faceOf[i] == kNone) continue;
        // A copy, as the engine fills in the face while the caller's list is constant.
        ObjectDetection face = faces[faceOf[i]];
        if (engine.Extract(image, face) != 0 || !face_recognition::IsFrontFace(face)) continue;
        // Copies the numbers, since `face` is gone after this round, and lays them out as the
        // single row that a bank expects.
        cv::Mat feature = cv::Mat(face.feature, true).reshape(1, 1);
        if (util::ScaleToUnitLength(feature)) people[i].face_feat = feature;
    }
}

}  // namespace vexa::mot_frame
