/*
 * Passes the progress of a run to a callback and answers whether the run was canceled.
 */
#include "panorama/engine/run_progress.h"

#include "foundation/log.h"

namespace qorm::elasticflow {

Status RunProgress::SetProgressCallBack(std::function<void(float)> callback) {
    // A refused callback leaves the earlier one in place.
    if (!callback) {
        const std::string message = "progress function is nullptr!";
        LOG_E() << message;
        return Status(Status::kUninitialized, message);
    }
    progress_cb_ = std::move(callback);
    return success();
}

void RunProgress::start(float progress) {
    // Cleared before the report, so that a cancel from within the callback still counts.
    canceled_ = false;
    ReportProgress(progress);
}

void RunProgress::ReportProgress(float progress) {
    progress_ = progress;
    if (progress_cb_) progress_cb_(progress_);
}

Status RunProgress::checkCanceled() const {
    if (!canceled_) return success();
    LOG_I() << "qorm: elastic stitch canceled. ";
    return Status(Status::kCanceled);
}

}  // namespace qorm::elasticflow
