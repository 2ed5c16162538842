#include "desktop/shell/fonts.h"

#include <QFontDatabase>
#include <QGuiApplication>

#include "desktop/common/log.h"

namespace Webcam {

void loadFonts() {
    for (const char* weight : {"Regular", "Bold", "Medium"})
        if (QFontDatabase::addApplicationFont(QString(":/font/NotoSansCJKsc-%1.otf").arg(weight)) < 0)
            LOG_E() << "load font NotoSansCJKsc-" << weight << " failed!";
    for (const char* wanted : {"Gilroy", "Segoe UI", "SimSun"})
        QFont::insertSubstitution(wanted, "Noto Sans CJK SC");
    QGuiApplication::setFont(QFont("Gilroy"));
}

}  // namespace Webcam
