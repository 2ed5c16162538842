/*
 * Draws and measures text with the real font files that lie beside the test program. Each test has
 * a FontCache of its own, from which font() takes a font or throws. Most checks compare sizes or
 * the alpha channel that ink() cuts out of a picture, so they need no stored reference pictures.
 * Where colours matter, single BGRA pixels are read.
 */
#include <gmock/gmock.h>
#include <opencv2/core.hpp>

#include "foundation/paths.h"
#include "foundation/text.h"
#include "media/text/font_cache.h"
#include "support/scratch_pc.h"

using namespace media;
namespace fs = std::filesystem;

namespace {

const fs::path kFonts = WinPathUtil::GetExecDirectory() / "Resources" / "font";

class TextEngine : public testing::Test {
protected:
    Font& font(const std::string& name = "Roboto-Regular.ttf", int size = 48) {
        Font* const found = cache.Get(text::toUtf8(kFonts / name), size);
        if (!found) throw std::runtime_error("no font " + name);
        return *found;
    }
    static cv::Mat ink(Font& font, std::string_view text, TextStyle style = {}) {
        cv::Mat alpha;
        // Alpha alone tells where ink is, whatever the text's colour.
        cv::extractChannel(font.draw(text, style, {}), alpha, 3);
        return alpha;
    }
    static bool same(const cv::Mat& a, const cv::Mat& b) {
        // The sizes come first, because cv::norm accepts only pictures of equal size.
        return a.size() == b.size() && cv::norm(a, b) == 0;
    }

