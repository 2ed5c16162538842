/*
 * Checks which formats PreviewFormat offers, selects and turns to, without any camera: a test
 * passes capabilities, a wanted format and sometimes the format being streamed to offer(), then
 * asks the model. Two proxies split the same model into a landscape and an upright menu, so one
 * offer() changes both. A format's name is its width, height and frame rate, as in 1280x720P30.
 */
#include <QAbstractItemModelTester>

#include <gmock/gmock.h>

#include "desktop/preview/preview_formats.h"

using namespace Webcam;

namespace {

struct FormatsTest : testing::Test {
    PreviewFormat formats;
    ScreenProxyModel landscape{formats, true};
    ScreenProxyModel upright{formats, false};
    // Watches the model during every test and checks that its signals, rows and indexes agree
    // whenever it changes.
    QAbstractItemModelTester tester{&formats};

    /// What a menu shows, with the given role set.
    static QStringList names(const QAbstractItemModel& menu, int role) {
        QStringList names;
        for (int row = 0; row < menu.rowCount(); ++row) {
            const QModelIndex index = menu.index(row, 0);
            // The role only decides whether a row counts; what is collected is the row's format
            // name.
            if (index.data(role).toBool()) names += index.data(PreviewFormat::FormatName).toString();
        }
        return names;
    }
};

}  // namespace

TEST_F(FormatsTest, OffersWhatTheCameraCanDo) {
    struct Case {
        FormatCaps caps;
        int landscape;
        int upright;
    };
    // High frame rates add four rows to the nine of a 4K camera, and the upright menu stays empty
    // until enableVerticalMode is set.
    const Case cases[] = {
        {{.extraFormats = false}, 8, 0},
        {{.supports4K30 = true}, 9, 0},
        {{.highFrameRates = true, .supports4K30 = true}, 13, 0},
        {{.highFrameRates = true, .enableVerticalMode = true, .supports4K30 = true, .lowResolution = true},
         16,
         13},
        {{.extraFormats = false, .highFrameRates = true, .enableVerticalMode = true, .lowResolution = true},
         12,
         10},
    };
    // The same model takes all cases in turn, so rows left over from the case before would spoil
    // the counts.
    for (const Case& one : cases) {
        formats.offer(one.caps, kDefaultFormat);
        EXPECT_EQ(landscape.rowCount(), one.landscape);
        EXPECT_EQ(upright.rowCount(), one.upright);
        EXPECT_EQ(formats.showRatio(), one.caps.enableVerticalMode);
    }
}

TEST_F(FormatsTest, OneFormatStandsForEachGroup) {
    const FormatCaps caps{.highFrameRates = true};
    formats.offer(caps, kDefaultFormat);
    // select() returns true only when the selection changes, hence false for the same name a
    // second time.
    EXPECT_TRUE(formats.select("1280x720P60"));
    EXPECT_FALSE(formats.select("1280x720P60"));
    EXPECT_EQ(names(landscape, PreviewFormat::FrameSelect),
              QStringList({"3840x2160P25", "1920x1080P60", "1280x720P60"}));
    EXPECT_EQ(names(landscape, PreviewFormat::FormatSelect).size(), 5);
    EXPECT_EQ(formats.selectedShowName(), "720p60");
    // A name that isn't in the list leads to the default format; the former 1280x720P60 isn't
    // kept.
    formats.select("1234x567P30");
    EXPECT_EQ(formats.selectedFormat(), kDefaultFormat);
}

TEST_F(FormatsTest, KeepsAFormatOfOthersWhileTheCameraStreamsInIt) {
    const FormatCaps caps;
    // The third argument is what the camera streams now. 800x600P30 is in the list because of it,
    // and is dropped once another format is selected.
    formats.offer(caps, kDefaultFormat, makeViewData(800, 600, 30));
    formats.select("800x600P30");
    EXPECT_EQ(formats.selectedFormat(), "800x600P30");
    formats.select(kDefaultFormat);
    EXPECT_FALSE(formats.lookup("800x600P30"));
    formats.offer(caps, kDefaultFormat, makeViewData(800, 600, 60));
    EXPECT_FALSE(formats.lookup("800x600P60")) << "too fast for this camera";
}

TEST_F(FormatsTest, TurnsToTheClosestFormat) {
    const FormatCaps upright{.highFrameRates = true, .enableVerticalMode = true, .lowResolution = true};
    const FormatCaps firstModel{
        .extraFormats = false, .highFrameRates = true, .enableVerticalMode = true, .upright1080 = true};
    struct Case {
        FormatCaps caps;
        const char* from;
        const char* to;
    };
    // The same size and frame rate come first: 1920x1080P60 turns to 1088x1920P60. Without a 4K
    // partner, 2176x3840P30 keeps its rate and becomes 1920x1080P30. 640x360P25 has no partner at
    // all and ends at 1088x1920P30.
    const Case cases[] = {
        {upright, "1920x1080P60", "1088x1920P60"},    {upright, "1088x1920P25", "1920x1080P25"},
        {upright, "3840x2160P24", "2176x3840P24"},    {upright, "2176x3840P30", "1920x1080P30"},
        {upright, "736x1280P50", "1280x720P50"},      {upright, "640x360P25", "1088x1920P30"},
        {firstModel, "3840x2160P25", "1080x1920P25"}, {{}, "1280x720P30", "1920x1080P30"},
    };
    for (const Case& one : cases) {
        formats.offer(one.caps, one.from);
        // turnedFormat() starts from the selection, so the case means something only if offer()
        // has accepted the format.
        ASSERT_EQ(formats.selectedFormat(), one.from);
        EXPECT_EQ(formats.turnedFormat(), one.to) << one.from;
    }
}

/// The camera may still stream upright when its upright mode has gone off.
TEST_F(FormatsTest, NeverSelectsWhatItTakesAway) {
    formats.offer({.enableVerticalMode = true}, "1088x1920P30");
    formats.offer({}, "1088x1920P30", makeViewData(1088, 1920, 30));
    EXPECT_EQ(upright.rowCount(), 0);
    EXPECT_EQ(formats.selectedFormat(), kDefaultFormat);
    EXPECT_TRUE(formats.lookup(formats.selectedFormat()));
}

// The expected short sides are rounded up to a multiple of 32: 1080 gives 1088, 2160 gives 2176,
// 720 gives 736, and 480 stays. Upright names and names that are no format come back unchanged.
TEST(Formats, TurnUprightAsCamerasPadThem) {
    for (const auto& [name, upright] :
         std::initializer_list<std::pair<const char*, const char*>>{{"1920x1080P30", "1088x1920P30"},
                                                                    {"3840x2160P30", "2176x3840P30"},
                                                                    {"1280x720P30", "736x1280P30"},
                                                                    {"640x480P30", "480x640P30"},
                                                                    {"1080x1920P30", "1080x1920P30"},
                                                                    {"none", "none"}})
        EXPECT_EQ(uprightFormatName(name), upright);
}
