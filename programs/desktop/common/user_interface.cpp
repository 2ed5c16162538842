/*
 * Switches between the main window and the toolbar window, and holds state that several views
 * share. The windows are looked up by object name under the engine's first root object at each
 * use, so a call made before loading finds none and mostly does nothing. Two records run side by
 * side: the mode, set by whoever switches, and the main window's state, which follows the
 * visibility that Qt reports. Setters mostly compare old and new value and signal only a
 * difference, which keeps bindings from running in circles.
 */
#include "desktop/common/user_interface.h"

#include <QGuiApplication>
#include <QQmlApplicationEngine>
#include <QQuickWindow>
#include <QScreen>
#include <QSystemTrayIcon>

#include "desktop/common/app_settings.h"
#include "desktop/common/event_tracker.h"
#include "desktop/common/log.h"
#include "platform/devices/window_frame.h"

namespace Webcam {
namespace {

using namespace std::chrono_literals;

// A value outside the list gives an empty string, not an access out of range.
QString WindowTypeName(UserInterface::UIMode mode) {
    return QStringList{"main_window", "toolbar", "system_tray"}.value(mode);
}

QSize primaryScreenSize() {
    const QScreen* const screen = QGuiApplication::primaryScreen();
    if (!screen) LOG_E() << "NULLPTR!!!";
    return screen && screen->size().isValid() ? screen->size() : QSize(1920, 1080);
}

}  // namespace

UserInterface::UserInterface() {
    // Connected before the stored mode is applied: the theme starts out dark, so a stored
    // LightColor already changes it in the next line.
    connect(&theme_, &Theme::isLightModeChanged, this, &UserInterface::isLightModeChanged);
    setUiColorMode(UIColorMode(AppSettings::instance()->getUiColorMode()));
    showUiTimer_.setSingleShot(true);
    showUiTimer_.setInterval(300ms);
    connect(&showUiTimer_, &QTimer::timeout, this, &UserInterface::showUI);
    // The taskbar, too, brings the main window back after the toolbar was closed.
    connect(
        this, &UserInterface::mainWindowStateChanged, this,
        [this] {
            // Queued, because ShowMainWindow() makes the window visible before it sets the mode.
            // Called directly, this would still find the mode Toolbar and enter ShowMainWindow() a
            // second time; later it finds MainWindow and does nothing.
            if (mainWindowState_ == Shown) onShowMainWindow();
        },
        Qt::QueuedConnection);
}

// Windows

void UserInterface::setMainWindow(QQmlApplicationEngine* engine) {
    // Call this after the engine has loaded its root object. A later call returns here for as long
    // as the first engine lives, so a window that was missing then is not followed afterwards.
    if (engine_) return;
    engine_ = engine;
    const QQuickWindow* const window = mainWindow();
    if (!window) return;
    connect(window, &QWindow::visibilityChanged, this, &UserInterface::followMainWindow);
    // The signal tells only of later changes, so the present visibility is taken over by hand.
    followMainWindow(window->visibility());
}

QObject* UserInterface::root() const {
    return engine_ ? engine_->rootObjects().value(0) : nullptr;
}

QQuickWindow* UserInterface::mainWindow() const {
    return root() ? root()->findChild<QQuickWindow*>("mainWin") : nullptr;
}

QQuickWindow* UserInterface::toolbarWindow() const {
    const QObject* const toolbar = root() ? root()->findChild<QObject*>("toolbar") : nullptr;
    return toolbar ? toolbar->findChild<QQuickWindow*>("bar") : nullptr;
}

void UserInterface::setCurUIMode(UIMode mode) {
    // Reported before mode_ is overwritten, since the event needs the old mode as its start. A
    // call with the same mode is reported and signalled as well.
    EventTracker::instance()->ReportEventWithCameraInfo(
        "window_switch_status",
        {{"starting_status", WindowTypeName(mode_)}, {"ending_status", WindowTypeName(mode)}});
    EventTracker::instance()->Provide("app_status", WindowTypeName(mode));
    mode_ = mode;
    if (mode == SystemTray) showToolWin_ = false;
    LOG_I() << "switch to " << (mode == SystemTray ? "system tray" : WindowTypeName(mode));
    emit curUIModeChanged();
}

void UserInterface::setWindowsAside(bool aside) {
    // The flag changes before followMainWindow() runs. On the way aside that call returns at once;
    // on the way back it catches up with what the window did meanwhile.
    if (std::exchange(windowsAside_, aside) == aside) return;
    emit windowsAsideChanged();
    if (const QQuickWindow* const window = mainWindow()) followMainWindow(window->visibility());
}

void UserInterface::followMainWindow(QWindow::Visibility visibility) {
    // Hiding for a picture of the screen would otherwise count as Away, as if the user had closed
    // the window.
    if (windowsAside_) return;
    // A window that was closed where there is no tray is minimized, and away all the same.
    if (visibility == QWindow::Minimized && mainWindowState_ == Away) return;
    // Whatever is neither hidden nor minimized counts as Shown: windowed, maximised and full
    // screen alike.
    setMainWindowState(visibility == QWindow::Hidden      ? Away
                       : visibility == QWindow::Minimized ? Minimized
                                                          : Shown);
}

void UserInterface::setMainWindowState(MainWindowState state) {
    if (std::exchange(mainWindowState_, state) != state) emit mainWindowStateChanged();
}

void UserInterface::setShowToolWin(bool shown) {
    if (std::exchange(showToolWin_, shown) != shown) emit showToolWinChanged();
}

void UserInterface::ShowMainWindow() {
    if (!engine_) return;
    QQuickWindow* const window = mainWindow();
    QQuickWindow* const bar = toolbarWindow();
    if (!window || !bar) {
        LOG_W() << "assert failed!";
        return;
    }
    LOG_I() << "Visibility type: " << int(window->visibility());
    // The window is moved while it may still be hidden, so that it does not appear in one place
    // and jump to another.
    bringIntoView(*window);
    // Unlike show(), this leaves a maximised window maximised.
    window->setWindowStates(window->windowStates() & ~Qt::WindowMinimized);
    window->setVisible(true);
    bar->hide();
    setShowToolWin(false);
    setCurUIMode(MainWindow);
}

void UserInterface::onShowMainWindow() {
    if (mode_ != MainWindow || mainWindowState_ != Shown) ShowMainWindow();
}

void UserInterface::bringMainWindow() {
    onShowMainWindow();
    bringToFront(mainWindow());
}

void UserInterface::bringToFront(QObject* object) const {
    // Null and objects that are no window end here, so callers may pass the result of mainWindow()
    // unchecked.
    auto* const window = qobject_cast<QWindow*>(object);
    if (!window) return;
    bringIntoView(*window);
    window->raise();
    platform::frame::activate(window->winId());
    window->requestActivate();
}

/// A screen may have become smaller, or gone, since the window was placed.
void UserInterface::bringIntoView(QWindow& window) const {
    // Moving such a window makes no sense: the window system sets its geometry.
    if (window.windowStates() & (Qt::WindowMaximized | Qt::WindowFullScreen)) return;
    const QRect area = window.geometry();
    // Taking away each screen in turn lets a window that spans two screens pass as wholly visible.
    // What is left over lies on none of them.
    QRegion outside(area);
    for (const QScreen* screen : QGuiApplication::screens())
        outside -= screen->availableGeometry();
    if (outside.isEmpty()) return;
    const QRect room = screenAvailableGeometryForWindow(&window);
    // With a room from 0 to 1920, a window 1000 wide at 1500 moves to min(1500, 920) = 920. One
    // 2200 wide gets -280 from the inner part, and the outer max() lifts it to 0, so the left and
    // top edges win when it does not fit.
    window.setPosition(std::max(room.x(), std::min(area.x(), room.x() + room.width() - area.width())),
                       std::max(room.y(), std::min(area.y(), room.y() + room.height() - area.height())));
}

void UserInterface::closeMainWindow() {
    QQuickWindow* const window = mainWindow();
    if (!window) return;
    // Hiding is enough here: the visibility signal leads through followMainWindow() to Away.
    if (QSystemTrayIcon::isSystemTrayAvailable()) return window->hide();
    // Its other states stay, so that a maximised window comes back maximised.
    window->setWindowStates(window->windowStates() | Qt::WindowMinimized);
    window->setVisible(true);  // It was hidden while the toolbar stood in for it.
    // Set last, because minimizing may have reported Minimized just before. From now on
    // followMainWindow() ignores that visibility while the state is Away.
    setMainWindowState(Away);
}

void UserInterface::ShowToolbar() {
    setShowToolWin(true);
    if (!engine_) return;
    QQuickWindow* const window = mainWindow();
    QQuickWindow* const bar = toolbarWindow();
    if (!window || !bar) {
        LOG_W() << "assert failed!";
        return;
    }
    // A main window that is still due from StartShowUITimer() would otherwise replace the toolbar
    // again.
    showUiTimer_.stop();
    bar->show();
    window->hide();
    setCurUIMode(Toolbar);
}

void UserInterface::SwitchUIMode() {
    mode_ == MainWindow ? emit toolbarRequested() : ShowMainWindow();
}

void UserInterface::StartShowUITimer() {
    LOG_I() << "StartShowUITimer";
    // Starting a running timer begins its 300 ms anew, so several calls in a row show the window
    // once, after the last.
    showUiTimer_.start();
}

void UserInterface::showUI() {
    LOG_I() << "show UI!";
    ShowMainWindow();
    emit mainWindowReturned();
}

// What views share

void UserInterface::setUiColorMode(UIColorMode mode) {
    colorMode_ = mode;
    if (mode == DeepColor || mode == LightColor) setIsLightMode(mode == LightColor);
    // Without a choice of its own the theme falls back to the system's appearance, which it has
    // kept up to date all along.
    if (mode == AutoColor) theme_.choose(std::nullopt);
    AppSettings::instance()->setUiColorMode(mode);
    emit uiColorModeChanged();
}

void UserInterface::setHasSecondaryPopup(bool has) {
    LOG_I() << "set Has Secondary Popup : " << has;
    if (std::exchange(hasSecondaryPopup_, has) != has) emit hasSecondaryPopupChanged();
}

void UserInterface::setShowRedDot(bool shown) {
    if (std::exchange(showRedDot_, shown) != shown) emit showRedDotChanged();
}

bool UserInterface::enableDev() const {
    return AppSettings::instance()->enableDevelop();
}

void UserInterface::reportToolbarClickEvent(const QString& function) const {
    EventTracker::instance()->ReportEventWithCameraInfo("click_toolbar_function",
                                                        {{"current_type", function}});
}

// Screens

int UserInterface::primaryScreenW() const {
    return primaryScreenSize().width();
}

int UserInterface::primaryScreenH() const {
    return primaryScreenSize().height();
}

QRect UserInterface::screenAvailableGeometry() const {
    const QScreen* const screen = QGuiApplication::primaryScreen();
    return screen ? screen->availableGeometry() : QRect();
}

QRect UserInterface::screenAvailableGeometryForWindow(QObject* object) const {
    const auto* const window = qobject_cast<QWindow*>(object);
    return window && window->screen() ? window->screen()->availableGeometry() : screenAvailableGeometry();
}

int UserInterface::getCurScreenY() const {
    const QQuickWindow* const bar = toolbarWindow();
    // The position counts in the desktop that all screens share, so it need not be 0.
    if (bar && bar->screen()) return bar->screen()->geometry().y();
    LOG_I() << (engine_ ? "screen is null!" : "engine_ is null!");
    return 0;
}

}  // namespace Webcam

#include "moc_user_interface.cpp"
