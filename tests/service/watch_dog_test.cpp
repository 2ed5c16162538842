/*
 * Feeds a WatchDog with heartbeats, closings and wishes for a size, and notes which of its three
 * callbacks it calls. Silence of all clients leads to exit, the closing of the last one to
 * syncExit, and a change of the size in force to resize. Clients are named by two numbers with a
 * hyphen, and the part before it stands for the program, so several clients can belong to one.
 * Tests that wait for silence speed up the platform clock.
 */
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
    std::atomic<int> width = 0;
    // Last, so that it is destroyed before the counters that its callbacks write to. The size
    // given here is the one in force until a client wants another.
    WatchDog dog{{.exit = [this] { ++exits; },
                  .syncExit = [this] { return ++syncExits > 0; },
                  .resize = [this](const VideoResolution& size) { width = size.width; }},
                 {1920, 1080, 30}};
};

TEST(WatchDog, EndsTheSessionWhenAllFallSilent) {
    const platform::clock::Faster faster(20);
    Session session;
    // A busy machine may hold this thread up, so the dog is judged only while the beats really were in time.
    const auto start = platform::clock::now();
    session.dog.EnsureRunning();
    // Beats for 6 s of platform time, but sleeps by the real clock. At 20 times the speed that is
    // about 0.3 s, and each pause of 1 ms counts as 20 ms.
    for (auto fed = start; fed - start < 6s; std::this_thread::sleep_for(1ms)) {
        const auto before = platform::clock::now();
        session.dog.RecordHeartbeat("1-2");
        // Taken before the delay is measured, so if the beats turn out to be in time, this answer
        // was in time too.
        const bool kept = session.exits == 0 && session.dog.HasClients();
        // Compares now with the beat before this one. After a gap of more than 2 s the dog may
        // rightly have given up, so the loop ends without judging it.
        if (platform::clock::now() - std::exchange(fed, before) > 2s) break;
        ASSERT_TRUE(kept);
    }
    EXPECT_TRUE(eventually([&] { return session.exits == 1; }));
    EXPECT_TRUE(eventually([&] { return !session.dog.HasClients(); }));

    // It barks once, and again only after it was set to watch.
    session.dog.RecordHeartbeat("1-2");
    platform::clock::sleep(4s);
    EXPECT_EQ(session.exits, 1);
    session.dog.EnsureRunning();
    EXPECT_TRUE(eventually([&] { return session.exits == 2; }));
}

// Closing 500 to 999 leaves nobody, though 0 to 499 were never closed: the older ones must have
// been forgotten to make room.
TEST(WatchDog, RemembersOnlySoManyClients) {
    Session session;
    for (int client = 0; client < 1000; ++client)
        session.dog.RecordHeartbeat(std::to_string(client));
    for (int client = 500; client < 1000; ++client)
        session.dog.ClientClosed(std::to_string(client));
    EXPECT_FALSE(session.dog.HasClients());
}

TEST(WatchDog, EndsTheSessionWithTheLastClient) {
    Session session;
    session.dog.RecordHeartbeat("1-2");
    session.dog.RecordHeartbeat("3-4");
    session.dog.ClientClosed("1-2");
    EXPECT_EQ(session.syncExits, 0);
    EXPECT_TRUE(session.dog.HasClients());
    // Client 3-4 is outside program 1 but not outside program 3, and 1-2 is already gone.
    EXPECT_TRUE(session.dog.HasClientsOutside("1"));
    EXPECT_FALSE(session.dog.HasClientsOutside("3"));
    session.dog.ClientClosed("3-4");
    EXPECT_EQ(session.syncExits, 1);
    // Closing a name that was never seen still ends the session when no client is left, hence the
    // second call.
    session.dog.ClientClosed("unknown");
    EXPECT_EQ(session.syncExits, 2);
    EXPECT_EQ(session.exits, 0);
}

// Client 1-2 never says goodbye, yet it doesn't count as another viewer for program 3, because
// program 1 had asked the same question before.
TEST(WatchDog, TakesAProgramThatRestartsForNoOtherViewer) {
    Session session;
    session.dog.RecordHeartbeat("1-2");
    EXPECT_FALSE(session.dog.HasClientsOutside("1"));
    session.dog.RecordHeartbeat("3-4");  // The first one was killed.
    EXPECT_EQ(session.dog.HasOthers(), std::nullopt);
    EXPECT_FALSE(session.dog.HasClientsOutside("3"));
}

TEST(WatchDog, AsksTheProgramForASizeOnlyWhileNobodyElseIsThere) {
    Session session;
    const VideoResolution small{640, 480, 30}, medium{1280, 720, 30}, large{1920, 1080, 30};
    // The answer is ignored; the question tells the dog that 1 is the program whose wishes give
    // way to other viewers.
    session.dog.HasClientsOutside("1");
    const auto join = [&](const std::string& client, const VideoResolution& size) {
        session.dog.RecordHeartbeat(client);
        return session.dog.want(client, size);
    };
    EXPECT_EQ(join("1-2", large), large);
    EXPECT_EQ(join("1-2", medium), medium);
    EXPECT_EQ(join("3-4", small), small);
    EXPECT_EQ(join("5-6", large), large);
    // The program's wish for 1280 is not granted while others watch, but it is remembered: once
    // 5-6 and then 3-4 have left, the width goes from 1920 to 640 and then to 1280.
    EXPECT_EQ(join("1-2", medium), large);
    session.dog.ClientClosed("5-6");
    EXPECT_EQ(session.width, small.width);
    session.dog.ClientClosed("3-4");
    EXPECT_EQ(session.width, medium.width);
}

TEST(WatchDog, GivesBackTheSizeOfTheOneBefore) {
    const platform::clock::Faster faster(20);
    Session session;
    session.dog.EnsureRunning();
    // Declared after the session, so it is stopped and joined before the dog goes. Its beats keep
    // the session alive, which is why no exit may be counted at the end.
    std::jthread first([&](const std::stop_token& stop) {
        do
            session.dog.RecordHeartbeat("1-2");  // It has started the service with its size.
        while (platform::clock::sleep(100ms, stop));
    });
    ASSERT_TRUE(eventually([&] { return session.dog.HasClients(); }));
    session.dog.want("3-4", {1280, 720, 30});  // Before its first heartbeat, which another thread sends.
    session.dog.RecordHeartbeat("3-5");
    session.dog.want("6-7", {640, 480, 30});
    session.dog.RecordHeartbeat("6-7");
    // Client 3-5 belongs to the same program and still beats, so the wish for 1280 outlives 3-4
    // and comes back when 6-7 leaves.
    session.dog.ClientClosed("3-4");
    session.dog.ClientClosed("6-7");
    EXPECT_EQ(session.width, 1280) << "one of its threads still beats";
    EXPECT_TRUE(eventually([&] { return session.width == 1920; })) << "it fell silent";
    EXPECT_EQ(session.exits + session.syncExits, 0);
}

}  // namespace
