/*
 * Asks the filter about its formats and properties without running it, so no simulated camera is
 * needed. The tests go through the pin and IAMStreamConfig of one Application, and modeOf()
 * reduces a media type to a tuple for comparison. The fixture is built anew for each test, so a
 * format set in one doesn't reach the next.
 */
#include <gtest/gtest.h>

#include "source_filter/application.h"
#include "support/scratch_pc.h"
#include "support/virtual_camera.h"

using namespace platform::filter;
using namespace hresult;

namespace {

class Formats : public testing::Test {
protected:
    // A type without a video header gives the values of a default header, so a comparison fails
    // instead of throwing.
    static std::tuple<int, int, std::int64_t> modeOf(const MediaType& type) {
        const VideoInfoHeader header = type.videoInfo().value_or(VideoInfoHeader{});
        return {header.bitmap.biWidth, header.bitmap.biHeight, header.AvgTimePerFrame};
    }

    ScratchPc pc_;
    InstalledVirtualCamera installed_;
    // Made after the installation, because its constructor creates the filter that was installed.
    Application application_;
};

TEST_F(Formats, ThePinListsItsCurrentTypeAndThenTheTable) {
    IPin& pin = application_.pin();
    EXPECT_STREQ(pin.Name(), "Korvel Virtual Camera");
    MediaType type;
    ASSERT_EQ(pin.GetMediaType(0, &type), kOk);
    // Index 0 is the current type, at first 25 frames a second; 43 is the last index, at 24.
    EXPECT_EQ(modeOf(type), std::tuple(3840, 2160, 400000));
    ASSERT_EQ(pin.GetMediaType(43, &type), kOk);
    EXPECT_EQ(modeOf(type), std::tuple(360, 640, 416666));
    EXPECT_TRUE(type.fixedSizeSamples);
    EXPECT_EQ(type.sampleSize, 360 * 640 * 2);
    EXPECT_EQ(type.videoInfo()->bitmap.biCompression, 0x32595559);
    // Running past the end and a negative index give different results, so a caller that counts
    // upwards can tell the end from a mistake.
    EXPECT_EQ(pin.GetMediaType(44, &type), kNoMoreItems);
    EXPECT_EQ(pin.GetMediaType(-1, &type), kInvalidArgument);
    EXPECT_EQ(pin.GetMediaType(1, nullptr), kPointer);

    const MediaType chosen = application_.type(640, 480);
    ASSERT_EQ(application_.formats()->SetFormat(&chosen), kOk);
    ASSERT_EQ(pin.GetMediaType(0, &type), kOk);
    EXPECT_EQ(modeOf(type), std::tuple(640, 480, 333333));
}

TEST_F(Formats, CapabilitiesTellEveryMode) {
    const auto formats = application_.formats();
    int count = 0;
    int size = 0;
    ASSERT_EQ(formats->GetNumberOfCapabilities(&count, &size), kOk);
    EXPECT_EQ(std::pair(count, size), std::pair(44, 128));
    MediaType type;
    VideoStreamConfigCaps capabilities;
    ASSERT_EQ(formats->GetStreamCaps(0, &type, &capabilities), kOk);
    // Unlike index 0 of the pin, this is an entry of the table: 30 frames a second, though the
    // current type has 25.
    EXPECT_EQ(modeOf(type), std::tuple(3840, 2160, 333333));
    EXPECT_FALSE(type.fixedSizeSamples);
    // 3840 * 2160 * 16 bits * 30 is 3981312000, more than a signed 32-bit number holds, so the
    // largest one stands here.
    EXPECT_EQ(capabilities.MaxBitsPerSecond, 2147483647);
    ASSERT_EQ(formats->GetStreamCaps(11, &type, &capabilities), kOk);
    // The minimum is reckoned at 24 frames a second: 353894400 bits.
    EXPECT_EQ(capabilities.MinBitsPerSecond, 1280 * 720 * 16 * 24);
    EXPECT_EQ(formats->GetStreamCaps(44, &type, &capabilities), kInvalidArgument);
    EXPECT_EQ(formats->GetStreamCaps(0, nullptr, &capabilities), kPointer);
    EXPECT_EQ(formats->GetNumberOfCapabilities(&count, nullptr), kPointer);
    EXPECT_EQ(formats->GetFormat(nullptr), kPointer);
}

TEST_F(Formats, WrongOnesAreRefused) {
    const MediaType good = application_.type(640, 480);
    // Six copies of an accepted type, each spoilt in one way, so that a refusal can have no other
    // cause.
    std::vector<MediaType> wrong(6, good);
    wrong[0] = application_.type(800, 600);
    wrong[1].subtype = kMediaTypeVideo;
    wrong[2].major = kSubtypeYuy2;
    wrong[3].formatType = {};
    // One byte short, and then empty: the header must not be read from a block that is too small
    // for it.
    wrong[4].format.pop_back();
    wrong[5].format = {};
    for (const MediaType& type : wrong) {
        // The same type gets different errors from the two calls. The pointer difference prints
        // its index.
        EXPECT_EQ(application_.pin().CheckMediaType(&type), kInvalidArgument) << &type - wrong.data();
        EXPECT_EQ(application_.formats()->SetFormat(&type), kFail) << &type - wrong.data();
    }
    EXPECT_EQ(application_.formats()->SetFormat(nullptr), kInvalidMediaType);

    ASSERT_EQ(application_.graph().filter()->Pause(), kOk);
    // This type is a valid one, so the refusal is due to the paused filter.
    EXPECT_EQ(application_.formats()->SetFormat(&good), kFail);
    MediaType kept;
    application_.formats()->GetFormat(&kept);
    // None of the refused calls has changed the format that the filter began with.
    EXPECT_EQ(modeOf(kept), std::tuple(3840, 2160, 400000));
}

TEST_F(Formats, ThePinIsKnownForACameras) {
    ASSERT_TRUE(application_.graph().filter().as<IKsPropertySet>());
    const auto properties = application_.graph().pin().as<IKsPropertySet>();
    platform::Guid category{};
    const auto buffer = std::as_writable_bytes(std::span(category));
    std::uint32_t size = 0;
    // A Guid needs 16 bytes. The call with 15 fails, but still tells the size that is needed.
    EXPECT_EQ(properties->Get(kPinProperties, 0, std::span(buffer).first(15), &size), kUnexpected);
    EXPECT_EQ(size, 16);
    EXPECT_EQ(properties->Get(kPinProperties, 0, {}, nullptr), kPointer);
    EXPECT_EQ(properties->Get(kPinProperties, 1, buffer, &size), kPropertyIdUnsupported);
    EXPECT_EQ(properties->Get(kMediaTypeVideo, 0, buffer, &size), kPropertySetUnsupported);
    EXPECT_EQ(properties->Set(kPinProperties, 0, buffer), kNotImplemented);
    // The size may be left out when there is a buffer; above, with neither, the call fails.
    EXPECT_EQ(properties->Get(kPinProperties, 0, buffer, nullptr), kOk);
    EXPECT_EQ(category, kPinCategoryCapture);
}

}  // namespace
