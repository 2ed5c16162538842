#pragma once

#include "desktop_window/controls_fixture.h"
#include "support/remote_page.h"

/// What a person does with the product, through what its windows show. The walk takes these steps in their
/// order and looks at what has come of each; the random user takes them in any order, as far as they lead.
class User {
public:
    explicit User(ControlledProgram& app) : app_(app) {}

    void passTheGuide();
    void turnAndZoom();
    void savePreset();
    void usePreset();
    void blurTheRoom();
    void writeMagentaTitle();
    void startRecording();
    void recordVideo();
    void connectPhone();
    void zoomByPhone();
    void startMeeting();
    void markAndEndMeeting();
    void readScript();
    void updateCamera();

private:
    void overtype(const QString& field, const QString& text);

    ControlledProgram& app_;
    std::optional<RemotePage> phone_;
};
