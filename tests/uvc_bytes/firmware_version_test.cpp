/*
 * Checks three comparisons of firmware versions, each against a table with one call per row and no
 * shared state. The first has a fixed minimum built in, the second weighs an offered version
 * against the current one and may give no answer, the third takes its threshold as an argument.
 */
#include "uvc/firmware_version.h"

#include <gtest/gtest.h>

namespace {

TEST(FirmwareVersion, ReachesTheFixedVersion) {
    const std::pair<const char*, bool> cases[] = {{"v0.2.20.5_build3", true},
                                                  {"0.2.20.4_build9", false},
                                                  {"0.3", true},
                                                  {"0.2", true},
                                                  {"1.0.0.0", true},
                                                  {"", true}};
    for (const auto& [version, reached] : cases)
        EXPECT_EQ(uvc::CompareFirmwareVersion(version), reached) << version;
}

TEST(FirmwareVersion, ComparesOfferedVersionsByNumber) {
    // A thousand digits fit no integer type, so the result must be empty, not an exception or a
    // wrapped number.
    const std::string endless(1000, '1');
    const struct {
        std::string offered, current;
        std::optional<bool> newer;
    } cases[] = {
        {"1.2.3.4_build10", "1.2.3.4_build9", true},
        {"1.2.3.4_build9", "1.2.3.4_build9", false},
        {"anything", "1.2.3.4", true},
        {"1.2.3.4_fac_build5", "1.2.3.4_build5", std::nullopt},
        {"", "1.2.3.4_build5", std::nullopt},
        {"V1.2.3.4_build5", "0.2.3.4_build5", false},
        {"1.2.3.4_build5", "build", true},
        {"0.0.0.0_build0", "build", false},
        {"1.2.3.4_build5", "1.2.3.4_fac_build6", false},
        {endless, "1.2.3.4_build5", std::nullopt},
        {"anything", endless + "build", std::nullopt},
    };
    for (const auto& [offered, current, newer] : cases)
        EXPECT_EQ(uvc::ParseVersion(offered, current), newer) << offered << " for " << current;
}

TEST(FirmwareVersion, ComparesThresholdsAsText) {
    // Equal is not above, and build12 ranks below build7 because '1' sorts before '7'.
    const struct {
        const char *version, *threshold;
        bool above;
    } cases[] = {
        {"v1.3.1.8_build8", "v1.3.1.8_build7", true},  {"v1.3.1.8_build12", "v1.3.1.8_build7", false},
        {"v1.3.1.9_build1", "v1.3.1.8_build7", false}, {"v2.0.0.8_build0", "v1.9.9.8_build9", true},
        {"1.2.3", "v1.3.1.8_build7", false},           {"v1.3.1.8_build7", "v1.3.1.8_build7", false},
    };
    for (const auto& [version, threshold, above] : cases)
        EXPECT_EQ(uvc::CompareVersionString(version, threshold), above) << version << " above " << threshold;
}

}  // namespace
