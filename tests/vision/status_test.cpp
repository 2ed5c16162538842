/*
 * Checks the helpers for status codes and logging, and the palette: which name a code gets, when a
 * LogGuard speaks, where a message is cut and which colours stand at fixed places.
 */
#include "vision/common/status.h"

#include <gmock/gmock.h>

#include "support/networks.h"
#include "vision/common/constants.h"
#include "vision/common/log.h"

using namespace vexa;
using testing::HasSubstr;

namespace {

// An unnamed code within a module, such as 0x000B0009, gets another text than one past its end,
// such as 0x000B0011. Codes of no known module give an empty string, not null.
TEST(ErrorCodeName, KnowsTheEndsAndGapsOfEachModule) {
    const std::pair<int, const char*> names[] = {
        {0x000B0000, "DETECTOR_CREATE_DEVICE_BUFFER_FAILED"},
        {0x000B0009, "UNREGISTERED_ERROR_STRING"},
        {status::kUnsupportedModelVersion, "DETECTOR_UNSUPPORTED_MODEL_VERSION"},
        {0x000B0011, "UNKNOW_ERROR"},
        {0x000F0005, "CLASSIFIER_METHOD_NOT_IMPLEMENTED"},
        {0x000F0006, "UNKNOW_ERROR"},
        {0x0011000A, "ASR_STOP_WORK"},
        {0x00150009, "CTC_KWS_STOP_WORK"},
        {0x000A0000, ""},
        {500, ""},
        {-1, ""}};
    for (const auto& [code, name] : names)
        EXPECT_STREQ(ErrorCodeName(code), name) << code;
}

TEST(LogGuard, TellsTheLastStatusIfItIsAFailure) {
    const auto endingWith = [](int last) {
        return outputOf([&] {
            int status = 7;
            // The guard keeps the pointer and reads the status when it is destroyed, so it reports
            // the value assigned below and not 7. One with a null pointer stays silent.
            const log_util::LogGuard guard("tag", &status);
            const log_util::LogGuard ofNothing("tag", nullptr);
            status = last;
        });
    };
    EXPECT_THAT(endingWith(0x000B0010),
                HasSubstr("tag, err_str:DETECTOR_GET_WRONG_CONFIG, err_code: 720912"));
    EXPECT_EQ(endingWith(0), "");
    SetLogLevel(0);
    EXPECT_EQ(endingWith(1), "");
    SetLogLevel(3);
}

TEST(FormatMessage, CutsLongTexts) {
    EXPECT_EQ(log_util::FormatMessage("%s", std::string(1200, 'x').c_str()).get(), std::string(999, 'x'));
}

TEST(Palette, HasBlackInThePlaceOfWhite) {
    ASSERT_EQ(kPalette.size(), 56U);
    EXPECT_EQ(kPalette[0], cv::Scalar(255, 0, 0));
    EXPECT_EQ(kPalette[6], cv::Scalar(0, 0, 0));
    EXPECT_EQ(kPalette[13], cv::Scalar(128, 128, 128));
}

}  // namespace
