/*
 * Checks the picture format conversions against plain formulas. Random pictures go through
 * `converted`, which calls the library, and through `mapped` with a `Standard`, and the two
 * results must agree byte for byte. `subsampled` and `blockyYuv` carry the comparison over to
 * formats with shared chroma. Two tests repeat it in a process that is told of fewer instruction
 * sets, and the rest cover known colours, conversion in place and refusals.
 */
#include <functional>
#include <span>

#include <gmock/gmock.h>
#include <opencv2/imgproc.hpp>

#include "image/cv/cvt_color.h"
#include "image/simd/simd.h"
#include "image/simd/vector_rows.h"
#include "printed.h"
#include "support/fresh_process.h"
#include "support/scratch_pc.h"

using namespace qorm;
using enum ePixelFormat;
using testing::HasSubstr;

namespace {

/// A matrix and a range, with the formulas of both directions written plainly.
struct Standard {
    // Fixed point, where 16384 is one and the added 8192 rounds to the nearest. In limited range
    // the weights sum to 14071, so 19077 / 16384 stretches the luma back before the colour
    // differences are taken. The `Vec3i` saturates to bytes: full range red has luma (255 * 4899 +
    // 8192) >> 14 = 76, and its V of 128 + 128 = 256 becomes 255.
    [[nodiscard]] cv::Vec3b toYuv(cv::Vec3b rgb) const {
        const int luma = (rgb[0] * kR + rgb[1] * kG + rgb[2] * kB + 8192) >> 14;
        const int reference = limited ? (luma * 19077 + 8192) >> 14 : luma;
        return cv::Vec3i(luma + 16 * limited, (((rgb[2] - reference) * kU + 8192) >> 14) + 128,
                         (((rgb[0] - reference) * kV + 8192) >> 14) + 128);
    }
    // `t` already holds the rounding 8192, so each channel rounds once, after its terms are
    // summed. In limited range a luma below 16 counts as 16.
    [[nodiscard]] cv::Vec3b toRgb(cv::Vec3b yuv) const {
        const int t = (limited ? 19077 * std::max(yuv[0] - 16, 0) : 16384 * yuv[0]) + 8192;
        const int u = yuv[1] - 128, v = yuv[2] - 128;
        return cv::Vec3i((t + rv * v) >> 14, (t + gu * u + gv * v) >> 14, (t + bu * u) >> 14);
    }

