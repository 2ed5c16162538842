/*
 * Keeps an optimised network in a file behind a 32-byte digest. The engine writes to the draft's
 * path, then `keepDraft` puts the digest before those bytes and replaces the cache file, or
 * `dropDraft` discards them. `read` computes the digest anew and gives the network only if both
 * agree.
 */
#include "vision/engine/optimised_cache.h"

#include <atomic>

#include <opencv2/core/utility.hpp>
#include <openssl/sha.h>

#include "foundation/files.h"
#include "foundation/text.h"
#include "platform/system/process.h"
#include "vision/models/file_loader.h"

namespace vexa::engine {
namespace {

constexpr std::size_t kDigestSize = SHA256_DIGEST_LENGTH;

std::string sha256(const void* data, std::size_t size) {
    std::string digest(kDigestSize, '\0');
    SHA256(static_cast<const unsigned char*>(data), size, reinterpret_cast<unsigned char*>(digest.data()));
    return digest;
}

// One digit for each feature OpenCV can ask about. A processor with other features gives another
// string, hence another digest, and the cached file is passed over.
std::string processorFeatures() {
    std::string features;
    for (int feature = 0; feature < CV_HARDWARE_MAX_FEATURE; ++feature)
        features += cv::checkHardwareSupport(feature) ? '1' : '0';
    return features;
}

/// Threads and programs may optimise the same model at the same time.
std::filesystem::path draftBeside(std::filesystem::path file) {
    static std::atomic<unsigned> count = 0;
    // The first draft of process 812 for `net.bin` is `net.bin.812-0.draft`, in the same folder.
    return file += "." + std::to_string(platform::ownProcessId()) + "-" + std::to_string(count++) + ".draft";
}

}  // namespace

OptimisedCache::OptimisedCache(std::filesystem::path file, std::span<const std::uint8_t> model,
                               std::string engineVersion)
    : file_(std::move(file)),
      draft_(draftBeside(file_)),
      model_(model),
      maker_(std::move(engineVersion) + processorFeatures()) {}

std::optional<std::vector<std::uint8_t>> OptimisedCache::read() const {
    auto content = FileLoader(text::toUtf8(file_)).read();
    // With 32 bytes or fewer there is no network behind the digest.
    if (!content || content->size() <= kDigestSize) return std::nullopt;
    const std::string digest(content->begin(), content->begin() + kDigestSize);
    content->erase(content->begin(), content->begin() + kDigestSize);
    if (digest != digestOf(*content)) return std::nullopt;
    return content;
}

void OptimisedCache::keepDraft() const {
    // If the draft can't be read, the existing cache file stays as it is.
    if (const auto optimised = FileLoader(text::toUtf8(draft_)).read()) {
        files::replace(file_, digestOf(*optimised).append(optimised->begin(), optimised->end()));
    }
    dropDraft();
}

void OptimisedCache::dropDraft() const {
    std::error_code ignored;
    std::filesystem::remove(draft_, ignored);
}

std::string OptimisedCache::digestOf(std::span<const std::uint8_t> optimised) const {
    // Only `maker_` varies in length, and two hashes of fixed size follow it, so different parts
    // can't join into the same string.
    const std::string parts =
        maker_ + sha256(model_.data(), model_.size()) + sha256(optimised.data(), optimised.size());
    return sha256(parts.data(), parts.size());
}

}  // namespace vexa::engine
