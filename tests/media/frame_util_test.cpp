/*
 * Checks how frames and images are converted, cropped, scaled and read from files. The colour
 * tests feed in the YUV values that a known colour has under given coefficients and range, so a
 * wrong choice of either shows as a wrong colour. The crop test uses images whose pixels encode
 * their own position. The cache tests compare scalers for identity, then run them to see when the
 * value range is converted.
 */
#include "media/frame_util.h"

#include <cstring>

#include <gtest/gtest.h>
#include <opencv2/imgcodecs.hpp>

extern "C" {
#include <libavutil/frame.h>
}

#include "support/scratch_pc.h"

namespace {

using FramePtr = std::shared_ptr<AVFrame>;

/// A frame of one colour.
FramePtr solid(int width, int height, AVPixelFormat format, AVColorRange range, AVColorSpace space, int y,
               int u, int v) {
    auto frame = FrameUtil::NewVideoFrame(width, height, format, range, space);
    // Fills the whole plane, padding included, without starting the pattern afresh at each row.
    // The line size therefore has to be a multiple of the pattern's length, 4 for UYVY.
    const auto fill = [&](int plane, int rows, std::initializer_list<int> pattern) {
        const auto step = static_cast<int>(pattern.size());
        for (int i = 0; i < frame->linesize[plane] * rows; ++i) {
            frame->data[plane][i] = static_cast<std::uint8_t>(pattern.begin()[i % step]);
        }
    };
    if (format == AV_PIX_FMT_UYVY422) {
        fill(0, height, {u, y, v, y});
    } else if (format == AV_PIX_FMT_NV12) {
        fill(0, height, {y});
        fill(1, height / 2, {u, v});
    } else {
        fill(0, height, {y});
        fill(1, height / 2, {u});
        fill(2, height / 2, {v});
    }
    return frame;
}

void expectColor(const cv::Mat& image, cv::Vec3b bgr, const char* what) {
    // Leaves only this function when it fails, so the caller still goes on with its next check.
    ASSERT_FALSE(image.empty()) << what;
    const auto pixel = image.at<cv::Vec3b>(image.rows / 2, image.cols / 2);
    for (int i = 0; i < 3; ++i)
        EXPECT_NEAR(pixel[i], bgr[i], 3) << what << ", channel " << i;
}

TEST(FrameUtil, ConvertsEachFormatWithTheCoefficientsOfItsColours) {
    // Under 601 the luma of red is 0.299 * 255 = 76 in full range and 16 + 0.299 * 219 = 81 in
    // limited range; under 709 the factor 0.2126 gives 54 and 63. Two rows settle conflicts: a
    // YUVJ format counts as full range even where the range field says limited, and a frame with
    // an unspecified colour space is read as limited 601 even where the field says full.
    const struct {
        const char* name;
        AVPixelFormat format;
        AVColorRange range;
        AVColorSpace space;
        int y, u, v;  // Pure red under these coefficients.
    } cases[] = {
        {"I420 601", AV_PIX_FMT_YUV420P, AVCOL_RANGE_MPEG, AVCOL_SPC_SMPTE170M, 81, 90, 240},
        {"I420 601 full", AV_PIX_FMT_YUV420P, AVCOL_RANGE_JPEG, AVCOL_SPC_SMPTE170M, 76, 85, 255},
        {"I420 709", AV_PIX_FMT_YUV420P, AVCOL_RANGE_MPEG, AVCOL_SPC_BT709, 63, 102, 240},
        {"I420 709 full", AV_PIX_FMT_YUV420P, AVCOL_RANGE_JPEG, AVCOL_SPC_BT709, 54, 99, 255},
        {"I420 unnamed", AV_PIX_FMT_YUV420P, AVCOL_RANGE_JPEG, AVCOL_SPC_UNSPECIFIED, 81, 90, 240},
        {"J420 says limited", AV_PIX_FMT_YUVJ420P, AVCOL_RANGE_MPEG, AVCOL_SPC_BT470BG, 76, 85, 255},
        {"J420 709", AV_PIX_FMT_YUVJ420P, AVCOL_RANGE_UNSPECIFIED, AVCOL_SPC_BT709, 54, 99, 255},
        {"NV12 601", AV_PIX_FMT_NV12, AVCOL_RANGE_MPEG, AVCOL_SPC_SMPTE170M, 81, 90, 240},
        {"NV12 709 full", AV_PIX_FMT_NV12, AVCOL_RANGE_JPEG, AVCOL_SPC_BT709, 54, 99, 255},
        {"UYVY 709", AV_PIX_FMT_UYVY422, AVCOL_RANGE_MPEG, AVCOL_SPC_BT709, 63, 102, 240},
    };
    for (const auto& c : cases) {
        const cv::Mat image =
            FrameUtil::AVFrameToMat(solid(70, 50, c.format, c.range, c.space, c.y, c.u, c.v));
        expectColor(image, {0, 0, 255}, c.name);
        EXPECT_EQ(image.size(), cv::Size(70, 50));
        EXPECT_TRUE(image.isContinuous());
    }
    auto rgba = FrameUtil::NewAVFrameWithBuffer(8, 4, AV_PIX_FMT_RGBA);
    for (int i = 0; i < rgba->linesize[0] * 4; ++i)
        rgba->data[0][i] = static_cast<std::uint8_t>(i % 4 * 40);
    expectColor(FrameUtil::AVFrameToMat(rgba), {80, 40, 0}, "RGBA");
}

TEST(FrameUtil, RefusesWhatItCannotConvert) {
    EXPECT_TRUE(FrameUtil::AVFrameToMat(FrameUtil::NewAVFrame()).empty());
    EXPECT_TRUE(FrameUtil::AVFrameToMat(FrameUtil::NewAVFrameWithBuffer(8, 8, AV_PIX_FMT_YUV410P)).empty());
    // A size that can't be allocated gives no frame at all, whereas a hardware format gives a
    // frame without a buffer, so a caller has to check data[0] as well.
    EXPECT_EQ(FrameUtil::NewAVFrameWithBuffer(1 << 30, 1 << 30, AV_PIX_FMT_YUV420P), nullptr);
    EXPECT_EQ(FrameUtil::NewVideoFrame(64, 64, AV_PIX_FMT_CUDA, 0, 0)->data[0], nullptr);
    const cv::Mat image(4, 4, CV_8UC3);
    EXPECT_EQ(FrameUtil::MatToAVFrame(image, AV_PIX_FMT_RGBA, AVCOL_RANGE_MPEG, AVCOL_SPC_SMPTE170M),
              nullptr);
}

TEST(FrameUtil, MakesYuy2FramesFromImages) {
    const struct {
        cv::Scalar bgr;
        int y, u, v;
    } cases[] = {{{0, 0, 0}, 16, 128, 128}, {{0, 0, 255}, 81, 90, 240}};
    for (const auto& c : cases) {
        const cv::Mat image(6, 10, CV_8UC3, c.bgr);
        const auto frame =
            FrameUtil::MatToAVFrame(image, AV_PIX_FMT_YUYV422, AVCOL_RANGE_MPEG, AVCOL_SPC_SMPTE170M);
        ASSERT_TRUE(frame);
        // Two pixels share four bytes, Y U Y V. Bytes 16 to 19 of row 5 are the last pair of the
        // image, so a conversion that stops short is noticed.
        const std::uint8_t* row = frame->data[0] + 5 * frame->linesize[0];
        EXPECT_NEAR(row[16], c.y, 1);
        EXPECT_NEAR(row[17], c.u, 1);
        EXPECT_NEAR(row[19], c.v, 1);
    }
}

TEST(FrameUtil, FitsImagesIntoOtherShapes) {
    EXPECT_TRUE(FrameUtil::IsSameAspectRatio({1920, 1088}, {1920, 1080}));
    EXPECT_TRUE(FrameUtil::IsSameAspectRatio({736, 1280}, {720, 1280}));
    EXPECT_TRUE(FrameUtil::IsSameAspectRatio({2176, 3840}, {2160, 3840}));
    // The ratio alone doesn't decide: 1088x1920 and 2176x3840 are both 17:30 against a target of
    // 9:16, yet only the larger counts as the same.
    EXPECT_FALSE(FrameUtil::IsSameAspectRatio({1088, 1920}, {1080, 1920}));
    EXPECT_FALSE(FrameUtil::IsSameAspectRatio({640, 480}, {1920, 1080}));

    // Each pixel tells its own place, so the cut can be read from the corner.
    const auto ruled = [](int width, int height) {
        cv::Mat image(height, width, CV_8UC3);
        for (int y = 0; y < height; ++y) {
            for (int x = 0; x < width; ++x) {
                // Blue and green together hold x, but red holds y modulo 256, so only a cut that
                // starts above row 256 can be read off.
                image.at<cv::Vec3b>(y, x) = {static_cast<std::uint8_t>(x), static_cast<std::uint8_t>(x / 256),
                                             static_cast<std::uint8_t>(y)};
            }
        }
        return image;
    };
    const cv::Mat square = ruled(1000, 1000);
    const cv::Mat wide = FrameUtil::FitMat(square, {1280, 720}, FrameUtil::Fit::CropOnly);
    // 1000 * 720 / 1280 = 562.5 gives 562 rows, and (1000 - 562) / 2 = 219 is the first row kept.
    EXPECT_EQ(wide.size(), cv::Size(1000, 562));
    EXPECT_EQ(wide.at<cv::Vec3b>(0, 0), cv::Vec3b(0, 0, 219));
    EXPECT_EQ(FrameUtil::FitMat(square, {1280, 720}).size(), cv::Size(1280, 720));

    const cv::Mat picture = ruled(1920, 1080);
    const cv::Mat tall = FrameUtil::FitMat(picture, {720, 1280}, FrameUtil::Fit::CropOnly);
    // 1080 * 720 / 1280 = 607.5, but the width comes out as the even 606; likewise the left edge
    // is 656, not (1920 - 606) / 2 = 657.
    EXPECT_EQ(tall.size(), cv::Size(606, 1080));
    EXPECT_EQ(tall.at<cv::Vec3b>(0, 0), cv::Vec3b(656 % 256, 656 / 256, 0));
    // Where nothing has to be cut or scaled, the result shares the source's pixels, so writing to
    // one changes the other.
    EXPECT_EQ(FrameUtil::FitMat(picture, picture.size()).data, picture.data);
    EXPECT_EQ(FrameUtil::FitMat(picture, {960, 540}, FrameUtil::Fit::CropOnly).data, picture.data);
}

TEST(FrameUtil, ReadsImagesFromPathsInUtf8) {
    const ScratchPc pc;
    const std::string path = (pc.folder() / "Überraschung 猫.png").string();
    ASSERT_TRUE(cv::imwrite(path, cv::Mat(3, 5, CV_8UC3, cv::Scalar(10, 20, 30))));
    expectColor(FrameUtil::ReadImageFile(path), {10, 20, 30}, "png");
    pc.write("broken.png", "no picture");
    EXPECT_TRUE(FrameUtil::ReadImageFile((pc.folder() / "broken.png").string()).empty());
    EXPECT_TRUE(FrameUtil::ReadImageFile((pc.folder() / "missing.png").string()).empty());
}

TEST(FrameUtil, ReadsNoImageThatWouldFillTheMemory) {
    const ScratchPc pc;
    for (const char* name : {"large.png", "large.jpg", "large.bmp"}) {
        const std::string path = (pc.folder() / name).string();
        // That is 67 million pixels, yet the black PNG is a small file, so the size of the file
        // can't serve as the limit. A tenth of the side length must load.
        ASSERT_TRUE(cv::imwrite(path, cv::Mat(8200, 8200, CV_8UC1, cv::Scalar(0))));
        EXPECT_TRUE(FrameUtil::ReadImageFile(path).empty()) << name;
        ASSERT_TRUE(cv::imwrite(path, cv::Mat(820, 820, CV_8UC1, cv::Scalar(0))));
        EXPECT_FALSE(FrameUtil::ReadImageFile(path).empty()) << name;
    }
}

TEST(ScalerCache, KeepsTheNewestFive) {
    FrameUtil::ScalerCache cache(5);
    const auto source = FrameUtil::NewAVFrameWithBuffer(64, 64, AV_PIX_FMT_YUV420P);
    const auto scalerTo = [&](int width) {
        // Makes a new target at each call, so a scaler found again was matched by the frames'
        // properties and not by their addresses.
        return cache.GetScaler(source, FrameUtil::NewAVFrameWithBuffer(width, 32, AV_PIX_FMT_YUV420P));
    };
    const auto first = scalerTo(32);
    const auto second = scalerTo(34);
    for (int width = 36; width <= 40; width += 2)
        scalerTo(width);
    EXPECT_EQ(scalerTo(32), first);
    scalerTo(42);  // The sixth drops the first, though that was used last.
    // Has to come before the next check: asking for 32 makes a new scaler, which drops 34 in turn.
    EXPECT_EQ(scalerTo(34), second);
    EXPECT_NE(scalerTo(32), first);

    const auto unknown = FrameUtil::NewAVFrame();
    unknown->width = unknown->height = 64;
    EXPECT_EQ(cache.GetScaler(source, unknown), nullptr);
}

TEST(ScalerCache, ConvertsTheColourRangeOnlyWhenTheTargetNamesOne) {
    // To limited range, luma 200 becomes 16 + 200 * 219 / 255 = 188 and chroma 250 becomes 128 +
    // 122 * 224 / 255 = 235. To full range, luma becomes (200 - 16) * 255 / 219 = 214, while
    // chroma would reach 267 and is clipped to 255. A YUVJ target names full range by its format;
    // a plain one with an unspecified range leaves the values as they are.
    const struct {
        AVPixelFormat from, to;
        AVColorRange range;
        int gray, red;  // What 200 and 250 become.
    } cases[] = {
        {AV_PIX_FMT_YUVJ420P, AV_PIX_FMT_YUV420P, AVCOL_RANGE_UNSPECIFIED, 200, 250},
        {AV_PIX_FMT_YUVJ420P, AV_PIX_FMT_YUVJ420P, AVCOL_RANGE_UNSPECIFIED, 200, 250},
        {AV_PIX_FMT_YUVJ420P, AV_PIX_FMT_YUV420P, AVCOL_RANGE_MPEG, 188, 235},
        {AV_PIX_FMT_YUVJ422P, AV_PIX_FMT_YUV420P, AVCOL_RANGE_MPEG, 188, 235},
        {AV_PIX_FMT_YUVJ422P, AV_PIX_FMT_YUV420P, AVCOL_RANGE_JPEG, 200, 250},
        {AV_PIX_FMT_NV12, AV_PIX_FMT_YUVJ420P, AVCOL_RANGE_UNSPECIFIED, 214, 255},
        {AV_PIX_FMT_YUV420P, AV_PIX_FMT_YUVJ420P, AVCOL_RANGE_UNSPECIFIED, 214, 255},
    };
    for (const auto& c : cases) {
        // The range field says limited for every source, so for the YUVJ ones the format has to
        // win over it.
        auto source = FrameUtil::NewVideoFrame(64, 64, c.from, AVCOL_RANGE_MPEG, AVCOL_SPC_SMPTE170M);
        for (int plane = 0; source->data[plane]; ++plane) {
            const int rows = plane == 0 || c.from == AV_PIX_FMT_YUVJ422P ? 64 : 32;
            std::memset(source->data[plane], plane == 0 ? 200 : 250,
                        static_cast<std::size_t>(source->linesize[plane] * rows));
        }
        source->pts = 77;
        for (const int size : {64, 32, 90}) {  // An equal size takes other ways through the scaler.
            SCOPED_TRACE(testing::Message()
                         << c.from << " to " << c.to << ", range " << c.range << ", size " << size);
            FrameUtil::ScalerCache cache(5);
            const auto target = FrameUtil::NewVideoFrame(size, size, c.to, c.range, AVCOL_SPC_SMPTE170M);
            const auto scaler = cache.GetScaler(source, target);
            ASSERT_TRUE(scaler);
            // Starts out null: ScaleFrame() supplies the frame itself, while ScaleFrameInto()
            // writes to the one it is given.
            FramePtr scaled;
            EXPECT_EQ(scaler->ScaleFrame(source, scaled), size);
            EXPECT_EQ(scaler->ScaleFrameInto(source, target), size);
            for (const FramePtr& frame : {scaled, target}) {
                // Reads the bottom right corner, where rows or columns left unconverted would
                // show.
                EXPECT_NEAR(frame->data[0][frame->linesize[0] * (size - 1) + size - 1], c.gray, 1);
                EXPECT_NEAR(frame->data[2][frame->linesize[2] * (size / 2 - 1) + size / 2 - 1], c.red, 1);
            }
            EXPECT_EQ(scaled->pts, 77);
            EXPECT_EQ(scaler->ScaleFrameInto(nullptr, target), -1);
        }
    }
}

}  // namespace