    int limited, bt709;
    int kR, kG, kB, kU, kV;
    int rv, gu, gv, bu;
};
// Bit 0 of the index is `limited` and bit 1 is `bt709`. Tests pick entries by number, so the order
// matters.
constexpr Standard kStandards[] = {
    {0, 0, 4899, 9617, 1868, 9246, 11686, 22970, -5638, -11700, 29032},
    {1, 0, 4207, 8260, 1604, 8122, 10265, 26149, -6419, -13320, 33050},
    {0, 1, 3483, 11718, 1183, 8829, 10404, 25802, -3069, -7670, 30402},
    {1, 1, 2991, 10064, 1016, 7756, 9139, 29372, -3494, -8731, 34610},
};

// The default standard is all zeros, which works because just its two flags reach the library, not
// its weights.
cv::Mat converted(const cv::Mat& image, ePixelFormat from, ePixelFormat to, const Standard& standard = {}) {
    cv::Mat result;
    EXPECT_TRUE(ConvertImageFormat(image, from, to, result, false, standard.limited, standard.bt709).ok());
    return result;
}

// OpenCV throws if the sizes or types differ, so a result of the wrong shape can't pass as equal.
double largestDifference(const cv::Mat& a, const cv::Mat& b) {
    return cv::norm(a, b, cv::NORM_INF);
}

/// Random bytes whose rows have gaps between them.
cv::Mat noise(cv::Size size, int type) {
    // Three pixels stay unused on the left and two on the right, so rows taken as continuous give
    // wrong bytes.
    cv::Mat wider(size.height, size.width + 5, type);
    cv::randu(wider, 0, 256);
    return wider.colRange(3, 3 + size.width);
}

template <class Formula>
cv::Mat mapped(const cv::Mat& image, Formula formula) {
    // A clone has no gaps between its rows, so one span can cover the whole picture.
    cv::Mat3b result = image.clone();
    for (cv::Vec3b& pixel : std::span(result[0], result.total()))
        pixel = formula(pixel);
    return result;
}

/// The luma, and the chroma of the top left pixel of each block.
cv::Mat subsampled(const cv::Mat3b& yuv, ePixelFormat format) {
    std::vector<std::uint8_t> y, u, v, pairs;
    for (auto pixel = yuv.begin(); pixel != yuv.end(); ++pixel) {
        y.push_back((*pixel)[0]);
        if (pixel.pos().x % 2 != 0 || pixel.pos().y % 2 != 0) continue;
        u.push_back((*pixel)[1]);
        v.push_back((*pixel)[2]);
        pairs.insert(pairs.end(), {u.back(), v.back()});
    }
    u.insert(u.end(), v.begin(), v.end());
    const auto& chroma = format == NV12 ? pairs : u;
    y.insert(y.end(), chroma.begin(), chroma.end());
    // 4 by 2 pixels give 8 bytes of luma, 2 of U and 2 of V, which makes 3 rows of 4. The height
    // must be even.
    return cv::Mat(y, true).reshape(1, yuv.rows * 3 / 2);
}

/// Random YUV444 whose 2 by 2 blocks share their chroma.
cv::Mat3b blockyYuv(cv::Size size) {
    cv::Mat3b yuv;
    // Both sides of `size` must be even for blocks of 2 by 2. Luma isn't shared, so it is replaced
    // at full size.
    cv::resize(noise(size / 2, CV_8UC3), yuv, size, 0, 0, cv::INTER_NEAREST_EXACT);
    cv::insertChannel(noise(size, CV_8UC1), yuv, 0);
    return yuv;
}

void expectFormulas(const Standard& standard, ePixelFormat format, cv::Size size) {
    SCOPED_TRACE(testing::Message() << format << ' ' << size << " limited " << standard.limited << " bt709 "
                                    << standard.bt709);
    const auto toRgb = std::bind_front(&Standard::toRgb, standard);
    const cv::Mat colours = noise(size, format == RGB24 || format == BGR24 ? CV_8UC3 : CV_8UC4);
    const cv::Mat yuv =
        mapped(converted(colours, format, RGB24), std::bind_front(&Standard::toYuv, standard));
    EXPECT_EQ(largestDifference(converted(colours, format, YUV444, standard), yuv), 0);

    const cv::Mat anyYuv = noise(size, CV_8UC3);
    EXPECT_EQ(largestDifference(converted(anyYuv, YUV444, format, standard),
                                converted(mapped(anyYuv, toRgb), RGB24, format)),
              0);
    // Bytes have no gray in limited range; `SaysWhyItRefuses` expects that refusal.
    if (!standard.limited) {
        cv::Mat gray, luma;
        EXPECT_TRUE(ConvertRGBtoGRAY(colours, gray, format, GRAY, 0, standard.bt709).ok());
        cv::extractChannel(yuv, luma, 0);
        EXPECT_EQ(largestDifference(gray, luma), 0);
    }
    if (size.width % 2 != 0) return;

    // Chroma that is shared within the blocks loses nothing by subsampling, so the way back can be
    // compared exactly.
    const cv::Mat blocky = blockyYuv(size);
    for (const ePixelFormat planes : {YUV420, NV12}) {
        EXPECT_EQ(largestDifference(converted(colours, format, planes, standard), subsampled(yuv, planes)),
                  0);
        EXPECT_EQ(largestDifference(converted(subsampled(blocky, planes), planes, format, standard),
                                    converted(mapped(blocky, toRgb), RGB24, format)),
                  0);
    }
}

// The widths lie on and near multiples of 16, so rows end with and without leftover pixels. A
// height of 6 gives 3 rows of chroma, so the U plane of YUV420 ends in the middle of a matrix row.
void expectFormulasForAllLayouts() {
    for (const Standard& standard : kStandards)
        for (const ePixelFormat format : {RGB24, BGR24, BGRA32, RGBA32})
            for (const int width : {2, 15, 16, 17, 18, 32, 33, 34, 126, 640})
                expectFormulas(standard, format, {width, 6});
}

TEST(ColorTest, AllColoursFollowTheFormulasAndComeBack) {
#ifdef __SANITIZE_THREAD__
    GTEST_SKIP() << "takes minutes under this sanitizer, on one thread";
#endif
    // 4096 * 4096 = 2^24 pixels, one for each colour. Row 17 and column 300 give 17 / 16 = 1, 1 *
    // 16 + 300 / 256 = 17 and 300 % 256 = 44.
    cv::Mat3b all(4096, 4096);
    all.forEach([](cv::Vec3b& colour, const int* at) {
        colour = cv::Vec3i(at[0] / 16, at[0] % 16 * 16 + at[1] / 256, at[1] % 256);
    });
    for (const Standard& standard : kStandards) {
        const cv::Mat yuv = converted(all, RGB24, YUV444, standard);
        EXPECT_EQ(largestDifference(yuv, mapped(all, std::bind_front(&Standard::toYuv, standard))), 0);
        EXPECT_EQ(largestDifference(converted(all, YUV444, RGB24, standard),
                                    mapped(all, std::bind_front(&Standard::toRgb, standard))),
                  0);
        // The loss by rounding on the way there and back. These are exact maxima, so a smaller
        // error fails the test too.
        EXPECT_EQ(largestDifference(converted(yuv, YUV444, RGB24, standard), all), standard.limited ? 2 : 1);
    }
}

TEST(ColorTest, EveryLayoutAndWidthFollowsTheFormulas) {
    expectFormulasForAllLayouts();
}

TEST(ColorTest, ProcessorWithoutAvx2GivesTheSameBytes) {
    inFreshProcess([] {
        const ScratchPc pc;
        pc.write("pc/facts.json", R"({"instructionSets": {"sse41": true}})");
        // Shows that the facts took effect; otherwise the comparison might run on the rows of the
        // actual processor.
        ASSERT_EQ(simd_feature::bestVectorRows(), &kSse41Rows);
        expectFormulasForAllLayouts();
    });
}

TEST(ColorTest, ProcessorWithoutVectorsGivesTheSameBytesAndIsLoggedOnce) {
    inFreshProcess([] {
        const ScratchPc pc;
        pc.write("pc/facts.json", R"({"instructionSets": {"sse3": true}})");
        // The table is printed at the first question and not at the second, so nobody may have
        // asked before in this process.
        const auto ask = [] { EXPECT_FALSE(simd_feature::CheckCpuCapability()); };
        EXPECT_THAT(printedBy(ask), testing::ContainsRegex("=====> sse3    :1\n.*=====> sse41   :0\n"));
        EXPECT_EQ(printedBy(ask), "");
        expectFormulasForAllLayouts();
    });
}

TEST(ColorTest, KnownColoursHaveTheirKnownValues) {
    const cv::Mat3b red(1, 1, cv::Vec3b(255, 0, 0));
    const cv::Vec3b yuvOfRed[] = {{76, 85, 255}, {81, 90, 240}, {54, 99, 255}, {63, 102, 240}};
    for (int i = 0; i < 4; ++i)
        EXPECT_EQ(converted(red, RGB24, YUV444, kStandards[i]).at<cv::Vec3b>(0), yuvOfRed[i]);
    EXPECT_EQ(converted(red, RGB24, BGRA32).at<cv::Vec4b>(0), cv::Vec4b(0, 0, 255, 255));
    EXPECT_EQ(converted(red, RGB24, GRAY).at<std::uint8_t>(0), 76);
    EXPECT_EQ(converted(red, RGB24, GRAY, kStandards[2]).at<std::uint8_t>(0), 54);

    const cv::Mat white(1, 1, CV_16UC3, cv::Scalar::all(65535));
    // The weights of limited range sum to 14071, and 65535 * 14071 / 16384 = 56283: gray gets no
    // offset of 16.
    EXPECT_EQ(converted(white, BGR24, GRAY, kStandards[1]).at<std::uint16_t>(0), 56283);
    const cv::Mat blue(1, 1, CV_32FC4, cv::Scalar(1, 0, 0, 1));
    EXPECT_EQ(converted(blue, BGRA32, GRAY, kStandards[2]).at<float>(0), 0.0722F);
}

TEST(ColorTest, ConvertsInPlaceAndSharesOrCopiesTheSameFormat) {
    // 48 rows of NV12 hold a picture 32 rows high, as 32 * 3 / 2 = 48.
    cv::Mat image = noise({64, 48}, CV_8UC1).clone();
    const cv::Mat expected = converted(image, NV12, BGR24);
    ASSERT_TRUE(ConvertImageFormat(image, NV12, BGR24, image, false, 0, 0).ok());
    EXPECT_EQ(largestDifference(image, expected), 0);

    // A `limited` of 2 is refused, and the picture must survive that although it is also the
    // result.
    EXPECT_FALSE(ConvertImageFormat(image, BGR24, NV12, image, false, 2, 0).ok());
    EXPECT_EQ(largestDifference(image, expected), 0);

    // Without the copy flag the result shares the source's memory. With it, `other` must stop
    // sharing and get its own.
    cv::Mat other = converted(image, BGR24, BGR24);
    EXPECT_EQ(other.data, image.data);
    ASSERT_TRUE(ConvertImageFormat(image, BGR24, BGR24, other, true, 0, 0).ok());
    EXPECT_NE(other.data, image.data);
    EXPECT_EQ(largestDifference(other, image), 0);
}

TEST(ColorTest, SaysWhyItRefuses) {
    // `status` is the end of the status text and `logged` a part of the log. A row may fail by its
    // flag, its formats or its matrix: 7 rows of YUV420 are refused since 7 % 3 = 1.
    const struct {
        cv::Mat image;
        ePixelFormat from, to;
        int limited;
        const char* status;
        const char* logged;
    } cases[] = {
        {cv::Mat(), RGB24, NV12, 0, "-10:invalid param ", ""},
        {cv::Mat1b(6, 4), YV12, RGB24, 0, "-3:unspport ", "Convert from YV12 to RGB24 is not support."},
        {cv::Mat4b(2, 2), RGBA32, GRAY, 1, "-2:not implement !cvt_fun",
         "qorm: qorm::ConvertRGBtoGRAY: !cvt_fun"},
        {cv::Mat3b(2, 2), RGB24, YUV444, 2, "-2:not implement !cvt_fun", "qorm: -2:not implement !cvt_fun"},
        {cv::Mat(2, 2, CV_8SC3), BGR24, GRAY, 1, "-3:unspport unsupport cv format:1", ""},
        {cv::Mat3w(2, 2), RGB24, YUV420, 0, "-3:unspport src.depth() != CV_8U", "qorm::ConvertRGBtoYUV420: "},
        {cv::Mat3b(2, 3), RGB24, NV12, 0, "-10:invalid param (src.cols & 1) || (src.rows & 1)", ""},
        {cv::Mat3b(2, 2), BGRA32, YUV444, 0, "(rgb_cn != 4)", ""},
        {cv::Mat1b(2, 2), RGB24, NV12, 0, "(rgb_cn != 3)", ""},
        {cv::Mat1b(7, 4), YUV420, RGB24, 0, "-10:invalid param (src.cols & 1) || (src.rows % 3 != 0)", ""},
        {cv::Mat3b(6, 4), NV12, RGB24, 0, "-10:invalid param src.channels() != 1", ""},
        {cv::Mat1b(2, 2), YUV444, RGB24, 0, "-10:invalid param src.channels() != 3", ""},
    };
    for (const auto& each : cases) {
        cv::Mat result;
        Status status;
        const std::string log = printedBy([&] {
            status = ConvertImageFormat(each.image, each.from, each.to, result, false, each.limited, 0);
        });
        EXPECT_THAT(status.ToString(), testing::EndsWith(each.status));
        EXPECT_THAT(log, HasSubstr(each.logged));
    }
}

}  // namespace
