#include "desktop/common/user_interface.h"

#include <QQmlApplicationEngine>
#include <QQuickWindow>

#include "desktop/common/app_settings.h"
#include "desktop/common/log.h"
#include "platform/system/registry.h"

namespace Webcam {
namespace {

bool systemUsesLightColors() {
    using namespace platform::registry;
    const auto light =
        readU32(Hive::CurrentUser, "Software/Microsoft/Windows/CurrentVersion/Themes/Personalize",
                "AppsUseLightTheme");
    const std::uint32_t* const value = std::get_if<std::uint32_t>(&light);
    return !value || *value != 0;
}

}  // namespace

UserInterface::UserInterface() {
    setUiColorMode(UIColorMode(AppSettings::instance()->getUiColorMode()));
}

void UserInterface::setMainWindow(QQmlApplicationEngine* engine) {
    if (!engine_) engine_ = engine;
}

QObject* UserInterface::root() const {
    return engine_ ? engine_->rootObjects().value(0) : nullptr;
}

QQuickWindow* UserInterface::mainWindow() const {
    return root() ? root()->findChild<QQuickWindow*>("mainWin") : nullptr;
}

void UserInterface::setCurUIMode(UIMode mode) {
    mode_ = mode;
    LOG_I() << "switch to "
            << (mode == MainWindow ? "main_window"
                : mode == Toolbar  ? "toolbar"
                                   : "system tray");
    emit curUIModeChanged();
}

void UserInterface::setUiColorMode(UIColorMode mode) {
    colorMode_ = mode;
    const bool light = mode == LightColor || (mode == AutoColor && systemUsesLightColors());
    if (light != std::exchange(light_, light)) emit isLightModeChanged();
    AppSettings::instance()->setUiColorMode(mode);
    emit uiColorModeChanged();
}

void UserInterface::ShowMainWindow() {
    QObject* const toolbar = root() ? root()->findChild<QObject*>("toolbar") : nullptr;
    QQuickWindow* const bar = toolbar ? toolbar->findChild<QQuickWindow*>("bar") : nullptr;
    QQuickWindow* const window = mainWindow();
    if (!window || !bar) {
        LOG_W() << "assert failed!";
        return;
    }
    LOG_I() << "Visibility type: " << int(window->visibility());
    window->show();
    bar->hide();
    setCurUIMode(MainWindow);
}

}  // namespace Webcam

#include "moc_user_interface.cpp"
