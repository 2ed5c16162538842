/*
 * Reads a JSON array from a file and writes one back; a file that can't be read, or that holds no
 * array, gives an empty list.
 */
#include "desktop/virtual_camera/settings/json_list.h"

#include <QJsonDocument>

#include "foundation/files.h"
#include "foundation/text.h"

namespace Webcam {

QJsonArray readJsonList(const QString& file) {
    const auto content = files::read(text::pathFromUtf8(file.toStdString()));
    return QJsonDocument::fromJson(QByteArray::fromStdString(content.value_or(""))).array();
}

void writeJsonList(const QString& file, const QJsonArray& list) {
    std::ignore =
        files::replace(text::pathFromUtf8(file.toStdString()), QJsonDocument(list).toJson().toStdString());
}

}  // namespace Webcam
