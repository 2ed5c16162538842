/*
 * Checks the decisions of the preview as plain functions of one PreviewFacts value, so neither a
 * camera nor a window is needed. Each case starts from the facts of a healthy open preview,
 * changes a few of them and asks one of the functions: joinsCall, dueStream, formatOfCall or
 * shownState. joinsCall depends on its own earlier answer, which the caller stores in
 * own.joinedCall. A test therefore has to store that answer before it asks what follows from it.
 */
#include "desktop/preview/preview_facts.h"

#include <gtest/gtest.h>

using namespace Webcam;

namespace {

using Change = void (*)(PreviewFacts&);

/// The preview of a camera in an open window, with the virtual camera installed. The picture is there.
PreviewFacts openPreview() {
    // The 60 frames per second matter: a virtual stream is expected at 30, so the rate tells the
    // two kinds of stream apart.
    return {.cameraName = "camera",
            .cameraPath = "path",
            .feedsVirtualCamera = true,
            .format = makeViewData(1920, 1080, 60),
            .shown = true,
            .virtualCameraInstalled = true,
            .own = {.serviceHeard = true, .stream = PreviewState::Previewing}};
}

// The service is in a call with the very camera of openPreview, as both have the path "path".
void call(PreviewFacts& facts) {
    // This replaces the whole service status. A case that wants another value in it has to set it
    // after call(), or it is lost.
    facts.service = {.running = true, .inCall = true, .camera = "path", .opened = true};
}

/// Another program has the camera.
const ServiceStatus kKept{.running = true, .camera = "path", .occupied = true};

}  // namespace

TEST(PreviewFacts, SayWhichStreamIsDue) {
    // None stands for an empty optional from dueStream, the other two for the isVirtual of the
    // stream in it.
    enum Due { None, Own, Virtual };
    struct Case {
        const char* when;
        Change change;
        Due due;
    };
    // A row titled "the same ..." repeats the change of the row before it with one more fact,
    // since no row inherits anything from another.
    for (const auto& [when, change, due] : std::initializer_list<Case>{
             {"the window is open", [](auto&) {}, Own},
             {"no camera", [](auto& f) { f.cameraPath.clear(); }, None},
             {"the window is closed", [](auto& f) { f.shown = false; }, None},
             {"the same while recording", [](auto& f) { f.shown = false, f.recording = true; }, Own},
             {"closed by the user", [](auto& f) { f.closedByUser = true; }, None},
             {"the same while recording", [](auto& f) { f.closedByUser = f.recording = true; }, None},
             {"needed by a feature", [](auto& f) { f.closedByUser = f.own.neededByFeature = true; }, Own},
             {"the camera is reset", [](auto& f) { f.own.resetting = f.own.neededByFeature = true; }, None},
             {"the user's switch", [](auto& f) { f.wantsVirtual = true; }, Virtual},
             {"without the device", [](auto& f) { f.wantsVirtual = true, f.virtualCameraInstalled = false; },
              Own},
             {"a model that can't", [](auto& f) { f.wantsVirtual = true, f.feedsVirtualCamera = false; },
              Own},
             {"a call", call, Virtual},
             {"a call that the user has left", [](auto& f) { call(f), f.own.leftCall = true; }, None},
             {"the same with a model that can't",
              [](auto& f) { call(f), f.own.leftCall = true, f.feedsVirtualCamera = false; }, Own},
             {"a call while another program has the camera",
              [](auto& f) {
                  call(f);
                  // The service is in the call but hasn't opened the camera, so the preview's own
                  // stream stays due although the call is joined.
                  f.service.opened = false;
                  f.own.stream = PreviewState::PreviewOccupied;
              },
              Own},
             {"the window is closed in a call", [](auto& f) { call(f), f.shown = false; }, None},
             {"a recording goes on after a call", [](auto& f) { f.recording = f.own.joinedCall = true; },
              Virtual},
         }) {
        SCOPED_TRACE(when);
        PreviewFacts facts = openPreview();
        change(facts);
        // The answer goes back into the facts as a caller would store it. The last row needs this:
        // it has no call and no user's switch, only a recording and a joinedCall that is already
        // true, and still expects the virtual stream.
        facts.own.joinedCall = joinsCall(facts);
        const auto stream = dueStream(facts);
        // This has to stop the test on a mismatch, because the lines below read the optional.
        ASSERT_EQ(stream.has_value(), due != None);
        if (!stream) continue;
        EXPECT_EQ(stream->isVirtual, due == Virtual);
        EXPECT_EQ(stream->fps, due == Virtual ? 30 : 60);
    }
}

