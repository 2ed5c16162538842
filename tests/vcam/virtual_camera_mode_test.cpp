#include "vcam/virtual_camera_mode.h"

#include <cmath>

#include <gtest/gtest.h>

using namespace korva::vcam;

TEST(VirtualCameraMode, IsFoundBySizeAndNearestRate) {
    const struct {
        int width, height;
        float rate;
        int index;
    } cases[] = {
        {3840, 2160, 30, 0},
        {1920, 1080, 30, 3},
        {1920, 1080, 24, 4},  // 25 is near enough and
                              // comes first.
        {1920, 1080, 23.976f, 5},
        {1920, 1080, 22.9f, -1},
        {1920, 1080, 29.97f, 3},
        {640, 480, 24, 31},
        {640, 480, 23, -1},
        {1080, 1920, 30, 21},
        {1088, 1920, 30, 18},
        {1920, 1088, 30, -1},
        {360, 640, 23.5f, 43},
        {1280, 720, NAN, -1},
        {0, 0, 0, -1},
    };
    for (const auto& one : cases) {
        EXPECT_EQ(FindVirtualCameraModeIndex(one.width, one.height, one.rate), one.index)
            << one.width << "x" << one.height << " at " << one.rate;
    }
}

TEST(VirtualCameraMode, HasItsPlaceInTheTable) {
    int width = 1;
    int height = 2;
    float rate = 3;
    EXPECT_FALSE(GetVirtualCameraModeByIndex(44, width, height, rate));
    EXPECT_FALSE(GetVirtualCameraModeByIndex(-1, width, height, rate));
    EXPECT_EQ(width + height + rate, 6);  // Untouched.
    ASSERT_TRUE(GetVirtualCameraModeByIndex(43, width, height, rate));
    EXPECT_EQ(width, 360);
    EXPECT_EQ(height, 640);
    EXPECT_EQ(rate, 24);
    EXPECT_EQ(GetVirtualCameraModes().size(), 44u);
    EXPECT_EQ(GetVirtualCameraModes()[0].fourcc, 0x32595559u);
}
