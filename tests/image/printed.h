#pragma once

#include <functional>
#include <string>

#include <gtest/gtest.h>

/// What the work writes to standard output and then to standard error, log lines included.
inline std::string printedBy(const std::function<void()>& work) {
    testing::internal::CaptureStdout();
    testing::internal::CaptureStderr();
    work();
    const std::string output = testing::internal::GetCapturedStdout();
    return output + testing::internal::GetCapturedStderr();
}
