/*
 * Tests the parts that serve cameras on Linux without needing a camera. Descriptor bytes are cut
 * and damaged to see which extension units are still found, a RequestThread is blocked by a
 * request that gets no answer, and NodeReaders watches plain files in place of device nodes. Its
 * waits block, so endsWithin runs them on a thread of their own and tells whether they ended in
 * time.
 */
#include <cstdio>
#include <fstream>
#include <future>

#include <gmock/gmock.h>

#include "platform/linux/devices/v4l2/node_readers.h"
#include "platform/linux/devices/v4l2/request_thread.h"
#include "platform/linux/devices/v4l2/usb_cameras.h"
#include "support/scratch_pc.h"

namespace {

using namespace platform;
using namespace std::chrono_literals;
using Bytes = std::vector<std::uint8_t>;

// A descriptor holds the first three fields with their lowest byte first, so 00010203 stands below
// as 3, 2, 1, 0; the last eight bytes keep their order.
constexpr Guid kUnit = guid("{00010203-0405-0607-0809-0A0B0C0D0E0F}");

// clang-format off
const Bytes kDescriptors = {
    9, 4, 0, 0, 0, 14, 1, 0, 0,                                                // The control interface
    20, 0x24, 6, 9, 3, 2, 1, 0, 5, 4, 7, 6, 8, 9, 10, 11, 12, 13, 14, 15,      // and its unit 9.
    9, 4, 1, 0, 1, 14, 2, 0, 0,                                                // The streaming interface
    20, 0x24, 6, 1, 1, 1, 1, 1, 1, 1, 1, 1, 1, 1, 1, 1, 1, 1, 1, 1,            // and its format.
};
// clang-format on

TEST(UsbDescriptors, GiveTheUnitsThatAreWholeWhereverTheyAreCut) {
    // The 9 bytes of the interface and the 20 of its unit. From 29 bytes on the unit is whole, and
    // nothing after it may add another, although the format looks alike.
    constexpr std::size_t kUnitEnd = 29;
    for (std::size_t size = 0; size <= kDescriptors.size(); ++size) {
        const Bytes cut(kDescriptors.begin(), kDescriptors.begin() + static_cast<std::ptrdiff_t>(size));
        const v4l2::UnitNumbers expected =
            size < kUnitEnd ? v4l2::UnitNumbers{} : v4l2::UnitNumbers{{kUnit, 9}};
        EXPECT_EQ(v4l2::extensionUnits(cut), expected) << size;
    }
    for (const std::uint8_t wrongLength : {0, 1, 3, 19, 255}) {
        Bytes damaged = kDescriptors;
        // Byte 9 is the unit's own length. With 0 a walk through the bytes would stay on the spot,
        // 19 is one byte short of the unit, and 255 reaches past the end.
        damaged[9] = wrongLength;
        EXPECT_THAT(v4l2::extensionUnits(damaged), testing::IsEmpty()) << +wrongLength;
    }
}

TEST(RequestThread, LetsTheCallerGoAndDropsWhatWaitedBehindASilentRequest) {
    std::promise<void> answer;
    // Declared before the thread, so it outlives whatever the thread still runs.
    bool lateWrite = false;
    v4l2::RequestThread thread;
    thread.post([answered = answer.get_future().share()] { answered.wait(); });
    // Waits behind the silent request, so the caller gives up after 10 ms. The function must then
    // not run at all, since what it refers to may be gone by that time.
    EXPECT_FALSE(thread.run([&] { lateWrite = true; }, 10ms));
    answer.set_value();
    // Requests run in order, so once this one is done, the dropped one would have run too.
    EXPECT_TRUE(thread.run([] {}, 60s));
    EXPECT_FALSE(lateWrite);
}

bool endsWithin(auto time, auto wait) {
    std::promise<void> ended;
    // On return the thread is asked to stop and then joined, so a wait that ignored its stop token
    // would hang the test.
    const std::jthread waiting([&](const std::stop_token& stop) {
        wait(stop);
        ended.set_value();
    });
    return ended.get_future().wait_for(time) == std::future_status::ready;
}

TEST(NodeReaders, AreCountedAlsoWhileOtherDevicesAreOpenedWithoutPause) {
    const ScratchPc pc;
    pc.write("dev/video0", "");
    pc.write("dev/null", "");
    const std::filesystem::path node = pc.folder() / "dev/video0";
    v4l2::NodeReaders readers(node);
    ASSERT_TRUE(readers);
    // These openings happen in the same folder as the node and must neither be counted nor keep
    // the waits from ending.
    const std::jthread busyPc([&](const std::stop_token& stop) {
        for (; !stop.stop_requested(); std::this_thread::sleep_for(10ms))
            std::ifstream(pc.folder() / "dev/null").close();
    });
    const auto forOne = std::bind_front(&v4l2::NodeReaders::waitForOne, &readers);
    const auto forNone = std::bind_front(&v4l2::NodeReaders::waitForNone, &readers, [] { return false; });

    std::ifstream(node).close();
    EXPECT_FALSE(endsWithin(500ms, forOne)) << "a look makes no reader";
    std::ifstream first(node);
    std::ifstream second(node);
    EXPECT_TRUE(endsWithin(20s, forOne));
    first.close();
    // Of two readers one is left, so closing the first is not enough.
    EXPECT_FALSE(endsWithin(100ms, forNone));
    second.close();
    EXPECT_TRUE(endsWithin(20s, forNone));
}

TEST(NodeReaders, IncludeAnotherProgramThatWasThereBefore) {
    const ScratchPc pc;
    pc.write("video0", "");
    const auto node = std::filesystem::canonical(pc.folder() / "video0");
    // A file this program had open before the readers are created is not a reader.
    const std::ifstream own(node);
    v4l2::NodeReaders alone(node);
    EXPECT_FALSE(endsWithin(500ms, std::bind_front(&v4l2::NodeReaders::waitForOne, &alone)));

    // The shell opens the node as descriptor 3 and then prints a line, so reading that line makes
    // sure it is open. "yes" inherits the descriptor and keeps it until pclose closes the pipe it
    // writes to.
    FILE* const application = ::popen(("exec 3<'" + node.string() + "'; echo; exec yes 2>&-").c_str(), "r");
    ASSERT_EQ(std::fgetc(application), '\n');
    std::ifstream uncounted(node);
    v4l2::NodeReaders readers(node);
    EXPECT_TRUE(endsWithin(20s, std::bind_front(&v4l2::NodeReaders::waitForOne, &readers)));
    // Its opening was not counted, so its closing must not be taken for the application's.
    uncounted.close();
    EXPECT_FALSE(
        endsWithin(100ms, std::bind_front(&v4l2::NodeReaders::waitForNone, &readers, [] { return false; })))
        << "the application still has it open";
    ::pclose(application);
    EXPECT_TRUE(
        endsWithin(20s, std::bind_front(&v4l2::NodeReaders::waitForNone, &readers, [] { return false; })));
}

}  // namespace
