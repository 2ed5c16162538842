/*
 * Runs portraits through BeautyEffect and compares parts of the result, such as cheek, eye and
 * hair, with the same portrait treated at strength zero. Both sides then carry the same small
 * changes from I420 to BGRA, and what differs is the effect. A treated frame gets a new BGRA
 * picture, so an unchanged pointer means that the effect let it pass. Within a test, one effect
 * and one context serve call after call, so state left over from an earlier strength or size would
 * show.
 */
#include "service/beauty/beauty_effect.h"

extern "C" {
#include <libavutil/imgutils.h>
}

#include <gmock/gmock.h>
#include <libyuv/convert_argb.h>

#include "service/effects/effect_set.h"
#include "service/stages/shared_fx_context.h"
#include "service_beauty/portrait.h"
#include "support/picture_effects.h"
#include "support/planar_picture.h"
#include "support/scratch_pc.h"

using namespace korva::vcam;
using namespace portrait;

namespace {

PictureEffects own(int smooth, int whiten = 0, int clear = 0) {
    return {.beaty_template = "own", .beaty_whiten = whiten, .beaty_smooth = smooth, .beaty_clear = clear};
}

PictureEffects style(const std::string& name, int strength) {
    return {.beaty_name = "style_makeup/" + name, .beaty_strength = strength};
}

std::ptrdiff_t entriesOf(const std::filesystem::path& folder) {
    // The empty braces make a default iterator, which is the end of any folder.
    return std::distance(std::filesystem::directory_iterator(folder), {});
}

// Copies with an alignment of 1, which leaves out the padding at the end of rows. Two results are
// then equal exactly when the visible bytes are.
std::vector<std::uint8_t> contentOf(const AVFrame& picture) {
    const auto format = static_cast<AVPixelFormat>(picture.format);
    std::vector<std::uint8_t> content(av_image_get_buffer_size(format, picture.width, picture.height, 1));
    av_image_copy_to_buffer(content.data(), static_cast<int>(content.size()), picture.data, picture.linesize,
                            format, picture.width, picture.height, 1);
    return content;
}

class Beauty : public testing::Test {
protected:
    // Members are built before this body runs, so the facts reach only what reads them later, not
    // the constructor of the effect.
    Beauty() { pc.write("pc/facts.json", R"({"graphicsAdapters": []})"); }

    static PipelineFrame frameOf(const PictureEffects& beauty, cv::Size size = kSize,
                                 AVPixelFormat format = AV_PIX_FMT_YUV420P) {
        return frameOf(beauty, picture(size), format);
    }
    static PipelineFrame frameOf(const PictureEffects& beauty, const cv::Mat& picture,
                                 AVPixelFormat format = AV_PIX_FMT_YUV420P) {
        PipelineFrame frame{.frame = planarPicture(picture)};
        // Sets the label alone; the planes stay I420. That is enough to test which formats the
        // effect takes or refuses.
        frame.frame->format = format;
        frame.config.effects = beauty;
        return frame;
    }

    /// BGRA.
    cv::Mat treated(const PictureEffects& beauty, cv::Size size = kSize) {
        return treated(beauty, picture(size));
    }
    // Throws if the effect let the frame pass, so that a test can't compare untreated pictures by
    // accident. Strength zero still counts as treatment when the template is set.
    cv::Mat treated(const PictureEffects& beauty, const cv::Mat& picture) {
        const cv::Size size = picture.size();
        PipelineFrame frame = frameOf(beauty, picture);
        frame.frame->pts = 77;
        effect.Apply(context, frame);
        if (frame.frame->format != AV_PIX_FMT_BGRA) throw std::runtime_error("it passed untouched");
        EXPECT_EQ(frame.frame->pts, 77);
        // The Mat merely borrows the frame's memory, which goes with the frame on return, hence
        // the clone.
        return cv::Mat(size, CV_8UC4, frame.frame->data[0], frame.frame->linesize[0]).clone();
    }

    // The old picture stays held during the call, so a new one can't turn up at the same address
    // and look unchanged.
    bool passes(BeautyEffect& beauty, PipelineFrame frame) {
        const auto before = frame.frame;
        beauty.Apply(context, frame);
        return frame.frame == before;
    }

