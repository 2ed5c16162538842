/*
 * Shows one QML file in a window together with the objects of a Stage, or saves a picture of it
 * after three seconds and ends. The stage registers its singletons before the view loads the
 * sheet, which may import them. The exit code is 1 if the sheet doesn't load or the picture can't
 * be saved.
 */
#include <QApplication>
#include <QQuickStyle>
#include <QQuickView>
#include <QTemporaryDir>
#include <QTimer>

#include "desktop/shell/fonts.h"
#include "gallery/stage.h"

/// gallery SHEET.QML [light|dark] [LANGUAGE] [PICTURE.PNG]: shows a sheet of controls, or writes it into a
/// picture.
int main(int argc, char* argv[]) {
    // Set before the application is made, so that settings and data go into a folder that is
    // deleted at the end.
    const QTemporaryDir home;
    for (const char* name : {"HOME", "XDG_DATA_HOME", "XDG_CONFIG_HOME"})
        qputenv(name, home.path().toUtf8());
    QQuickStyle::setStyle("Basic");
    QApplication application(argc, argv);
    const QStringList arguments = application.arguments();
    if (arguments.size() < 2) qFatal("usage: gallery SHEET.QML [light|dark] [LANGUAGE] [PICTURE.PNG]");

    Webcam::loadFonts();
    Stage stage;
    using Interface = Webcam::UserInterface;
    stage.cameras.setUiColorMode(arguments.value(2) == "dark" ? Interface::DeepColor : Interface::LightColor);
    stage.translator.onChangeLanguage(arguments.value(3, "English"));

    QQuickView view(QUrl::fromLocalFile(arguments[1]));
    if (view.status() != QQuickView::Ready) return 1;
    view.show();
    const QString picture = arguments.value(4);
    if (!picture.isEmpty())
        QTimer::singleShot(3000, &view,
                           [&] { QCoreApplication::exit(view.grabWindow().save(picture) ? 0 : 1); });
    return application.exec();
}
