/*
 * Tests the database of named features: how it ranks matches, limits the features of one name and
 * keeps them in a JSON file. The fixture holds one database for features of two values and one
 * file path. Its helpers saved and load both write that file, so the order of calls within a test
 * decides what a later Load finds there.
 */
#include "foundation/files.h"
#include "tiny_engines.h"
#include "tracking/faces/simple_database.h"

namespace vexa::face_recognition {
namespace {

class FaceDatabase : public TinyEngines {
protected:
    SearchResult search(const Feature& query) const {
        // The result starts with values that no test expects, so a Search that leaves a field
        // untouched, for instance on an empty database, shows up.
        SearchResult result{9, "stale"};
        database.Search(query, result);
        return result;
    }
    static auto found(const char* name, float score) {
        return testing::FieldsAre(testing::FloatNear(score, 1e-4f), name);
    }
    std::string saved(const Database& source) const {
        EXPECT_EQ(source.Save(file), 0);
        return files::read(file).value_or("");
    }
    int load(const std::string& content) {
        pc.write(file, content);
        return database.Load(file);
    }

    SimpleDatabase database{2};
    const std::string file = pc.folder() / "faces.json";
};

TEST_F(FaceDatabase, FindsTheOldestOfTheBestMatches) {
    EXPECT_THAT(search({1, 0}), found("", 0));
    // Only the first two values count: against {1, 0} this gives 3 / 5 = 0.6, whatever the 99.
    database.Insert("zoe", {3, 4, 99});
    database.Register("ann", {3, 4});
    EXPECT_THAT(search({1, 0}), found("zoe", 0.6f));
    EXPECT_THAT(search({-1, 0}), found("zoe", -0.6f));
    // A query or a stored feature that is too short scores 0 instead of failing. That is why short
    // wins below: 0 beats the -0.6 of the other two.
    EXPECT_THAT(search({1}), found("zoe", 0));
    database.Insert("short", {-1});
    EXPECT_THAT(search({-1, 0}), found("short", 0));

    EXPECT_EQ(outputOf([&] { database.Delete("zoe"); }), "");
    EXPECT_THAT(search({1, 0}), found("ann", 0.6f));
    expectRefusal(0, "zoe doesn't exists.", [&] { return database.Delete("zoe"); });
}

TEST_F(FaceDatabase, ASixthFeatureReplacesTheOneMostLikeIt) {
    SimpleDatabase expected(2);
    for (const Feature& feature : {Feature{1, 0}, {0, 1}, {-1, 0}, {0, -1}, {1, 1}, {-4, 1}}) {
        // The sixth feature {-4, 1} has a cosine of about 0.97 with {-1, 0} and at most 0.24 with
        // the others, so the outcome must equal a database that never saw {-1, 0}.
        database.Insert("ann", feature);
        if (feature != Feature{-1, 0}) expected.Insert("ann", feature);
    }
    EXPECT_EQ(saved(database), saved(expected));
}

TEST_F(FaceDatabase, SavingLoadingAndSavingGivesTheSameBytes) {
    EXPECT_EQ(saved(database), "null");
    EXPECT_EQ(database.Load(file), 0);
    database.Insert("zoë", {0.1f, 2});
    const std::string one = saved(database);
    EXPECT_EQ(one,
              "[\n    {\n        \"feat\": [\n            0.10000000149011612,\n            2.0\n        ],\n"
              "        \"name\": \"zoë\"\n    }\n]");

    // Loading adds, and knows no limit for a name.
    for (int i = 0; i < 6; ++i)
        ASSERT_EQ(database.Load(file), 0);
    database.Insert("ann", {1e-30f, -1 / 3.f});
    const std::string eight = saved(database);
    EXPECT_EQ(std::ranges::count(eight, '{'), 8);
    SimpleDatabase other(2);
    ASSERT_EQ(other.Load(file), 0);
    EXPECT_EQ(saved(other), eight);
}

TEST_F(FaceDatabase, ADamagedFileGivesACodeAndALine) {
    expectRefusal(1, "failed to open", [&] { return database.Load(file); });
    const std::pair<std::string, const char*> cases[] = {
        {"", "parse error"},
        {R"([{"feat": [1, 0], "name": "cut)", "parse error"},
        {std::string(100'000, '['), "parse error"},
        {R"({"a": 1})", "numeric argument with object"},
        {"7", "numeric argument with number"},
        {"[7]", "string argument with number"},
        {R"([{"feat": [1, 0]}])", "type must be string, but is null"},
        {R"([{"name": "a", "feat": ["x"]}])", "type must be number"},
        {R"([{"name": "kept", "feat": [0, 1]}, {"name": "b"}])", "type must be array, but is null"}};
    for (const auto& each : cases)
        expectRefusal(200, each.second, [&] { return load(each.first); });
    // Records before a broken one stay in the database: kept came in with the last case. Its score
    // is 0 because {0, 1} is at right angles to the query.
    EXPECT_THAT(search({1, 0}), found("kept", 0));
    EXPECT_EQ(load("{}"), 0);
}

TEST_F(FaceDatabase, AFeatureThatIsNotFiniteIsRefusedWhereItComesIn) {
    database.Insert("ann", {1, 0});
    const std::string before = saved(database);
    expectRefusal(43, "bob isn't finite", [&] { return database.Register("bob", {1, NAN}); });
    // 1e39 is a valid JSON number but lies beyond the range of a float.
    expectRefusal(200, "huge isn't finite", [&] { return load(R"([{"name": "huge", "feat": [1e39, 0]}])"); });
    EXPECT_EQ(saved(database), before);
    EXPECT_EQ(search({NAN, 0}).score, 0);
}

TEST_F(FaceDatabase, AFailedSaveLeavesTheOldFile) {
    database.Insert("ann", {1, 0});
    const std::string before = saved(database);
    EXPECT_NE(database.Save(file + "/below_a_file.json"), 0);
    database.Insert("\xff", {1, 0});
    expectRefusal(43, "invalid UTF-8", [&] { return database.Save(file); });
    // Read straight from the disk, because saved would first write the file again.
    EXPECT_EQ(files::read(file), before);
}

}  // namespace
}  // namespace vexa::face_recognition
