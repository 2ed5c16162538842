#pragma once

#include <memory>

#include "tracking/single/tracker_algorithm.h"

namespace vot {

struct Finding {
    cv::Rect2d box;  ///< May reach outside the image.
    float confidence = 0;
};

/// A family's networks and the target that they follow. It gets colour images with trackable boxes.
class SiameseEngine {
public:
    virtual ~SiameseEngine() = default;

    /// Nothing else is called unless this is 0.
    [[nodiscard]] virtual int status() const = 0;
    [[nodiscard]] virtual int start(const cv::Mat& image, const cv::Rect2d& box) = 0;
    /// Whether there is a target, also after a `start` that failed.
    [[nodiscard]] virtual bool hasTarget() const = 0;
    [[nodiscard]] virtual int follow(const cv::Mat& image, const cv::Rect2d& box, Finding& finding) = 0;
};

/// What the trackers with a Siamese network have in common: they check what they are given, and hand it to
/// the engine of their family.
class SiameseTracker : public vexa::TrackerAlgorithm {
public:
    int Init(const cv::Mat& image, const cv::Rect2d& box) override;
    int Update(const cv::Mat& image, const cv::Rect2d& box, cv::Rect2d& result, float& confidence) override;
    int ReInit(const cv::Mat& image, const cv::Rect2d& box) override { return Init(image, box); }

protected:
    /// `name` is how the log calls the tracker.
    explicit SiameseTracker(const char* name) : name_(name) {}

    /// Each takes the place of the engine before, and returns the status that is left.
    int use(std::unique_ptr<SiameseEngine> engine);
    int useNone(int status);

private:
    int check(const cv::Mat& image, const cv::Rect2d& box, const char* action) const;

    const char* name_;
    std::unique_ptr<SiameseEngine> engine_;
    int status_ = vexa::status::kInvalidTrack;
    /// A new engine doesn't change it, and says itself that it has no target yet.
    bool isInitialised_ = false;
};

}  // namespace vot
