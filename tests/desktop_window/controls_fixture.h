#pragma once

#include <QJsonDocument>
#include <QJsonObject>

#include "desktop/camera/camera_korva.h"
#include "support/running_program.h"

/// The program of a user who knows that the picture can be dragged, and what its cameras really do.
struct ControlledProgram : RunningProgram {
    explicit ControlledProgram(const Options& options) : RunningProgram(options) {}
    explicit ControlledProgram(std::vector<std::string> cameras = {"--camera", "4c06"})
        : RunningProgram(
              {.cameras = std::move(cameras), .prepare = [](const ScratchPc&, Webcam::AppSettings& settings) {
                   settings.setDragGuideDisabled();
               }}) {}

    [[nodiscard]] QJsonDocument state(std::size_t camera = 0) const {
        return QJsonDocument::fromJson(QByteArray::fromStdString(Camsim::tell({"state", serial(camera)})));
    }
    [[nodiscard]] int number(const char* key, std::size_t camera = 0) const {
        return state(camera)[key].toInt();
    }
    /// A vendor control's value in hexadecimal digits.
    [[nodiscard]] QString unit(const char* control, std::size_t camera = 0) const {
        return state(camera)["units"][control].toString();
    }
    [[nodiscard]] bool turning(std::size_t camera = 0) const {
        const QString speeds = unit("A22", camera);
        return speeds.left(2) != "00" || speeds.mid(4, 2) != "00";
    }
    /// The writes to one control.
    [[nodiscard]] QStringList writes(const QString& control, std::size_t camera = 0) const {
        return QString::fromStdString(Camsim::tell({"commands", serial(camera)}))
            .split('\n')
            .filter(control + ' ');
    }
    void set(const std::string& change, std::size_t camera = 0) const {
        Camsim::tell({"set", serial(camera), change});
    }
    /// Returns when the portrait formats are offered.
    void turnPortraitVideoOn() {
        camera().setVerticalModeEnabled(true);
        EXPECT_TRUE(eventually([&] { return (*this)->previewer.formats().showRatio(); }));
    }
    /// Saves how things are now as a preset, and returns its id when the camera has told all that it knows.
    int addPreset() {
        Webcam::PresetSceneManager& presets = (*this)->controls.presets();
        presets.add();
        const int id = presets.presets().back().id;
        EXPECT_TRUE(eventually([&] { return presets.itemById(id).valid; }));
        return id;
    }

    /// Presses the mouse on a view, moves it, and keeps it down until release().
    void hold(const QString& path, QPoint by = {}) {
        const QQuickItem& target = item(path);
        pointer_ = target.mapToScene(target.boundingRect().center()).toPoint();
        QTest::mousePress(&window(), Qt::LeftButton, {}, pointer_);
        if (!by.isNull()) move(by);
    }
    void move(QPoint by) { QTest::mouseMove(&window(), pointer_ += by); }
    void release() { QTest::mouseRelease(&window(), Qt::LeftButton, {}, pointer_); }
    /// One notch forwards, over the picture or elsewhere.
    void turnWheel(QPointF place = {400, 300}) const {
        QWheelEvent wheel(place, window().mapToGlobal(place), {}, {0, 120}, {}, {}, Qt::NoScrollPhase, false);
        wheel.setTimestamp(QTest::lastMouseTimestamp += 20);  // Of two at one moment, Qt drops the second.
        QCoreApplication::sendEvent(&window(), &wheel);
    }

    /// Opens the right panel's section with this title if need be.
    void open(const QString& title) const { scrollTo(title, title); }
    /// Opens the section with this title if need be, and scrolls to a view in it.
    void scrollTo(const QString& path, const QString& title = "Picture") const {
        const QQuickItem& section = *item(title).parentItem();
        QQuickItem& area = *section.parentItem()->parentItem()->parentItem();
        const auto scroll = [&](double y) {
            const double lowest = area.property("contentHeight").toDouble() - area.height();
            area.setProperty("contentY", std::min(y, std::max(lowest, 0.0)));
        };
        if (!section.property("open").toBool()) {
            scroll(section.y());
            click(title);
        }
        scroll(item(path).mapToItem(&section, {}).y());
    }

private:
    QPoint pointer_;
};
