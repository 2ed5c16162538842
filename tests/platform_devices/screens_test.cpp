/*
 * Asks for monitors, pictures and window titles on an X screen that the test itself fills. The
 * fixture acts as another program: it has its own connection, creates windows there and calls
 * finish() before the functions under test look at the screen through theirs. Without finish() its
 * requests might still be under way.
 */
#include "platform/devices/screens.h"

#include <gmock/gmock.h>
#include <xcb/xcb.h>

#include "platform/linux/devices/xcb_reply.h"
#include "support/scratch_pc.h"
#include "support/x_screen.h"

namespace {

using namespace platform;
using screens::Rect;

/// Another program on a screen of 64 by 64 pixels.
class Screens : public testing::Test {
protected:
    // Runs before the members are destroyed, so the connection is closed while the screen is still
    // there.
    ~Screens() override { xcb_disconnect(x); }

    /// Its answer also tells that all requests before it are done.
    xcb_atom_t atom(std::string_view name) {
        return owned(xcb_intern_atom_reply(x, xcb_intern_atom(x, false, name.size(), name.data()), nullptr))
            ->atom;
    }
    void finish() { atom("done"); }

    xcb_window_t addWindow(Rect area, std::uint32_t colour) {
        // A new window is not shown until it is mapped. Its background colour is what a picture of
        // it will contain.
        const xcb_window_t window = xcb_generate_id(x);
        xcb_create_window(x, XCB_COPY_FROM_PARENT, window, root, area.left, area.top, area.right - area.left,
                          area.bottom - area.top, 0, XCB_WINDOW_CLASS_INPUT_OUTPUT, XCB_COPY_FROM_PARENT,
                          XCB_CW_BACK_PIXEL, &colour);
        return window;
    }

    void addHiddenWindow(std::uint32_t process, std::string_view title) {
        const xcb_window_t window = addWindow({0, 0, 1, 1}, 0);
        // The length counts items of the given width: one number of 32 bits here, and for the
        // title its bytes, not its characters.
        xcb_change_property(x, XCB_PROP_MODE_REPLACE, window, atom("_NET_WM_PID"), XCB_ATOM_CARDINAL, 32, 1,
                            &process);
        xcb_change_property(x, XCB_PROP_MODE_REPLACE, window, atom("_NET_WM_NAME"), atom("UTF8_STRING"), 8,
                            title.size(), title.data());
    }

    ScratchPc pc;
    // The order matters: the connection is made to this screen, and the root window is then read
    // from the connection.
    XScreen screen;
    xcb_connection_t* const x = xcb_connect(nullptr, nullptr);
    const xcb_window_t root = xcb_setup_roots_iterator(xcb_get_setup(x)).data->root;
};

TEST_F(Screens, ListTheirMonitorsAndGiveWhatTheyShow) {
    // Position and size go in, edges come out: 32 + 32 gives the right edge 64, and 8 + 40 the
    // lower edge 48.
    screen.addMonitor("right", 32, 8, 32, 40);
    xcb_map_window(x, addWindow({40, 10, 50, 20}, 0x123456));
    finish();

    std::vector<screens::Monitor> monitors;
    EXPECT_EQ(screens::listMonitors(monitors), device_result::kOk);
    EXPECT_THAT(monitors, testing::Contains(testing::FieldsAre("right", Rect{32, 8, 64, 48})));
    EXPECT_EQ(screens::desktopArea(), (Rect{0, 0, 64, 64}));

    // Three pixels wide and two high. Row 9 lies above the window and is black; in row 10 the
    // window starts at 40, so pixel 39 is black and 40 and 41 have its colour.
    const auto picture = screens::grab({39, 9, 42, 11});
    ASSERT_TRUE(picture);
    constexpr std::uint32_t kBlack = 0xFF000000;
    EXPECT_THAT(*picture, testing::FieldsAre(
                              3, 2, std::vector{kBlack, kBlack, kBlack, kBlack, 0xFF123456, 0xFF123456}));
    // Reaches past the right edge at 64, and the next area has no width. Neither may give a part
    // of a picture.
    EXPECT_FALSE(screens::grab({60, 0, 70, 10}));
    EXPECT_FALSE(screens::grab({10, 10, 10, 20}));
    EXPECT_FALSE(screens::reachGraphicsCard());
}

TEST_F(Screens, TellTheFirstTitleOfAProcess) {
    // The window of process 41 and the empty title must be passed over; of the two that remain,
    // the older one counts.
    addHiddenWindow(41, "another's");
    addHiddenWindow(42, "");
    addHiddenWindow(42, "Weekly – 会议");
    addHiddenWindow(42, "later");
    finish();
    EXPECT_EQ(screens::firstWindowTitle(42), "Weekly – 会议");
    EXPECT_EQ(screens::firstWindowTitle(43), std::nullopt);
}

TEST_F(Screens, FailWithoutAServer) {
    // The fixture's own connection stays open, so the failures come from the functions having no
    // screen to connect to.
    unsetenv("DISPLAY");
    std::vector<screens::Monitor> monitors;
    EXPECT_LT(screens::listMonitors(monitors), 0);
    EXPECT_EQ(screens::desktopArea(), Rect{});
    EXPECT_FALSE(screens::grab({0, 0, 8, 8}));
    EXPECT_FALSE(screens::firstWindowTitle(42));
}

}  // namespace
