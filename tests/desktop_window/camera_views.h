#pragma once

#include <QJsonDocument>
#include <QJsonObject>

#include "support/running_program.h"

/// The program with one camera of this product id, whose picture shows. The user knows the desk view already.
struct ProgramWithPicture : RunningProgram {
    explicit ProgramWithPicture(const std::string& product = "4c06")
        : RunningProgram({.cameras = {"--camera", product},
                          .prepare = [](const ScratchPc&, Webcam::AppSettings& settings) {
                              settings.setHostDeckViewPop(false);
                              settings.setPTZDeckViewPop(false);
                          }}) {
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
    /// Changes the simulated camera itself.
    void set(const std::string& change) const { Camsim::tell({"set", serial(), change}); }
    /// What the simulated camera keeps, and the commands that it has received.
    [[nodiscard]] QJsonObject cameraState() const {
        return QJsonDocument::fromJson(QByteArray::fromStdString(Camsim::tell({"state", serial()}))).object();
    }
    [[nodiscard]] std::string commands() const { return Camsim::tell({"commands", serial()}); }
    [[nodiscard]] bool entersMode(Webcam::VideoMode mode) {
        return eventually([&] { return camera().modes().mode() == mode; }) &&
               cameraState()["mode"] == static_cast<int>(mode);
    }
    [[nodiscard]] bool entersPrivacy() {
        set("privacy=1");
        return eventually([&] { return camera().privacyModeChecked(); });
    }
};
