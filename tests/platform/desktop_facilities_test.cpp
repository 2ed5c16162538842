#include <condition_variable>
#include <mutex>

#include <gtest/gtest.h>

#include "platform/system/folders.h"
#include "platform/system/locale.h"
#include "platform/system/power_events.h"
#include "platform/system/single_instance.h"
#include "platform/system/user_secret.h"
#include "support/other_process.h"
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
    std::vector<std::string> wait(std::size_t count) {
        std::unique_lock guard(lock_);
        changed_.wait_for(guard, 30s, [&] { return texts_.size() >= count; });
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
    EXPECT_TRUE(OtherProcess([] {
                    static SingleInstance crashing("Program");
                    return crashing.isPrimary();
                }).succeeded());
    {
        SingleInstance primary("Program");
        ASSERT_TRUE(primary.isPrimary());
        EXPECT_TRUE(OtherProcess([] {
                        SingleInstance later("Program");
                        return !later.isPrimary() && !later.takeOver(10ms) && later.send("hello", 1s);
                    }).succeeded());
        // What came while the program was still starting isn't lost.
        ASSERT_TRUE(primary.receive([&](std::string message) { heard.add(std::move(message)); }));
        EXPECT_EQ(heard.wait(1), std::vector<std::string>{"hello"});
        EXPECT_TRUE(OtherProcess([] {
                        return !SingleInstance("Program").send(std::string(9000, 'x'), 1s) &&
                               SingleInstance("Other").isPrimary();
                    }).succeeded());
    }
    EXPECT_TRUE(SingleInstance("Program").isPrimary());
}

TEST(UserSecret, IsReadableByItsUserOnly) {
    const std::string secret("t\0ken", 5);
    std::string text;
    {
        const ScratchPc pc;
        text = protectSecret(secret).value_or("");
        EXPECT_TRUE(isProtectedSecret(text));
        EXPECT_EQ(text.find("ken"), std::string::npos);
        EXPECT_NE(text, protectSecret(secret)) << "nobody sees that two secrets are the same";
        EXPECT_EQ(unprotectSecret(text), secret);
        EXPECT_EQ(unprotectSecret(*protectSecret("")), "");
        using std::filesystem::perms;
        EXPECT_EQ(std::filesystem::status(folders::localAppData() / "Korvel/user_secret.key").permissions(),
                  perms::owner_read | perms::owner_write);

        std::string changed = text;
        changed.back() = changed.back() == '0' ? '1' : '0';
        for (const std::string& damaged :
             {changed, text.substr(0, 20), text + "0", text + "x", std::string("plain")})
            EXPECT_EQ(unprotectSecret(damaged), std::nullopt) << damaged;
    }
    const ScratchPc other;
    EXPECT_EQ(unprotectSecret(text), std::nullopt);
    EXPECT_TRUE(protectSecret("x"));
    EXPECT_EQ(unprotectSecret(text), std::nullopt);
}

TEST(PowerWatch, TellsOfSleepAndWaking) {
    const ScratchPc pc;
    Heard heard;
    const auto watch = PowerWatch::create([&](PowerEvent event, int kind) {
        heard.add(std::to_string(int(event)) + " " + std::to_string(kind));
    });
    const std::pair<const char*, const char*> events[] = {
        {"4\n", "0 4"}, {"18\n", "1 18"}, {"7\n", "2 7"}, {"9\n", "3 9"}};
    std::vector<std::string> expected;
    for (const auto& [written, told] : events) {
        pc.write("pc/other", "4\n");
        pc.write("pc/power", written);
        expected.push_back(told);
        EXPECT_EQ(heard.wait(expected.size()), expected);
    }
}

TEST(Locale, ComesFromTheEnvironment) {
    const std::pair<const char*, const char*> cases[] = {
        {"zh_CN.UTF-8", "zh CN"}, {"de_AT@euro", "de AT"}, {"eo", "eo "}, {"C.UTF-8", " "}, {"POSIX", " "}};
    for (const auto& [name, expected] : cases) {
        setenv("LC_ALL", name, 1);
        EXPECT_EQ(systemLocale().language + " " + systemLocale().territory, expected);
    }
    unsetenv("LC_ALL");
}

}  // namespace