    FontCache cache;
};

TEST_F(TextEngine, EveryFontDrawsAllScriptsAtTheMeasuredSize) {
    int count = 0;
    for (const auto& file : fs::directory_iterator(kFonts)) {
        SCOPED_TRACE(file.path());
        if (file.path().filename() == "NotoColorEmoji.ttf") continue;  // It only helps the others out.
        Font& one = font(text::toUtf8(file.path().filename()));
        // The counter also deals out the styles: the first font gets 0, the eighth 7, the ninth 0
        // again. Folders have no fixed order, so a font's style can differ between machines.
        const TextStyle style = TextStyle::fromOverlayFontStyle(count++ % 8);
        const cv::Mat picture = ink(one, "jiffy 世界\nÅ", style);
        EXPECT_EQ(picture.size(), one.measure("jiffy 世界\nÅ", style));
        EXPECT_GT(cv::countNonZero(picture), 500);
        // Two characters that it lacked would be the same box, or nothing.
        for (const auto& [character, other] : {std::pair{"喆", "镕"},
                                               {"س", "م"},
                                               {"क", "ह"},
                                               {"ก", "ม"},
                                               {"한", "글"},
                                               {"ệ", "ữ"},
                                               {"ש", "ם"},
                                               {"👋", "🎉"}})
            EXPECT_FALSE(same(ink(one, character), ink(one, other))) << character;
    }
    // The emoji font isn't counted. A font that is added or removed changes this number.
    EXPECT_EQ(count, 68);
}

TEST_F(TextEngine, BreaksOnlyAtLineFeedsAndGrowsWithTheSize) {
    const cv::Size line = *font().measure("wider line", {});
    // The longer line decides the width, and the carriage return must add nothing to it.
    const cv::Size two = *font().measure("one\r\nwider line", {});
    EXPECT_EQ(two.width, line.width);
    EXPECT_NEAR(two.height, 2 * line.height, 2);
    // 300 letters and a space offer a place to wrap, yet the text must stay one line high.
    EXPECT_EQ(font().measure(std::string(300, 'w') + " w", {})->height, line.height);
    // Empty text has no width but keeps the height of a line.
    EXPECT_EQ(font().measure("", {}), cv::Size(0, line.height));
    EXPECT_NEAR(font("Roboto-Regular.ttf", 96).measure("wider line", {})->width, 2 * line.width, 2);
}

TEST_F(TextEngine, EachStyleShowsAndNoInkIsCutOff) {
    const auto amount = [&](std::string_view text, int style) {
        return cv::sum(ink(font(), text, TextStyle::fromOverlayFontStyle(style)))[0];
    };
    EXPECT_GT(amount("jf", 1), 1.2 * amount("jf", 0));
    EXPECT_GT(amount("jf", 3), amount("jf", 0));
    // A picture too narrow for the leaning letters would lose the tail of the j or the hook of the
    // f, and with it more than the one percent allowed here.
    EXPECT_NEAR(amount("jf", 2), amount("jf", 0), 0.01 * amount("jf", 0));  // It leans out on both sides.
    EXPECT_FALSE(same(ink(font(), "jf"), ink(font(), "jf", {.italic = true})));
    // A number past the eight styles draws as much ink as style 0.
    EXPECT_EQ(amount("jf", 8), amount("jf", 0));
}

TEST_F(TextEngine, ArabicIsJoinedAndRunsFromTheRight) {
    Font& arabic = font("NotoNaskhArabic-Regular.ttf");
    // Joined letters are much narrower than single ones: three together must take less room than
    // two apart.
    EXPECT_LT(arabic.measure("ببب", {})->width, 2 * arabic.measure("ب", {})->width);
    const cv::Mat number = ink(arabic, "12");
    const cv::Rect left(0, 0, number.cols - 2, number.rows);
    // In text that runs from the right, the number written last stands at the left end. There it
    // must look as it does alone, but for its last two columns.
    EXPECT_TRUE(same(ink(arabic, "باب 12")(left), number(left)));
}

TEST_F(TextEngine, EmojiHaveTheirOwnColoursAndAreOneSignEach) {
    const cv::Size one = *font().measure("👋", {});
    // Each of these is a sequence of several code points; drawn one by one they would be wider
    // than the single sign.
    for (const char* emoji : {"👋🏽", "👩‍💻", "❤️", "1️⃣", "🇩🇪"})
        EXPECT_EQ(font().measure(emoji, {}), one) << emoji;
    const cv::Mat heart = font().draw("I❤️", {.underline = true}, TextColor::parse("#0000FF80"));
    EXPECT_EQ(heart.size(), font().measure("I❤️", {.underline = true}));
    // Half an emoji's width from the right edge is the middle of the heart. Red outweighs blue
    // there although the text is blue, but the text's opacity, 0x80 = 128, holds for the emoji
    // too.
    const auto red = heart.at<cv::Vec4b>(heart.rows / 2, heart.cols - one.width / 2);
    EXPECT_GT(red[2], 2 * red[0]);
    EXPECT_EQ(red[3], 128);
}

TEST_F(TextEngine, ReadsColours) {
    // The expected values are in BGRA order, so 102030 turns into 30, 20, 10. Without a fourth
    // pair the colour is opaque, and what can't be read becomes opaque white.
    const std::pair<const char*, cv::Vec4b> cases[] = {{"#102030", {0x30, 0x20, 0x10, 255}},
                                                       {"#00ff0080", {0, 255, 0, 128}},
                                                       {"#0F0", {255, 255, 255, 255}},
                                                       {"00FF00", {255, 255, 255, 255}},
                                                       {"#00FF0G", {255, 255, 255, 255}}};
    for (const auto& [color, bgra] : cases) {
        const cv::Mat bar = font().draw("I", {.bold = true}, TextColor::parse(color));
        EXPECT_EQ(bar.at<cv::Vec4b>(bar.rows / 2, bar.cols / 2), bgra) << color;
    }
}

TEST_F(TextEngine, RefusesWhatNoPictureCanHold) {
    EXPECT_TRUE(font().draw("\n", {}, {}).empty());
    // Too large a picture comes back empty, while a text too long even to measure gives no size at
    // all.
    EXPECT_TRUE(font("Roboto-Regular.ttf", 4000).draw(std::string(50, 'W'), {}, {}).empty());
    EXPECT_FALSE(font("Roboto-Regular.ttf", 4000).measure(std::string(1'000'000, 'W'), {}));
    EXPECT_FALSE(cache.Get(text::toUtf8(kFonts / "Roboto-Regular.ttf"), 100'000));
    // Broken UTF-8 is no reason to refuse: something is still drawn.
    EXPECT_FALSE(font().draw("bad \xFF\xC3 bytes", {}, {}).empty());
}

TEST_F(TextEngine, CacheRemembersThreeFilesAlsoOneThatFailed) {
    const ScratchPc pc;
    pc.write("late.ttf", "no font");
    const fs::path late = pc.folder() / "late.ttf";
    EXPECT_FALSE(cache.Get(late, 20));
    fs::copy_file(kFonts / "Roboto-Regular.ttf", late, fs::copy_options::overwrite_existing);
    font("Lora-Regular.ttf");
    font("Ultra.ttf");
    // Another size of the same file takes no new place. With late.ttf, Lora and Ultra the cache is
    // just full, so the failure is still remembered although the file is good by now.
    font("Ultra.ttf", 20);
    EXPECT_FALSE(cache.Get(late, 20));

    // Three other files push late.ttf out, and the next request reads it afresh.
    for (const char* name : {"Lora-Regular.ttf", "Ultra.ttf", "Ubuntu-R.ttf"})
        font(name);
    EXPECT_TRUE(cache.Get(late, 20));  // Also without a fallback font in its folder.
}

}  // namespace
