/*
 * Opens the system's zlib by its bare name, calls a function from it and checks that failed opens
 * yield nothing and give a reason.
 */
#include "platform/system/shared_library.h"

#include <gmock/gmock.h>

using platform::SharedLibrary;

TEST(SharedLibraryTest, FindsFunctionsAndSaysWhyALibraryIsMissing) {
    const auto zlib = SharedLibrary::open("libz.so.1");
    ASSERT_TRUE(zlib);
    EXPECT_THAT(zlib->function<const char*()>("zlibVersion")(), testing::StartsWith("1."));
    // An unknown symbol is null and leaves the library usable.
    EXPECT_EQ(zlib->symbol("missing"), nullptr);

    std::string error;
    EXPECT_FALSE(SharedLibrary::open("./libz.so.1", &error)) << "a path is not searched for";
    EXPECT_THAT(error, testing::HasSubstr("libz.so.1"));
    EXPECT_FALSE(SharedLibrary::open(""));
}
