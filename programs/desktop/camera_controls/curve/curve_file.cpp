/*
 * Keeps a tone curve as JSON, in a file found by the camera's serial number. What read() parses
 * passes through usable(), so a caller gets either the stored points or the neutral ones. write()
 * stores points as they come, without that check. takeOver() has to run before read() for a file
 * under the display name to be found.
 */
#include "desktop/camera_controls/curve/curve_file.h"

#include <QDir>
#include <QFile>
#include <QJsonArray>
#include <QJsonDocument>
#include <QJsonObject>
#include <QRectF>
#include <algorithm>

#include "desktop/camera_controls/curve/sampling.h"
#include "desktop/common/log.h"
#include "desktop/common/path_helper.h"
#include "foundation/files.h"
#include "foundation/text.h"

namespace Webcam::curve_file {
namespace {

constexpr QLatin1StringView kPoints("curve_info");
// The colons belong to the keys.
constexpr QLatin1StringView kX("x:");
constexpr QLatin1StringView kY("y:");

// 1025 points make 1024 segments, and displayLine() still has one of its 1024 steps for each.
constexpr int kMostPoints = 1025;

/// A drag could once leave a point a little outside the canvas.
bool isNearCanvas(QPointF point) {
    // The box reaches from -0.25 to 1.25 both ways. NaN needs its own test, since it passes
    // comparisons made to find what is outside.
    return QRectF(-0.25, -0.25, 1.5, 1.5).contains(point) && !qIsNaN(point.x() + point.y());
}

double coordinate(const QJsonValue& point, QLatin1StringView key) {
    // A missing or non-numeric value reads as 0.
    return static_cast<float>(point[key].toDouble());
}

}  // namespace

CurvePoints usable(const CurvePoints& points) {
    if (points.size() < 2) return kNeutralCurve;
    // Equal x values count as sorted.
    if (points.size() <= kMostPoints && std::ranges::all_of(points, isNearCanvas) &&
        std::ranges::is_sorted(points, {}, &QPointF::x)) {
        return points;
    }
    LOG_W() << "a stored tone curve is damaged, the neutral one is used";
    return kNeutralCurve;
}

CurvePoints read(const QString& serial) {
    QFile file(PathHelper::GetCurveFile(serial));
    if (!QFileInfo(file).isFile() || !file.open(QIODevice::ReadOnly)) {
        LOG_V() << "open curve file failed!";
        return kNeutralCurve;
    }
    QJsonParseError error;
    const QJsonDocument document = QJsonDocument::fromJson(file.readAll(), &error);
    // The empty document then yields no points, and so the neutral curve.
    if (document.isNull()) LOG_W() << "parse json failed! " << error.errorString();
    CurvePoints points;
    for (const QJsonValue& point : document[kPoints].toArray())
        points.append({coordinate(point, kX), coordinate(point, kY)});
    return usable(points);
}

void write(const QString& serial, const CurvePoints& points) {
    QJsonArray list;
    for (const QPointF& point : points)
        list.append(QJsonObject{{kX, point.x()}, {kY, point.y()}});
    const QJsonDocument document(QJsonObject{{"id", serial}, {kPoints, list}});
    const QString path = PathHelper::GetCurveFile(serial);
    if (!files::replace(text::pathFromUtf8(path.toStdString()), document.toJson().toStdString()))
        LOG_V() << "open file: " << path << " failed!";
}

void takeOver(const QString& displayName, const QString& serial) {
    if (displayName.isEmpty() ||
        !QDir(PathHelper::GetUserDataDir(PathHelper::SafeFileName(displayName))).exists())
        return;
    // QFile::rename() doesn't overwrite: a file already under the serial number stays.
    QFile::rename(PathHelper::GetCurveFile(displayName), PathHelper::GetCurveFile(serial));
}

}  // namespace Webcam::curve_file
