// What goes over the wire, against bytes that are written down here and come from no table of the library's.
#include <gmock/gmock.h>

#include "scripted_camera.h"
#include "uvc/camera_list.h"
#include "uvc/gimbal_packet.h"
#include "uvc/uvc_camera.h"
#include "uvc/uvc_camera_extend.h"

namespace {

using testing::ElementsAre;
using testing::ElementsAreArray;
using testing::IsEmpty;
using uvc::UVCCameraExtendZeruzezera;

constexpr std::uint16_t kFirst = 0x4C01, kHost2 = 0x4C03, kGimbal2 = 0x4C04, kHost3 = 0x4C05,
                        kGimbal3 = 0x4C06;

// A byte takes two hex digits, so zeros(2) is "0000".
std::string zeros(std::size_t bytes) {
    return std::string(2 * bytes, '0');
}

// Text comes first and zero bytes fill the rest of the field: asHex("Desk", 64) is 4 bytes of
// letters and 60 of zeros. The text must not be longer than the field, or the unsigned subtraction
// wraps round to a huge count.
std::string asHex(std::string_view text, std::size_t field) {
    return ScriptedCamera::hex(std::as_bytes(std::span(text))) + zeros(field - text.size());
}

/// The reply with the device information of a camera that runs this firmware.
std::string deviceInfo(std::string_view firmware) {
    // The firmware text begins behind 32 + 1 + 64 = 97 bytes, and 97 + 64 + 94 makes a reply of
    // 255 bytes.
    return zeros(97) + asHex(firmware, 64) + zeros(94);
}

class CommandBytes : public testing::Test {
protected:
    // The scripted camera and the list of inputs are globals that all tests here share, so they
    // are reset for each test. The path "path" must be the same as in info(), as that is how a
    // handle finds its camera.
    CommandBytes() {
        camera = {};
        inputs = {{.friendlyName = "Camera", .displayName = "path", .reference = ""}};
    }
    static uvc::UVCCameraInfo info(std::uint16_t product) { return {"Camera", "path", 0, 0x2E1A, product}; }

