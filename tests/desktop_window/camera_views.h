#pragma once

#include "controls_fixture.h"
#include "desktop/camera/motion/video_modes.h"

/// The program with one camera of this product id, whose picture shows. The user knows the desk view already.
struct ProgramWithPicture : ControlledProgram {
    explicit ProgramWithPicture(const std::string& product = "4c06")
        : ControlledProgram({"--camera", product}) {
        (*this)->settings.setHostDeckViewPop(false);
        (*this)->settings.setPTZDeckViewPop(false);
        EXPECT_TRUE(hasPicture());
    }

    [[nodiscard]] bool hasPicture() {
        const Webcam::CameraPreviewer& previewer = (*this)->previewer;
        return eventually([&] { return previewer.previewing() && !previewer.resolutionSwitching(); });
    }
    /// Types over the number of a slider.
    void typeInto(const QString& slider, const QString& number) const {
        click(slider + "/ValueField");
        press(Qt::Key_A, Qt::ControlModifier);
        type(number);
        press(Qt::Key_Return);
    }
    /// All that the simulated camera has received.
    [[nodiscard]] std::string commands() const { return Camsim::tell({"commands", serial()}); }
    [[nodiscard]] bool entersMode(Webcam::VideoMode mode) {
        return eventually([&] { return camera().modes().mode() == mode; }) &&
               number("mode") == static_cast<int>(mode);
    }
    [[nodiscard]] bool entersPrivacy() {
        set("privacy=1");
        return eventually([&] { return camera().privacyModeChecked(); });
    }
};
