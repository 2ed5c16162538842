/*
 * Sends commands to simulated cameras through UnitAccess and checks the answers, the refusals and
 * what stays behind. A test sets up a ScratchPc, starts a Camsim on it and then opens the unit;
 * Camsim::tell steers or questions the simulator beside that path, so a change made on one side
 * can be seen on the other. Values are written as hex, two digits a byte, which is why offsets
 * appear as bytes times 2. Numbers in them have their low byte first: 9600 is 0x0096, or 150.
 */
#include <chrono>
#include <thread>

#include <gmock/gmock.h>

#include "camsim/unit_access.h"
#include "support/camsim.h"
#include "support/eventually.h"
#include "support/scratch_pc.h"

using namespace platform;
using namespace std::chrono_literals;
using testing::HasSubstr;
using testing::StartsWith;

namespace {

// Turns hex into characters up to the first 00 byte or the end, so "486900ff" gives "Hi". A single
// digit left at the end is ignored, and digits that are not hex can make std::stoi throw.
std::string text(const std::string& digits) {
    std::string result;
    for (std::size_t i = 0; i + 1 < digits.size() && digits.substr(i, 2) != "00"; i += 2) {
        result += static_cast<char>(std::stoi(digits.substr(i, 2), nullptr, 16));
    }
    return result;
}

}  // namespace

TEST(CamsimCommands, KeepTheirLengthsAndStartValues) {
    ScratchPc pc;
    Camsim camsim;
    const UnitAccess unit;
    const std::pair<const char*, std::size_t> lengths[] = {
        {"A1", 4},    {"A2", 62},  {"A3", 255},  {"A4", 262}, {"A8", 242}, {"A11", 5}, {"A16", 255},
        {"A20", 161}, {"A26", 8},  {"A28", 10},  {"B1", 8},   {"B2", 255}, {"B4", 11}, {"B5", 128},
        {"B21", 90},  {"B24", 49}, {"C28", 127}, {"C29", 66}, {"C30", 62}, {"C31", 19}};
    for (const auto& [control, length] : lengths)
        EXPECT_EQ(unit.length(control), length) << control;
    const std::pair<const char*, const char*> starts[] = {{"A5", "1f"},
                                                          {"A7", "01"},
                                                          {"A9", "0000"},
                                                          {"A24", "ff7fff7f"},
                                                          {"A25", "6400"},
                                                          {"A27", "9000"},
                                                          {"A30", "02"},
                                                          {"B31", "00"},
                                                          {"C3", "0a"},
                                                          {"C27", "ff"},
                                                          {"C31", "000024fadc052c017cfc24fadc052c017cfc00"}};
    for (const auto& [control, value] : starts)
        EXPECT_EQ(unit.get(control), value) << control;

    const std::string info = unit.get("A3");
    // The field begins at byte 97. No end is needed, because text stops at the 00 after it.
    EXPECT_EQ(text(info.substr(97 * 2)), "v3.3.0.0_build1");
    EXPECT_EQ(text(info.substr(33 * 2)).size(), 36u);
    EXPECT_EQ(text(unit.get("A12")), camsim.serial());

    std::size_t length = 0;
    for (const char* unknown : {"A99", "B20"})  // The latter only to this model.
        EXPECT_EQ(unit.camera->getProperty(UnitAccess::address(unknown), {}, length),
                  device_result::kUnknownSelector);
    // An address of no known unit gets a different error from an unknown selector of a known one.
    EXPECT_EQ(unit.camera->getProperty({.set = {}, .id = 1, .node = 1}, {}, length),
              device_result::kUnknownUnit);
}

