#pragma once

#include <QSignalSpy>

#include "support/cloudsim.h"
#include "support/running_program.h"

/// What must be there before the program starts, and outlast it.
struct CloudOfProgram {
    std::optional<Cloudsim> cloud;
};

/// The whole program on a PC on which the maker's services run, with these settings of cloudsim.
class ProgramWithCloud : public CloudOfProgram, public RunningProgram {
public:
    explicit ProgramWithCloud(const std::vector<std::string>& settings,
                              const std::vector<std::string>& cameras = {"--camera", "4c06"},
                              bool firstStart = false)
        : RunningProgram({.cameras = cameras,
                          .firstStart = firstStart,
                          .prepare = [&](const ScratchPc&, Webcam::AppSettings& stored) {
                              stored.setEnableReportData(true);
                              cloud.emplace(settings);
                          }}) {}

    void openAbout() {
        evaluate("Views.softwareSettings.open()");
        click("SettingLeftPane/About");
    }

    /// For a view of the About page that lies below its visible part.
    void scrollAndClick(const QString& path) {
        QQuickItem& page = item("PreferencePage");
        page.setProperty("contentY",
                         std::max(page.property("contentHeight").toDouble() - page.height(), 0.0));
        click("About/" + path);
    }
};
