#include "desktop/preview/preview_facts.h"

#include <gtest/gtest.h>

using namespace Webcam;

namespace {

using Change = void (*)(PreviewFacts&);

/// The preview of a camera in an open window, with the virtual camera installed. The picture is there.
PreviewFacts openPreview() {
    return {.cameraName = "camera",
            .cameraPath = "path",
            .feedsVirtualCamera = true,
            .format = makeViewData(1920, 1080, 60),
            .shown = true,
            .virtualCameraInstalled = true,
            .stream = PreviewState::Previewing};
}

void call(PreviewFacts& facts) {
    facts.service = {.running = true, .inCall = true, .opened = true};
}

}  // namespace

TEST(PreviewFacts, SayWhichStreamIsDue) {
    enum Due { None, Own, Virtual };
    struct Case {
        const char* when;
        Change change;
        Due due;
    };
    for (const auto& [when, change, due] : std::initializer_list<Case>{
             {"the window is open", [](auto&) {}, Own},
             {"no camera", [](auto& f) { f.cameraPath.clear(); }, None},
             {"the window is closed", [](auto& f) { f.shown = false; }, None},
             {"the same while recording", [](auto& f) { f.shown = false, f.recording = true; }, Own},
             {"closed by the user", [](auto& f) { f.closedByUser = true; }, None},
             {"the same while recording", [](auto& f) { f.closedByUser = f.recording = true; }, None},
             {"needed by a feature", [](auto& f) { f.closedByUser = f.neededByFeature = true; }, Own},
             {"the camera is reset", [](auto& f) { f.resetting = f.neededByFeature = true; }, None},
             {"the user's switch", [](auto& f) { f.wantsVirtual = true; }, Virtual},
             {"without the device", [](auto& f) { f.wantsVirtual = true, f.virtualCameraInstalled = false; },
              Own},
             {"a model that can't", [](auto& f) { f.wantsVirtual = true, f.feedsVirtualCamera = false; },
              Own},
             {"a call", call, Virtual},
             {"a call that the user has left", [](auto& f) { call(f), f.leftCall = true; }, Own},
             {"a call while another program has the camera",
              [](auto& f) {
                  call(f);
                  f.service.opened = false;
                  f.stream = PreviewState::PreviewOccupied;
              },
              Own},
             {"the window is closed in a call", [](auto& f) { call(f), f.shown = false; }, None},
         }) {
        SCOPED_TRACE(when);
        PreviewFacts facts = openPreview();
        change(facts);
        facts.joinedCall = joinsCall(facts);
        const auto stream = dueStream(facts);
        ASSERT_EQ(stream.has_value(), due != None);
        if (!stream) continue;
        EXPECT_EQ(stream->isVirtual, due == Virtual);
        EXPECT_EQ(stream->fps, due == Virtual ? 30 : 60);
    }
}

TEST(PreviewFacts, ACallStaysJoinedUntilItEnds) {
    PreviewFacts facts = openPreview();
    call(facts);
    facts.joinedCall = joinsCall(facts);
    facts.shown = false;
    EXPECT_TRUE(joinsCall(facts)) << "its effects mustn't end with the window";
    facts.service.inCall = false;
    EXPECT_FALSE(joinsCall(facts));

    facts = openPreview();
    facts.closedByUser = true;
    call(facts);
    EXPECT_FALSE(joinsCall(facts)) << "there is no preview to join";
}

TEST(PreviewFacts, SayWhatTheUserSees) {
    struct Case {
        const char* when;
        Change change;
        PreviewState state;
    };
    for (const auto& [when, change, state] : std::initializer_list<Case>{
             {"frames come", [](auto&) {}, PreviewState::Previewing},
             {"another program has the camera", [](auto& f) { f.stream = PreviewState::PreviewOccupied; },
              PreviewState::PreviewOccupied},
             {"the service still has it",
              [](auto& f) { f.stream = PreviewState::PreviewOccupied, f.service.running = true; },
              PreviewState::PreviewNull},
             {"a call has it that the user has left",
              [](auto& f) { f.stream = PreviewState::PreviewOccupied, call(f), f.leftCall = true; },
              PreviewState::PreviewOccupied},
             {"another program keeps the service from it",
              [](auto& f) { f.wantsVirtual = f.service.running = f.service.occupied = true; },
              PreviewState::PreviewVirtualStreamOccupied},
             {"the same with a closed preview",
              [](auto& f) {
                  f.wantsVirtual = f.service.occupied = true;
                  f.stream = PreviewState::PreviewClosed;
              },
              PreviewState::PreviewClosed},
             {"an upright picture that isn't set up", [](auto& f) { f.strangePortrait = true; },
              PreviewState::PreviewVirtualStreamNotSupport},
         }) {
        SCOPED_TRACE(when);
        PreviewFacts facts = openPreview();
        change(facts);
        EXPECT_EQ(shownState(facts), state);
    }
}
