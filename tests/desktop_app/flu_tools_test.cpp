/*
 * Checks the mean colour of an image and the text conversions, whose non-ASCII input would expose
 * a wrong encoding.
 */
#include "desktop/shell/window/flu_tools.h"

#include <gtest/gtest.h>

TEST(FluTools, MainColourIsTheMeanOfAGridOfPixels) {
    QImage image(21, 20, QImage::Format_RGB32);
    image.fill(Qt::blue);
    image.setPixelColor(0, 0, QColor(10, 200, 0));
    image.setPixelColor(20, 0, QColor(21, 100, 0));
    // Only the two corners are sampled: 15.5 becomes 15. Doubling gives 31, and 300 stops at 255.
    EXPECT_EQ(FluTools::imageMainColor(image), QColor(15, 150, 0));
    EXPECT_EQ(FluTools::imageMainColor(image, 2), QColor(31, 255, 0));
    EXPECT_EQ(FluTools::imageMainColor({}), QColor(Qt::black));
}

TEST(FluTools, TextsAreTakenAsUtf8) {
    EXPECT_EQ(FluTools::md5("é"), "66ddcd97cfdeabb2f6fb8a999b4bc76f");
    EXPECT_EQ(FluTools::toBase64("é"), "w6k=");
    EXPECT_EQ(FluTools::fromBase64("w6k="), "é");
}
