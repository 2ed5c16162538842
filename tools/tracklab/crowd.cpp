#include <cstdio>
#include <stdexcept>

#include "tracking/common/drawing.h"
#include "tracking/crowds/people/orq_person_mot_wrapper.h"
#include "tracking/detection/detections.h"
#include "tracklab/colour_looks.h"
#include "tracklab/commands.h"
#include "tracklab/person_detector.h"
#include "tracklab/video.h"
#include "vision/common/constants.h"

namespace tracklab {
namespace {

/// So many frames after someone was seen last, colours wouldn't tell him from others who come.
constexpr int kLongestAbsence = 30;

/// Colours alone confuse people in dark clothes. Here it is as if everybody wore the same white coat on top:
/// looks differ less, and places decide more.
class CoatedLooks : public ColourLooks {
public:
    int Extract(const cv::Mat& image, const Rois& rois, cv::Mat& features) override {
        constexpr float kCoat = 3;  ///< Beside everything else of a person, which is 1.
        const int status = ColourLooks::Extract(image, rois, features);
        for (int row = 0; row < features.rows; ++row) {
            cv::Mat feature = features.row(row);
            if (vexa::util::ScaleToUnitLength(feature)) feature.at<float>(feature.cols - 1) += kCoat;
        }
        return status;
    }
};

}  // namespace

void crowd(const std::string& videoPath, const std::optional<std::string>& outputPath) {
    const std::shared_ptr<vexa::Detector> detector = loadPersonDetector();
    vexa::OrqPersonMotWrapper people;
    if (people.CreateTracker({.max_lost_long = kLongestAbsence, .assoc_min_score = 0.1}, detector,
                             std::make_shared<CoatedLooks>()) != 0)
        throw std::runtime_error("people can't be followed");
    play(videoPath, outputPath, [&](const Frame& frame) {
        people.Update(frame.image, vexa::detectClass(*detector, frame.image, vexa::label::kPerson),
                      /*faces=*/{}, frame.number);
        std::vector<Mark> marks;
        for (const auto& person : people.GetActiveTracks()) {
            const int id = person->TrackId();
            const cv::Rect2d& box = person->LastBox();
            std::printf("%d,%d,%.2f,%.2f,%.2f,%.2f\n", frame.number, id, box.x, box.y, box.width, box.height);
            marks.push_back({box, std::to_string(id), vexa::GetPaletteColor(id)});
        }
        return marks;
    });
}

}  // namespace tracklab
