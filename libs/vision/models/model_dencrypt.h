#pragma once

#include <atomic>
#include <cstdint>
#include <filesystem>
#include <span>
#include <string>
#include <vector>

namespace vexa {

/// Turns enciphered model files back into models. docs/vision.md tells the two layouts. Any thread may call.
class ModelDencrypt {
public:
    /// The one that the pipelines ask. Its keys are the setting models/keys.json beside the program.
    [[nodiscard]] static ModelDencrypt* GetInstance();
    /// A key file that can't be read is logged and gives no keys, so that every model is refused.
    explicit ModelDencrypt(const std::filesystem::path& keyFile);

    /// Whether the pipelines take model files as enciphered: 1, as from the start, or 0. Returns 0.
    int SetEncryptEnabled(int enabled);
    [[nodiscard]] int IsEncryptEnabled() const { return enabled_; }

    /// Returns 0, or leaves `model` as it was and returns 1 for a file that can't be opened, 200 for one that
    /// can't be read or names an unknown key in layout 1, and 500 for any other damage.
    [[nodiscard]] int DecryptModel(const std::string& path, std::vector<std::uint8_t>& model) const;

private:
    int DecryptModelV1(std::span<const std::uint8_t> file, std::vector<std::uint8_t>& model) const;
    int DecryptModelV2(std::span<const std::uint8_t> file, std::vector<std::uint8_t>& model) const;

    std::vector<std::string> keys_;
    std::atomic<std::uint8_t> enabled_ = 1;
};

/// The bytes of a model file, deciphered if the switch is on; fails as `DecryptModel` does. With the switch
/// off, a file that can't be read gives 0 and no bytes, which the engine then refuses in its own words.
[[nodiscard]] int loadModel(const std::string& path, std::vector<std::uint8_t>& model);

}  // namespace vexa
