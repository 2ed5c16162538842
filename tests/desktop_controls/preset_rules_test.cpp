/*
 * Checks two rules of the preset controls without a camera or a window: how PresetList numbers a
 * new preset and finds the one for a hotkey, and when DefaultPresetWatch grants a turn. The watch
 * is told its times, so nothing here waits.
 */
#include <gmock/gmock.h>

#include "desktop/camera_controls/presets/default_preset_watch.h"
#include "desktop/camera_controls/presets/preset_list.h"

using namespace Webcam;
using namespace std::chrono_literals;

namespace {

struct NamedPresets : PresetList {
    /// Each is older than the one before.
    explicit NamedPresets(const QStringList& names) {
        // rowCount() grows with each put, so ids run 0, 1, 2 while create_time falls 100, 99, 98.
        for (const QString& name : names)
            put({.id = rowCount(), .create_time = 100 - rowCount(), .name = name, .valid = true});
    }
};

}  // namespace

TEST(PresetList, NamesANewPresetByTheNumbersInUse) {
    // A gap is filled first: 01, 02, 04 give 3. A name without a number, or a second spelling of
    // one, still counts: abc, 01, 02 give 4.
    const std::pair<QStringList, int> cases[] = {{{}, 1},
                                                 {{"01", "02", "04"}, 3},
                                                 {{"02", "03"}, 1},
                                                 {{"abc", "01", "02"}, 4},
                                                 {{"1", "01", "2"}, 4},
                                                 {{"01", "Position 2", "Position 3", "05"}, 4}};
    for (const auto& [names, next] : cases)
        EXPECT_EQ(NamedPresets(names).nextDefaultNameNumber(), next) << names.join(' ').toStdString();
}

TEST(PresetList, CountsForHotkeysFromTheOldest) {
    const NamedPresets presets({"young", "middle", "old"});
    EXPECT_EQ(presets.presetIdAtDisplayIndex(0), 2);
    EXPECT_EQ(presets.presetIdAtDisplayIndex(3), PresetList::kNone);
}

TEST(DefaultPresetWatch, GivesOneTurnAfterConnectingAndOneAfterEachLongSleep) {
    DefaultPresetWatch watch;
    const auto rest = [&](std::chrono::milliseconds length) {
        watch.noteInUse(false, 0s);
        watch.noteInUse(false, length);
        watch.noteInUse(true, length);
    };
    EXPECT_TRUE(watch.takeTurn());
    // One millisecond short of the ten seconds that earn another turn.
    rest(9999ms);
    EXPECT_FALSE(watch.takeTurn());
    rest(10s);
    EXPECT_TRUE(watch.takeTurn());
    EXPECT_FALSE(watch.takeTurn());
}
