#include "panorama/time_logger.h"

#include <atomic>

namespace qorm {
namespace {

/// Readers of the log find the timing lines by this place.
constexpr char kLoggedFile[] = "performance_test.cpp";
constexpr int kLoggedLine = 50;

std::atomic<bool> performanceLog = false;

}  // namespace

void setPerformanceLog(bool on) {
    performanceLog = on;
}

TimeLogger::TimeLogger(const char* function, const char* path) : function_(function), path_(path) {
    if (performanceLog) lap_.emplace();
}

TimeLogger::~TimeLogger() {
    if (!lap_) return;
    double total = 0;
    for (const Step& step : steps_)
        total += step.milliseconds;
    qelog::LogMessage line(kLoggedFile, kLoggedLine, qelog::Level::Information);
    line << path_.substr(path_.find_last_of("/\\") + 1) << ": " << function_ << " total: " << total;
    for (const Step& step : steps_)
        line << ", " << step.name << ": " << step.milliseconds;
}

}  // namespace qorm
