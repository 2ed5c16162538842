/*
 * Checks how a camera's video mode is read from its answer and written into a request. For
 * reading, `replyText` builds a full answer of 62 bytes and `decode` passes on only its first
 * part, as a camera with a shorter control would. For writing, the encoded bytes are compared as
 * hexadecimal text. In both directions the meaning of some bytes depends on the product and the
 * mode, which is what the tables vary.
 */
#include "uvc/video_mode.h"

#include <gmock/gmock.h>

#include "scripted_camera.h"

namespace {

using testing::Each;
using testing::ElementsAre;
using testing::SizeIs;
using uvc::VideoModeAuxiliaryData;

constexpr std::uint16_t kFirst = 0x4C01, kHost = 0x4C05, kGimbal = 0x4C04, kOther = 0x00C2;

std::string zeros(std::size_t bytes) {
    return std::string(2 * bytes, '0');
}

/// What a camera of 62 bytes answers: each field has a value of its own.
std::string replyText(const std::string& mode) {
    // The numbers are little-endian. After mode, status and 36 bytes of data, yaw stands at byte
    // 38, pitch at 42, roll at 46, zoom at 50 and hostpitch at 52, where 3efe is 0xFE3E, or -450.
    // The 01000040 at byte 56 sets bits 0 and 30.
    return mode + "02" + std::string(72, 'b') + "0a000100" + "0b000000" + "0c000000" + "9600" + "3efe" +
           "2b4a" + "01000040" + "0200";
}

struct Read {
    std::int32_t mode = 0;
    VideoModeAuxiliaryData aux;
};

Read decode(const std::string& text, std::size_t length, std::uint16_t product) {
    uvc::Reply reply;
    // The temporary vector lives until the end of this statement, long enough for the copy.
    // `length` may not exceed the 62 bytes of the text.
    std::ranges::copy_n(ScriptedCamera::bytes(text).begin(), length, reply.bytes().begin());
    reply.controlLength = length;
    Read read;
    uvc::decodeVideoMode(reply, product, read.mode, read.aux);
    return read;
}

TEST(VideoMode, ReplyFillsWhatItsLengthHolds) {
    for (const std::size_t length : {46, 52, 55, 57, 62}) {
        const auto [mode, aux] = decode(replyText("04"), length, kGimbal);
        EXPECT_EQ(mode, 4);
        EXPECT_EQ(aux.status, 2);
        // The shortest answer has no position, and all that follows the first two bytes is data:
        // 46 - 2 = 44.
        EXPECT_THAT(aux.whiteboard_extend_data, SizeIs(length == 46 ? 44 : 36));

        const bool position = length >= 52;
        EXPECT_EQ(aux.yaw, position ? 0x1000A : 3610) << length;
        EXPECT_EQ(aux.pitch, position ? 11 : 3610);
        EXPECT_EQ(aux.roll, position ? 12 : 3610);
        EXPECT_EQ(aux.zoom, position ? 150 : 0);
        // With 52 bytes the answer ends just before this field, and 0 is expected. With 46 the
        // -450 can't come from the answer, whose bytes 3e fe aren't copied.
        EXPECT_EQ(aux.hostpitch, length == 52 ? 0 : -450);

        const bool status = length >= 55;
        EXPECT_EQ(aux.privacy, status);
        EXPECT_EQ(aux.default_track_mode, status ? 1 : 0);
        EXPECT_EQ(aux.camera_clicked, status ? 2 : 0);
        EXPECT_EQ(aux.event_data_pending, status);
        EXPECT_EQ(aux.connect_flag, length >= 57 ? 1 : 0);
        EXPECT_EQ(aux.ptz_check_result, length >= 57 ? 1 : 0);
        EXPECT_EQ(aux.track_area_exception, length >= 57);

        EXPECT_EQ(aux.value_mask[0], length >= 57);
        // Bit 30 sits in byte 59, so it takes the full length, while bit 0 in byte 56 is there
        // from 57 on.
        EXPECT_EQ(aux.value_mask[30], length >= 62);
        EXPECT_EQ(aux.audio_device_valid, length < 62);
        EXPECT_EQ(aux.uac_streaming, length >= 62);
    }
    // Only the mode differs from the first case above: in mode 6 the same bytes aren't taken as
    // whiteboard data.
    EXPECT_THAT(decode(replyText("06"), 46, kGimbal).aux.whiteboard_extend_data, SizeIs(0));
}

TEST(VideoMode, PlaceOfThePositionDependsOnTheProduct) {
    EXPECT_EQ(decode(replyText("00"), 62, kFirst).aux.yaw, 0x1000A);
    // The same four bytes 0a000100 are one number for yaw, 0x1000A, but two of 16 bits here: 10
    // and 1.
    const auto host = decode(replyText("00"), 62, kHost).aux;
    EXPECT_EQ(host.yaw, 3610);
    EXPECT_EQ(host.host_x, 10);
    EXPECT_EQ(host.host_y, 1);
    const auto other = decode(replyText("00"), 62, kOther).aux;
    EXPECT_EQ(other.yaw, 3610);
    EXPECT_EQ(other.host_x, 65535);
    EXPECT_EQ(other.pitch, 11);
}

TEST(VideoMode, RequestsCarryWhatTheModeNeeds) {
    VideoModeAuxiliaryData plain;
    plain.yaw = 1;
    plain.host_x = 2;
    plain.host_y = 3;
    plain.pitch = 4;
    plain.roll = 5;
    plain.zoom = 6;
    plain.hostpitch = 7;
    auto board = plain;
    board.whiteboard_extend_data.assign(36, 0xBB);
    auto smart = plain;
    smart.smart_whiteboard_corners = {1, 2, 3, 4, 5, 6, 7, 8};
    smart.default_track_mode = 1;
    auto seven = plain;
    // One corner value short of the eight needed, so zeros are expected in their place.
    seven.smart_whiteboard_corners.assign(7, 9);

    const std::string data(72, 'b');
    const std::string corners = "0100000002000000030000000400000005000000060000000700000008000000";
    const std::string pitchRollZoom = "04000000050000000600";
    struct Case {
        std::int32_t mode;
        const VideoModeAuxiliaryData& aux;
        std::uint16_t product;
        std::string expected;
    };
    // Bytes 38 to 41 hold yaw, 01000000, or for kHost the pair host_x and host_y, 02000300. Mode 4
    // without whiteboard data sends 3610 there, 1a0e0000, and zeros for the rest of the position.
    // Eight corners take 32 bytes, so four zero bytes fill up the 36.
    for (const auto& [mode, aux, product, expected] : std::initializer_list<Case>{
             {4, plain, kGimbal, "0400" + zeros(36) + "1a0e0000" + zeros(12) + "0000"},
             {4, board, kGimbal, "0400" + data + "01000000" + pitchRollZoom + "0000" + "0000"},
             {4, board, kHost, "0400" + data + "02000300" + pitchRollZoom + "0000" + "0000"},
             {4, board, kFirst, "0400" + data + "01000000" + pitchRollZoom + "0700" + "0000"},
             {8, smart, kGimbal, "0800" + corners + zeros(4) + "01000000" + pitchRollZoom + "0700" + "0200"},
             {10, smart, kFirst, "0a00" + corners + zeros(4) + "00000000" + pitchRollZoom + "0700" + "0200"},
             {8, seven, kGimbal, "0800" + zeros(36) + "01000000" + pitchRollZoom + "0700" + "0000"},
             {0, plain, kHost, "0000" + zeros(36) + "02000300" + pitchRollZoom + "0700" + "0000"},
             {0, plain, kFirst, "0000" + zeros(36) + "00000000" + pitchRollZoom + "0700" + "0000"},
             {6, board, kFirst, "0600" + zeros(36) + "01000000" + pitchRollZoom + "0700" + "0000"},
         }) {
        const auto payload = uvc::encodeVideoMode(mode, aux, product);
        EXPECT_EQ(ScriptedCamera::hex(payload.bytes().first(56)), expected) << mode << " " << product;
        // The text covers 56 bytes; whatever the payload has beyond them must stay zero.
        EXPECT_THAT(payload.bytes().subspan(56), Each(std::byte{}));
    }
}

}  // namespace
