#include "platform/system/heap.h"

#include <cstddef>
#include <vector>

#include <gtest/gtest.h>
#include <sys/resource.h>

namespace {

long pageFaults() {
    rusage usage{};
    getrusage(RUSAGE_SELF, &usage);
    return usage.ru_minflt;
}

/// As a stream does: some pictures are on their way at the same time, then all are freed.
void sendPictures() {
    const std::vector<std::byte> picture(std::size_t{1920} * 1080 * 2);
    const std::vector<std::vector<std::byte>> pictures(4, picture);
}

}  // namespace

TEST(Heap, KeepsThePagesOfFreedPicturesForTheNext) {
#if defined(__SANITIZE_ADDRESS__) || defined(__SANITIZE_THREAD__)
    GTEST_SKIP() << "sanitizers have a heap of their own";
#endif
    platform::useOneHeap();
    sendPictures();
    const long before = pageFaults();
    for (int i = 0; i < 10; ++i)
        sendPictures();
    EXPECT_LT(pageFaults() - before, 1000);  // Each picture alone has as many pages.
}
