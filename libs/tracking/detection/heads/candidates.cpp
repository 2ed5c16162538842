#include "tracking/detection/heads/candidates.h"

#include <cmath>
#include <numeric>

#include "tracking/geometry/suppression.h"

namespace vexa::mmdet {

std::string nameAt(const Names& names, int index) {
    return index >= 0 && index < std::ssize(names) ? names[index] : std::string();
}

void Candidates::restart(bool do_nms) {
    suppresses_ = do_nms;
    places_.clear();
    classes_.clear();
    scores_.clear();
    boxes_.clear();
    selected_.clear();
}

void Candidates::add(const Place& place, int classId, float score, const cv::Rect2d& box) {
    if (!std::isfinite(score) || !isFinite(box)) return;
    places_.push_back(place);
    classes_.push_back(classId);
    scores_.push_back(score);
    boxes_.push_back(box);
}

std::vector<int>& Candidates::select() {
    if (suppresses_) {
        MultiClassNMS(boxes_, scores_, classes_, inputWidth_, settings_, selected_);
    } else {
        selected_.resize(scores_.size());
        std::iota(selected_.begin(), selected_.end(), 0);
    }
    return selected_;
}

void Candidates::deliver(Detections& results, const Completion& complete) const {
    if (suppresses_) results.clear();
    for (const int i : selected_) {
        results.push_back({.class_id = classes_[i],
                           .label = nameAt(labels_, classes_[i]),
                           .score = scores_[i],
                           .box = boxes_[i]});
        if (complete) complete(results.back(), places_[i]);
    }
}

}  // namespace vexa::mmdet