TEST(CamsimCommands, ShowWhatTheyReceived) {
    ScratchPc pc;
    Camsim camsim;
    const UnitAccess unit;
    EXPECT_TRUE(unit.set("A22", "ff0a0001"));
    EXPECT_TRUE(unit.set("A9", "9600"));
    EXPECT_EQ(unit.camera->set(CameraControl::Zoom, 400, kControlManual), device_result::kOk);
    EXPECT_EQ(unit.camera->set(CameraControl::Focus, 0, kControlAutomatic), device_result::kOk);
    // One above the 400 that was just accepted.
    EXPECT_LT(unit.camera->set(CameraControl::Zoom, 401, kControlManual), 0);
    // The refused zoom of 401 is listed too: this is a record of what arrived, not of what was
    // carried out.
    EXPECT_EQ(Camsim::tell({"commands", camsim.serial()}),
              "A22 ff0a0001\nA9 9600\nzoom 400\nfocus auto\nzoom 401\n");
    EXPECT_EQ(unit.get("A9"), "9600");
    // The zoom stands at byte 50 of A2, and 9001 is 0x0190, or 400. So the value set through the
    // camera control shows in the unit's answer as well.
    EXPECT_THAT(unit.get("A2").substr(50 * 2), StartsWith("9001"));
}

TEST(CamsimCommands, VideoModeTellsPositionModeAndFlags) {
    ScratchPc pc;
    // The same bytes go to two models. The field at byte 38 is a window's position for 4c03 and
    // the yaw for 4c04.
    for (const bool host : {false, true}) {
        Camsim camsim({"--camera", host ? "4c03" : "4c04"});
        const UnitAccess unit;
        const std::string empty(36 * 2, '0');
        // Yaw 100 or a window at (0x64, 0), pitch -200, roll kept, zoom 150.
        EXPECT_TRUE(unit.set("A2", "0100" + empty + "64000000" + "38ffffff" + "1a0e0000" + "9600"));
        // The roll was sent as 1a0e0000, which is 3610, and comes back as 0: that number means no
        // change. The answer goes on after the zoom with 10 more bytes, 62 in all.
        EXPECT_EQ(unit.get("A2"), "0100" + empty + "64000000" + "38ffffff" + "00000000" + "9600" + "3efe" +
                                      "0008" + "00000000" + "0100");
        // 3610, 65535 and a zoom of 0 keep what was there.
        EXPECT_TRUE(unit.set(
            "A2", "0000" + empty + (host ? "ffffffff" : "1a0e0000") + "1a0e0000" + "1a0e0000" + "0000"));
        EXPECT_THAT(unit.get("A2"), StartsWith("0000" + empty + "64000000" + "38ffffff"));
        // So does a whiteboard mode that brings nothing else.
        EXPECT_TRUE(unit.set("A2", "0400" + empty + "1a0e0000" + std::string(24, '0')));
        EXPECT_THAT(unit.get("A2"), StartsWith("0401" + empty + "64000000" + "38ffffff"));
        // Together these turn bytes 54 to 59, which were 0008 and 00000000 in the first answer,
        // into 1508 and 00400000.
        Camsim::tell({"set", camsim.serial(), "click=5", "privacy=1", "A7=00", "A18=02"});
        unit.get("A2");  // Privacy is told one question late.
        EXPECT_EQ(unit.get("A2").substr(54 * 2, 12),
                  "1508"
                  "00400000");
    }
}

TEST(CamsimCommands, WhiteboardModeTakesItsTime) {
    ScratchPc pc;
    Camsim camsim;
    const UnitAccess unit;
    Camsim::tell({"set", camsim.serial(), "clock=20"});
    // The mode's 36 bytes of data are all 11, so that they can be recognised in the later answer.
    EXPECT_TRUE(unit.set("A2", "0400" + std::string(72, '1')));
    EXPECT_THAT(unit.get("A2"), StartsWith("0401"));
    // The second byte is the state: 01 right after the command, 02 once the mode stands. Just then
    // is the data compared, and since the change takes time, the answer is asked for repeatedly.
    EXPECT_TRUE(eventually([&] { return unit.get("A2").starts_with("0402" + std::string(72, '1')); }));
    Camsim::tell({"set", camsim.serial(), "status=3"});
    EXPECT_THAT(unit.get("A2"), StartsWith("0403"));
}

