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
    Bytes buffer_ = Bytes(kPipeMessageLimit);
};

TEST_F(MessagePipeTest, MessagesArriveWhole) {
    const auto server = PipeServerEnd::create(name_);
    ASSERT_TRUE(server);
    const auto client = PipeClient::open(name_).client;
    ASSERT_TRUE(client);
    ASSERT_TRUE(server->accept());

    EXPECT_EQ(client->write(Bytes(kPipeMessageLimit + 1)).status, PipeStatus::TooLong);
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
    server->disconnect();
    EXPECT_EQ(client->read(buffer_).size, 2U);
    EXPECT_EQ(client->read(buffer_).status, PipeStatus::Closed);
    EXPECT_EQ(client->write(Bytes(1)).status, PipeStatus::Closed);

    std::jthread next([&] { EXPECT_TRUE(server->accept()); });
    ASSERT_EQ(PipeClient::waitFree(name_, 10s), PipeStatus::Ok);
    client = PipeClient::open(name_).client;
    ASSERT_TRUE(client);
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
        read = true;
        client->read(buffer_);
    });
    server->flush();
    EXPECT_TRUE(read);
}

TEST_F(MessagePipeTest, CancelEndsEveryWait) {
    const auto server = PipeServerEnd::create(name_);
    {
        const std::jthread waiting([&] { EXPECT_EQ(server->accept().status, PipeStatus::Cancelled); });
        server->cancel();
    }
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
    EXPECT_EQ(PipeClient::waitFree(name_, 10s), PipeStatus::Ok);
    const auto eleventh = PipeClient::open(name_).client;
    ASSERT_TRUE(eleventh);
    EXPECT_EQ(clients[3]->read(buffer_).size, 2U);
    EXPECT_EQ(buffer_[1], std::byte{4});
    EXPECT_EQ(clients[3]->read(buffer_).status, PipeStatus::Closed) << "one exchange a connection";

    ASSERT_TRUE(clients[5]->write(Bytes(1)));
    EXPECT_TRUE(clients[5]->read(buffer_)) << "an empty answer is an answer";
    ASSERT_TRUE(clients[6]->write({}));
    EXPECT_EQ(clients[6]->read(buffer_).status, PipeStatus::Closed) << "an empty message gets none";

    server->stop();
}

TEST_F(MessagePipeTest, WorksBelowAVeryLongFolder) {
    const auto longFolder = pc_.pc() / std::string(120, 'f') / std::string(120, 'g');
    std::filesystem::create_directories(longFolder);
    setenv("SIMULATED_PC", longFolder.c_str(), 1);
    const auto server = PipeServerEnd::create(name_);
    ASSERT_TRUE(server);
    EXPECT_TRUE(PipeClient::open(name_).client);
}

}  // namespace
