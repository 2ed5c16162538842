#include <random>

#include <gmock/gmock.h>
#include <openssl/evp.h>

#include "support/networks.h"
#include "support/scratch_pc.h"
#include "vision/common/log.h"
#include "vision/models/aes256_decryptor.h"
#include "vision/models/model_dencrypt.h"

using namespace vexa;
using namespace std::string_literals;
using testing::HasSubstr;

namespace {

constexpr int kKeyCount = 6;

/// The same key as it is used, and as it stands in a table whose shifts are 3, 2 and 25.
std::string plainKey(int index) {
    return "089azyABZ" + std::string(23, static_cast<char>('a' + index));
}
std::string storedKey(int index) {
    return "312cbaZAY" + std::string(23, static_cast<char>('c' + index));
}

std::string randomBytes(std::size_t size, unsigned seed = 1) {
    std::mt19937 random(seed);
    std::string bytes(size, '\0');
    std::ranges::generate(bytes, [&] { return static_cast<char>(random()); });
    return bytes;
}

std::string aes(std::string blocks, const std::string& key) {
    auto* const bytes = reinterpret_cast<unsigned char*>(blocks.data());
    EVP_CIPHER_CTX* cipher = EVP_CIPHER_CTX_new();
    int written = 0;
    EVP_EncryptInit_ex(cipher, EVP_aes_256_ecb(), nullptr, reinterpret_cast<const unsigned char*>(key.data()),
                       nullptr);
    EVP_EncryptUpdate(cipher, bytes, &written, bytes, static_cast<int>(blocks.size()));
    EVP_CIPHER_CTX_free(cipher);
    return blocks;
}

std::string region(const std::string& plain, const std::string& key) {
    const std::size_t padding = (16 - plain.size() % 16) % 16;
    return plain.empty() ? "" : static_cast<char>(padding) + aes(plain + std::string(padding, '\0'), key);
}

std::string trailer(std::int32_t head, std::int32_t tail, int keyIndex) {
    return std::string(reinterpret_cast<char*>(&head), 4) + std::string(reinterpret_cast<char*>(&tail), 4) +
           static_cast<char>(0x80 + keyIndex);
}

std::string layout1(const std::string& model, int index, char padding = 0) {
    const std::size_t tail = model.size() - 2000;
    return padding + aes(model.substr(0, 2000), plainKey(index)) + model.substr(2000, tail - 2000) +
           aes(model.substr(tail), plainKey(index)) + static_cast<char>(index);
}

std::string layout2(const std::string& model, int index, std::size_t headSize, std::size_t tailSize) {
    const std::string key = plainKey(index);
    const std::string head = region(model.substr(0, headSize), key);
    const std::string tail = region(model.substr(model.size() - tailSize), key);
    std::string middle = model.substr(headSize, model.size() - headSize - tailSize);
    for (std::size_t i = 0; i < middle.size(); ++i)
        middle[i] ^= key[i % key.size()];
    return head + middle + tail +
           trailer(static_cast<int>(head.size()), static_cast<int>(tail.size()), index);
}

class Deciphering : public testing::Test {
protected:
    using Outcome = std::pair<int, std::string>;
    static constexpr const char* kUntouched = "as it was";

    ModelDencrypt withKeys(const std::string& keyTable) {
        pc.write("keys.json", keyTable);
        return ModelDencrypt(pc.folder() / "keys.json");
    }
    static std::string keyTable() {
        std::string keys;
        for (int i = 0; i < kKeyCount; ++i)
            keys += (i ? ",\""s : "\""s) + storedKey(i) + "\"";
        return R"({"digit_shift": 3, "lower_shift": 2, "upper_shift": 25, "keys": [)" + keys + "]}";
    }

    Outcome decipher(const std::string& content) { return decipher(content, cipher); }
    Outcome decipher(const std::string& content, const ModelDencrypt& with) {
        std::filesystem::remove(pc.folder() / "modèle.kor");  // Overwriting would wait for the disk.
        pc.write("modèle.kor", content);
        std::vector<std::uint8_t> model(kUntouched, kUntouched + std::strlen(kUntouched));
        const int status = with.DecryptModel(pc.folder() / "modèle.kor", model);
        return {status, {model.begin(), model.end()}};
    }

