/*
 * Drives single instances, user secrets, the sleep and appearance watches and the locale from the
 * outside, each in a scratch home. Callbacks append texts to a Heard, and a test waits for a total
 * count before it compares, so the numbers run on through a whole test. The watches are fed in two
 * ways: by rewriting pc/facts.json or, once a ScratchBus exists, by replies and signals of a
 * BusProgram that plays the desktop's service.
 */
#include <condition_variable>
#include <mutex>

#include <fcntl.h>
#include <gmock/gmock.h>

#include "platform/system/appearance.h"
#include "platform/system/folders.h"
#include "platform/system/locale.h"
#include "platform/system/single_instance.h"
#include "platform/system/sleep_watch.h"
#include "platform/system/user_secret.h"
#include "support/other_process.h"
#include "support/scratch_bus.h"
#include "support/scratch_pc.h"

using namespace platform;
using namespace std::chrono_literals;

namespace {

/// What other threads tell, in order.
class Heard {
public:
    void add(std::string text) {
        const std::scoped_lock guard(lock_);
        texts_.push_back(std::move(text));
        changed_.notify_all();
    }
    // The count is of all texts since the start, not since the last call, and the result is a copy
    // of them all. After 60 s it returns what there is, so a text that never came shows as a
    // failed comparison instead of a hang.
    std::vector<std::string> wait(std::size_t count) {
        std::unique_lock guard(lock_);
        changed_.wait_for(guard, 60s, [&] { return texts_.size() >= count; });
        return texts_;
    }

private:
    std::mutex lock_;
    std::condition_variable changed_;
    std::vector<std::string> texts_;
};

TEST(SingleInstance, HandsOverAndMakesWay) {
    const ScratchPc pc;
    Heard heard;
    // Being static, the object outlives the lambda, so its destructor doesn't give the name back
    // when the lambda returns. The primary below must get the name all the same.
    EXPECT_TRUE(OtherProcess([] {
                    static SingleInstance crashing("Program");
                    return crashing.isPrimary();
                }).succeeded());
    {
        SingleInstance primary("Program");
        ASSERT_TRUE(primary.isPrimary());
        // The primary has not called receive yet, so both takeOver and send run out of their 10
        // ms. NoAnswer still leaves "hello" waiting for the receive that follows.
        EXPECT_TRUE(OtherProcess([] {
                        SingleInstance later("Program");
                        return !later.isPrimary() && !later.takeOver(10ms) &&
                               later.send("hello", 10ms) == Delivery::NoAnswer;
                    }).succeeded());
        // What came while the program was still starting isn't lost.
        ASSERT_TRUE(primary.receive([&](std::string message) { heard.add(std::move(message)); }));
        EXPECT_EQ(heard.wait(1), std::vector<std::string>{"hello"});
        // Nor does it seem to hang when somebody holds its pipe and says nothing.
        EXPECT_EQ(PipeClient::waitFree("Program", 60s), PipeStatus::Ok);
        // It stays open to the end of the block, so the sends below have to get through beside an
        // idle connection.
        const PipeClient::Opened silent = PipeClient::open("Program");
        EXPECT_EQ(silent.status, PipeStatus::Ok);
        EXPECT_TRUE(OtherProcess([] {
                        // A message of 9000 characters is Failed, not NoAnswer: a caller can tell
                        // a message that can't be sent from a primary that is slow.
                        return SingleInstance("Program").send("again", 60s) == Delivery::Taken &&
                               SingleInstance("Program").send(std::string(9000, 'x'), 1s) ==
                                   Delivery::Failed &&
                               SingleInstance("Other").isPrimary();
                    }).succeeded());
        // An old question whether to end it may be answered when it answers again.
        EXPECT_TRUE(OtherProcess([] {
                        // The primary is this very test process. If the call ended it although it
                        // answers, the test run would end here too.
                        SingleInstance("Program").endPrimary();
                        return true;
                    }).succeeded());
    }
    // Leaving the block has destroyed the primary, so the name must be free again at once.
    EXPECT_TRUE(SingleInstance("Program").isPrimary());
}

TEST(UserSecret, IsReadableByItsUserOnly) {
    // The length is given because the text holds a zero byte; without it the string would end
    // after "t".
    const std::string secret("t\0ken", 5);
    std::string text;
    {
        const ScratchPc pc;
        text = protectSecret(secret).value_or("");
        EXPECT_TRUE(isProtectedSecret(text));
        EXPECT_EQ(text.find("ken"), std::string::npos);
        EXPECT_NE(text, protectSecret(secret)) << "nobody sees that two secrets are the same";
        EXPECT_EQ(unprotectSecret(text), secret);
        // An empty secret comes back as an empty string, which differs from the nullopt of a text
        // that can't be read.
        EXPECT_EQ(unprotectSecret(*protectSecret("")), "");
        using std::filesystem::perms;
        EXPECT_EQ(std::filesystem::status(folders::localAppData() / "Korvel/user_secret.key").permissions(),
                  perms::owner_read | perms::owner_write);

        std::string changed = text;
        // Puts '1' for a '0' and '0' for anything else, so the last character differs whatever it
        // was.
        changed.back() = changed.back() == '0' ? '1' : '0';
        for (const std::string& damaged :
             {changed, text.substr(0, 20), text + "0", text + "x", std::string("plain")})
            EXPECT_EQ(unprotectSecret(damaged), std::nullopt) << damaged;
    }
    const ScratchPc other;
    // Asked twice: before this new home has protected anything, and after it has protected a
    // secret of its own.
    EXPECT_EQ(unprotectSecret(text), std::nullopt);
    EXPECT_TRUE(protectSecret("x"));
    EXPECT_EQ(unprotectSecret(text), std::nullopt);
}

/// What a watch for sleep tells.
platform::SleepHandlers tellSleep(Heard& heard) {
    // Both lambdas refer to the caller's Heard, so it must outlive the watch. The tests declare it
    // first, which destroys it last.
    return {.beforeSleep = [&] { heard.add("sleeps"); }, .afterWaking = [&] { heard.add("wakes"); }};
}

TEST(SleepWatch, TellsOfASimulatedPc) {
    const ScratchPc pc;
    Heard heard;
    const auto watch = SleepWatch::create(tellSleep(heard));
    pc.write("pc/facts.json", R"({"asleep": true})");
    EXPECT_EQ(heard.wait(1), std::vector<std::string>{"sleeps"});
    pc.write("pc/facts.json", "{}");
    EXPECT_EQ(heard.wait(2).back(), "wakes");
}

TEST(SleepWatch, LetsTheMachineWaitUntilAllIsDone) {
    const ScratchPc pc;
    const ScratchBus bus(pc);
    constexpr char kObject[] = "/org/freedesktop/login1", kName[] = "org.freedesktop.login1";
    Heard heard;
    std::string watcher;
    std::vector<int> locks;  // The machine's ends: they hang up when the program gives its own back.
    // Plays the sign-in service. Each request gets the writing end of a new pipe; the reply
    // carries a duplicate, so after the close here only the program holds that end, and the
    // reading end in locks hangs up when the program lets go.
    BusProgram signIn(kName, kObject, [&](sd_bus_message* call, const std::string&) {
        int ends[2];
        if (pipe2(ends, O_CLOEXEC) != 0) return -errno;
        locks.push_back(ends[0]);
        watcher = sd_bus_message_get_sender(call);
        const int sent = sd_bus_reply_method_return(call, "h", ends[1]);
        close(ends[1]);
        // Told last, so that a test that has heard "asks" finds locks and watcher already filled.
        heard.add("asks");
        return sent;
    });
    const auto isFree = [&](std::size_t lock) {
        // No events are asked for, so poll reports only a hang-up or an error, and the timeout of
        // 0 makes it a mere look.
        pollfd end{.fd = locks.at(lock)};
        return poll(&end, 1, 0) > 0;
    };
    auto handlers = tellSleep(heard);
    // Looks at the lock from inside the handler: if the watch gave it back before the handler had
    // run, the text would be "too late".
    handlers.beforeSleep = [&] { heard.add(isFree(0) ? "too late" : "sleeps"); };
    const auto watch = SleepWatch::create(handlers);
    EXPECT_EQ(heard.wait(1).back(), "asks");
    EXPECT_FALSE(isFree(0));
    sd_bus* stranger = nullptr;
    sd_bus_open_user(&stranger);
    // The same signal, sent straight to the watcher by somebody who doesn't own the service's
    // name. If it counted, a second "sleeps" would break the list below.
    tellOne(stranger, watcher, kObject, "org.freedesktop.login1.Manager", "PrepareForSleep", "b", 1);
    sd_bus_close_unref(stranger);
    signIn.announce(kObject, "org.freedesktop.login1.Manager", "PrepareForSleep", "b", 1);
    EXPECT_EQ(heard.wait(2).back(), "sleeps");
    EXPECT_TRUE(eventually([&] { return isFree(0); }));
    signIn.announce(kObject, "org.freedesktop.login1.Manager", "PrepareForSleep", "b", 0);
    // The second "asks" is the lock for the next sleep, taken after waking; it is locks[1] and
    // must still be held.
    EXPECT_THAT(heard.wait(4), testing::ElementsAre("asks", "sleeps", "wakes", "asks"));
    EXPECT_FALSE(isFree(1));
}

TEST(AppearanceWatch, FollowsTheDesktop) {
    const ScratchPc pc;
    Heard heard;
    const auto tell = [&](Appearance appearance) {
        heard.add(appearance == Appearance::Dark ? "dark" : "light");
    };
    {
        const auto watch = AppearanceWatch::create(tell);
        EXPECT_EQ(heard.wait(1).back(), "light");
        pc.write("pc/facts.json", R"({"dark": true})");
        EXPECT_EQ(heard.wait(2).back(), "dark");
    }
    const ScratchBus bus(pc);
    {
        const auto watch = AppearanceWatch::create(tell);
        // facts.json still says dark here, yet "light" is expected: with a bus the watch goes by
        // the portal, and without an answer it takes light.
        EXPECT_EQ(heard.wait(3).back(), "light") << "nobody answers";
    }
    constexpr char kObject[] = "/org/freedesktop/portal/desktop", kColors[] = "color-scheme";
    BusProgram portal("org.freedesktop.portal.Desktop", kObject,
                      [](sd_bus_message* call, const std::string&) {
                          // The number lies in a variant within a variant. 1 is told as dark, and
                          // the 2 announced below as light.
                          return sd_bus_reply_method_return(call, "v", "v", "u", 1);
                      });
    const auto watch = AppearanceWatch::create(tell);
    EXPECT_EQ(heard.wait(4).back(), "dark");
    const auto change = [&](const char* group, unsigned scheme) {
        portal.announce(kObject, "org.freedesktop.portal.Settings", "SettingChanged", "ssv", group, kColors,
                        "u", scheme);
    };
    // The key is the same but the group is not, so this must add no text; the fifth one has to be
    // the "light" of the next line.
    change("org.other", 1);
    change("org.freedesktop.appearance", 2);
    EXPECT_THAT(heard.wait(5), testing::ElementsAre("light", "dark", "light", "dark", "light"));
}

TEST(Locale, ComesFromTheEnvironment) {
    // Encoding and modifier are cut off. "eo" has no territory, which leaves the blank at its end,
    // and C and POSIX name neither language nor territory.
    const std::pair<const char*, const char*> cases[] = {
        {"zh_CN.UTF-8", "zh CN"}, {"de_AT@euro", "de AT"}, {"eo", "eo "}, {"C.UTF-8", " "}, {"POSIX", " "}};
    for (const auto& [name, expected] : cases) {
        setenv("LC_ALL", name, 1);
        EXPECT_EQ(systemLocale().language + " " + systemLocale().territory, expected);
    }
    unsetenv("LC_ALL");
}

}  // namespace
