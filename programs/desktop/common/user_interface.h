#pragma once

#include <QObject>
#include <QPointer>
#include <QRect>
#include <QTimer>
#include <QWindow>

#include "desktop/common/maintenance.h"
#include "desktop/common/theme.h"

class QQmlApplicationEngine;
class QQuickWindow;

namespace Webcam {

/// Which window the user works with, in which colours, and what the views of several features must know of
/// each other. QML reaches it as part of "Zeruzezera".
class UserInterface : public Maintenance {
    Q_OBJECT
    /// The answer to everybody who must know whether the main window is there.
    Q_PROPERTY(MainWindowState mainWindowState READ mainWindowState NOTIFY mainWindowStateChanged)
    /// All windows are hidden for a picture of the screen. None of them is closed, and they come back.
    Q_PROPERTY(bool windowsAside READ windowsAside NOTIFY windowsAsideChanged)
    Q_PROPERTY(bool showToolWin READ showToolWin WRITE setShowToolWin NOTIFY showToolWinChanged)
    Q_PROPERTY(UIColorMode uiColorMode READ uiColorMode WRITE setUiColorMode NOTIFY uiColorModeChanged)
    Q_PROPERTY(bool isLightMode READ isLightMode WRITE setIsLightMode NOTIFY isLightModeChanged)

    /// A pop-up covers the preview. Pop-ups that a LazyPopup makes keep this up to date.
    Q_PROPERTY(bool hasSecondaryPopup READ hasSecondaryPopup WRITE setHasSecondaryPopup NOTIFY
                   hasSecondaryPopupChanged)
    Q_PROPERTY(bool hasBeginnerGuidePopup MEMBER hasBeginnerGuidePopup_ NOTIFY hasBeginnerGuidePopupChanged)
    /// Only another system asks its user for the permission to use a camera.
    Q_PROPERTY(bool showSystemPermissions READ showSystemPermissions NOTIFY showSystemPermissionsChanged)
    /// An update waits for the user.
    Q_PROPERTY(bool showRedDot MEMBER showRedDot_ NOTIFY showRedDotChanged)
    Q_PROPERTY(bool enableDev READ enableDev CONSTANT)

    // No view reads this; its name is kept.
    Q_PROPERTY(UIMode curUIMode READ curUIMode WRITE setCurUIMode NOTIFY curUIModeChanged)

public:
    enum UIMode { MainWindow, Toolbar, SystemTray };
    Q_ENUM(UIMode)
    /// Away: the user has closed it or works with the toolbar. A minimized one goes on with what it does.
    enum MainWindowState { Away, Minimized, Shown };
    Q_ENUM(MainWindowState)
    enum UIColorMode { DeepColor, LightColor, AutoColor };
    Q_ENUM(UIColorMode)

    UserInterface();

    /// The engine whose first root object holds the windows, once it is loaded. The first one given stays.
    void setMainWindow(QQmlApplicationEngine* engine);
    /// The window "mainWin"; null before the interface is loaded.
    [[nodiscard]] QQuickWindow* mainWindow() const;

    [[nodiscard]] UIMode curUIMode() const { return mode_; }
    [[nodiscard]] MainWindowState mainWindowState() const { return mainWindowState_; }
    [[nodiscard]] bool windowsAside() const { return windowsAside_; }
    [[nodiscard]] bool showToolWin() const { return showToolWin_; }
    void setShowToolWin(bool shown);
    /// Shows the toolbar window in place of the main window.
    Q_INVOKABLE void ShowToolbar();
    /// From the main window to the toolbar, if the views have nothing to ask first; from everywhere else to
    /// the main window.
    void SwitchUIMode();
    /// Shows the main window a moment from now.
    Q_INVOKABLE void StartShowUITimer();

