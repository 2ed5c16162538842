#include "desktop/shell/fonts.h"

#include <QDir>
#include <QFontDatabase>
#include <QGuiApplication>

#include "desktop/common/log.h"

namespace Webcam {

void loadFonts() {
    for (const QFileInfo& font : QDir(":/font").entryInfoList())
        if (QFontDatabase::addApplicationFont(font.filePath()) < 0)
            LOG_E() << "load font " << font.baseName() << " failed!";
    // What one of them lacks, the next ones have.
    const QStringList own{"Ostrel Sans CJK SC", "Ostrel Sans", "Ostrel Sans Arabic", "Ostrel Sans Devanagari",
                          "Ostrel Sans Thai"};
    for (const char* wanted : {"Gilroy", "Segoe UI", "SimSun", "Ostrel Sans CJK JP", "Ostrel Sans CJK TC"})
        QFont::insertSubstitutions(wanted, own);
    QGuiApplication::setFont(QFont("Gilroy"));
}

}  // namespace Webcam