    UVCCameraExtendZeruzezera extend_{info(kGimbal3)};
    uvc::UVCCameraZeruzezera standard_{info(kGimbal3)};
};

TEST_F(CommandBytes, Writes) {
    struct Case {
        std::string expected;
        std::function<bool(UVCCameraExtendZeruzezera&)> command;
    };
    // The fields take 8 + 4 + 2 + 1 = 15 bytes on the wire. The control in the case below has 90
    // bytes, room for six areas, so 75 zero bytes follow the single area.
    const uvc::UVCForbiddenArea area{{1, 2, 3, 4, 5, 6, 7, 8}, {9, 10, 11, 12}, {13, 14}, 15};
    // The limits travel as 16-bit numbers with the low byte first: -1500 is 0xFA24 and becomes
    // 24fa, 300 is 0x012C and becomes 2c01. The two flags before them and the 7 at the end take a
    // byte each.
    const uvc::UVCTrackAreaInfo limits{true, false, -1500, 1500, 300, -900, -1, 1, 2, 3, 7};
    const std::vector<Case> cases = {
        {"A22 ff0a0001",
         [](auto& c) {
             // Within each pair the second value goes first: {10, 255} becomes ff0a and {1, 0}
             // becomes 0001.
             return c.SetPanTiltSpeed({10, 255}, {1, 0});
         }},
        {"A26 10270000f0d8ffff", [](auto& c) { return c.SetPanTiltAbsolute(10000, -10000); }},
        {"A24 ff7fff7f", [](auto& c) { return c.SetPtzBias(32767, 32767); }},
        {"A21 0000003f0000803e0000000000000000",
         [](auto& c) {
             // The coordinates are sent as 4-byte floats with the low byte first, so 0.5 is
             // 0000003f and 0.25 is 0000803e.
             return c.SelectTrackObject({0.5F, 0.25F, 0, 0});
         }},
        {"A9 9600", [](auto& c) { return c.SetExposureCompensation(1.5F); }},
        {"A9 ceff", [](auto& c) { return c.SetExposureCompensation(-0.5F); }},
        {"A25 9001", [](auto& c) { return c.SetIso(400); }},
        {"A30 02", [](auto& c) { return c.SetAutoExposure(true); }},
        {"A14 81", [](auto& c) { return c.ResetCameraParams(); }},
        {"A10 02", [](auto& c) { return c.ExitPhotoMode(); }},
        {"A17 03", [](auto& c) { return c.SwitchToSimpleClassMode(); }},
        {"A17 04", [](auto& c) { return c.SwitchToReadOnlyStorageMode(); }},
        {"A12 4142430000", [](auto& c) { return c.SetSerialNumber("ABC"); }},
        {"A4 a5d030003b5b", [](auto& c) { return c.ResetGimbalA4(); }},
        {"B3 01feff0300147f4000",
         [](auto& c) {
             // The numbers differ in width: -2 and 3 take two bytes each, feff and 0300, while 20,
             // 127 and 64 take one.
             return c.SetClientTrackBox({1, -2, 3, 20, 127, 64, 0});
         }},
        {"B7 0807060504030201", [](auto& c) { return c.SetTimestamp(0x0102030405060708); }},
        {"B15 01", [](auto& c) { return c.SetPrivacyMode(1); }},
        {"B19 c800ff7f00801414",
         [](auto& c) {
             // 0x8000 is sent as 0080 without being clamped; the two values of 20 shrink to one
             // byte each.
             return c.SetHostPtz({200, 0x7FFF, 0x8000, 20, 20});
         }},
        {"B21 0102030405060708090a0b0c0d0e0f" + zeros(75),
         [&](auto& c) { return c.SetTrackForbiddenAreas({area}); }},
        {"B5 0301" + std::string(252, '6') + "0000",
         [](auto& c) { return c.SetImageTemplate(3, std::string(200, 'f')); }},
        {"C27 ff", [](auto& c) { return c.SetCurrentPresetId(-1); }},
        {"C31 010024fadc052c017cfcffff01000200030007", [&](auto& c) { return c.SetTrackAreaInfo(limits); }},
    };
    // Each text is the control, a blank and the bytes in hex. A name that is too long is cut: of
    // the 200 letters for B5, 126 arrive, followed by two zero bytes.
    for (const auto& [expected, command] : cases) {
        const auto blank = expected.find(' ');
        camera = {};
        // The control is given just the length of the expected bytes, since writes are filled up
        // to the control's length. For "A9 9600" that is (7 - 2 - 1) / 2 = 2 bytes.
        camera.lengths[expected.substr(0, blank)] = (expected.size() - blank - 1) / 2;
        EXPECT_TRUE(command(extend_)) << expected;
        EXPECT_THAT(camera.writes, ElementsAre(expected));
    }
}

TEST_F(CommandBytes, ReadChangeWriteKeepsTheOtherBits) {
    // The two bytes are a number with the low byte first, 0x0001. Switching on the highest bit
    // makes it 0x8001, sent as 0180, and bit 0 survives.
    camera.replies["A27"] = {"0100"};
    EXPECT_TRUE(extend_.SetExtendFuncStatus(uvc::ExtendFunc::HostVolume, true));
    // Gesture 1 is bit 1, so ff becomes fd.
    camera.replies["A5"] = {"ff"};
    EXPECT_TRUE(extend_.SetGestureEnabled(1, false));
    // Byte 2 begins the bits of the stored templates: 0x21 means templates 0 and 5, and removing 5
    // leaves 0x01. The last byte, aa, isn't kept on removal but becomes 0. Writes don't change the
    // scripted reply, so the next call starts from 0x21 again and replaces the second and the last
    // byte.
    camera.replies["B4"] = {"07022100000000000000aa"};
    EXPECT_TRUE(extend_.RemoveImageTemplate(5));
    EXPECT_TRUE(extend_.SetImageTemplateInfo(4, 2));
    EXPECT_THAT(camera.writes,
                ElementsAre("A27 0180", "A5 fd", "B4 0702010000000000000000", "B4 0704210000000000000002"));

    // Each value is the first beyond its limit: bit 16 of 16, bit 8 of 8, template 64 of 64, a
    // text of 256 bytes where 255 fit, and 18 areas where 17 × 15 = 255 bytes are full. All are
    // refused before anything is sent.
    camera.writes.clear();
    EXPECT_FALSE(extend_.SetExtendFuncStatus(static_cast<uvc::ExtendFunc>(16), true));
    EXPECT_FALSE(extend_.SetGestureEnabled(8, true));
    EXPECT_FALSE(extend_.RemoveImageTemplate(64));
    EXPECT_FALSE(extend_.SetParamByte(255, 1));
    EXPECT_FALSE(extend_.SetSerialNumber(std::string(256, 'x')));
    EXPECT_FALSE(extend_.SetTrackForbiddenAreas(std::vector<uvc::UVCForbiddenArea>(18)));
    EXPECT_THAT(camera.writes, IsEmpty());
}

TEST_F(CommandBytes, ExposureStepsDependOnTheFirmware) {
    struct Case {
        std::uint16_t product;
        std::string firmware, sent, reply;
        float read;
    };
    for (const auto& [product, firmware, sent, reply, read] : {
             Case{kHost3, "", "A9 ceff", "9600", 1.5F},
             Case{kHost2, "v0.2.19.4_build1", "A9 fb00", "0f00", 1.5F},
             Case{kHost2, "v0.2.19.4_build2", "A9 ceff", "9600", 1.5F},
         }) {
        camera = {};
        camera.replies["A3"] = {deviceInfo(firmware)};
        camera.replies["A9"] = {reply};
        // Product and firmware decide the unit, so each case gets a handle of its own instead of
        // the fixture's.
        UVCCameraExtendZeruzezera extend(info(product));
        EXPECT_TRUE(extend.SetExposureCompensation(-0.5F));
        EXPECT_THAT(camera.writes, ElementsAre(sent));
        float ev = 0;
        EXPECT_TRUE(extend.GetExposureCompensation(ev));
        EXPECT_EQ(ev, read);
    }
}

TEST_F(CommandBytes, FirmwareVersionsCompareByNumber) {
    const auto isAbove = [&](std::string_view firmware, const std::string& threshold) {
        // The reply is put in place before the handle exists, and a new handle for each question
        // can't hold the version of an earlier one.
        camera.replies["A3"] = {deviceInfo(firmware)};
        return UVCCameraExtendZeruzezera(info(kHost2)).IsFirmwareVersionAbove(threshold);
    };
    EXPECT_TRUE(isAbove("v2.5.8.8_build1", "v2.5.8.8_build0"));
    // An equal version isn't above the threshold.
    EXPECT_FALSE(isAbove("v2.5.8.8_build1", "v2.5.8.8_build1"));
    EXPECT_FALSE(isAbove("v2.5.8.8_build1", "v2.5.8.9_build0"));
    // As text "10" would sort before "9"; compared as numbers 10 is the greater.
    EXPECT_TRUE(isAbove("v2.5.10.0_build0", "v2.5.9.9_build9"));
    EXPECT_TRUE(isAbove("v3.0.0.0", "v2.9.9.9_build9"));
    // A version without a build part is still compared by its four numbers, but it isn't above the
    // same version with build 0. An empty version isn't above any threshold tried here.
    EXPECT_FALSE(isAbove("v3.0.0.0", "v3.0.0.0_build0"));
    EXPECT_FALSE(isAbove("", "v0.0.0.0_build0"));
}

TEST_F(CommandBytes, DeviceInformation) {
    // The layout is 32 bytes of text, a flag, 64 bytes of uuid, 64 of firmware, two 4-byte numbers
    // with the low byte first, two single bytes and a rest of zeros, 255 in all. The uuid fills
    // its field completely, so it must be read without a closing zero.
    camera.replies["A3"] = {asHex("text", 32) + "01" + asHex(std::string(64, 'u'), 64) +
                            asHex("v3.2.3.8_build9", 64) + "010000000200000003" + "04" + zeros(84)};
    uvc::UVCDeviceInfo read;
    ASSERT_TRUE(extend_.GetDeviceInfo(read));
    EXPECT_EQ(read.info_text, "text");
    EXPECT_EQ(read.uuid, std::string(64, 'u'));
    EXPECT_EQ(read.firmware_version, "v3.2.3.8_build9");
    EXPECT_TRUE(read.info_flag);
    EXPECT_EQ(read.info_value1, 1);
    EXPECT_EQ(read.info_value2, 2);
    EXPECT_EQ(read.info_byte1, 3);
    EXPECT_EQ(read.info_byte2, 4);
}

TEST_F(CommandBytes, LongControls) {
    // The camera's own lengths differ from the 255 bytes that a command has.
    camera.replies["A12"] = {std::string(600, '4')};
    std::string text;
    EXPECT_TRUE(extend_.GetSerialNumber(text));
    // The reply has 300 bytes of 0x44, the letter D, and the text stops at 255 of them.
    EXPECT_EQ(text, std::string(255, 'D'));
    // A control of 600 bytes is too long to be read at all. The call fails and leaves the text
    // empty.
    camera.lengths["A13"] = 600;
    text.clear();
    EXPECT_FALSE(extend_.GetDeviceStringA13(text));
    EXPECT_EQ(text, "");

    // Also when the length is known from an earlier read.
    camera.replies["A28"] = {"800700003804000018" + zeros(291)};
    // The first pass learns the control's length of 300 bytes, the second already knows it. Both
    // decode 80070000 as 0x780 = 1920, 38040000 as 0x438 = 1080 and the single byte 18 as 24.
    for (int i = 0; i < 2; ++i) {
        std::int32_t width = 0, height = 0, fps = 0;
        EXPECT_TRUE(extend_.GetStreamFormat(width, height, fps));
        EXPECT_THAT((std::array{width, height, fps}), ElementsAre(1920, 1080, 24));
    }
    // The text fills the 255 bytes of a command, but A12 is known to have 300 by now, so 45 zero
    // bytes follow.
    EXPECT_TRUE(extend_.SetSerialNumber(std::string(255, 'D')));
    EXPECT_THAT(camera.writes, ElementsAre("A12 " + asHex(std::string(255, 'D'), 300)));
}

TEST_F(CommandBytes, ListsAreNoLongerThanWhatCame) {
    std::vector<uvc::UVCRect> people;
    // The reply claims 12 people, but 160 bytes hold just ten of 16 bytes each. The claimed number
    // must not lead the reader past the end.
    camera.replies["A20"] = {"0c" + zeros(160)};
    EXPECT_TRUE(extend_.GetTrackObjectsV1(people));
    EXPECT_EQ(people.size(), 10);

    people.clear();
    // Nine people are claimed and 48 bytes hold six of 8 bytes. Coordinates are ten-thousandths
    // with the low byte first: 1027 is 10000 and reads as 1.0, 8813 is 5000 and reads as 0.5, and
    // 0100 is the smallest step, 0.0001.
    camera.replies["B24"] = {"09" + std::string("1027881300000100") + zeros(40)};
    EXPECT_TRUE(extend_.GetTrackObjects(people));
    ASSERT_EQ(people.size(), 6);
    EXPECT_EQ(people[0].x, 1.0F);
    EXPECT_EQ(people[0].y, 0.5F);
    EXPECT_EQ(people[0].height, 0.0001F);

    std::int32_t type = 0;
    std::vector<uvc::DrawBoxInfo> boxes;
    // A claim of 255 boxes is cut to the 12 that fit whole into the 253 bytes behind the two
    // leading ones.
    camera.replies["A8"] = {"02ff" + zeros(253)};
    EXPECT_TRUE(extend_.GetDrawBoxInfo(type, boxes));
    EXPECT_EQ(type, 2);
    EXPECT_EQ(boxes.size(), 12);

    // An area has 15 bytes: 14 bytes hold none, 90 hold six, and of 100 the last ten are left
    // over. From 500 bytes 17 areas are taken, as many as fit into 255 bytes.
    for (const auto& [length, count] :
         std::map<std::size_t, std::size_t>{{14, 0}, {90, 6}, {100, 6}, {500, 17}}) {
        std::vector<uvc::UVCForbiddenArea> areas;
        camera.lengths["B21"] = length;
        uvc::UVCCameraInfo other = info(kGimbal3);  // A camera tells a length once.
        other.display_name = std::to_string(length);
        // The changed path has to be in the list of inputs too, or the handle would find no
        // camera.
        inputs.front().displayName = other.display_name;
        EXPECT_TRUE(UVCCameraExtendZeruzezera(other).GetTrackForbiddenAreas(areas));
        EXPECT_EQ(areas.size(), count) << length;
    }
}

TEST_F(CommandBytes, ToneCurveTravelsInPages) {
    // Value i is i * 257, so both of its bytes are i, and the bytes in a page show directly which
    // values it carries. The last one, 255 * 257 = 65535, just fits into 16 bits.
    uvc::UVCCurveData curve{.curve_flag1 = true, .curve_flag2 = true};
    for (int i = 0; i < 256; ++i)
        curve.values.push_back(static_cast<std::uint16_t>(i * 257));
    ASSERT_TRUE(extend_.SetCurveData(curve));
    // A page has a head of 3 bytes, which begins with the index of its first value, and room for
    // 126 values. So 256 values need pages from 0, 126 (7e) and 252 (fc), the last with four
    // values.
    ASSERT_EQ(camera.writes.size(), 3);
    EXPECT_TRUE(camera.writes[0].starts_with("A16 00020000000101"));
    EXPECT_TRUE(camera.writes[0].ends_with("7c7c7d7d"));
    EXPECT_TRUE(camera.writes[1].starts_with("A16 7e02007e7e7f7f"));
    // Behind the last 8 bytes stay those of the page before.
    EXPECT_TRUE(camera.writes[2].starts_with("A16 fc0101fcfcfdfdfefeffff82828383"));

    // The three replies are given one after another, one for each page. The borders between them
    // are checked below: value 125 is the last of the first page and 126 the first of the second.
    camera.replies["A16"] = {"000200" + std::string(504, '1'), "7e0200" + std::string(504, '2'),
                             "fc0101" + std::string(504, '3')};
    uvc::UVCCurveData read;
    ASSERT_TRUE(extend_.GetCurveData(read));
    ASSERT_EQ(read.values.size(), 256);
    EXPECT_EQ(read.values[125], 0x1111);
    EXPECT_EQ(read.values[126], 0x2222);
    EXPECT_EQ(read.values[255], 0x3333);
    EXPECT_TRUE(read.curve_flag2);
    // A curve without values is refused.
    EXPECT_FALSE(extend_.SetCurveData({}));
}

TEST_F(CommandBytes, PresetSlots) {
    // The fields are slot, flag, name, mode, 36 bytes of whiteboard data, three 4-byte angles,
    // zoom, two floats and a 2-byte host pitch. 3efe is 0xFE3E, which is -450 as a signed number.
    camera.replies["C28"] = {"0301" + asHex("Desk", 64) + "04" + std::string(72, 'a') + "ffffffff" +
                             "d0070000" + "00000000" + "c800" + "0000003f" + "0000803e" + "3efe"};
    uvc::UVCPresetInfo slot{.index = 3};
    ASSERT_TRUE(extend_.GetPresetInfo(slot));
    // Reading begins with a write that names the slot: 67 is 103, the slot number 3 plus 100. The
    // rest is an empty preset of the same 127 bytes, where the zoom field at offset 115 holds 100,
    // hex 6400.
    EXPECT_THAT(camera.writes, ElementsAre("C28 67" + zeros(114) + "6400" + zeros(10)));
    EXPECT_EQ(slot.index, 3);
    EXPECT_TRUE(slot.operation);
    EXPECT_EQ(slot.name, "Desk");
    EXPECT_EQ(slot.mode, 4);
    EXPECT_EQ(slot.whiteboard_data[35], 0xAA);
    EXPECT_THAT((std::array{slot.yaw, slot.pitch, slot.roll}), ElementsAre(-1, 2000, 0));
    EXPECT_EQ(slot.zoom, 200);
    EXPECT_EQ(slot.host_x, 0.5F);
    EXPECT_EQ(slot.host_y, 0.25F);
    EXPECT_EQ(slot.hostpitch, -450);

    camera.writes.clear();
    // The name is cut to the 64 bytes of its field, so the mode 04 and the whiteboard data keep
    // their places behind it. A stored slot goes by its plain number, 03.
    slot.name = std::string(80, 'n');
    ASSERT_TRUE(extend_.SetPresetInfo(slot));
    EXPECT_TRUE(camera.writes[0].starts_with("C28 0301" + asHex(std::string(64, 'n'), 64) + "04aa"));
}

TEST_F(CommandBytes, PresetRecordsUseTheControlsOfTheFirmware) {
    struct Case {
        std::uint16_t product;
        std::string firmware;
        std::string record, position;
    };
    for (const auto& [product, firmware, record, position] : {
             Case{kHost3, "v0.1.2.8_build5", "C29 ", "C30 "},
             Case{kHost3, "v0.1.2.8_build4", "C6 ", "C7 "},
             Case{kHost2, "v3.2.3.8_build9", "C6 ", "C7 "},
             Case{kHost2, "v3.2.3.9_build0", "C29 ", "C30 "},
             Case{kFirst, "v9.9.9.9_build9", "C6 ", "C7 "},
         }) {
        camera = {};
        camera.replies["A3"] = {deviceInfo(firmware)};
        UVCCameraExtendZeruzezera extend(info(product));
        EXPECT_TRUE(extend.SetPresetRecord({2, true, "Desk"}));
        EXPECT_TRUE(extend.SetPresetRecordByte2({.index = 2, .mode = 4, .yaw = -1}));
        ASSERT_EQ(camera.writes.size(), 2);
        EXPECT_TRUE(camera.writes[0].starts_with(record + "02014465736b00")) << camera.writes[0];
        // The 36 zero bytes are the empty whiteboard data, and the yaw of -1 follows them as
        // ffffffff.
        EXPECT_TRUE(camera.writes[1].starts_with(position + "0204" + zeros(36) + "ffffffff"))
            << camera.writes[1];
    }
}

TEST_F(CommandBytes, EventRecordIsTheNewestThatTheCameraGives) {
    camera.lengths["B1"] = 8;
    // The second number of the reply, 3, is where the search begins. Record 3 is refused, so the
    // next lower one, 2, is asked for.
    camera.replies["B1"] = {"0000000003000000"};
    camera.refused = {"B2 0300000000"};
    // Each piece ends in a zero byte that isn't part of the text. The first two join to {"a":1},
    // and the piece that is empty apart from its zero ends the record.
    camera.replies["B2"] = {"7b22612200", "3a317d00", "00"};  // Each piece has a length of its own.
    std::vector<std::string> records;
    EXPECT_TRUE(extend_.TransferCameraData(records));
    EXPECT_THAT(camera.writes, ElementsAre("B2 0300000000", "B2 0200000000"));
    EXPECT_THAT(records, ElementsAre("{\"a\":1}"));

    records.clear();
    // A number of 0 means that there is no record: the call succeeds and adds nothing.
    camera.replies["B1"] = {"0000000000000000"};
    EXPECT_TRUE(extend_.TransferCameraData(records));
    EXPECT_THAT(records, IsEmpty());
}

TEST_F(CommandBytes, GimbalAnswers) {
    // The version follows the first four bytes with its low byte first, so 78563412 reads as
    // 0x12345678.
    camera.replies["A4"] = {"a5d0032178563412" + zeros(31)};
    uvc::UVCPtzVersion version;
    EXPECT_TRUE(extend_.GetPtzVersion(version));
    EXPECT_EQ(version.version, 0x12345678);
    EXPECT_TRUE(camera.writes[0].starts_with("A4 a5d00300"));

    std::int32_t state = 0;
    // The script still gives the version reply, which doesn't answer this question and is refused.
    // With the matching head a5d04101, the byte behind it is the state.
    EXPECT_FALSE(extend_.GetGimbalStateA4(state));
    camera.replies["A4"] = {"a5d0410105" + zeros(10)};
    EXPECT_TRUE(extend_.GetGimbalStateA4(state));
    EXPECT_EQ(state, 5);

    uvc::UVCGimbalReply reply;
    camera.replies["A4"] = {"a5d04003000501" + zeros(10)};
    EXPECT_TRUE(extend_.QueryGimbalA4(0, 0, reply));
    EXPECT_TRUE(reply.valid);
    EXPECT_TRUE(reply.match);
    EXPECT_THAT(reply.flags, ElementsAre(false, true, false));
}

TEST_F(CommandBytes, StandardControls) {
    EXPECT_TRUE(standard_.SetBrightness(-10));
    EXPECT_TRUE(standard_.SetContrast(65535));
    EXPECT_TRUE(standard_.SetShutterSpeed(8000));
    EXPECT_TRUE(standard_.EnableAutoFocus(true));
    EXPECT_TRUE(standard_.SetPowerLineFrequency(3));
    // Brightness, contrast and focus go out as numbered standard controls, but shutter speed
    // travels in A29, where 8000 is 0x1F40 and becomes 401f. Automatic focus is sent with the
    // value 0.
    EXPECT_THAT(camera.writes, ElementsAre("control 100 = -10", "control 101 = 65535",
                                           "A29 401f" + zeros(253), "control 6 = 0 auto",
                                           "P13 6033e1c6ac30d011a18c00a0c91189560d00000002000000"
                                           "03000000"
                                           "02000000"
                                           "02000000"
                                           "00000000"));
    // 70000 doesn't fit into 16 bits; the low 16 remain, 70000 - 65536 = 4464.
    camera.standard[100] = 70000;
    std::int16_t brightness = 0;
    EXPECT_TRUE(standard_.GetBrightness(brightness));
    EXPECT_EQ(brightness, 4464);

    // Manual mode keeps the present value; where it can't be read, nothing is sent.
    camera.writes.clear();
    EXPECT_FALSE(standard_.EnableAutoFocus(false));
    EXPECT_FALSE(standard_.EnableAutoExposure(false));
    EXPECT_FALSE(standard_.SetAutoWhiteBalance(false));
    EXPECT_THAT(camera.writes, IsEmpty());
    // Now the three present values can be read, and each is sent back unchanged without "auto".
    camera.standard = {{6, 40}, {4, -5}, {107, 5200}};
    EXPECT_TRUE(standard_.EnableAutoFocus(false));
    EXPECT_TRUE(standard_.EnableAutoExposure(false));
    EXPECT_TRUE(standard_.SetAutoWhiteBalance(false));
    EXPECT_THAT(camera.writes, ElementsAre("control 6 = 40", "control 4 = -5", "control 107 = 5200"));
}

TEST_F(CommandBytes, WithoutCameraNothingSucceeds) {
    inputs.clear();
    std::int32_t speed = 7;
    EXPECT_FALSE(standard_.GetShutterSpeed(speed));
    EXPECT_FALSE(standard_.SetShutterSpeed(100));
    // A failed read leaves the caller's variable alone.
    EXPECT_EQ(speed, 7);
    uvc::UVCControlRange range;
    // The zoom range is known without asking the camera, while the focus range has to come from
    // it. The product id below comes from the info the handle was built with.
    EXPECT_TRUE(standard_.GetZoomRange(range));
    EXPECT_FALSE(standard_.GetFocusRange(range));
    EXPECT_FALSE(extend_.ExitPhotoMode());
    EXPECT_FALSE(extend_.GetAudioCaptureMode(speed));
    EXPECT_EQ(extend_.GetProductId(), kGimbal3);
}

TEST(CameraList, HoldsSupportedCamerasOnly) {
    const auto path = [](const std::string& ids) {
        return "@device:pnp:\\\\?\\usb#" + ids + "#7&2b3c4d5e&0&0000#{65e8}\\global";
    };
    // The first two get through, as letter case in the ids doesn't matter. The others each miss
    // something: a supported product, the interface part of the path, the right vendor, a friendly
    // name, or a path.
    inputs = {
        {.friendlyName = "Lower", .displayName = path("vid_2e1a&pid_4c05&mi_00")},
        {.friendlyName = "Upper", .displayName = path("VID_2E1A&PID_00C2&MI_00")},
        {.friendlyName = "Unsupported", .displayName = path("vid_2e1a&pid_4c02&mi_00")},
        {.friendlyName = "No interface", .displayName = path("vid_2e1a&pid_4c05")},
        {.friendlyName = "Other maker", .displayName = path("vid_046d&pid_4c05&mi_00")},
        {.displayName = path("vid_2e1a&pid_4c05&mi_00")},
        {.friendlyName = "Korvel Virtual"},
    };
    // Starts as true so that the false below shows that the call itself writes the flag.
    bool hasVirtual = true;
    std::vector<uvc::UVCCameraInfo> cameras;
    EXPECT_EQ(uvc::GetCameraList(cameras, hasVirtual), 0);
    ASSERT_EQ(cameras.size(), 2);
    EXPECT_EQ(cameras[0].friendly_name, "Lower");
    EXPECT_EQ(cameras[0].vid, 0x2E1A);
    EXPECT_EQ(cameras[0].pid, 0x4C05);
    EXPECT_EQ(cameras[1].pid, 0x00C2);
    EXPECT_FALSE(hasVirtual);

    // A virtual camera is reported through the flag alone and doesn't enter the list. The words
    // may stand anywhere in the name, but the shorter name in the list above wasn't enough.
    inputs = {{.friendlyName = "The Korvel Virtual Camera 2", .displayName = "x"}};
    cameras.clear();
    EXPECT_EQ(uvc::GetCameraList(cameras, hasVirtual), 0);
    EXPECT_THAT(cameras, IsEmpty());
    EXPECT_TRUE(hasVirtual);

    inputs.clear();
    // No devices at all is a failure, unlike a list in which none is supported, and the flag left
    // true by the call before is cleared.
    EXPECT_EQ(uvc::GetCameraList(cameras, hasVirtual), platform::device_result::kFailed);
    EXPECT_FALSE(hasVirtual);
}

}  // namespace
