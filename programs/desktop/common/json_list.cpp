/*
 * Loads and saves a JSON array as one whole file, so changing an entry means reading the list,
 * editing it and writing all of it.
 */
#include "desktop/common/json_list.h"

#include <QJsonDocument>

#include "foundation/files.h"
#include "foundation/text.h"

namespace Webcam {

QJsonArray readJsonList(const QString& file) {
    const std::filesystem::path path = text::pathFromUtf8(file.toStdString());
    std::error_code ignored;
    if (!exists(path, ignored)) return {};
    const QByteArray content = QByteArray::fromStdString(files::read(path).value_or(""));
    const QJsonDocument document = QJsonDocument::fromJson(content);
    // Empty text is no array, so a file without content is put aside too.
    if (!document.isArray()) files::putAside(path);
    return document.array();
}

void writeJsonList(const QString& file, const QJsonArray& list) {
    std::ignore =
        files::replace(text::pathFromUtf8(file.toStdString()), QJsonDocument(list).toJson().toStdString());
}

}  // namespace Webcam
