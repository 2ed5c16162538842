#include "desktop/app/webcam_application.h"

#include <QEvent>
#include <QFontDatabase>
#include <QIcon>

#include "desktop/common/log.h"

namespace Webcam {
namespace {

void loadFonts() {
    for (const char* weight : {"Regular", "Bold"})
        if (QFontDatabase::addApplicationFont(QString(":/font/NotoSansCJKsc-%1.otf").arg(weight)) < 0)
            LOG_E() << "load font NotoSansCJKsc-" << weight << " failed!";
    QGuiApplication::setFont(QFont("Gilroy"));  // Where it isn't installed, Qt chooses one.
}

}  // namespace

WebcamApplication::WebcamApplication(int& argc, char** argv) : QApplication(argc, argv) {
    setWindowIcon(QIcon(":/image/appIcon"));
    loadFonts();
    installEventFilter(this);
    devices_ = platform::DeviceWatch::create([this] {
        QMetaObject::invokeMethod(this, &WebcamApplication::deviceChanged, Qt::QueuedConnection);
    });
    power_ = platform::PowerWatch::create([this](platform::PowerEvent event, int kind) {
        QMetaObject::invokeMethod(this, [=, this] { onPower(event, kind); }, Qt::QueuedConnection);
    });
}

bool WebcamApplication::eventFilter(QObject* object, QEvent* event) {
    if (event->type() == QEvent::MouseButtonPress || event->type() == QEvent::KeyPress)
        emit appMousePressEvent(object, event);
    return false;
}

void WebcamApplication::onPower(platform::PowerEvent event, int kind) {
    switch (event) {
        case platform::PowerEvent::Suspending:
            LOG_I() << "System is going to suspend";
            emit systemSuspendChanged();
            break;
        case platform::PowerEvent::ResumedAutomatically: LOG_I() << "System resumed automatically"; break;
        case platform::PowerEvent::ResumedByUser: LOG_I() << "System resumed from suspend"; break;
        case platform::PowerEvent::ResumedOther: LOG_I() << "System resumed from other: " << kind; break;
    }
}

}  // namespace Webcam

#include "moc_webcam_application.cpp"
