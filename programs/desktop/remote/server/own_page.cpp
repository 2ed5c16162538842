#include "desktop/remote/server/own_page.h"

#include <QFile>
#include <QFileInfo>
#include <QHash>
#include <QRegularExpression>

#include "desktop/common/region.h"

namespace Webcam {
namespace {

/// The table of texts that came with the page has all that it needs; a downloaded one may be older.
QString placeOf(const QString& name, const QString& language) {
    if (!language.isEmpty()) return Helper::GetBuiltinTranslationFilePath(language);
    if (name == "icons.ttf") return ":/qml/qml/custom/iconfont.ttf";
    return ":/remote/" + (name.isEmpty() ? "index.html" : name);
}

}  // namespace

std::optional<PageFile> ownPageFile(const QString& target) {
    static const QRegularExpression kForm(R"(^/v3/ostrel/(texts/([\w-]+)\.json|\w+\.\w+|)(\?|$))");
    static const QHash<QString, QByteArray> kTypes{
        {"html", "text/html; charset=UTF-8"},        {"css", "text/css; charset=UTF-8"},
        {"js", "text/javascript; charset=UTF-8"},    {"proto", "text/plain; charset=UTF-8"},
        {"json", "application/json; charset=UTF-8"}, {"ttf", "font/ttf"}};
    const QRegularExpressionMatch match = kForm.match(target);
    if (!match.hasMatch()) return {};
    QFile file(placeOf(match.captured(1), match.captured(2)));
    if (!file.open(QIODevice::ReadOnly)) return {};
    return PageFile{.content = file.readAll(), .type = kTypes.value(QFileInfo(file).suffix())};
}

}  // namespace Webcam
