/*
 * Captures what TimeLogger prints, to check that the whole line comes out once its scope ends and
 * that nothing comes while the log is off.
 */
#include "panorama/time_logger.h"

#include "image/printed.h"

namespace {

using testing::ContainsRegex;

void timeTwoSteps() {
    qorm::TimeLogger steps("some::Function");
    steps.Mark("first");
    steps.Mark("second step");
}

TEST(TimeLogger, WritesOneLineOnlyWhileSwitchedOn) {
    EXPECT_EQ(printedBy(timeTwoSteps), "");
    qorm::setPerformanceLog(true);
    const std::string twoSteps = printedBy(timeTwoSteps);
    const std::string noSteps = printedBy([] { const qorm::TimeLogger steps("f", "C:\\code\\blend.cpp"); });
    // The switch is global, so it is turned off before the expectations and doesn't stay on for
    // later tests.
    qorm::setPerformanceLog(false);

    EXPECT_THAT(twoSteps, ContainsRegex("performance_test.cpp:0050.* time_logger_test.cpp: some::Function "
                                        "total: [0-9.]+, first: [0-9.]+, second step: [0-9.]+\n$"));
    EXPECT_THAT(noSteps, testing::EndsWith(" blend.cpp: f total: 0\n"));
}

}  // namespace
