#pragma once

#include <gmock/gmock.h>

#include "support/scripted_trackers.h"
#include "tracking/controllers/plane_tracker.h"
#include "vision/common/constants.h"

namespace vexa {

inline const cv::Scalar kRed(40, 40, 200), kBlue(200, 60, 40);
inline const cv::Rect2d kBox(300, 200, 60, 120);
inline const cv::Rect2d kBeside(364, 200, 60, 120);
inline const cv::Rect2d kFar(60, 200, 60, 120);

/// A controller with the settings file that is shipped for it, a scripted visual tracker, and figures that
/// its detector sees.
template <class Controller>
class Stage : public testing::Test {
protected:
    Stage(const std::string& settings, const std::string& detectorModel)
        : detector(engines.detector("models/" + detectorModel)) {
        EXPECT_EQ(controller.SetParameter(SETTINGS_FOLDER + settings, "models/"), 0);
    }

    cv::Mat show(const std::vector<scripted::Figure>& figures, const std::string& label) {
        detector.finds.clear();
        for (const scripted::Figure& figure : figures)
            detector.finds.push_back(scripted::found(label, figure.box));
        return scripted::picture(figures);
    }
    int init(const cv::Mat& image, const std::string& label) {
        return controller.Init(image, 0, kBox, label);
    }
    /// As callers do it, with the last box.
    int update(const cv::Mat& image) {
        const cv::Rect2d last = controller.GetTrackedBox();
        return controller.Update(image, 0, last.empty() ? kBox : last);
    }
    /// The results of so many updates, as "3332".
    std::string updates(const cv::Mat& image, int count) {
        std::string results;
        for (int frame = 0; frame < count; ++frame)
            results += std::to_string(update(image));
        return results;
    }

    scripted::Engines engines;
    scripted::Detector& detector;
    std::shared_ptr<scripted::VisualTracker> visual = std::make_shared<scripted::VisualTracker>();
    Controller controller{visual, engines};
};

inline std::string repeated(int count, char result) {
    return std::string(count, result);
}

}  // namespace vexa
