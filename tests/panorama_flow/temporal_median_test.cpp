/*
 * Holds a running median filter against a plain sorted window and checks which values it leaves
 * alone. A value goes in through a pointer and the answer is written over it, so feed returns the
 * cell after the update. The flags tell the filter which rows bring a new value.
 */
#include <algorithm>
#include <deque>
#include <random>

#include "panorama/flow/temporal_median_filter.h"

namespace {

using qorm::flow::TemporalMedianFilter;

float feed(TemporalMedianFilter& filter, float value, bool isNew = true) {
    filter.update(&value, 1, 1, 1, {isNew});
    return value;
}

TEST(TemporalMedian, EqualsTheLowerMedianOfASortedWindow) {
    constexpr std::size_t kWindow = 10;
    TemporalMedianFilter filter(1, 1, 0, 1, 12, kWindow);
    std::mt19937 random(1);
    std::deque<float> window;
    for (int frame = 0; frame < 5000; ++frame) {
        const auto bin = static_cast<float>(random() % 12);
        // Now and then come eight frames of which most have no value.
        if (frame % 50 < 8 && random() % 4 > 0) {
            EXPECT_EQ(feed(filter, bin + 0.5f, false), bin + 0.5f);
            // A frame without a value still ages the window: the oldest entry goes, and once fewer
            // than five are left they all go.
            window.erase(window.begin(), window.size() < kWindow / 2 ? window.end() : window.begin() + 1);
            continue;
        }
        if (window.size() == kWindow) window.pop_front();
        window.push_back(bin);
        std::deque<float> sorted = window;
        std::sort(sorted.begin(), sorted.end());
        ASSERT_EQ(feed(filter, bin + 0.5f), sorted[(sorted.size() - 1) / 2]) << "frame " << frame;
    }
}

TEST(TemporalMedian, LetsValuesOutsideItsBinsPass) {
    TemporalMedianFilter downwards(1, 1, 5, -10, 100, 10);
    for (const float outside : {5.15f, -5.05f, 1e30f})
        EXPECT_EQ(feed(downwards, outside), outside);
    EXPECT_TRUE(std::isnan(feed(downwards, NAN)));
    // Bins of a tenth run down from 5, so 2.75 lies 22.5 bins in and bin 22 answers with its edge,
    // 5 - 2.2 = 2.8.
    EXPECT_FLOAT_EQ(feed(downwards, 2.75f), 2.8f);
    EXPECT_FLOAT_EQ(feed(downwards, 5.05f), 5) << "less than a bin beyond the bound counts as the first bin";
}

TEST(TemporalMedian, KeepsCellsApart) {
    TemporalMedianFilter filter(2, 2, 0, 1, 10, 3);
    std::vector<float> values{1, 2, 3, 4};
    filter.update(values.data(), 2, 2, 2, {true, true});
    values = {9, 0, 9, 9};
    // The flags go by row. The first row's windows hold {1, 9} and {2, 0}, with lower medians 1
    // and 0; the second row passes unfiltered.
    filter.update(values.data(), 2, 2, 2, {true, false});
    EXPECT_THAT(values, testing::ElementsAre(1, 0, 9, 9));
}

}  // namespace
