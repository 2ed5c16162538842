/*
 * Checks that a client which has once waited in vain for the service doesn't try the pipe again.
 */
#include "source_filter/pipe_client.h"

#include <gtest/gtest.h>

#include "platform/system/clock.h"
#include "platform/system/message_pipe.h"
#include "support/scratch_pc.h"
#include "vcam/pipe_exchange.h"

using namespace korva::vcam;

namespace {

TEST(FilterPipeClient, WaitsForAHungServiceOnlyOnce) {
    ScratchPc pc;
    const auto neverServed = platform::PipeServerEnd::create(kControlPipe);
    const platform::clock::Faster faster(100);
    PipeClient client;
    EXPECT_FALSE(client.ClientClosed());

    // A second request would occupy this new end, so finding it free afterwards shows that none
    // was made.
    const auto free = platform::PipeServerEnd::create(kControlPipe);
    EXPECT_FALSE(client.ClientClosed());
    EXPECT_EQ(platform::PipeClient::waitFree(kControlPipe, {}), platform::PipeStatus::Ok) << "it asked again";
}

}  // namespace
