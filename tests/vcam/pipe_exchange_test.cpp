#include "vcam/pipe_exchange.h"

#include <thread>

#include <gtest/gtest.h>

#include "platform/system/message_pipe.h"
#include "support/scratch_pc.h"
#include "vcam/virtual_camera_message.pb.h"

using namespace korva::vcam;
using End = ExchangeResult::End;

namespace {

CameraMessageRequest query() {
    CameraMessageRequest request;
    request.set_type(QUERY_CAMERA);
    request.set_pid("1");
    return request;
}

/// Serves one client with this answer; nothing ends the connection instead.
std::jthread answerOnce(std::optional<std::string> answer, std::string* received = nullptr) {
    std::shared_ptr end = platform::PipeServerEnd::create(kStatusPipe);
    return std::jthread([end, answer, received] {
        std::array<std::byte, platform::kPipeMessageLimit> buffer;
        ASSERT_TRUE(end->accept());
        const auto read = end->read(buffer);
        if (received) received->assign(reinterpret_cast<const char*>(buffer.data()), read.size);
        if (answer) {
            EXPECT_TRUE(end->write(std::as_bytes(std::span(*answer))));
        }
        end->flush();
    });
}

TEST(PipeExchange, BringsTheReply) {
    const ScratchPc pc;
    CameraMessageResponse response;
    response.set_type(QUERY_REPLY);
    std::string received;
    {
        const auto server = answerOnce(response.SerializeAsString(), &received);
        CameraMessageResponse reply;
        EXPECT_TRUE(Exchange(kStatusPipe, query(), reply));
        EXPECT_EQ(reply.type(), QUERY_REPLY);
    }
    EXPECT_EQ(received, query().SerializeAsString());
}

TEST(PipeExchange, MarksAReplyThatCantBeRead) {
    const ScratchPc pc;
    CameraMessageResponse incomplete;
    incomplete.set_type(QUERY_REPLY);
    incomplete.mutable_status()->set_opened(true);
    for (const std::string& answer :
         {std::string(), std::string("\xff\xff"), incomplete.SerializePartialAsString()}) {
        const auto server = answerOnce(answer);
        CameraMessageResponse reply;
        EXPECT_TRUE(Exchange(kStatusPipe, query(), reply));
        EXPECT_EQ(reply.type(), ERROR_REPLY);
        EXPECT_FALSE(reply.has_status());
    }
}

TEST(PipeExchange, TellsWhyThereIsNoReply) {
    const ScratchPc pc;
    CameraMessageResponse reply;
    EXPECT_EQ(Exchange(kStatusPipe, query(), reply).end, End::NoService);
    {
        const auto server = answerOnce(std::nullopt);
        const auto result = Exchange(kStatusPipe, query(), reply);
        EXPECT_EQ(result.end, End::NotRead);
        EXPECT_TRUE(result.serviceIsGone());
    }
    const auto end = platform::PipeServerEnd::create(kStatusPipe);
    const auto first = platform::PipeClient::open(kStatusPipe);
    const auto busy = Exchange(kStatusPipe, query(), reply);
    EXPECT_EQ(busy.end, End::Busy);
    EXPECT_FALSE(busy.serviceIsGone());
    EXPECT_EQ(busy.text(), "Could not open pipe: 2 second wait timed out.");
}

}  // namespace
