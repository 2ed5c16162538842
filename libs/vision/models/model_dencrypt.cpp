#include "vision/models/model_dencrypt.h"

#include <limits>

#include "foundation/paths.h"
#include "vision/common/log.h"
#include "vision/common/status.h"
#include "vision/models/aes256_decryptor.h"
#include "vision/models/file_loader.h"
#include "vision/models/model_keys.h"

namespace vexa {
namespace {

using Bytes = std::vector<std::uint8_t>;
using ByteSpan = std::span<const std::uint8_t>;

constexpr std::uint8_t kLayout2Bit = 0x80;  // Of the file's last byte; the other bits are the key's index.
constexpr std::size_t kLayout1Region = 2000;
constexpr std::size_t kLayout2Trailer = 9;

/// Unsigned, so that a negative length is one that no file can hold.
std::uint64_t littleEndian32(ByteSpan bytes) {
    return bytes[0] | bytes[1] << 8 | bytes[2] << 16 | std::uint64_t{bytes[3]} << 24;
}

/// Nothing at all, or the count of the padding and whole blocks that hold at least the padding.
bool isWholeRegion(ByteSpan region) {
    return region.empty() ||
           (region.size() % Aes256Decryptor::kBlockSize == 1 && region.front() < region.size());
}

void appendUnmasked(ByteSpan masked, const std::string& key, Bytes& plain) {
    plain.insert(plain.end(), masked.begin(), masked.end());
    std::uint8_t* const bytes = plain.data() + plain.size() - masked.size();
    const char* const mask = key.data();
    for (std::size_t i = 0; i < masked.size(); ++i)
        bytes[i] ^= mask[i % Aes256Decryptor::kKeySize];
}

}  // namespace

ModelDencrypt* ModelDencrypt::GetInstance() {
    static ModelDencrypt instance(WinPathUtil::GetExecDirectory() / "models" / "keys.json");
    return &instance;
}

ModelDencrypt::ModelDencrypt(const std::filesystem::path& keyFile) : keys_(readModelKeys(keyFile)) {}

int ModelDencrypt::SetEncryptEnabled(int enabled) {
    enabled_ = static_cast<std::uint8_t>(enabled);
    return status::kOk;
}

int ModelDencrypt::DecryptModel(const std::string& path, Bytes& model) const {
    FileLoader file(path);
    if (!file.isOpen()) {
        VEXA_LOG_E("failed to open file: %s", path.c_str());
        return status::kFileNotOpened;
    }
    if (file.size() == 0 || file.size() > std::numeric_limits<std::int32_t>::max())
        return status::kInvalidModelFile;
    const auto content = file.read();
    if (!content) return status::kFileNotRead;

    Bytes plain;
    plain.reserve(content->size());
    const int result =
        content->back() & kLayout2Bit ? DecryptModelV2(*content, plain) : DecryptModelV1(*content, plain);
    if (result == status::kOk) model = std::move(plain);
    return result;
}

int ModelDencrypt::DecryptModelV1(ByteSpan file, Bytes& model) const {
    if (file.back() >= keys_.size()) {
        VEXA_LOG_E("error: invalid key index V1");
        return status::kFileNotRead;
    }
    const ByteSpan content = file.first(file.size() - 1);
    const std::size_t headSize = 1 + kLayout1Region;
    // In a shorter file the regions would overlap, or the cipher would stop before the tail's end.
    if (content.size() < headSize + kLayout1Region + file.front()) return status::kInvalidModelFile;
    const ByteSpan middle = content.subspan(headSize, content.size() - headSize - kLayout1Region);

    Aes256Decryptor cipher(keys_[file.back()]);
    cipher.start(std::ssize(content));
    if (!cipher.feed(content.first(headSize), model)) return status::kFileNotRead;
    model.insert(model.end(), middle.begin(), middle.end());
    return cipher.feed(content.last(kLayout1Region), model) ? status::kOk : status::kFileNotRead;
}

int ModelDencrypt::DecryptModelV2(ByteSpan file, Bytes& model) const {
    const std::size_t keyIndex = file.back() - kLayout2Bit;
    if (file.size() < kLayout2Trailer || keyIndex >= keys_.size()) return status::kInvalidModelFile;
    const ByteSpan content = file.first(file.size() - kLayout2Trailer);
    const ByteSpan trailer = file.last(kLayout2Trailer);
    const std::uint64_t headSize = littleEndian32(trailer);
    const std::uint64_t tailSize = littleEndian32(trailer.subspan(4));
    if (headSize + tailSize > content.size()) return status::kInvalidModelFile;
    const ByteSpan head = content.first(headSize);
    const ByteSpan tail = content.last(tailSize);
    if (!isWholeRegion(head) || !isWholeRegion(tail)) return status::kInvalidModelFile;

    const std::string& key = keys_[keyIndex];
    if (!Aes256Decryptor::decrypt(key, head, model)) return status::kFileNotRead;
    appendUnmasked(content.subspan(headSize, content.size() - headSize - tailSize), key, model);
    return Aes256Decryptor::decrypt(key, tail, model) ? status::kOk : status::kFileNotRead;
}

int loadModel(const std::string& path, Bytes& model) {
    const ModelDencrypt* cipher = ModelDencrypt::GetInstance();
    if (cipher->IsEncryptEnabled() == 1) return cipher->DecryptModel(path, model);
    model = FileLoader(path).read().value_or(Bytes());
    return status::kOk;
}

}  // namespace vexa
