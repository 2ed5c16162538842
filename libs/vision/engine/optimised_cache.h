#pragma once

#include <cstdint>
#include <filesystem>
#include <optional>
#include <span>
#include <string>
#include <vector>

namespace vexa::engine {

/// The file that keeps an optimised network. It begins with a digest of the network and of all that it was
/// made from, so that a damaged or outdated one never reaches the engine.
class OptimisedCache {
public:
    /// `model` must outlive the object.
    OptimisedCache(std::filesystem::path file, std::span<const std::uint8_t> model,
                   std::string engineVersion);

    [[nodiscard]] std::optional<std::vector<std::uint8_t>> read() const;

    /// Where the engine may write the network. `keepDraft` makes the cache of it.
    [[nodiscard]] const std::filesystem::path& draft() const { return draft_; }
    void keepDraft() const;
    void dropDraft() const;

private:
    std::string digestOf(std::span<const std::uint8_t> optimised) const;

    std::filesystem::path file_;
    std::filesystem::path draft_;
    std::span<const std::uint8_t> model_;
    std::string maker_;  ///< The engine's version and the processor, for which the weights are arranged.
};

}  // namespace vexa::engine
