/*
 * Checks mutexes and shared memory that processes find by name: who gets them, how long they live
 * and what is left when a holder is killed. A second process holds an object while the test opens
 * the same name, then it is killed so that the test sees what its end changes. An object lasts as
 * long as somebody has it; the next one to create it starts afresh.
 */
#include <thread>

#include <gtest/gtest.h>

#include "platform/system/named_mutex.h"
#include "platform/system/shared_memory.h"
#include "support/full_disk.h"
#include "support/other_process.h"
#include "support/scratch_pc.h"

using namespace std::chrono_literals;
using platform::MutexLock;
using platform::NamedMutex;
using platform::SharedMemory;

namespace {

class NamedObjectsTest : public testing::Test {
protected:
    ScratchPc pc_;
    const std::string name_ = "Global\\virtual_camera_mutex";
};

TEST_F(NamedObjectsTest, NextOwnerGetsTheMutexOfAKilledProcess) {
    // Declared outside the lambda so that the other process keeps the mutex after the lambda has
    // returned, until it is killed.
    std::optional<NamedMutex> held;
    OtherProcess owner([&] {
        held = NamedMutex::createLocked(name_);
        return held && !held->existedAlready();
    });
    ASSERT_TRUE(owner.succeeded());
    {
        auto mutex = NamedMutex::open(name_);
        ASSERT_TRUE(mutex);
        EXPECT_EQ(mutex->lock(10ms), MutexLock::TimedOut);
        owner.kill();
        // The lock is gained, but the result tells that its last owner never unlocked it. After a
        // proper unlock the next lock is plain Acquired.
        EXPECT_EQ(mutex->lock(), MutexLock::AcquiredAbandoned);
        mutex->unlock();
        EXPECT_EQ(mutex->lock(0ms), MutexLock::Acquired);
        EXPECT_EQ(mutex->lock(0ms), MutexLock::Failed) << "locked twice";
    }
    EXPECT_FALSE(NamedMutex::open(name_)) << "nobody holds it any more";
    EXPECT_FALSE(NamedMutex::create(name_)->existedAlready());
}

TEST_F(NamedObjectsTest, MutexKeepsThreadsApart) {
    auto mutex = NamedMutex::create(name_);
    ASSERT_TRUE(mutex);
    int sum = 0;
    const auto add = [&] {
        for (int i = 0; i < 1000; ++i) {
            ASSERT_EQ(mutex->lock(), MutexLock::Acquired);
            // A plain int: only the mutex keeps the two threads from losing steps on the way to 2
            // * 1000.
            ++sum;
            mutex->unlock();
        }
    };
    {
        const std::jthread one(add);
        const std::jthread two(add);
    }
    EXPECT_EQ(sum, 2000);
}

TEST_F(NamedObjectsTest, MemoryLivesUntilItsLastUserHasGone) {
    constexpr std::size_t kSize = 0xFF0003;
    EXPECT_FALSE(SharedMemory::open("KorvelVCam", kSize));
    auto service = SharedMemory::createOrOpen("KorvelVCam", kSize);
    ASSERT_TRUE(service);
    // New memory is zero. The last byte is used throughout, as it is there only if the whole size
    // is.
    EXPECT_EQ(service->bytes().back(), std::byte{0});
    service->bytes().back() = std::byte{7};

    std::optional<SharedMemory> seen;
    OtherProcess reader([&] {
        seen = SharedMemory::open("KorvelVCam", kSize);
        return seen && seen->bytes().back() == std::byte{7};
    });
    ASSERT_TRUE(reader.succeeded());

    // The reader still has the block, so creating it again must find the old one with its 7. Once
    // the reader is killed too, the 7 is gone.
    service.reset();
    service = SharedMemory::createOrOpen("KorvelVCam", kSize);
    EXPECT_EQ(service->bytes().back(), std::byte{7}) << "the reader has kept it";
    EXPECT_FALSE(SharedMemory::createOrOpen("KorvelVCam", kSize + 1)) << "larger than it is";

    service.reset();
    reader.kill();
    EXPECT_FALSE(SharedMemory::open("KorvelVCam", kSize));
    EXPECT_EQ(SharedMemory::createOrOpen("KorvelVCam", kSize)->bytes().back(), std::byte{0});
}

TEST_F(NamedObjectsTest, PicturesOfAUsersOwnPcStayOffTheDisk) {
    const std::filesystem::path inMemory = pc_.folder() / "run";
    std::filesystem::create_directory(inMemory);
    unsetenv("SIMULATED_PC");
    setenv("XDG_RUNTIME_DIR", inMemory.c_str(), 1);
    const auto block = SharedMemory::createOrOpen(name_, 100);
    EXPECT_TRUE(block);
    EXPECT_FALSE(std::filesystem::is_empty(inMemory));
    // The block is still open here, so its file must be in the runtime folder and none below the
    // home.
    EXPECT_FALSE(std::filesystem::exists(pc_.home() / ".local"));
}

TEST_F(NamedObjectsTest, FullDiskIsToldAndLeavesNothing) {
    {
        const FullDisk disk(4096);
        EXPECT_FALSE(SharedMemory::createOrOpen("KorvelVCam", 0xFF0003));
    }
    // Even one byte can't be opened, so the failed attempt has left no block that is too small
    // under the name.
    EXPECT_FALSE(SharedMemory::open("KorvelVCam", 1));
    EXPECT_TRUE(SharedMemory::createOrOpen("KorvelVCam", 0xFF0003));
}

}  // namespace
