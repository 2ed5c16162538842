#include "service/control/watch_dog.h"

#include <atomic>

#include <gtest/gtest.h>

#include "service/running_service.h"

using namespace korva::vcam;
using namespace std::chrono_literals;

namespace {

struct Session {
    std::atomic<int> exits = 0;
    std::atomic<int> syncExits = 0;
    WatchDog dog{[this] { ++exits; }, [this] { return ++syncExits > 0; }};
};

TEST(WatchDog, EndsTheSessionWhenAllFallSilent) {
    const platform::clock::Faster faster(20);
    Session session;
    session.dog.EnsureRunning();
    const auto start = platform::clock::now();
    while (platform::clock::now() - start < 6s) {
        session.dog.RecordHeartbeat("1-2");
        std::this_thread::sleep_for(1ms);
    }
    ASSERT_EQ(session.exits, 0);
    ASSERT_TRUE(session.dog.HasClients());
    EXPECT_TRUE(eventually([&] { return session.exits == 1; }));
    EXPECT_TRUE(eventually([&] { return !session.dog.HasClients(); }));

    // It barks once, and again only after it was set to watch.
    session.dog.RecordHeartbeat("1-2");
    platform::clock::sleep(4s);
    EXPECT_EQ(session.exits, 1);
    session.dog.EnsureRunning();
    EXPECT_TRUE(eventually([&] { return session.exits == 2; }));
}

TEST(WatchDog, EndsTheSessionWithTheLastClient) {
    Session session;
    session.dog.RecordHeartbeat("1-2");
    session.dog.RecordHeartbeat("3-4");
    session.dog.ClientClosed("1-2");
    EXPECT_EQ(session.syncExits, 0);
    EXPECT_TRUE(session.dog.HasClients());
    session.dog.ClientClosed("3-4");
    EXPECT_EQ(session.syncExits, 1);
    session.dog.ClientClosed("unknown");
    EXPECT_EQ(session.syncExits, 2);
    EXPECT_EQ(session.exits, 0);
}

}  // namespace
