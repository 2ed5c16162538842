#pragma once

#include <cstdlib>
#include <functional>
#include <iostream>

#include <gtest/gtest.h>

/// Whether this is the process that `inFreshProcess` has started. It runs the test from its beginning.
inline bool isFreshProcess() {
    return testing::internal::InDeathTestChild();
}

/// Runs checks in a new start of the test program, for what a process finds out only once. Their failures are
/// the test's. The new process has the environment of the moment.
inline void inFreshProcess(const std::function<void()>& checks) {
    const auto checkAndTell = [&] {
        checks();
        const testing::TestResult& result = *testing::UnitTest::GetInstance()->current_test_info()->result();
        for (int i = 0; i < result.total_part_count(); ++i)
            std::cerr << result.GetTestPartResult(i);
        std::exit(result.Failed() ? EXIT_FAILURE : EXIT_SUCCESS);
    };
    GTEST_FLAG_SET(death_test_style, "threadsafe");
    EXPECT_EXIT(checkAndTell(), testing::ExitedWithCode(EXIT_SUCCESS), "");
}
