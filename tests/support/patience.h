#pragma once

#include <QTest>
#include <functional>

/// For how many milliseconds a test waits for what must come. Many tests run side by side, and only a fault
/// makes anybody wait that long. IMPATIENT is for who mends one.
inline const int kPatience = qEnvironmentVariableIsSet("IMPATIENT") ? 5'000 : 60'000;

/// Handles events until the condition holds; false when it never does.
[[nodiscard]] inline bool eventually(const std::function<bool()>& condition) {
    return QTest::qWaitFor(condition, kPatience);
}