    ScratchPc pc;
    SharedFxContext context;
    BeautyEffect effect;
};

TEST_F(Beauty, SmoothsSkinByItsStrengthAndLeavesEyesAndHair) {
    // Asks for the strength that 100 becomes when applied and takes that as the full one.
    const int most = appliedEffects({.beaty_smooth = 100}).beaty_smooth;
    const cv::Mat none = treated(own(0)), half = treated(own(most / 2)), full = treated(own(most));
    EXPECT_LT(detail(half(kCheek)), 0.85 * detail(none(kCheek)));
    // Together with the line before, full strength leaves less than 0.85 times 0.75, or about 64
    // percent, of the cheek's detail.
    EXPECT_LT(detail(full(kCheek)), 0.75 * detail(half(kCheek)));
    EXPECT_GT(detail(full(kEye)), 0.95 * detail(none(kEye)));
    EXPECT_GT(detail(full(kHair)), 0.9 * detail(none(kHair)));
    // A strength far out of range must give the very same bytes as the highest one.
    EXPECT_EQ(cv::norm(treated(own(9000)), full), 0);
}

TEST_F(Beauty, BrightensSkinAndSharpensWhatIsNotSkin) {
    const cv::Mat none = treated(own(0)), bright = treated(own(0, 100)), clear = treated(own(0, 0, 100));
    // Index 1 is green in BGRA, and the cheek has to gain more than 10 of 255 levels.
    EXPECT_GT(cv::mean(bright(kCheek))[1], cv::mean(none(kCheek))[1] + 10);
    EXPECT_GT(detail(clear(kEye)), 1.15 * detail(none(kEye)));
    // Sharpening may add a little detail to skin, but less than 10 percent, while the eye gains
    // more than 15.
    EXPECT_LT(detail(clear(kCheek)), 1.1 * detail(none(kCheek)));
}

/// Skin with spots of this size: lines or freckles.
cv::Mat cheek(int spots, cv::Size spot) {
    cv::Mat skin(kSize, CV_8UC3, cv::Scalar(120, 150, 205));
    cv::Mat marks(kSize, CV_8U, cv::Scalar(0));
    cv::RNG random(7);
    for (int i = 0; i < spots; ++i) {
        const cv::Point place(random.uniform(0, kSize.width), random.uniform(0, kSize.height));
        cv::ellipse(marks, place, spot, 0, 0, 360, cv::Scalar(1), cv::FILLED);
    }
    skin.setTo(cv::Scalar(80, 110, 170), marks);
    // Softens the hard edges of the ellipses, so that the marks look more like those of real skin.
    cv::GaussianBlur(skin, skin, {}, 1);
    return skin;
}

TEST_F(Beauty, SmoothsLinedAndFreckledSkinAndNeverSharpensIt) {
    for (const auto& skin : {cheek(1500, {14, 1}), cheek(1500, {3, 3})}) {
        const cv::Mat none = treated(own(0), skin);
        EXPECT_LT(detail(treated(own(100), skin)), 0.6 * detail(none));
        EXPECT_LT(detail(treated(own(0, 0, 100), skin)), 1.05 * detail(none));
    }
}

TEST_F(Beauty, EachStyleHasAToneOfItsOwnAndLeavesNothingBehind) {
    const cv::Mat plain = treated(style("qise", 0));
    // The first tone is that of strength zero, so each style must differ from the plain picture as
    // well as from all styles before it.
    std::vector<cv::Scalar> tones{cv::mean(plain(kCheek))};
    for (const char* name : {"qise", "naicha", "ailingzhuang", "touxianggan", "oumei", "zhiyafangzhuang"}) {
        const cv::Scalar tone = cv::mean(treated(style(name, 100))(kCheek));
        for (const cv::Scalar& other : tones)
            EXPECT_GT(cv::norm(tone - other), 5) << name;
        tones.push_back(tone);
        // Half the strength must land midway between plain and full. If a channel's mean goes from
        // 150 to 170, about 160 is expected; the distance over all channels must stay below 2.
        EXPECT_LT(cv::norm(cv::mean(treated(style(name, 50))(kCheek)) - (tone + tones[0]) / 2), 2) << name;
    }
    // A style at strength zero equals the own template with a smoothing of 50, byte for byte.
    EXPECT_EQ(cv::norm(treated(own(50)), plain), 0);
    // Full values in between would show up in the next result if the effect kept any of them.
    treated(own(100, 100, 100));
    EXPECT_EQ(cv::norm(treated(style("oumei", 0)), plain), 0);
}

TEST_F(Beauty, KeepsItsRowsAtEverySizeWithAndWithoutAGraphicsCard) {
    for (const char* adapters : {"[]", R"([{"description": "Card"}])"}) {
        pc.write("pc/facts.json", R"({"graphicsAdapters": )" + std::string(adapters) + "}");
        for (const cv::Size size : {cv::Size(1080, 1920), {362, 642}, {2, 2}}) {
            const auto planes = frameOf({}, size).frame;
            cv::Mat untreated(size, CV_8UC4);
            // What libyuv calls ARGB lies in memory as B, G, R, A, the same order as the effect's
            // output.
            libyuv::I420ToARGB(planes->data[0], planes->linesize[0], planes->data[1], planes->linesize[1],
                               planes->data[2], planes->linesize[2], untreated.data, size.width * 4,
                               size.width, size.height);
            // Strength zero should just convert, so a shifted or skewed row would stand out well
            // above 4 levels. The sizes include rows of 362 pixels and the smallest I420 picture,
            // 2 by 2.
            EXPECT_LE(cv::norm(treated(own(0), size), untreated, cv::NORM_INF), 4) << size << adapters;
        }
        // With red and blue mixed up on the way in, there would be no skin.
        EXPECT_LT(detail(treated(own(100))(kCheek)), 0.7 * detail(treated(own(0))(kCheek))) << adapters;
    }
}

TEST_F(Beauty, PassesWhatItDoesNotTreat) {
    // Strengths without a template or a style name switch nothing on.
    EXPECT_TRUE(passes(effect, frameOf({.beaty_strength = 50, .beaty_smooth = 50})));
    // The height is small, so it is the width of 3840 that makes the effect refuse.
    EXPECT_TRUE(passes(effect, frameOf(own(50), {3840, 64})));
    EXPECT_TRUE(passes(effect, frameOf(own(50), kSize, AV_PIX_FMT_NV12)));
    EXPECT_FALSE(passes(effect, frameOf(own(50), kSize, AV_PIX_FMT_YUVJ420P)));
}

TEST_F(Beauty, EachSwitchOfAnEffectChangesThePictureAndAStrengthAloneDoesNot) {
    const auto all = CreatePipelineEffects().picture;
    const PictureEffects each;
    forEachPictureEffect(each, [&](const PictureEffectRow& row, const auto&) {
        const PictureEffects one = everyPictureEffect(row.parameter);
        PipelineFrame frame = frameOf(one);
        const auto before = frame.frame;
        const std::vector<std::uint8_t> contentBefore = contentOf(*before);
        for (const auto& effect : all)
            effect->Apply(context, frame);
        // An effect may swap the picture or write into it, so both the pointer and the old
        // picture's bytes are compared.
        const bool changes = frame.frame != before || contentOf(*before) != contentBefore;
        // The expectation comes from any(), so a row that holds a mere strength must leave the
        // picture alone.
        EXPECT_EQ(changes, one.any()) << row.parameter;
    });
}

TEST_F(Beauty, ComesAfterAllOtherEffectsWhichTreatI420) {
    PipelineFrame frame = frameOf(everyPictureEffect());
    for (const auto& effect : CreatePipelineEffects().picture) {
        // Checked before each effect. Beauty hands on BGRA, so any effect placed after it would
        // fail here.
        ASSERT_EQ(frame.frame->format, AV_PIX_FMT_YUV420P);
        effect->Apply(context, frame);
    }
}

TEST_F(Beauty, PassesThePictureWithoutGl) {
    using platform::SharedLibrary;
    // Each of the two lacks one library, because either one missing must be enough to let the
    // picture pass.
    BeautyEffect noEgl("missing.so", SharedLibrary::glesName()),
        noGles(SharedLibrary::eglName(), "missing.so");
    EXPECT_TRUE(passes(noEgl, frameOf(own(50))));
    EXPECT_TRUE(passes(noGles, frameOf(own(50))));
    // The same frame is treated when both libraries are there, so it was their absence that let it
    // pass above.
    EXPECT_FALSE(passes(effect, frameOf(own(50))));
}

TEST_F(Beauty, ChangesOfSizeLeaveNoThreadsOrFilesBehind) {
    constexpr int kChanges = 10;
    const auto heldAfterChanges = [&] {
        // Ten widths from 64 to 82, each new to the call before, so whatever depends on the size
        // has to be made again.
        for (int change = 0; change < kChanges; ++change)
            treated(own(50), {64 + 2 * change, 36});
        // Listing the descriptors opens one itself, but it does so in both counts and drops out of
        // the comparison.
        return entriesOf("/proc/self/task") + entriesOf("/proc/self/fd");
    };
    // A thread pool may add a worker at any time, but a leak adds something with each change.
    const auto atFirst = heldAfterChanges();
    EXPECT_LT(heldAfterChanges(), atFirst + kChanges);
}

}  // namespace
