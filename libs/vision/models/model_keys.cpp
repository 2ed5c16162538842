#include "vision/models/model_keys.h"

#include <nlohmann/json.hpp>

#include "foundation/files.h"
#include "foundation/text.h"
#include "vision/common/log.h"
#include "vision/models/aes256_decryptor.h"

namespace vexa {
namespace {

struct Alphabet {
    const char* shiftName;
    char first;
    int size;
};
constexpr Alphabet kAlphabets[] = {
    {"digit_shift", '0', 10}, {"lower_shift", 'a', 26}, {"upper_shift", 'A', 26}};

void shiftBack(std::string& key, const Alphabet& alphabet, int shift) {
    for (char& character : key) {
        const int place = character - alphabet.first;
        if (place < 0 || place >= alphabet.size) continue;
        character = static_cast<char>(alphabet.first +
                                      (place - shift % alphabet.size + alphabet.size) % alphabet.size);
    }
}

std::vector<std::string> keysOf(const std::string& content) try {
    const auto table = nlohmann::json::parse(content);
    auto keys = table.at("keys").get<std::vector<std::string>>();
    for (std::string& key : keys) {
        if (key.size() != Aes256Decryptor::kKeySize) return {};
        for (const Alphabet& alphabet : kAlphabets)
            shiftBack(key, alphabet, table.at(alphabet.shiftName).get<int>());
    }
    return keys;
} catch (const nlohmann::json::exception&) {
    return {};  // The exception's text may quote a key, so it stays out of the log.
}

}  // namespace

std::vector<std::string> readModelKeys(const std::filesystem::path& file) {
    auto keys = keysOf(files::read(file).value_or(""));
    if (keys.empty()) VEXA_LOG_E("no keys for the models in %s", text::toUtf8(file).c_str());
    return keys;
}

}  // namespace vexa
