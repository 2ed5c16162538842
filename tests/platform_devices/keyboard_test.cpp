/*
 * Presses keys on a test's own X screen and checks what a Keyboard hears through its hook and
 * which hotkeys it can reserve. The hook's callback adds each stroke to a list under a mutex and
 * wakes the test, which waits in until() for the stroke it expects last. A second Keyboard stands
 * for another program that competes for the same keys.
 */
#include "platform/devices/keyboard.h"

#include <condition_variable>
#include <mutex>
#include <vector>

#include <gtest/gtest.h>

#include "support/x_screen.h"

using namespace std::chrono_literals;
using platform::Key;
using platform::keyAfter;
using platform::Keyboard;

namespace {

using Heard = std::pair<Key, Keyboard::Stroke>;
constexpr auto kDown = Keyboard::Stroke::Down;
constexpr auto kUp = Keyboard::Stroke::Up;

class GlobalKeys : public testing::Test {
protected:
    void listen() {
        keyboard->installHook([this](Key key, Keyboard::Stroke stroke) {
            const std::lock_guard lock(mutex);
            heard.emplace_back(key, stroke);
            more.notify_one();
        });
    }

    /// All that was heard until this came so many times.
    std::vector<Heard> until(Heard last, int times = 1) {
        // Takes the whole list and leaves an empty one, so the next call sees new strokes only.
        // After a time-out the test has failed, but what was heard is still returned.
        std::unique_lock lock(mutex);
        EXPECT_TRUE(more.wait_for(lock, 60s, [&] { return std::ranges::count(heard, last) >= times; }));
        return std::exchange(heard, {});
    }

    // These three are used by the hook's callback and stand before the keyboard, so they are
    // destroyed after it.
    std::mutex mutex;
    std::condition_variable more;
    std::vector<Heard> heard;
    // Must stand before the keyboard, which is opened on this screen.
    XScreen screen;
    std::unique_ptr<Keyboard> keyboard = Keyboard::open();
};

TEST_F(GlobalKeys, ComeInOrderWhoeverHasReservedThem) {
    const auto other = Keyboard::open();
    ASSERT_TRUE(keyboard->registerHotkey(1, {.alt = true}, Key::Up));
    // Alt+A belongs to the other keyboard, yet the hook has to hear it below. The number 1 is used
    // by both, as each keyboard counts its own hotkeys.
    ASSERT_TRUE(other->registerHotkey(1, {.alt = true}, Key::A));
    listen();
    const std::pair<const char*, Key> keys[] = {{"Up", Key::Up},
                                                {"a", Key::A},
                                                {"7", keyAfter(Key::Digit0, 7)},
                                                {"KP_7", keyAfter(Key::Pad0, 7)},
                                                {"equal", Key::Plus},
                                                {"KP_Subtract", Key::PadMinus},
                                                {"Control_R", Key::RightControl},
                                                {"space", Key::Other}};
    for (const auto& [name, key] : keys) {
        screen.tap({"Alt_L", name});
        // Alt is released last, so its release shows that all strokes of this round have come.
        std::vector<Heard> strokes = until({Key::LeftAlt, kUp});
        strokes.erase(std::unique(strokes.begin(), strokes.end()), strokes.end());  // A slow machine repeats.
        EXPECT_EQ(strokes,
                  (std::vector<Heard>{{Key::LeftAlt, kDown}, {key, kDown}, {key, kUp}, {Key::LeftAlt, kUp}}))
            << name;
    }
}

TEST_F(GlobalKeys, RepeatWhileTheyAreHeldAndEndWithTheHook) {
    listen();
    screen.down("Up");
    until({Key::Up, kDown}, 3);
    screen.up("Up");
    // Repeats that came after the third one are in this list as well; the release has to follow
    // them all.
    EXPECT_EQ(until({Key::Up, kUp}).back(), Heard(Key::Up, kUp));

    keyboard->removeHook();
    screen.tap({"a"});
    std::unique_lock lock(mutex);
    EXPECT_FALSE(more.wait_for(lock, 200ms, [&] { return !heard.empty(); }));
    // listen's callback and until() both lock this mutex; until() would block itself if it were
    // still held here.
    lock.unlock();
    listen();
    screen.tap({"z"});
    until({Key::Z, kUp});
}

TEST_F(GlobalKeys, BelongToOneProgramAtATime) {
    auto other = Keyboard::open();
    ASSERT_TRUE(keyboard->registerHotkey(5, {.alt = true}, Key::Digit0));
    // One number can hold several keys, and unregistering it must free both of them.
    ASSERT_TRUE(keyboard->registerHotkey(5, {.alt = true}, Key::Pad0));
    EXPECT_FALSE(other->registerHotkey(1, {.alt = true}, Key::Pad0));
    // With Control added it is another combination, which nobody holds.
    EXPECT_TRUE(other->registerHotkey(1, {.control = true, .alt = true}, Key::Pad0));
    keyboard->unregisterHotkey(5);
    EXPECT_TRUE(other->registerHotkey(2, {.alt = true}, Key::Pad0));
    EXPECT_TRUE(other->registerHotkey(2, {.alt = true}, Key::Digit0));
}

TEST_F(GlobalKeys, AreNotToBeHadWithoutAScreen) {
    unsetenv("DISPLAY");
    EXPECT_FALSE(Keyboard::open());
}

}  // namespace
