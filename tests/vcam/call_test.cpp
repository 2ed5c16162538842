/*
 * Checks which camera a call uses, whether its background is hidden, and how both outlast the
 * process. Stored entries carry numbers that grow with each choice of the user, for the camera and
 * for the background separately. A `Call` remembers in `heard` how far it has followed them;
 * `hear` takes in later ones, and `due` tells which camera should be on. `CallFile` writes the
 * call down, so that another instance can go on with it while the file is fresh.
 */
#include "vcam/call.h"

#include <algorithm>
#include <filesystem>
#include <thread>

#include <gtest/gtest.h>

#include "foundation/paths.h"
#include "support/scratch_pc.h"
#include "vcam/virtual_camera_message.pb.h"

using namespace korva::vcam;

namespace {

/// One whose background the user has chosen with the second number, if that isn't 0.
VirtualCamParam camera(const std::string& sn, int chosen, int background, bool blurs = false,
                       int strength = 75) {
    return {.name = "port of " + sn,
            .sn = sn,
            .enable_bokeh = blurs,
            .blur_radius = strength,
            .camera_chosen = chosen,
            .background_chosen = background};
}
CameraId id(const std::string& sn) {
    return {.name = "port of " + sn, .sn = sn};
}

TEST(NextCamera, IsTheCallsOwnOrTheOneUsedLast) {
    // B has the highest number and so was used last. Cameras in `kept` come before that, in their
    // own order: with A and C kept, A is next, although C was used after it.
    const std::vector stored{camera("A", 1, 0), camera("B", 3, 0), camera("C", 2, 0)};
    const struct {
        std::vector<std::string> present;
        std::vector<std::string> kept;
        std::string next;
    } cases[] = {{{"A", "B", "C"}, {}, "B"},    {{"A", "C"}, {}, "C"},    {{"A", "B", "C"}, {"A", "C"}, "A"},
                 {{"B", "C"}, {"A", "C"}, "C"}, {{"C", "B"}, {"A"}, "B"}, {{"Z", "Y"}, {}, "Y"}};
    for (const auto& one : cases) {
        std::vector<CameraId> present, kept;
        std::ranges::transform(one.present, std::back_inserter(present), id);
        std::ranges::transform(one.kept, std::back_inserter(kept), id);
        // The lowest turn is next. `min_element` returns the first of equals, so Y before Z in the
        // last case needs different turns even for cameras without an entry.
        const auto turn = [&](const CameraId& camera) { return turnOf(camera, stored, kept); };
        EXPECT_EQ(std::ranges::min_element(present, {}, turn)->sn, one.next) << &one - cases;
    }
    // By port the first would be B, used last, and the second A. By serial number only the second
    // is known, as C, and that has to put it ahead.
    EXPECT_GT(turnOf({"port of B", "A2"}, stored, {}), turnOf({"port of A", "C"}, stored, {}))
        << "the serial number counts first";
}

TEST(Background, OfACameraWhereTheUserHasChosenNoneHidesAsTheOneBefore) {
    // A hides the room with strength 90, B was used last and shows it, and C has no choice of its
    // own.
    const std::vector stored{camera("A", 1, 4, true, 90), camera("B", 3, 5), camera("C", 2, 0)};
    EXPECT_FALSE(backgroundOf(stored[2], stored).hidesRoom()) << "B was used last, and shows it";
    // With only A to look at, C takes over its blur.
    EXPECT_EQ(backgroundOf(stored[2], StoredCameras(stored).first(1)).strength, 90);
    EXPECT_FALSE(backgroundOf(stored[1], StoredCameras(stored).first(1)).hidesRoom()) << "he has chosen that";
    // Its camera number is 0, so its blur isn't passed on, although a background was chosen for
    // it.
    const std::vector neverUsed{camera("A", 0, 1, true)};
    EXPECT_FALSE(backgroundOf(stored[2], neverUsed).hidesRoom());
}

TEST(Background, IsHiddenByABlurThatIsNoWeaker) {
    const auto strength = [](ControlType kind, int before) {
        return hidingStrength({.kind = kind, .blurMode = kProBlur, .strength = before});
    };
    EXPECT_EQ(strength(USE_NORMAL, 90), 0);
    // A blur is raised to at least 75 and kept if stronger. A replaced background has no blur to
    // match, so its 90 doesn't count.
    EXPECT_EQ(strength(USE_BACKGROUND_BLUR, 10), 75);
    EXPECT_EQ(strength(USE_BACKGROUND_BLUR, 90), 90);
    EXPECT_EQ(strength(USE_BACKGROUND_REPLACE_IMAGE, 90), 75);
    EXPECT_EQ(blurred({.blurMode = kProBlur}, 80).blurMode, kStandardBlur)
        << "the other one spares what is near";
}

/// A call by A, which hides the room, until something has happened.
TEST(Call, ChangesOnlyByWhatTheUserChooses) {
    const auto a = camera("A", 1, 2, true), bareB = camera("B", 0, 3);
    // Takes the entry by value, so `a` and `bareB` stay the same for the other rows.
    const auto chosen = [](VirtualCamParam entry, int number) {
        entry.camera_chosen = number;
        return entry;
    };
    const struct {
        const char* event;
        std::vector<VirtualCamParam> stored;
        bool wasBlack;
        bool shows;
        std::string camera;
        bool isHidden;  ///< By B.
        std::string awaited;
    } cases[] = {
        {"nothing", {a, bareB}, false, false, "A", true, ""},
        {"a camera", {a, chosen(bareB, 4)}, false, true, "B", true, ""},
        {"the bare room", {a, camera("B", 0, 4)}, false, false, "A", false, ""},
        {"a camera and the bare room there", {a, camera("B", 4, 5)}, false, true, "B", false, ""},
        {"the bare room, and then A again", {chosen(a, 5), camera("B", 0, 4)}, false, true, "A", true, ""},
        {"a camera after privacy mode", {a, chosen(bareB, 4)}, true, true, "B", true, "B"},
        {"a recording by B after privacy mode", {a, chosen(bareB, 4)}, true, false, "A", true, "A"},
    };
    for (const auto& one : cases) {
        // With 3 already heard, only numbers from 4 on are news. In the second row B's camera
        // number 4 moves the call to B, but its background number 3 is old, so the room stays
        // hidden though B's own entry shows it.
        Call call{.state = Call::State::Running, .camera = id("A"), .blur = 75, .heard = 3};
        if (one.wasBlack) call.awaited = id("A");
        call.hear(one.stored, one.shows);
        EXPECT_EQ(call.camera.sn, one.camera) << one.event;
        EXPECT_EQ(call.blur > 0, one.isHidden) << one.event;
        EXPECT_EQ(call.awaited.value_or(CameraId()).sn, one.awaited) << one.event;
        // The same entries once more, now with a picture shown. The choice of B that had no effect
        // in the last row must not be lost, so B is due.
        if (one.wasBlack) call.hear(one.stored, true);
        EXPECT_EQ(call.due().sn, one.wasBlack ? "B" : one.camera)
            << one.event << ", and then he shows himself";
    }
}

TEST(Call, KeepsACoveredCameraAlsoWhileOnlyTheWindowMayBeThere) {
    Call call;
    call.begin(id("A"), {}, 0, /*isCertain=*/false);
    EXPECT_EQ(call.due(), CameraId()) << "a better one may take its place";
    // The picture is dark, but others use the camera, and that is enough to settle on it.
    call.see(id("A"), /*isLit=*/false, /*byOthers=*/true);
    EXPECT_EQ(call.due(), id("A"));
}

TEST(Call, OutlivesItsServiceForHalfAMinute) {
    const ScratchPc pc;
    EXPECT_FALSE(CallFile::read({}));
    Call call{.state = Call::State::Running, .camera = id("A"), .blur = 80, .awaited = id("B"), .heard = 7};
    CallFile file;
    file.keep(call);
    EXPECT_EQ(CallFile::read({}), call);
    // A call that awaits no camera must come back that way, not with an empty one.
    call.awaited.reset();
    file.keep(call);
    EXPECT_EQ(CallFile::read({}), call);

    const auto path = WinPathUtil::GetAppDataDirectory() / "call.json";
    // Sets the file back by a minute from its own time, well past the half minute it counts for.
    const auto age = [&] { last_write_time(path, last_write_time(path) - std::chrono::minutes(1)); };
    age();
    EXPECT_FALSE(CallFile::read({}));
    std::this_thread::sleep_for(std::chrono::seconds(1));
    // The call hasn't changed since it was last kept, yet the file must become fresh again.
    file.keep(call);
    EXPECT_EQ(CallFile::read({}), call) << "others are still there";
    // Number 9 is above the 7 the call had heard, so reading also takes in this choice.
    EXPECT_EQ(CallFile::read(std::vector{camera("C", 9, 0)})->due().sn, "C")
        << "chosen while no service was there";
    // The closing brace is missing: a file that can't be parsed counts as no call.
    pc.write(path, R"({"camera": 5)");
    EXPECT_FALSE(CallFile::read({}));
}

}  // namespace
