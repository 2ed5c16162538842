#include "platform/devices/window_frame.h"

#include <gtest/gtest.h>

using namespace platform::frame;

TEST(WindowFrame, BordersGoBeforeButtonsAndCaption) {
    const struct {
        Point point;
        State state;
        Under under;
        Part part;
    } cases[] = {
        {{7, 7}, {}, Under::Button, Part::TopLeft},
        {{8, 8}, {}, Under::Caption, Part::Caption},
        {{8, 8}, {}, Under::Button, Part::Client},
        {{93, 7}, {}, Under::Caption, Part::TopRight},
        {{92, 42}, {}, Under::Content, Part::Client},
        {{93, 43}, {}, Under::Content, Part::BottomRight},
        {{0, 43}, {}, Under::Content, Part::BottomLeft},
        {{50, 43}, {}, Under::Content, Part::Bottom},
        {{7, 7}, {.bordersOff = true}, Under::Caption, Part::Caption},
        {{7, 7}, {.fixedSize = true}, Under::Content, Part::Client},
        {{7, 7}, {.shown = Shown::Maximized}, Under::Caption, Part::Caption},
        {{20, 20}, {.captionOff = true}, Under::Caption, Part::Client},
    };
    for (const auto& one : cases)
        EXPECT_EQ(hitTest(one.point, {100, 50}, one.state, one.under), one.part) << "case " << &one - cases;
}

TEST(WindowFrame, LargeWindowsLeaveAHiddenTaskbarALine) {
    const Rect screen{0, 0, 1920, 1080};
    const Rect beyond{-8, -6, 1928, 1086};
    EXPECT_EQ(clientRect(beyond, Shown::Normal, {8, 6}, Taskbar::HidesTop), beyond);
    EXPECT_EQ(clientRect(beyond, Shown::Maximized, {8, 6}, Taskbar::HidesBottomOrElsewhere),
              (Rect{0, 0, 1920, 1079}));
    EXPECT_EQ(clientRect(screen, Shown::FullScreen, {8, 6}, Taskbar::HidesLeft), (Rect{1, 0, 1920, 1080}));
}

TEST(WindowFrame, MenuOffersWhatTheStateAllows) {
    EXPECT_EQ(systemMenuState({}), (MenuState{.move = true, .size = true, .maximize = true}));
    EXPECT_EQ(systemMenuState({.fixedSize = true}), MenuState{.move = true});
    EXPECT_EQ(systemMenuState({.shown = Shown::FullScreen}), MenuState{.restore = true});
}
