/*
 * Checks the texts made from status codes, pixel formats and Vulkan values, above all what comes
 * out for values that have no name.
 */
#include "image/status.h"

#include "image/pixel_format.h"
#include "image/vulkan/vulkan_utils.h"

using namespace qorm;

TEST(StatusTest, PrintsCodeNameAndMessage) {
    EXPECT_FALSE(Status().ok());
    EXPECT_EQ(Status().ToString(), "-1:unknown ");
    EXPECT_EQ(success().ToString(), "0:ok ");
    // This code has no name of its own, and the third argument isn't printed.
    EXPECT_EQ(Status(-7, "why", "other").ToString(), "-7:unknown why");
    EXPECT_EQ((std::ostringstream() << Status(-3, "why")).str(), "-3:unspport why");
}

TEST(StatusTest, ValuesOutsideTheTablesHaveNamesToo) {
    EXPECT_EQ(PixelFormatName(ePixelFormat{7}), "YV12");
    for (const int value : {-1, 0, 11})
        EXPECT_EQ(PixelFormatName(ePixelFormat{value}), "UNKNOWN");

    EXPECT_EQ(vulkan_utils::ResultName(VK_ERROR_FORMAT_NOT_SUPPORTED), "ERROR_FORMAT_NOT_SUPPORTED");
    EXPECT_EQ(vulkan_utils::ResultName(VK_SUCCESS), "UNKNOWN_ERROR");
    EXPECT_EQ(vulkan_utils::DeviceTypeName(VK_PHYSICAL_DEVICE_TYPE_CPU), "UNKNOWN_DEVICE_TYPE");

    // Neighbours such as 8 and 9, 50 and 51 or 121 and 122 lie on both sides of a change, which
    // catches a range that is off by one.
    const std::pair<int, unsigned> bytesOfFormats[] = {{8, 0},  {9, 1},   {22, 2},   {36, 3},
                                                       {50, 4}, {51, 0},  {72, 0},   {91, 0},
                                                       {97, 8}, {100, 4}, {121, 32}, {122, 0}};
    for (const auto& [format, bytes] : bytesOfFormats)
        EXPECT_EQ(vulkan_utils::FormatBytes(static_cast<VkFormat>(format)), bytes) << format;
}
