#pragma once

#include <atomic>
#include <functional>

#include "image/status.h"
#include "panorama/stop_check.h"

namespace qorm::elasticflow {

/// How far a run has come, and whether it is still wanted.
class RunProgress {
public:
    Status SetProgressCallBack(std::function<void(float)> callback);

    /// Begins a run that nobody has canceled.
    void start(float progress);
    void ReportProgress(float progress);
    void advance(float by) { ReportProgress(progress_ + by); }
    [[nodiscard]] float value() const { return progress_; }

    /// Any thread may call it.
    void Cancel() { canceled_ = true; }
    /// kCanceled, with a line in the log, once the run was canceled.
    Status checkCanceled() const;
    /// For the steps that take too long to wait for. It must not outlive this object.
    [[nodiscard]] StopCheck stopCheck() const {
        return [this] { return canceled_.load(); };
    }

private:
    float progress_ = 0;
    std::function<void(float)> progress_cb_;
    std::atomic<bool> canceled_ = false;
};

}  // namespace qorm::elasticflow

/// Leaves the calling function with kCanceled if the run was canceled.
#define QORM_STOP_IF_CANCELED(progress)                                              \
    do {                                                                             \
        if (qorm::Status stop = (progress).checkCanceled(); !stop.ok()) return stop; \
    } while (false)
