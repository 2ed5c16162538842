#pragma once

#include "platform/system/process_snapshot.h"

namespace crashpad {

using platform::crash::Annotations;

inline constexpr char kProcessNameKey[] = "kor_process_name";

/// Empty when there is no such key.
[[nodiscard]] inline std::string valueOf(const Annotations& annotations, const std::string& key) {
    const auto found = annotations.find(key);
    return found == annotations.end() ? std::string() : found->second;
}

}  // namespace crashpad
