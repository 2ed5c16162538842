#include "desktop/shell/fonts.h"

#include <QDir>
#include <QFontDatabase>
#include <QGuiApplication>
#include <QResource>

#include "desktop/common/log.h"

namespace Webcam {

namespace {

/// The system maps a font into memory with the program. By its file name it would be copied, twice.
int addFontWithoutCopy(const QString& path) {
    const QResource font(path);
    return QFontDatabase::addApplicationFontFromData(
        QByteArray::fromRawData(reinterpret_cast<const char*>(font.data()), font.size()));
}

}  // namespace

void loadFonts() {
    for (const QFileInfo& font : QDir(":/font").entryInfoList())
        if (addFontWithoutCopy(font.filePath()) < 0) LOG_E() << "load font " << font.baseName() << " failed!";
    // What one of them lacks, the next ones have. Only the emoji are the PC's.
    const QStringList fonts{"Ostrel Sans CJK SC",     "Ostrel Sans",      "Ostrel Sans Arabic",
                            "Ostrel Sans Devanagari", "Ostrel Sans Thai", "Noto Color Emoji"};
    for (const char* wanted : {"Gilroy", "Segoe UI", "SimSun", "Ostrel Sans CJK JP", "Ostrel Sans CJK TC"})
        QFont::insertSubstitutions(wanted, fonts);
    QGuiApplication::setFont(QFont("Gilroy"));
}

}  // namespace Webcam