    [[nodiscard]] Theme& theme() { return theme_; }
    [[nodiscard]] UIColorMode uiColorMode() const { return colorMode_; }
    [[nodiscard]] bool isLightMode() const { return theme_.isLightMode(); }
    void setIsLightMode(bool light) {
        theme_.choose(light ? platform::Appearance::Light : platform::Appearance::Dark);
    }

    [[nodiscard]] bool hasSecondaryPopup() const { return hasSecondaryPopup_; }
    void setHasSecondaryPopup(bool has);
    [[nodiscard]] bool showSystemPermissions() const { return false; }
    void setShowRedDot(bool shown);
    [[nodiscard]] bool enableDev() const;

    /// Puts a window that shows before all others, whole on a screen, and gives it the keyboard: its user has
    /// asked for it.
    Q_INVOKABLE void bringToFront(QObject* window) const;
    /// For anything but a window it is the primary screen's. Empty without a screen.
    Q_INVOKABLE QRect screenAvailableGeometryForWindow(QObject* window) const;

    Q_INVOKABLE void showDragGuideToUser() { emit showDragGuide(); }
    Q_INVOKABLE void showBackgroundCountExceedToast() { emit showToast("background_count_exceed"); }
    Q_INVOKABLE void reportToolbarClickEvent(const QString& function) const;

    /// Opens the settings of another system, where its user can grant what showSystemPermissions asks for.
    Q_INVOKABLE void openMacSystemPrivacyPanel() const {}

    // No view calls these; their names are kept. Without a screen they answer 1920 by 1080, an empty
    // rectangle and 0.
    Q_INVOKABLE int primaryScreenW() const;
    Q_INVOKABLE int primaryScreenH() const;
    Q_INVOKABLE QRect screenAvailableGeometry() const;
    /// The top of the screen that holds the toolbar window.
    Q_INVOKABLE int getCurScreenY() const;

public slots:
    /// Only records the mode, for a view that has switched the windows itself.
    void setCurUIMode(UIMode mode);
    /// AutoColor follows the system's settings.
    void setUiColorMode(UIColorMode mode);
    /// Shows the main window in place of the toolbar window; neither raises nor activates it.
    void ShowMainWindow();
    /// The same, unless the user sees it already.
    void onShowMainWindow();
    /// The same, before all other windows: for a question, and for what was asked for elsewhere, as in the
    /// tray, by a hotkey or on a phone.
    void bringMainWindow();
    /// The user wants to see it no more. Only the tray brings a hidden window back; where there is none, it
    /// is minimized.
    void closeMainWindow();
    /// Told before the windows are hidden, and when they are back.
    void setWindowsAside(bool aside);

signals:
    void curUIModeChanged();
    void mainWindowStateChanged();
    void windowsAsideChanged();
    void showToolWinChanged();
    void uiColorModeChanged();
    void isLightModeChanged();
    void hasSecondaryPopupChanged();
    void hasBeginnerGuidePopupChanged();
    void showSystemPermissionsChanged();
    void showRedDotChanged();

    /// A short notice for the user, as a translation key.
    void showToast(const QString& toast);
    void showDragGuide();
    void toolbarRequested();
    /// The time of StartShowUITimer() is over, and the main window is shown.
    void mainWindowReturned();

private:
    void showUI();
    void bringIntoView(QWindow& window) const;
    void followMainWindow(QWindow::Visibility visibility);
    void setMainWindowState(MainWindowState state);
    [[nodiscard]] QObject* root() const;
    [[nodiscard]] QQuickWindow* toolbarWindow() const;

    QPointer<QQmlApplicationEngine> engine_;
    UIMode mode_ = MainWindow;
    MainWindowState mainWindowState_ = Away;
    bool windowsAside_ = false;
    bool showToolWin_ = false;
    QTimer showUiTimer_;
    UIColorMode colorMode_ = DeepColor;
    Theme theme_;
    bool hasSecondaryPopup_ = false;
    bool hasBeginnerGuidePopup_ = false;
    bool showRedDot_ = false;
};

}  // namespace Webcam
