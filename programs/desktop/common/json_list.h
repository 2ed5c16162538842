#pragma once

#include <QJsonArray>
#include <QString>

namespace Webcam {

/// The array that a file holds; empty for a missing file, and for one with anything else in it, which is put
/// aside.
[[nodiscard]] QJsonArray readJsonList(const QString& file);
/// Replaces the file whole. A failure is logged and leaves the old file.
void writeJsonList(const QString& file, const QJsonArray& list);

}  // namespace Webcam
