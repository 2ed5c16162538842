#pragma once

#include <gmock/gmock.h>

#include "support/scripted_trackers.h"
#include "tracking/crowds/people/orq_person_mot_wrapper.h"

namespace vexa {

inline const cv::Scalar kRed(0, 0, 255);
inline const cv::Scalar kGreen(0, 255, 0);
inline const cv::Scalar kBlue(255, 0, 0);
inline const cv::Scalar kYellow(0, 255, 255);

inline scripted::Figure person(double x, const cv::Scalar& colour, double y = 100) {
    return {{x, y, 60, 160}, colour};
}

/// People as boxes of one colour each, by which they are known.
struct ShownPeople : testing::Test {
    void start(const mot_frame::MotFrameConfig& config,
               const std::shared_ptr<face_recognition::FaceEngine>& faceEngine = nullptr) {
        mot = OrqPersonMotWrapper();
        ASSERT_EQ(mot.CreateTracker(config, std::make_shared<scripted::Detector>(), looks, faceEngine), 0);
    }

    /// Shows the figures for some frames. The result is the id of each in the last one.
    std::vector<int> show(const std::vector<scripted::Figure>& figures, int frames = 1,
                          const std::vector<ObjectDetection>& faces = {}) {
        std::vector<scripted::Figure> everything = figures;
        everything.insert(everything.end(), inFront.begin(), inFront.end());
        std::vector<ObjectDetection> people;
        for (const scripted::Figure& figure : figures)
            people.push_back(scripted::found("person", figure.box));
        for (int i = 0; i < frames; ++i)
            mot.Update(scripted::picture(everything), people, faces, frame++);
        std::vector<int> ids;
        for (const scripted::Figure& figure : figures)
            ids.push_back(idAt(figure.box));
        return ids;
    }

    int idAt(const cv::Rect2d& box) const {
        for (const auto& track : mot.GetActiveTracks()) {
            if (track->LastBox() == box) return track->TrackId();
        }
        return mot_frame::kNobody;
    }

    std::shared_ptr<scripted::Looks> looks = std::make_shared<scripted::Looks>();
    std::vector<scripted::Figure> inFront;  ///< Things that hide what is behind them.
    OrqPersonMotWrapper mot;
    int frame = 0;
};

}  // namespace vexa
