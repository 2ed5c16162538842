/*
 * Feeds small JSON texts to readSettings and checks the values a reader gets, or the reason logged
 * when it can't get them. The fixture writes the text to a scratch file, runs the reader on it and
 * keeps the log for the test. A reader signals trouble by throwing from one of the accessors of
 * Settings, which readSettings turns into status 1 and a log line.
 */
#include "tracking/controllers/settings/settings_file.h"

#include <gmock/gmock.h>

#include "support/networks.h"
#include "support/scratch_pc.h"

namespace vexa {
namespace {

using testing::HasSubstr;
using Reader = std::function<void(const Settings&)>;

struct SettingsFile : testing::Test {
    int read(const std::string& content, const Reader& reader) {
        pc.write("tracker.json", content);
        // No expected status is -1, so a call that never returned a status can't pass for a
        // success.
        int result = -1;
        log = outputOf([&] { result = readSettings(pc.folder() / "tracker.json", "models/", reader); });
        return result;
    }

    ScratchPc pc;
    std::string log;
};

TEST_F(SettingsFile, ConvertsItsValues) {
    std::string content = R"({"A": {"cut": -3.9, "truth": true, "model": "a.kor", "engine": 2}})";
    // The zero byte is added as a string of its own because a literal would end at it. What
    // follows isn't valid JSON and would cause a parse error if it were read.
    content += std::string(1, '\0') + "nothing after a zero byte is read";
    // The padding brings the file to 10239 bytes, the most that is accepted. One more space below
    // makes 10240, which is refused.
    content.resize(10239, ' ');
    const Reader reader = [](const Settings& file) {
        // Fractions are cut towards zero: -3.9 gives -3, not -4.
        EXPECT_EQ(file["A"].integer("cut"), -3);
        EXPECT_EQ(file["A"].number("truth"), 1);
        EXPECT_EQ(file["A"].modelFile("model"), "models/a.kor");
        EXPECT_EQ(file["A"].engine("engine"), EngineType::TensorRT);
        EXPECT_EQ(file["A"].engineName("engine"), "tensorrt");
    };
    EXPECT_EQ(read(content, reader), 0) << log;
    EXPECT_EQ(read(content + ' ', reader), 1);
    EXPECT_THAT(log, HasSubstr("beyond max num"));
    EXPECT_THAT(outputOf([&] { EXPECT_EQ(readSettings(pc.folder() / "missing", "", reader), 1); }),
                HasSubstr("Fail to open configuration file"));
}

TEST_F(SettingsFile, RefusesWhatCannotBeUsed) {
    const Reader integer = [](const Settings& file) { (void)file["A"].integer("k"); };
    // Each row holds a text, the accessor that must refuse it and a part of the reason. Some
    // limits come from the target type: 3e9 is above the int maximum of 2147483647, and 1e39 is
    // above the largest float, about 3.4e38. In a list at the top, "A" is looked up as null, so it
    // is the accessor that refuses.
    const std::tuple<const char*, Reader, const char*> cases[] = {
        {R"({"A": {"k": )", integer, "parse error"},
        {R"({"A": {}})", integer, "invalid map<K, T> key"},
        {R"({"A": 1})", integer, "cannot use at() with number"},
        {R"({"A": {"k": "3"}})", integer, "type must be number, but is string"},
        {R"({"A": {"k": 3e9}})", integer, "out of range"},
        {"[]", [](const Settings& file) { (void)file["A"].text("k"); }, "type must be string, but is null"},
        {R"({"k": 1e39})", [](const Settings& file) { (void)file.number("k"); }, "out of range"},
        {R"({"k": 0.9})", [](const Settings& file) { (void)file.interval("k"); }, "out of range"},
        {R"({"k": 5})", [](const Settings& file) { (void)file.engine("k"); }, "out of range"},
        {R"({"k": 3})", [](const Settings& file) { (void)file.engineName("k"); }, "out of range"},
        {R"({"k": "huge"})", [](const Settings& file) { (void)file.reidTask("k"); }, "out of range"},
    };
    for (const auto& [content, reader, reason] : cases) {
        EXPECT_EQ(read(content, reader), 1) << content;
        EXPECT_THAT(log,
                    AllOf(HasSubstr("Error reading configuration file for tracker: "), HasSubstr(reason)));
    }
}

}  // namespace
}  // namespace vexa
