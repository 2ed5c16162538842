#pragma once

#include <QQuickItem>
#include <QQuickWindow>
#include <QTest>
#include <functional>
#include <optional>

#include <gmock/gmock.h>

#include "desktop/app/program.h"
#include "desktop/camera/camera_korva.h"
#include "support/camsim.h"
#include "support/patience.h"
#include "support/scratch_pc.h"

/// The whole desktop program with its windows, on a PC of its own, used as its user would. Every warning of
/// QML fails the test.
///
///     RunningProgram app({.cameras = {"--camera", "4c05"}});
///     app.click("mirrorSwitch");
///     EXPECT_TRUE(eventually([&] { return app.camera().mirrorChecked(); }));
///
/// Views are found by their objectName, their Accessible.name, their text or their type ("MoreSettings");
/// "outer/inner" looks inside another view.
class RunningProgram {
public:
    struct Options {
        /// The words of `camsim run`; without any, no camera is connected.
        std::vector<std::string> cameras{"--camera", "4c06"};
        /// The user has not yet answered the question about usage data, nor seen the beginner guide.
        bool firstStart = false;
        /// The window opens with its film of two seconds, which most tests skip.
        bool entrance = false;
        /// Runs before the program is made: the place for stored settings and facts of the PC.
        std::function<void(const ScratchPc&, Webcam::AppSettings&)> prepare;
    };

    /// Returns when the main window shows and, with a camera, has unfolded.
    explicit RunningProgram(const Options& options);
    RunningProgram();
    ~RunningProgram();

    /// Ends the program as its user would and starts it again on the same PC, where something may happen
    /// meanwhile.
    void restart(const std::function<void()>& meanwhile = [] {});

    Webcam::Program* operator->() { return &*program_; }
    [[nodiscard]] Webcam::CameraKorva& camera() { return *program_->cameras.camera(); }
    [[nodiscard]] const ScratchPc& pc() const { return pc_; }
    [[nodiscard]] const std::string& serial(std::size_t camera = 0) const { return camsim_->serial(camera); }
    [[nodiscard]] QQuickWindow& window() const { return *program_->cameras.mainWindow(); }
    [[nodiscard]] QQuickWindow& toolbar() const;
    /// What the preview shows to the user; invalid without a picture.
    [[nodiscard]] const QVideoFrame& previewed() const { return previewed_; }
    /// What the program has asked of the desktop, such as to open a page; one request a line.
    [[nodiscard]] QString desktopRequests() const;

    /// The view that the user can see now, in any window; null when there is none.
    [[nodiscard]] QQuickItem* find(const QString& path) const;
    /// Every object of a QML type, such as "LazyPopup", whether it shows or not.
    [[nodiscard]] QObjectList all(const QString& type) const;
    /// Whether the view shows, or is gone, within the limit.
    [[nodiscard]] bool shows(const QString& path) const;
    [[nodiscard]] bool hides(const QString& path) const;
    /// How long item() and the clicks wait for their view.
    void setPatience(std::chrono::milliseconds patience) { patience_ = patience; }
    /// Waits until the view shows and has come to rest; throws when it doesn't.
    QQuickItem& item(const QString& path) const;
    /// Evaluates JavaScript with the ids of webcam.qml and Workspace.qml: "Views.exitprivacyMsg.shown".
    QVariant evaluate(const QString& expression) const;

    /// These wait for the view as item() does, and aim at its middle.
    void click(const QString& path, Qt::MouseButton button = Qt::LeftButton) const;
    void hover(const QString& path) const;
    void drag(const QString& path, QPoint by) const;
    /// Keys go to the window that has the focus.
    void type(const QString& text) const;
    void press(Qt::Key key, Qt::KeyboardModifiers modifiers = {}) const;

    /// Writes NAME.png of the main window, or of another, into the folder that the variable SCREENSHOTS
    /// names; without it, nothing. Shadows and video need a screen: QT_QPA_PLATFORM=xcb.
    void screenshot(const QString& name, QQuickWindow* other = nullptr) const;

private:
    void start();
    void end();

    ScratchPc pc_;
    bool entrance_ = false;
    std::chrono::milliseconds patience_;
    std::optional<Camsim> camsim_;
    std::optional<Webcam::AppSettings> settings_;
    std::optional<Webcam::Program> program_;
    QVideoFrame previewed_;
    QtMessageHandler previousHandler_;
};
