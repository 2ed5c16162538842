/*
 * Checks the frame's arithmetic with plain values, and the wish for activation against an X
 * server. Three tests compare hitTest(), clientRect() and systemMenuState() with expected results
 * and need no window. The last one takes the window manager's place on its own screen and reads
 * the messages that activate() causes there.
 */
#include "platform/devices/window_frame.h"

#include <gtest/gtest.h>
#include <xcb/xcb.h>

#include "platform/linux/devices/xcb_reply.h"
#include "support/x_screen.h"

using namespace platform::frame;

TEST(WindowFrame, BordersGoBeforeButtonsAndCaption) {
    // The window is 100 by 50. Coordinates up to 7 are border at the left and top, those from 93
    // and 43 on at the right and bottom; 8, 92 and 42 lie inside. Without borders, the same 7, 7
    // falls through to what lies under it.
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
    // The 8 and 6 beyond the screen go first, 1928 - 8 = 1920 and 1086 - 6 = 1080, then a line at
    // the bottom: 1079.
    EXPECT_EQ(clientRect(beyond, Shown::Maximized, {8, 6}, Taskbar::HidesBottomOrElsewhere),
              (Rect{0, 0, 1920, 1079}));
    EXPECT_EQ(clientRect(screen, Shown::FullScreen, {8, 6}, Taskbar::HidesLeft), (Rect{1, 0, 1920, 1080}));
}

TEST(WindowFrame, MenuOffersWhatTheStateAllows) {
    EXPECT_EQ(systemMenuState({}), (MenuState{.move = true, .size = true, .maximize = true}));
    EXPECT_EQ(systemMenuState({.fixedSize = true}), MenuState{.move = true});
    EXPECT_EQ(systemMenuState({.shown = Shown::FullScreen}), MenuState{.restore = true});
}

TEST(WindowFrame, AWindowThatTheUserWantsIsNoIntruder) {
    const XScreen screen;
    const std::unique_ptr<xcb_connection_t, void (*)(xcb_connection_t*)> manager(
        xcb_connect(nullptr, nullptr), xcb_disconnect);
    // The server answers requests in order, so once the reply is here, events sent before it are
    // queued and polling finds them without waiting.
    const auto catchUp = [&] {
        platform::owned(
            xcb_get_input_focus_reply(manager.get(), xcb_get_input_focus(manager.get()), nullptr));
    };
    const xcb_window_t root = xcb_setup_roots_iterator(xcb_get_setup(manager.get())).data->root;
    constexpr std::uint32_t kManages = XCB_EVENT_MASK_SUBSTRUCTURE_REDIRECT;
    xcb_change_window_attributes(manager.get(), root, XCB_CW_EVENT_MASK, &kManages);
    catchUp();

    for (xcb_window_t window = 1; window <= 50; ++window) {
        activate(window);
        catchUp();
        const auto event = platform::owned(xcb_poll_for_event(manager.get()));
        ASSERT_TRUE(event) << "the server has lost wish " << window;
        // The highest bit only marks events sent by another client, so the mask takes it off.
        ASSERT_EQ(event->response_type & 0x7F, XCB_CLIENT_MESSAGE);
        const auto& wish = reinterpret_cast<const xcb_client_message_event_t&>(*event);
        EXPECT_EQ(wish.window, window);
        constexpr std::uint32_t kFromUser = 2;
        EXPECT_EQ(wish.data.data32[0], kFromUser);
    }
}
