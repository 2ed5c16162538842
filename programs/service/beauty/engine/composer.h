#pragma once

#include <map>
#include <span>
#include <string>

#include "effects/beauty/look.h"

namespace beauty {

/// The engine's nodes, and the look that they make together. A node whose path ends in the name of a style
/// gives that style's tone, by its key "Makeup_ALL". Any node may have the keys of the four strengths.
class Composer {
public:
    void setNodes(std::span<const char* const> paths);
    void removeNode(const std::string& path) { nodes_.erase(path); }
    /// False for a node that isn't there.
    [[nodiscard]] bool update(const std::string& path, const std::string& key, float value);

    [[nodiscard]] Look look() const;

private:
    using Strengths = std::map<std::string, float>;
    std::map<std::string, Strengths> nodes_;
};

}  // namespace beauty