TEST(PreviewFacts, ACallStaysJoinedUntilItEnds) {
    PreviewFacts facts = openPreview();
    call(facts);
    facts.own.joinedCall = joinsCall(facts);
    // The window goes only after the call was joined. In the table above it is closed before
    // joinsCall is first asked, and there no stream is due.
    facts.shown = false;
    EXPECT_TRUE(joinsCall(facts)) << "its effects mustn't end with the window";
    facts.service.inCall = false;
    EXPECT_FALSE(joinsCall(facts));

    facts = openPreview();
    facts.closedByUser = true;
    call(facts);
    EXPECT_FALSE(joinsCall(facts)) << "there is no preview to join";
}

TEST(PreviewFacts, ACallChoosesTheFormatUntilItsServiceTellsOfItsEnd) {
    PreviewFacts facts = openPreview();
    EXPECT_FALSE(formatOfCall(facts));
    call(facts);
    facts.service.picture = makeViewData(1280, 720, 30);
    facts.own.joinedCall = joinsCall(facts);
    EXPECT_EQ(formatOfCall(facts), facts.service.picture);

    // From here on the preview runs in the call's format, 1280x720 at 30, and callsFormat records
    // where that came from.
    facts.format = *facts.service.picture;
    facts.recording = facts.own.callsFormat = true;
    // A service that isn't running and one that runs without a call both leave callEnded unset.
    // Neither counts as the end of the call, so the format stays.
    for (const ServiceStatus& next : {ServiceStatus(), ServiceStatus{.running = true}}) {
        facts.service = next;
        EXPECT_EQ(formatOfCall(facts), facts.format) << "another format would end some recordings";
    }
    facts.service.callEnded = true;
    EXPECT_FALSE(formatOfCall(facts));
}

TEST(PreviewFacts, SayWhatTheUserSees) {
    struct Case {
        const char* when;
        Change change;
        PreviewState state;
    };
    // An occupied own stream is shown as such only while the service isn't running. With the
    // service running the state is PreviewNull, as the service itself may be what holds the
    // camera.
    for (const auto& [when, change, state] : std::initializer_list<Case>{
             {"frames come", [](auto&) {}, PreviewState::Previewing},
             {"another program has the camera", [](auto& f) { f.own.stream = PreviewState::PreviewOccupied; },
              PreviewState::PreviewOccupied},
             {"the service still has it",
              [](auto& f) { f.own.stream = PreviewState::PreviewOccupied, f.service.running = true; },
              PreviewState::PreviewNull},
             {"a call has it that the user has left",
              [](auto& f) { f.own.stream = PreviewState::PreviewClosed, call(f), f.own.leftCall = true; },
              PreviewState::PreviewOccupied},
             {"another program keeps the service from it",
              [](auto& f) { f.wantsVirtual = true, f.service = kKept; },
              PreviewState::PreviewVirtualStreamOccupied},
             {"it was this preview that had it",
              [](auto& f) { f.wantsVirtual = true, f.service = kKept, f.own.serviceHeard = false; },
              PreviewState::Previewing},
             {"it tells about the camera before",
              [](auto& f) { f.wantsVirtual = true, f.service = kKept, f.service.camera = "other"; },
              PreviewState::Previewing},
             {"the same with a closed preview",
              [](auto& f) {
                  // kKept names the camera "path", so it would show the virtual stream as
                  // occupied. A closed stream comes first, as do a service not heard yet and a
                  // status about another camera.
                  f.wantsVirtual = true, f.service = kKept;
                  f.own.stream = PreviewState::PreviewClosed;
              },
              PreviewState::PreviewClosed},
             {"an upright picture that isn't set up", [](auto& f) { f.own.strangePortrait = true; },
              PreviewState::PreviewVirtualStreamNotSupport},
         }) {
        SCOPED_TRACE(when);
        PreviewFacts facts = openPreview();
        change(facts);
        EXPECT_EQ(shownState(facts), state);
    }
}