    ScratchPc pc;
    ModelDencrypt cipher = withKeys(keyTable());
};

TEST_F(Deciphering, BothLayoutsGiveBackTheOriginalWithEveryKey) {
    const std::string model = randomBytes(10'007);
    for (int key = 0; key < kKeyCount; ++key) {
        EXPECT_TRUE(decipher(layout1(model, key, 9)) == Outcome(0, model)) << key;
        EXPECT_TRUE(decipher(layout1(model.substr(0, 4000), key)) == Outcome(0, model.substr(0, 4000)))
            << key;
        for (const auto& [head, tail] : {std::pair{2000, 2000}, {1, 33}, {0, 100}, {0, 0}, {5000, 5007}})
            EXPECT_TRUE(decipher(layout2(model, key, head, tail)) == Outcome(0, model))
                << key << ": " << head;
    }
    EXPECT_EQ(decipher(trailer(0, 0, 0)), Outcome(0, ""));
}

TEST_F(Deciphering, RefusesDamagedFiles) {
    const std::string content = std::string(100, '\0');
    const std::tuple<const char*, std::string, int> files[] = {
        {"empty", "", 500},
        {"layout 1, unknown key", randomBytes(5000) + '\x06', 200},
        {"layout 1, only the trailer", "\x01", 500},
        {"layout 1, regions overlap", std::string(4001, '\0'), 500},
        {"layout 1, padding reaches into the tail", layout1(randomBytes(4000), 0, 1), 500},
        {"layout 2, unknown key", content + trailer(0, 0, 127), 500},
        {"layout 2, cut trailer", trailer(0, 0, 0).substr(1), 500},
        {"layout 2, regions too long", content + trailer(97, 17, 0), 500},
        {"layout 2, negative length", content + trailer(-15, 17, 0), 500},
        {"layout 2, lengths overflow", content + trailer(0x7FFFFFF1, 0x7FFFFFF1, 0), 500},
        {"layout 2, half a block", content + trailer(9, 0, 0), 500},
        {"layout 2, more padding than blocks", '\x11' + content + trailer(17, 0, 0), 500}};
    for (const auto& [what, file, status] : files)
        EXPECT_EQ(decipher(file), Outcome(status, kUntouched)) << what;

    std::vector<std::uint8_t> model;
    EXPECT_EQ(cipher.DecryptModel(pc.folder(), model), 1);
    EXPECT_THAT(outputOf([&] { EXPECT_EQ(cipher.DecryptModel("missing.kor", model), 1); }),
                HasSubstr("failed to open file: missing.kor"));
    std::filesystem::resize_file(pc.folder() / "modèle.kor", 1ULL << 31);
    EXPECT_EQ(cipher.DecryptModel(pc.folder() / "modèle.kor", model), 500);
}

TEST_F(Deciphering, SurvivesCutAndRandomFiles) {
    SetLogLevel(0);
    const std::string whole = layout2(randomBytes(4500), 2, 2000, 2000);
    std::mt19937 random(7);
    const auto below = [&](std::size_t limit) { return static_cast<int>(random() % limit); };
    for (unsigned round = 0; round < 500; ++round) {
        const std::string noise = randomBytes(below(5000), round);
        for (const std::string& file :
             {whole.substr(0, below(whole.size())), whole.substr(below(whole.size())), noise,
              noise + static_cast<char>(below(kKeyCount)),
              noise + trailer(below(200) * 16 + 1, below(200) * 16 - 799, below(kKeyCount))}) {
            const auto [status, model] = decipher(file);
            ASSERT_THAT(status, testing::AnyOf(0, 200, 500));
            ASSERT_TRUE(status == 0 ? model.size() < file.size() : model == kUntouched);
        }
    }
    SetLogLevel(3);
}

TEST_F(Deciphering, WithoutAGoodKeyTableRefusesAllAndLogsNoKey) {
    const std::string good = keyTable();
    for (const std::string& table : {""s, good.substr(0, good.size() - 3), R"({"keys": ["312cbaZAY"]})"s}) {
        const std::string log =
            outputOf([&] { EXPECT_EQ(decipher(layout2("model", 0, 1, 1), withKeys(table)).first, 500); });
        EXPECT_THAT(log, testing::AllOf(HasSubstr("no keys"), testing::Not(HasSubstr("312cba"))));
    }
}

TEST(Aes256Decryptor, FillsAShortKeyWithSaltAndTakesItsBytesInAnyPortions) {
    const std::string key = plainKey(0);
    const std::string plain = randomBytes(40);
    const std::string data = key.substr(20) + region(plain, key) + "rest";
    Aes256Decryptor cipher(key.substr(0, 20));
    cipher.start(std::ssize(data) - 4);
    std::vector<std::uint8_t> result;
    for (const std::uint8_t byte : data)
        ASSERT_TRUE(cipher.feed({&byte, 1}, result));
    EXPECT_EQ(std::string(result.begin(), result.end()), plain);
}

}  // namespace
