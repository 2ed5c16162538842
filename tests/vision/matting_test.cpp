/*
 * Runs the shipped matting networks on a photograph whose face, hair, suit and background areas
 * are known, and checks the mean of the matte over those areas. The photograph is varied in size,
 * light, colour, distance, format and noise. A context carries state from frame to frame, so tests
 * that compare single frames build a new one for each, and the flicker test feeds one context a
 * sequence. The rest covers configs, refused frames, contexts that fail to load, and the
 * validation score, for which a fake segmentor returns a chosen matte.
 */
#include <gmock/gmock.h>

#include "support/networks.h"
#include "support/scratch_pc.h"
#include "vision/matting/rvm_context.h"
#include "vision/matting/seg_validation.h"

using namespace vexa;
using namespace vexa::rvm;
using testing::AllOf;
using testing::HasSubstr;

namespace {

using Shapes = std::vector<std::vector<int>>;

RvmConfig configOf(const std::string& version, ImageFormat format) {
    RvmConfig config(kAspectRatio, format, version);
    // Both engines get one CPU thread, whichever of them the context then uses.
    config.mnn_config.num_threads = config.ort_config.cpu_num_threads = 1;
    return config;
}

RvmContext contextOf(const std::string& version, ImageFormat format, EngineType engine = EngineType::MNN) {
    // The file and the config come from the same version. Tests that want them to disagree build
    // the context themselves.
    return {shippedModel(version + ".kor"), configOf(version, format), engine};
}

// Repeated calls with the same segmentor form a sequence, so the result can depend on the frames
// before.
cv::Mat matteOf(Segmentor& segmentor, const cv::Mat& frame) {
    SegmentationResult result;
    EXPECT_EQ(segmentor.Segment(frame, &result), 0);
    return result.mask;
}

class Matting : public testing::Test {
protected:
    ScratchPc pc;
};

TEST(RvmConfig, DescribesTheVersionOrTheReleasedOne) {
    // The return type is a value, so the shapes are copied before the temporary config is gone.
    const auto inputsOf = [](int aspectRatio, const char* version) {
        return RvmConfig(aspectRatio, ImageFormat::Bgr, version)
            .GetModelDescription()
            ->GetDescription()
            .input_shapes;
    };
    // The first shape is the image, the others are the recurrent states, each half the size of the
    // one before. The aspect ratio matters only when no version is given: 2 works with a known
    // version below, but on its own it is refused and leaves no shapes.
    EXPECT_EQ(
        inputsOf(1, ""),
        (Shapes{{1, 3, 288, 512}, {1, 16, 144, 256}, {1, 20, 72, 128}, {1, 40, 36, 64}, {1, 64, 18, 32}}));
    EXPECT_EQ(inputsOf(2, "c23c6068"),
              (Shapes{{1, 3, 256, 144}, {1, 8, 128, 72}, {1, 16, 64, 36}, {1, 20, 32, 18}, {1, 64, 16, 9}}));
    EXPECT_THAT(outputOf([&] { EXPECT_EQ(inputsOf(2, ""), Shapes()); }),
                AllOf(HasSubstr("invaild aspect ratio"), HasSubstr("invaild version number")));
}

TEST_F(Matting, FindsThePersonInARealPhotograph) {
    const cv::Mat frame = asI420(portrait(), {1920, 1080});
    const std::pair<const char*, cv::Size> versions[] = {
        {"4eadeda7", {256, 144}}, {"1f06617c", {416, 224}}, {"db991139", {512, 288}}};
    for (const auto& [version, size] : versions) {
        RvmContext context = contextOf(version, ImageFormat::I420);
        const cv::Mat matte = matteOf(context, frame);
        ASSERT_EQ(matte.type(), CV_32FC1);
        EXPECT_EQ(matte.size(), size);
        EXPECT_EQ(context.GetInputSize(), size);
        // The areas are given in pixels of the photograph and scaled to the matte, so the same
        // rectangles serve all three network sizes.
        for (const cv::Rect& person : {kPortraitFace, kPortraitHair, kPortraitSuit})
            EXPECT_GT(meanOver(matte, person), 0.98) << version << person;
        for (const cv::Rect& background : {kPortraitFlag, kPortraitWall, kPortraitShuttle})
            EXPECT_LT(meanOver(matte, background), 0.01) << version << background;
        EXPECT_GT(cv::countNonZero(matte == 0), size.area() / 2) << "the background is exactly 0";
    }
}

TEST_F(Matting, FindsThePersonInAnUprightFrame) {
    // 162x288 has the same 9:16 proportions as 720x1280, so enlarging the part doesn't distort
    // her.
    const cv::Rect part(144, 0, 162, 288);
    // Already in coordinates of the part, unlike the portrait areas, which must be moved by its
    // corner.
    const cv::Rect besideHerHead(150, 0, 12, 40);
    for (const char* version : {"2df8ffa1", "0ab28862"}) {
        RvmContext context = contextOf(version, ImageFormat::I420);
        const cv::Mat matte = matteOf(context, asI420(portrait()(part), {720, 1280}));
        EXPECT_LT(matte.cols, matte.rows);
        EXPECT_GT(meanOver(matte, kPortraitFace - part.tl(), part.size()), 0.98) << version;
        EXPECT_LT(meanOver(matte, besideHerHead, part.size()), 0.02) << version;
    }
}

TEST_F(Matting, FindsThePersonInADimRoomOfACameraThatNeedsMoreLight) {
    // The noise is signed, so it can darken as well as brighten.
    cv::Mat frame, noise(1080, 1920, CV_16SC3);
    cv::resize(portrait(), frame, noise.size());
    cv::randn(noise, cv::Scalar::all(12), cv::Scalar::all(20));
    // A value of 200 becomes 200 * 0.15 + 12 = 42 on average, with a deviation of 20, and is cut
    // to 0..255. The output type has to be named because the two inputs differ in type.
    cv::addWeighted(frame, 0.15, noise, 1, 0, frame, CV_8U);
    RvmContext context = contextOf("4eadeda7", ImageFormat::I420);
    const cv::Mat matte = matteOf(context, asI420(frame, frame.size()));
    for (const cv::Rect& person : {kPortraitFace, kPortraitHair, kPortraitSuit})
        EXPECT_GT(meanOver(matte, person), 0.95) << person;
    for (const cv::Rect& background : {kPortraitFlag, kPortraitWall, kPortraitShuttle})
        EXPECT_LT(meanOver(matte, background), 0.01) << background;
}

TEST_F(Matting, FindsGreyClothesBeforeAGreyWall) {
    cv::Mat grey;
    // Converted to grey and back, all three channels are equal, so colour can't separate suit from
    // wall while the format stays BGR.
    cv::cvtColor(portrait(), grey, cv::COLOR_BGR2GRAY);
    cv::cvtColor(grey, grey, cv::COLOR_GRAY2BGR);
    RvmContext context = contextOf("4eadeda7", ImageFormat::Bgr);
    const cv::Mat matte = matteOf(context, grey);
    EXPECT_GT(meanOver(matte, kPortraitSuit), 0.98);
    EXPECT_LT(meanOver(matte, kPortraitWall), 0.01);
}

TEST_F(Matting, LooksCloserAtAPersonWhoSitsFartherOff) {
    const cv::Size size(512, 288);
    for (const double scale : {0.35, 0.65}) {
        cv::Mat frame;
        cv::resize(portrait(), frame, {}, scale, scale, cv::INTER_AREA);
        const cv::Point corner(size.width - frame.cols, size.height - frame.rows);
        // The picture always stands on the lower edge. At 0.35 it is 179x101, which leaves 333
        // columns, 166 of them on the left. At 0.65 it is 333x187 and touches the right edge, with
        // all 179 spare columns on the left.
        const int left = scale < 0.5 ? corner.x / 2 : corner.x;
        cv::copyMakeBorder(frame, frame, corner.y, 0, left, corner.x - left, cv::BORDER_REPLICATE);

        RvmContext context = contextOf("4eadeda7", ImageFormat::Bgr);
        const cv::Mat matte = matteOf(context, frame);
        for (const cv::Rect& person : {kPortraitFace, kPortraitHair, kPortraitSuit}) {
            // The same scaling and shift that the photograph went through, kept in fractions so
            // that small areas don't lose pixels to rounding.
            const cv::Rect2d part(left + person.x * scale, corner.y + person.y * scale, person.width * scale,
                                  person.height * scale);
            EXPECT_GT(meanOver(matte, part), 0.95) << scale << person;
        }
        // This strip holds only repeated edge pixels, so nothing in it belongs to her.
        EXPECT_LT(meanOver(matte, {0, 0, left, size.height}), 0.02) << scale;
    }
}

TEST_F(Matting, SeesTheSameInEveryFormat) {
    cv::Mat withAlpha;
    cv::cvtColor(portrait(), withAlpha, cv::COLOR_BGR2BGRA);
    // A new context for each format, or the second matte would be influenced by the first frame.
    const auto firstMatte = [](ImageFormat format, const cv::Mat& frame) {
        RvmContext context = contextOf("db991139", format, EngineType::OnnxRuntime);
        return matteOf(context, frame);
    };
    const cv::Mat matte = firstMatte(ImageFormat::Bgr, portrait());
    // An alpha channel must have no effect at all, so the match is exact. I420 stores colour at
    // half resolution, so the check below allows a small mean difference per pixel.
    EXPECT_EQ(cv::norm(firstMatte(ImageFormat::Bgr, withAlpha), matte), 0);
    // With red and blue swapped it is several times this.
    EXPECT_LT(cv::norm(firstMatte(ImageFormat::I420, asI420(portrait(), {512, 288})), matte, cv::NORM_L1) /
                  matte.total(),
              0.005);
}

TEST_F(Matting, CalmsFlickerAndStillFollowsACut) {
    std::vector<cv::Mat> frames(8);
    for (cv::Mat& frame : frames) {
        cv::Mat noise(288, 512, CV_16SC3);
        cv::randn(noise, cv::Scalar::all(0), cv::Scalar::all(8));
        cv::add(portrait(), noise, frame, cv::noArray(), CV_8U);
    }
    const auto alone = [](const cv::Mat& frame) {
        RvmContext fresh = contextOf("4eadeda7", ImageFormat::Bgr);
        return matteOf(fresh, frame);
    };
    // The yardstick: how far two noisy frames of the same scene differ when no earlier frame
    // helps.
    const double flickerAlone = cv::norm(alone(frames[6]), alone(frames[7]), cv::NORM_L1);
    for (const EngineType engine : {EngineType::MNN, EngineType::OnnxRuntime}) {
        RvmContext context = contextOf("4eadeda7", ImageFormat::Bgr, engine);
        std::vector<cv::Mat> mattes;
        for (const cv::Mat& frame : frames)
            mattes.push_back(matteOf(context, frame));
        EXPECT_LT(cv::norm(mattes[6], mattes[7], cv::NORM_L1), flickerAlone / 2);

        cv::Mat sheHasMoved;
        // 332 columns behind a border of 180 make 512 again, with her 180 pixels further right.
        cv::copyMakeBorder(portrait().colRange(0, 332), sheHasMoved, 0, 0, 180, 0, cv::BORDER_REPLICATE);
        const cv::Mat matte = matteOf(context, sheHasMoved);
        // The context has seen eight frames of the old scene, yet must come close to one that has
        // seen none.
        EXPECT_LT(cv::norm(matte, alone(sheHasMoved), cv::NORM_L1) / matte.total(), 0.01);
        EXPECT_GT(meanOver(matte, kPortraitFace + cv::Point(180, 0)), 0.98);
    }
}

TEST_F(Matting, AFrameThatIsRefusedChangesNothing) {
    const cv::Mat frame = asI420(portrait(), {512, 288});
    for (const EngineType engine : {EngineType::MNN, EngineType::OnnxRuntime}) {
        RvmContext disturbed = contextOf("4eadeda7", ImageFormat::I420, engine);
        RvmContext fresh = contextOf("4eadeda7", ImageFormat::I420, engine);
        SegmentationResult result;
        // No frame, a BGR picture where I420 is expected, and I420 data reduced to one row and to
        // one column.
        for (const cv::Mat& wrong : {cv::Mat(), portrait(), frame.rowRange(0, 1), frame.colRange(0, 1)})
            EXPECT_EQ(disturbed.Segment(wrong, &result), 2);
        EXPECT_TRUE(result.mask.empty());
        // If a refused frame had touched the recurrent state, this first accepted frame would give
        // another matte than in the fresh context.
        EXPECT_EQ(cv::norm(matteOf(disturbed, frame), matteOf(fresh, frame)), 0);
    }
}

TEST_F(Matting, AContextThatIsNotReadySaysWhy) {
    pc.write("noise.kor", std::string(5000, '\0'));  // It deciphers, but to no model.
    // The status from construction must come back from each Segment call. The same bad file gives
    // different numbers on the two engines, while a missing file gives 1 on both.
    const std::tuple<std::string, const char*, EngineType, int> failures[] = {
        {shippedModel("4eadeda7.kor"), "4eadeda7", EngineType::CoreML, 140},
        {shippedModel("4eadeda7.kor"), "00000000", EngineType::MNN, 0x000B000D},
        {shippedModel("missing.kor"), "4eadeda7", EngineType::MNN, 1},
        {shippedModel("missing.kor"), "4eadeda7", EngineType::OnnxRuntime, 1},
        {pc.folder() / "noise.kor", "4eadeda7", EngineType::MNN, 20},
        {pc.folder() / "noise.kor", "4eadeda7", EngineType::OnnxRuntime, 140},
        {shippedModel("325f4edd.kor"), "4eadeda7", EngineType::MNN, 23}};
    SegmentationResult result;
    for (const auto& [file, version, engine, status] : failures) {
        RvmContext context(file, configOf(version, ImageFormat::Bgr), engine);
        EXPECT_EQ(context.GetStatus(), status) << file;
        EXPECT_EQ(context.Segment(portrait(), &result), status) << file;
    }
    // This mismatch shows up only when a frame is segmented: the file is a 512x288 network, the
    // config describes 256x144.
    RvmContext otherSize(shippedModel("db991139.kor"), configOf("4eadeda7", ImageFormat::Bgr),
                         EngineType::MNN);
    EXPECT_EQ(otherSize.Segment(portrait(), &result), 109);
}

/// Finds the matte that it is given, and fails without one.
struct Knowing : Segmentor {
    explicit Knowing(cv::Mat matte) : matte(std::move(matte)) {}
    int GetStatus() const override { return 0; }
    cv::Size GetInputSize() const override { return matte.size(); }
    int Segment(const cv::Mat&, SegmentationResult* result) override {
        // Mask values of 0..255 become the 0..1 of a real matte.
        matte.convertTo(result->mask, CV_32F, 1.0 / 255);
        // An empty matte plays a segmentor that fails, which must score 0 below.
        return matte.empty() ? 25 : 0;
    }
    cv::Mat matte;
};

TEST_F(Matting, ValidationPassesTheRealModelAndFailsWrongOutlines) {
    RvmContext context = contextOf("4eadeda7", ImageFormat::I420);
    EXPECT_GT(SegValidation(context, ImageFormat::I420), 0.97);

    const auto scoreOf = [](const cv::Mat& matte) {
        Knowing segmentor(matte);
        return SegValidation(segmentor, ImageFormat::Bgr);
    };
    const cv::Mat known = cv::imdecode(kSegValidationMask, cv::IMREAD_UNCHANGED);
    cv::Mat shifted;
    // Drops the last columns and repeats the first one four times, which moves the outline 4
    // pixels to the right. That alone must cost more than a tenth of the score.
    cv::copyMakeBorder(known.colRange(0, 252), shifted, 0, 0, 4, 0, cv::BORDER_REPLICATE);
    EXPECT_EQ(scoreOf(known), 1);
    EXPECT_LT(scoreOf(shifted), 0.9);
    EXPECT_LT(scoreOf(cv::Mat::zeros(288, 512, CV_8U)), 0.001);
    EXPECT_EQ(scoreOf({}), 0);
}

}  // namespace