TEST(CamsimCommands, RefuseWhileTheModeSettles) {
    ScratchPc pc;
    // Long enough not to run out during the test; the settling ends when it is set to 0 below.
    Camsim camsim({"settling=1000000"});
    const UnitAccess unit;
    const auto setZoom = [&] { return unit.camera->set(CameraControl::Zoom, 200, kControlManual); };
    // Accepted, because settling starts with a change of mode and not with the simulator.
    EXPECT_EQ(setZoom(), device_result::kOk);
    // Changes the mode alone: yaw, pitch and roll are all 3610, which keeps them.
    EXPECT_TRUE(unit.set("A2", "01" + std::string(74, '0') + "1a0e0000" + "1a0e0000" + "1a0e0000"));
    EXPECT_EQ(setZoom(), device_result::kFailed);
    EXPECT_EQ(unit.get("A9"), "refused");
    EXPECT_FALSE(unit.set("A9", "0100"));
    Camsim::tell({"set", camsim.serial(), "settling=0"});
    EXPECT_EQ(setZoom(), device_result::kOk);
    // Still the start value, so the refused 0100 left no trace.
    EXPECT_EQ(unit.get("A9"), "0000");
}

TEST(CamsimCommands, TravelOneAfterTheOther) {
    ScratchPc pc;
    Camsim camsim({"delay=50"});
    const UnitAccess unit;
    const auto start = std::chrono::steady_clock::now();
    {
        // The threads are joined at the end of this block, before the clock is read. Three
        // requests of 50 ms take 150 ms in a row, but would take about 50 ms side by side.
        std::vector<std::jthread> programs;
        for (int i = 0; i < 3; ++i)
            programs.emplace_back([&] { unit.length("A9"); });
    }
    EXPECT_GE(std::chrono::steady_clock::now() - start, 150ms);
}

TEST(CamsimCommands, GimbalPacketsAreChecked) {
    ScratchPc pc;
    Camsim camsim;
    const UnitAccess unit;
    EXPECT_TRUE(unit.set("A4", "a5d030003b5b"));
    // The same packet with its last byte one higher. It is refused, and the answer below still
    // shows the earlier one.
    EXPECT_FALSE(unit.set("A4", "a5d030003b5c"));
    EXPECT_THAT(unit.get("A4"), StartsWith("a5d030003b5b"));
}

TEST(CamsimCommands, EventsComeInPiecesOfTheirOwnLength) {
    ScratchPc pc;
    Camsim camsim;
    const UnitAccess unit;
    // Too long for a single piece, so that the reading below has to put several together.
    const std::string record(250, 'e');
    Camsim::tell({"set", camsim.serial(), "event={}", "event=" + record});
    EXPECT_EQ(unit.get("B1"), "0000000002000000");
    EXPECT_EQ(unit.get("A2").substr(54 * 2, 4), "2008");
    // Two events were set, so 3 is refused, while 2 picks the second one, the long record.
    EXPECT_FALSE(unit.set("B2", "03000000"));
    EXPECT_TRUE(unit.set("B2", "02000000"));
    std::string received;
    // Each get brings the next piece, and a lone 00 says that there are no more.
    for (std::string piece = unit.get("B2"); piece != "00"; piece = unit.get("B2"))
        received += text(piece);
    EXPECT_EQ(received, record);
    // The length follows the pieces while an event is read and is back at its usual value
    // afterwards.
    EXPECT_EQ(unit.length("B2"), 255u);
    // One event fewer than before the reading.
    EXPECT_EQ(unit.get("B1"), "0000000001000000");
}

