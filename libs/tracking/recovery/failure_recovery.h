#pragma once

#include <memory>
#include <string>
#include <vector>

#include <opencv2/core/mat.hpp>

#include "tracking/recovery/recovery_status.h"
#include "tracking/reid/remembered_looks.h"
#include "vision/detection/detector.h"

namespace vexa {

class RoiReID;

enum class FailureStatus {
    NoFailure = 0,
    Lost = 1,             ///< The visual tracker isn't sure any more.
    Occlusion = 2,        ///< Something hides the target.
    PersonOcclusion = 3,  ///< A person does, or has taken the target's place.
    OcclusionLost = 4,    ///< It has been away for longer, and is searched for around its last place.
    ObjectLoss = 5,       ///< It is given up.
};

struct FailureRecoveryParam {
    // How many attempts may fail before the target counts as OcclusionLost or is given up.
    int max_person_occlusion_recover_num = 90;
    int max_occlusion_lost_recover_num = 90;
    int max_occlusion_recover_num = 2;
    int max_lost_recover_num = 15;
};

/// Where the target is.
struct TargetSighting {
    cv::Rect2d box;
    /// Among these it was found, at `index`. There are none if the detector had no part in it.
    std::vector<ObjectDetection> detections;
    int index = 0;
};

/// Notices that a visual tracker has lost its target, and finds it again: by detection, and people also by
/// their looks. One thread at a time.
///
/// After each update of the visual tracker the controller calls `RunFailureDetect`, and as long as that
/// reports a failure, `RunFailureRecovery`.
class FailureRecovery {
public:
    /// The label of the target's class decides which detections count, and whether it is a person.
    FailureRecovery(std::shared_ptr<Detector> detector, std::shared_ptr<RoiReID> reid,
                    std::string targetClass, const FailureRecoveryParam& settings = {})
        : detector_(std::move(detector)),
          reid_(std::move(reid)),
          targetClass_(std::move(targetClass)),
          settings_(settings) {}
    virtual ~FailureRecovery() = default;

    /// Starts with a target in sight, the first or another one. Returns 0, or why the re-identification model
    /// can't be used; all that needs none works even then.
    [[nodiscard]] virtual int Init(const cv::Mat& image, const TargetSighting& target);

    /// `previousBox` is where the target was, `currentBox` and `score` are the visual tracker's result. A
    /// failure stays until the target is found or the status is set.
    FailureStatus RunFailureDetect(const cv::Mat& image, const cv::Rect2d& previousBox,
                                   const cv::Rect2d& currentBox, float score, float threshold);
    /// Makes one attempt. `found` changes only if it succeeds, which returns `NoFailure`.
    [[nodiscard]] FailureStatus RunFailureRecovery(const cv::Mat& image, TargetSighting& found);
    void SetFailureStatus(FailureStatus status) { status_ = status; }

    /// Asks while all is well whether somebody has stepped before a person. Returns 0, or a code: 36 if so.
    /// The outputs stay as they were, unless a derived class tells more.
    [[nodiscard]] virtual int RunNearPersonFailureDetect(const cv::Mat& image, const cv::Rect2d& box,
                                                         cv::Rect2d& targetBox, bool& isPersonNear);

protected:
    [[nodiscard]] virtual bool DetectLost(float score, float threshold);
    [[nodiscard]] virtual bool DetectOcclusion(const cv::Mat& image, const cv::Rect2d& box);
    /// Of people only.
    [[nodiscard]] virtual bool DetectPersonOcclusion(const cv::Mat& image, const cv::Rect2d& box);

    [[nodiscard]] bool isPerson() const;
    /// All things of the target's class.
    [[nodiscard]] std::vector<ObjectDetection> Detect(const cv::Mat& image);

    RememberedLooks looks_;      ///< Of a person.
    bool isPersonNear_ = false;  ///< Then whatever hides the target is taken for that person.

private:
    [[nodiscard]] FailureStatus attempt(const cv::Mat& image, TargetSighting& found);
    /// A line for each change of the status, however many attempts lie between two.
    void tellChange();
    /// Ends an attempt. The target's status gets worse once as many have failed as may.
    FailureStatus conclude(bool isFound, int attemptLimit);

    [[nodiscard]] bool RecoverFromLost(const cv::Mat& image, TargetSighting& found);
    [[nodiscard]] bool RecoverFromPersonOcclusion(const cv::Mat& image, TargetSighting& found);
    [[nodiscard]] bool RecoverFromOcclusionLost(const cv::Mat& image, TargetSighting& found);
    [[nodiscard]] std::vector<cv::Rect2d> FindCandidateBoxes(const cv::Mat& image);

    std::shared_ptr<Detector> detector_;
    std::shared_ptr<RoiReID> reid_;
    std::string targetClass_;
    FailureRecoveryParam settings_;

    cv::Rect2d lastBox_;
    FailureStatus status_ = FailureStatus::NoFailure;
    FailureStatus toldStatus_ = FailureStatus::NoFailure;
    int attempts_ = 0;
};

/// The part of the image within one width and height around a box, in which a detection may be the target or
/// somebody near it.
[[nodiscard]] cv::Rect2d GetDetectAssistRegion(const cv::Mat& image, const cv::Rect2d& box);

}  // namespace vexa
