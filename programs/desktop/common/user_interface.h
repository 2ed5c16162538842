#pragma once

#include <QObject>
#include <QPointer>

class QQmlApplicationEngine;
class QQuickWindow;

namespace Webcam {

/// Which window the user works with, and in light or dark colours. QML reaches it as part of "Zeruzezera".
class UserInterface : public QObject {
    Q_OBJECT
    Q_PROPERTY(UIMode curUIMode READ curUIMode WRITE setCurUIMode NOTIFY curUIModeChanged)
    Q_PROPERTY(UIColorMode uiColorMode READ uiColorMode WRITE setUiColorMode NOTIFY uiColorModeChanged)
    Q_PROPERTY(bool isLightMode READ isLightMode NOTIFY isLightModeChanged)

public:
    enum UIMode { MainWindow, Toolbar, SystemTray };
    Q_ENUM(UIMode)
    enum UIColorMode { DeepColor, LightColor, AutoColor };
    Q_ENUM(UIColorMode)

    UserInterface();

    /// The engine whose first root object holds the windows. The first one given stays.
    void setMainWindow(QQmlApplicationEngine* engine);
    /// The window "mainWin"; null before the interface is loaded.
    QQuickWindow* mainWindow() const;

    UIMode curUIMode() const { return mode_; }
    UIColorMode uiColorMode() const { return colorMode_; }
    bool isLightMode() const { return light_; }

public slots:
    void setCurUIMode(UIMode mode);
    /// AutoColor takes what the system's settings say now.
    void setUiColorMode(UIColorMode mode);
    /// Shows the main window in place of the toolbar window; neither raises nor activates it.
    void ShowMainWindow();

signals:
    void curUIModeChanged();
    void uiColorModeChanged();
    void isLightModeChanged();

private:
    QObject* root() const;

    QPointer<QQmlApplicationEngine> engine_;
    UIMode mode_ = MainWindow;
    UIColorMode colorMode_ = DeepColor;
    bool light_ = false;
};

}  // namespace Webcam
