/*
 * Adds a remembered template to the tracking of targets without a known class. The base class
 * calls `refreshTracker` in each such frame after the box and the score are known. A doubtful
 * frame restarts the visual tracker from the template, a very sure one renews the template and, at
 * intervals, the tracker too.
 */
#include "tracking/controllers/longterm/long_term_deep_tracker.h"

#include <tuple>

#include "tracking/controllers/longterm/visual_tracker.h"
#include "tracking/controllers/refusals.h"
#include "tracking/geometry/boxes.h"

namespace vexa {

int LongTermDeepTracker::SetParameter(const std::string& path, const std::string& modelDirectory) {
    return configure(*tracker_, path, modelDirectory, [&](const Settings& file) {
        const Settings section = file["LongtermDeepTracker"];
        const Search search =
            readSearch(section["model_path"], file["LongtermTracker"]["param"], file["FailureRecovery"]);
        const Settings param = section["param"];
        std::ignore = param.integer("max_unknown_try_num");  // The one of "LongtermTracker" counts.
        std::ignore = param.number("valid_conf");
        // Kept in a local until the last value is read, so no member changes before the whole file
        // has been read.
        const int interval = param.interval("template_update_interval");
        validUpdateTemplateConf_ = param.number("valid_update_template_conf");
        templateUpdateInterval_ = interval;
        searchAs(search);
    });
}

int LongTermDeepTracker::Init(const cv::Mat& image, std::int64_t frameIndex, const cv::Rect2d& box,
                              const std::string& targetClass) {
    // The base comes first, as it can refuse. It has then dropped its recovery, so the old
    // template can't be used before a successful `Init` clears it.
    if (const int refusal = LongTermTracker::Init(image, frameIndex, box, targetClass)) return refusal;
    templateFrame_.release();
    sinceRestart_ = 0;
    return status::kOk;
}

int LongTermDeepTracker::refreshTracker(const cv::Mat& image, float score, bool isInDoubt) {
    // Without a template yet, the visual tracker refuses the empty image and stays as it is.
    if (isInDoubt && tracker_->Init(templateFrame_, templateBox_) != status::kOk)
        return refuse("failed to init tracker algorithm, tracking recovery failed.");
    // Counts doubtful frames too. With an interval of 10, the tenth frame renews the tracker if it
    // is very sure, otherwise the next very sure one does.
    ++sinceRestart_;
    return score > validUpdateTemplateConf_ ? UpdateTemplate(image) : status::kOk;
}

int LongTermDeepTracker::UpdateTemplate(const cv::Mat& image) {
    templateBox_ = GetTrackedBox();
    // Done before the interval is tested, so that the template comes from the latest very sure
    // frame and not from the latest restart.
    keepSurroundings(image);
    if (sinceRestart_ < templateUpdateInterval_) return status::kOk;
    sinceRestart_ = 0;
    if (tracker_->Init(image, templateBox_) == status::kOk) return status::kOk;
    return refuse("failed to update tracker template.");
}

/// Visual trackers look no farther than this around a box, and copying a whole frame takes long.
void LongTermDeepTracker::keepSurroundings(const cv::Mat& image) {
    // A box of 40 x 20 gives a square with sides of 1.5 * 60 = 90 around its centre, cut off at
    // the image's edges.
    const double side = 1.5 * (templateBox_.width + templateBox_.height);
    const cv::Rect around = pixelsOf(boxAround(centreOf(templateBox_), {side, side}), image.size());
    // With equal size and type the copy writes into the existing pixels; outside the square older
    // ones remain. The first frame after `Init` takes the other branch, and its clone keeps the
    // template independent of the caller's buffer.
    if (templateFrame_.size() == image.size() && templateFrame_.type() == image.type())
        image(around).copyTo(templateFrame_(around));
    else
        templateFrame_ = image.clone();
}

}  // namespace vexa
