/*
 * Sends messages through named pipes and checks that their borders, their order and the reason for
 * each failure survive. A server end has to exist before a client can open the name, but the
 * client may open and even write before accept is called. Single ends are tested first, then a
 * PipeAnswerer that serves ten at once, then a crowd in which each connection carries one
 * exchange. Threads are used wherever accept, read, flush or run would block the test itself.
 */
#include "platform/system/message_pipe.h"

#include <thread>

#include <gtest/gtest.h>

#include "support/scratch_pc.h"

using namespace std::chrono_literals;
using platform::kPipeMessageLimit;
using platform::PipeAnswerer;
using platform::PipeClient;
using platform::PipeServerEnd;
using platform::PipeStatus;

namespace {

using Bytes = std::vector<std::byte>;

class MessagePipeTest : public testing::Test {
protected:
    ScratchPc pc_;
    const std::string name_ = R"(\\.\pipe\korva_virtual_cam_named_pipe)";
    // As long as the longest message, so a read into the whole of it never has to leave a rest.
    Bytes buffer_ = Bytes(kPipeMessageLimit);
};

TEST_F(MessagePipeTest, MessagesArriveWhole) {
    const auto server = PipeServerEnd::create(name_);
    ASSERT_TRUE(server);
    const auto client = PipeClient::open(name_).client;
    ASSERT_TRUE(client);
    ASSERT_TRUE(server->accept());

    // One byte too many is refused as a whole: the first read below gets the next message, not a
    // piece of this one.
    EXPECT_EQ(client->write(Bytes(kPipeMessageLimit + 1)).status, PipeStatus::TooLong);
    // All three are written before the first is read, so they have to queue. The empty one must
    // arrive as a message of its own, with status Ok and size 0, and not look like a closed pipe.
    for (const std::size_t size : {kPipeMessageLimit, std::size_t{0}, std::size_t{5}}) {
        ASSERT_TRUE(client->write(Bytes(size, std::byte{9})));
    }
    for (const std::size_t size : {kPipeMessageLimit, std::size_t{0}, std::size_t{5}}) {
        const auto read = server->read(buffer_);
        EXPECT_EQ(read.status, PipeStatus::Ok);
        ASSERT_EQ(read.size, size);
        EXPECT_EQ(Bytes(buffer_.begin(), buffer_.begin() + static_cast<long>(size)),
                  Bytes(size, std::byte{9}));
    }

    ASSERT_TRUE(server->write(Bytes(5)));
    // Five bytes into room for three: the first read gives 3 with MoreData, the next one the
    // remaining 2 with Ok. After that nothing is left, so the short read times out.
    const auto part = client->read(std::span(buffer_).first(3));
    EXPECT_EQ(part.status, PipeStatus::MoreData);
    EXPECT_EQ(part.size, 3U);
    const auto rest = client->read(buffer_);
    EXPECT_EQ(rest.status, PipeStatus::Ok);
    EXPECT_EQ(rest.size, 2U);
    EXPECT_EQ(client->read(buffer_, 1ms).status, PipeStatus::TimedOut);
}

TEST_F(MessagePipeTest, AnswerOutlivesTheConnection) {
    const auto server = PipeServerEnd::create(name_);
    auto client = PipeClient::open(name_).client;
    ASSERT_TRUE(client);
    ASSERT_TRUE(server->accept());
    ASSERT_TRUE(client->write(Bytes(1)));  // Never read.
    ASSERT_TRUE(server->write(Bytes(2)));
    // The answer was written before this, so the client must still get its 2 bytes, and only the
    // read after it is told Closed. The client's own unread message must not spoil that.
    server->disconnect();
    EXPECT_EQ(client->read(buffer_).size, 2U);
    EXPECT_EQ(client->read(buffer_).status, PipeStatus::Closed);
    EXPECT_EQ(client->write(Bytes(1)).status, PipeStatus::Closed);

    // The same end is used again after disconnect. accept blocks until a client comes, hence the
    // thread; waitFree holds the test back until the end can be opened.
    std::jthread next([&] { EXPECT_TRUE(server->accept()); });
    ASSERT_EQ(PipeClient::waitFree(name_, 60s), PipeStatus::Ok);
    client = PipeClient::open(name_).client;
    ASSERT_TRUE(client);
    // Makes sure that accept has returned before the client leaves, so the read that follows meets
    // a connection that was closed.
    next.join();
    client.reset();
    EXPECT_EQ(server->read(buffer_).status, PipeStatus::Closed);
}

TEST_F(MessagePipeTest, FlushWaitsForTheReader) {
    const auto server = PipeServerEnd::create(name_);
    const auto client = PipeClient::open(name_).client;
    ASSERT_TRUE(server->accept());
    ASSERT_TRUE(server->write(Bytes(1)));
    std::atomic<bool> read = false;
    const std::jthread reader([&] {
        std::this_thread::sleep_for(20ms);
        // Set before the read, not after it: flush may return as soon as the message is taken, and
        // a later store could come too late. A flush that doesn't wait finds false during the 20
        // ms of sleep.
        read = true;
        EXPECT_TRUE(client->read(buffer_));
    });
    server->flush();
    EXPECT_TRUE(read);
}

TEST_F(MessagePipeTest, CancelEndsEveryWait) {
    const auto server = PipeServerEnd::create(name_);
    {
        // cancel may come before or after accept has begun to wait; the result must be the same.
        // The end of the block joins the thread.
        const std::jthread waiting([&] { EXPECT_EQ(server->accept().status, PipeStatus::Cancelled); });
        server->cancel();
    }
    // A cancel lasts: an accept that starts afterwards ends at once as well.
    EXPECT_EQ(server->accept().status, PipeStatus::Cancelled);

    const auto client = PipeClient::open(name_).client;
    ASSERT_TRUE(client);
    const std::jthread waiting([&] { EXPECT_EQ(client->read(buffer_).status, PipeStatus::Cancelled); });
    client->cancel();
}

TEST_F(MessagePipeTest, EleventhClientOfTenEndsIsToldBusy) {
    EXPECT_EQ(PipeClient::open(name_).status, PipeStatus::NotFound);
    EXPECT_EQ(PipeClient::waitFree(name_, 1ms), PipeStatus::NotFound);
    const auto server = PipeAnswerer::create(name_, 10);
    ASSERT_TRUE(server);
    std::jthread serving([&] {
        // Answers with one byte less than it got, each a copy of the first: three bytes of 4
        // become two. One byte gives an empty answer. It counts on never being called with an
        // empty message, which has no first byte.
        server->run([](std::span<const std::byte> message) { return Bytes(message.size() - 1, message[0]); });
    });

    std::vector<std::unique_ptr<PipeClient>> clients;
    for (int i = 0; i < 10; ++i) {
        clients.push_back(PipeClient::open(name_).client);
        ASSERT_TRUE(clients.back()) << i;
    }
    EXPECT_EQ(PipeClient::open(name_).status, PipeStatus::Busy);
    EXPECT_EQ(PipeClient::waitFree(name_, 5ms), PipeStatus::TimedOut);

    ASSERT_TRUE(clients[3]->write(Bytes(3, std::byte{4})));
    // The exchange has freed an end although clients[3] has not read its answer yet. That answer
    // must still be there after the eleventh client has moved in.
    EXPECT_EQ(PipeClient::waitFree(name_, 60s), PipeStatus::Ok);
    const auto eleventh = PipeClient::open(name_).client;
    ASSERT_TRUE(eleventh);
    EXPECT_EQ(clients[3]->read(buffer_).size, 2U);
    EXPECT_EQ(buffer_[1], std::byte{4});
    EXPECT_EQ(clients[3]->read(buffer_).status, PipeStatus::Closed) << "one exchange a connection";

    ASSERT_TRUE(clients[5]->write(Bytes(1)));
    EXPECT_TRUE(clients[5]->read(buffer_)) << "an empty answer is an answer";
    ASSERT_TRUE(clients[6]->write({}));
    EXPECT_EQ(clients[6]->read(buffer_).status, PipeStatus::Closed) << "an empty message gets none";

    // Lets run return; the destructor of serving joins that thread and would wait for it
    // otherwise.
    server->stop();
}

TEST_F(MessagePipeTest, CrowdOfClientsIsServedInTurn) {
    constexpr int kClients = 8;
    constexpr int kExchanges = 50;
    const auto held = PipeServerEnd::create(name_);  // So that the pipe exists all the time.
    // Occupies the held end, which nobody serves, so that no client of the crowd can land on it
    // and wait in vain.
    const auto taken = PipeClient::open(name_).client;
    ASSERT_TRUE(taken);
    const std::jthread server([&] {
        std::vector<std::jthread> connections;
        // One end for each exchange, 8 * 50 = 400 in all. Each is handed to a thread of its own,
        // so the loop can accept the next client meanwhile.
        for (int i = 0; i < kClients * kExchanges; ++i) {
            std::shared_ptr<PipeServerEnd> end = PipeServerEnd::create(name_);
            ASSERT_TRUE(end && end->accept());
            connections.emplace_back([end] {
                Bytes message(kPipeMessageLimit);
                const auto read = end->read(message);
                EXPECT_TRUE(read);
                EXPECT_TRUE(end->write(std::span(message).first(read.size)));
                end->flush();
            });
        }
    });
    std::vector<std::jthread> clients;
    for (int i = 0; i < kClients; ++i) {
        clients.emplace_back([&, i] {
            for (int k = 0; k < kExchanges; ++k) {
                auto opened = PipeClient::open(name_);
                while (opened.status == PipeStatus::Busy) {
                    // Ok is no reservation: another client may take the free end first, so open is
                    // tried again until it is not Busy.
                    ASSERT_EQ(PipeClient::waitFree(name_, 60s), PipeStatus::Ok);
                    opened = PipeClient::open(name_);
                }
                ASSERT_TRUE(opened.client);
                // Length and content tell whose message it is: client 3 in round 7 sends 307 bytes
                // of value 3. As k stays below 100, no two lengths are alike, and an answer to
                // somebody else would be noticed. Client 0 begins with an empty message.
                const Bytes message(static_cast<std::size_t>(i * 100 + k), std::byte(i));
                Bytes answer(kPipeMessageLimit);
                ASSERT_TRUE(opened.client->write(message));
                const auto read = opened.client->read(answer, 60s);
                ASSERT_TRUE(read);
                answer.resize(read.size);
                ASSERT_EQ(answer, message);
            }
        });
    }
}

TEST_F(MessagePipeTest, WorksBelowAVeryLongFolder) {
    // Each name is short enough for a file system, but the path as a whole grows by more than 240
    // characters.
    const auto longFolder = pc_.pc() / std::string(120, 'f') / std::string(120, 'g');
    std::filesystem::create_directories(longFolder);
    setenv("SIMULATED_PC", longFolder.c_str(), 1);
    const auto server = PipeServerEnd::create(name_);
    ASSERT_TRUE(server);
    EXPECT_TRUE(PipeClient::open(name_).client);
}

}  // namespace