TEST(CamsimCommands, PresetsAndTemplatesOutliveAnUnplugging) {
    ScratchPc pc;
    Camsim camsim;
    {
        // Lives in a block of its own, as the tests after it need a newly opened unit.
        const UnitAccess unit;
        EXPECT_TRUE(unit.set("C28", "0301" + std::string("4869")));
        EXPECT_TRUE(unit.set("B5", "0501" + std::string("3520486921")));
        EXPECT_TRUE(unit.set("B4", "0005" + std::string(16, '0') + "01"));
        EXPECT_TRUE(unit.set("A26",
                             "a0860100"
                             "00000000"));
        Camsim::tell({"unplug", camsim.serial()});
        std::size_t length = 0;
        EXPECT_EQ(unit.camera->getProperty(UnitAccess::address("A1"), {}, length),
                  device_result::kNotWorking);
        Camsim::tell({"plug", camsim.serial()});
        // Plugging the camera in again does not revive a connection that was open when it was
        // unplugged.
        EXPECT_EQ(unit.camera->getProperty(UnitAccess::address("A1"), {}, length),
                  device_result::kNotWorking);
    }
    const UnitAccess unit;
    // A single byte chooses what the next get answers: 67 the preset stored above, 68 another
    // part, whose bytes 103 to 114 are ff.
    EXPECT_TRUE(unit.set("C28", "67"));
    EXPECT_THAT(unit.get("C28"), StartsWith("03014869"));
    EXPECT_TRUE(unit.set("C28", "68"));
    EXPECT_EQ(unit.get("C28").substr(103 * 2, 24), std::string(24, 'f'));
    EXPECT_TRUE(unit.set("B5", "05"));
    EXPECT_THAT(unit.get("B5"), StartsWith("05013520486921"));
    EXPECT_EQ(unit.get("B4"),
              "00052000000000000000"
              "00");
    EXPECT_EQ(unit.get("A26"), std::string(16, '0'));  // The position starts anew.
    EXPECT_TRUE(unit.set("A14", "81"));
    // Eleven bytes of 0, the full length of B4: the command 81 to A14 has cleared it.
    EXPECT_EQ(unit.get("B4"), std::string(22, '0'));
}

TEST(CamsimCommands, SeePeopleWhereTheScriptPutsThem) {
    ScratchPc pc;
    Camsim camsim;
    const UnitAccess unit;
    Camsim::tell({"set", camsim.serial(), "people="});
    // Two floats of 0.5, the middle of the picture. With nobody there, no target can be chosen.
    EXPECT_FALSE(unit.set("A21", "0000003f0000003f"));
    // Each person is left, top, width and height in fractions of the picture.
    Camsim::tell({"set", camsim.serial(), "people=0.1,0.2,0.3,0.4;0.5,0.5,0.25,0.5"});
    // A count, then 16-bit numbers in ten-thousandths: e803 is 1000, for 0.1. A20 tells the same
    // boxes as floats, where cdcccc3d is 0.1.
    EXPECT_THAT(unit.get("B24"), StartsWith("02"
                                            "e803d007b80ba00f"
                                            "88138813c4098813"));
    EXPECT_THAT(unit.get("A20"), StartsWith("02"
                                            "cdcccc3dcdcc4c3e9a99993ecdcccc3e"
                                            "0000003f"));
    // The point 0.5, 0.75 lies in the second box, from 0.5 to 0.75 across and from 0.5 to 1 down,
    // which has index 1.
    EXPECT_TRUE(unit.set("A21", "0000003f0000403f"));
    EXPECT_THAT(Camsim::tell({"state", camsim.serial()}), HasSubstr("\"target\": 1"));

    Camsim::tell({"set", camsim.serial(), "A27=08"});  // The picture is mirrored, and they with it.
    // The left edge becomes 1 - left - width: 1 - 0.1 - 0.3 = 0.6, sent as 7017, or 6000. The
    // second box moves to 0.25. Tops and sizes stay.
    EXPECT_THAT(unit.get("B24"), StartsWith("02"
                                            "7017d007b80ba00f"
                                            "c4098813c4098813"));
    // The point 0.75, 0.4 is in the first box just because of the mirroring: it now spans 0.6 to
    // 0.9, and before it ended at 0.4.
    EXPECT_TRUE(unit.set("A21", "0000403fcdcccc3e"));
    EXPECT_THAT(Camsim::tell({"state", camsim.serial()}), HasSubstr("\"target\": 0"));
}
