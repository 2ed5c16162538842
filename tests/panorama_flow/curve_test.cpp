/*
 * Checks the filter codes of the raw types and the tone curve that maps 16-bit pixels to 8-bit
 * ones through a table. Bad input has to come back as an error code or a zero, together with a
 * printed line that printedBy hands over as a string.
 */
#include "panorama/isp/curve.h"

#include <opencv2/core.hpp>

#include "image/printed.h"
#include "panorama/isp/raw_type.h"

namespace {

using namespace qorm::isp;
using testing::HasSubstr;

// max_index is the last entry in use: 1 gives 20, 3 gives 40, and 65535 is held at index 3, so the
// 50 is not reached.
const CurveLut kCurve{.data = {10, 20, 30, 40, 50}, .max_index = 3};

TEST(RawType, HasAFilterCodeThatSpellsItsName) {
    for (const auto& [type, name] : {std::pair{RawType::GRBG, "GRBG"},
                                     {RawType::RGGB, "RGGB"},
                                     {RawType::BGGR, "BGGR"},
                                     {RawType::GBRG, "GBRG"}}) {
        // Each place takes two bits, lowest first, with 0 for R, 1 for G and 2 for B. RGGB is 0,
        // 1, 1, 2, which makes 0x94 in the low byte.
        for (int place = 0; place < 16; ++place)
            EXPECT_EQ("RGB?"[FilterCodeFromRawType(type) >> 2 * place & 3], name[place % 4]) << name;
    }
    EXPECT_THAT(printedBy([] { EXPECT_EQ(FilterCodeFromRawType(RawType{4}), 0); }),
                HasSubstr("qorm: unknown raw type."));
}

TEST(ToneCurve, ReplacesAnImageEvenIfItsRowsHaveGaps) {
    cv::Mat image = cv::Mat(4, 6, CV_16UC3, cv::Scalar::all(0))(cv::Rect(1, 1, 3, 2));
    image = cv::Scalar(1, 3, 65535);
    ASSERT_TRUE(UseCurve(image, image, CV_8UC3, kCurve).ok());
    EXPECT_EQ(cv::norm(image, cv::Mat(2, 3, CV_8UC3, cv::Scalar(20, 40, 40))), 0);

    ASSERT_TRUE(UseCurve(cv::Mat(0, 5, CV_16UC3), image, CV_8UC3, kCurve).ok());
    EXPECT_TRUE(image.empty());
}

TEST(ToneCurve, RefusesWhatItCannotMap) {
    const auto expectRefusal = [](cv::InputArray input, int type, const CurveLut& curve, const char* why) {
        cv::Mat output;
        const std::string log = printedBy([&] {
            EXPECT_EQ(UseCurve(input, output, type, curve).code, qorm::Status::kInvalidParam) << why;
        });
        EXPECT_THAT(log, HasSubstr(why));
    };
    const cv::Mat raw(2, 2, CV_16UC3, cv::Scalar::all(7));
    expectRefusal(std::vector<std::uint16_t>(3), CV_8UC1, kCurve, "qorm: invalid");
    expectRefusal(cv::Mat(), CV_8UC1, kCurve, "qorm: input depth should be 16U");
    expectRefusal(raw, CV_16UC3, kCurve, "qorm: lut type not match with output.");
    expectRefusal(raw, CV_8UC1, kCurve, "channels");
    expectRefusal(raw, CV_8UC3, {}, "max_index");
    // Two entries end at index 1, so a max_index of 2 would read past them.
    expectRefusal(raw, CV_8UC3, {.data = {1, 2}, .max_index = 2}, "max_index");
}

}  // namespace
