#pragma once

#include <chrono>
#include <map>
#include <optional>
#include <string>

struct Fault {
    bool refuse = false;
    bool hang = false;
    std::chrono::milliseconds delay{0};
    std::chrono::milliseconds late{0};  ///< Delays the next answer only.
    std::optional<std::size_t> length;
};

/// What a script has made go wrong, by names such as `A22`, `B`, `zoom` or `stream`.
class Faults {
public:
    [[nodiscard]] Fault of(const std::string& name) const {
        const auto found = faults_.find(name);
        return found == faults_.end() ? Fault{} : found->second;
    }
    [[nodiscard]] Fault& change(const std::string& name) { return faults_[name]; }

private:
    std::map<std::string, Fault> faults_;
};
