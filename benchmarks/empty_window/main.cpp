#include <QGuiApplication>
#include <QQuickWindow>
#include <cstdio>

/// The least that a Qt Quick program can show.
int main(int argc, char* argv[]) {
    QGuiApplication application(argc, argv);
    QQuickWindow window;
    QObject::connect(&window, &QQuickWindow::frameSwapped, &window, [] {
        std::puts("first frame shown");
        std::fflush(stdout);
    });
    window.resize(1320, 724);
    window.show();
    return application.exec();
}
