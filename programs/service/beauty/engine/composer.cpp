/*
 * Keeps strengths by node path and key, and folds them into one look. Setting the nodes decides
 * which paths exist, updates reach only those, and the look is computed anew at each call, so
 * nothing has to be invalidated.
 */
#include "service/beauty/engine/composer.h"

#include <algorithm>

namespace beauty {
namespace {

/// The most "smooth" that anybody asks for: the user's slider at its end, and every style.
constexpr float kMostSmooth = 0.5F;

}  // namespace

void Composer::setNodes(std::span<const char* const> paths) {
    std::map<std::string, Strengths> nodes;
    // A known path brings its numbers along, a new one starts empty, and a repeated one lands on
    // the same entry.
    for (const char* path : paths)
        nodes[path] = nodes_[path];
    nodes_ = std::move(nodes);
}

bool Composer::update(const std::string& path, const std::string& key, float value) {
    const auto node = nodes_.find(path);
    if (node == nodes_.end()) return false;
    node->second[key] = std::clamp(value, 0.0F, 1.0F);
    return true;
}

Look Composer::look() const {
    Look look;
    for (const auto& [path, strengths] : nodes_) {
        const auto strength = [&strengths = strengths](const char* key) {
            const auto found = strengths.find(key);
            return found == strengths.end() ? 0 : found->second;
        };
        // Between nodes the greatest strength wins, while tones add up. A "smooth" of 0.25 gives
        // 0.5; 0.8 gives 1.6, which is capped at 1.
        look.smooth = std::max(look.smooth, std::min(strength("smooth") / kMostSmooth, 1.0F));
        look.whiten = std::max(look.whiten, strength("whiten"));
        look.sharp = std::max(look.sharp, strength("sharp"));
        look.clear = std::max(look.clear, strength("clear"));
        // Without a slash the search gives npos, and adding 1 wraps to 0, so the whole path is the
        // name.
        if (const auto tone = toneOfStyle(path.substr(path.find_last_of("/\\") + 1)))
            look.tone += *tone * strength("Makeup_ALL");
    }
    return look;
}

}  // namespace beauty
