/*
 * Turns the result of a scan into list rows, a stored file and messages to the camera and the
 * service. A scan's corners are scaled to a thumbnail for the rows, but go to the file and the
 * camera as shares of the picture. The file is written before the service is told, because the
 * service gets only its path. The selected row is a flag in the model, apart from the selection in
 * the file.
 */
#include "desktop/whiteboard/smart_white_board.h"

#include <QFile>
#include <bit>

#include "desktop/camera/camera_korva.h"
#include "desktop/camera/device/camera_monitor.h"
#include "desktop/camera/list/camera_zeruzezera.h"
#include "desktop/common/log.h"
#include "desktop/virtual_camera/settings/bound_camera.h"
#include "vcam/virtual_camera_message.pb.h"

namespace Webcam {
namespace {

constexpr QSizeF kThumbnail(160, 90);

/// The camera takes them anticlockwise, each number as the bits of a float.
std::vector<std::int32_t> cornersForCamera(const BoardCorners& corners) {
    if (corners.size() != 4) return {};
    std::vector<std::int32_t> numbers;
    // The list runs clockwise, so 0, 3, 2, 1 keeps the first corner and turns the direction round.
    for (const QPointF& corner : {corners[0], corners[3], corners[2], corners[1]}) {
        for (const double share : {corner.x(), corner.y()})
            numbers.push_back(std::bit_cast<std::int32_t>(static_cast<float>(share)));
    }
    return numbers;
}

}  // namespace

SmartWhiteBoard::SmartWhiteBoard(const CameraZeruzezera& cameras, const BoundCamera& service, QObject* parent)
    : QStandardItemModel(parent), cameras_(cameras), service_(service) {}

QHash<int, QByteArray> SmartWhiteBoard::roleNames() const {
    return {{IdRole, "smartWhiteId"}, {PointsRole, "smartWhitePoints"}, {SelectRole, "smartWhiteSelect"}};
}

void SmartWhiteBoard::takeScanned(const QList<BoardCorners>& boards, QSize picture) {
    if (boards.isEmpty()) return;
    // A square picture counts as upright. In one of 1920 x 1080, a corner at (0.5, 0.5) lands on
    // (80, 45).
    const QSizeF thumbnail = picture.width() > picture.height() ? kThumbnail : kThumbnail.transposed();
    // Ids start at 0 again and rows are appended, so the caller must have cleared the model, or
    // two rows would share an id.
    for (int id = 0; id < boards.size(); ++id) {
        QVariantList points;
        for (const QPointF& corner : boards[id])
            points += QPointF(corner.x() * thumbnail.width(), corner.y() * thumbnail.height());
        AddItem(points, id);
    }
    file(picture).replaceAll(boards);
    SetCameraWhiteBoardMode(CameraMode::Showing, boards.last());
    StartSmartWhiteBoard(true);
}

void SmartWhiteBoard::AddItem(const QVariantList& points, int id) {
    LOG_I() << "SmartWhiteBoardID: " << id;
    auto* const item = new QStandardItem;
    item->setData(id, IdRole);
    item->setData(points, PointsRole);
    item->setData(false, SelectRole);
    appendRow(item);
    // Done after each row, this leaves the row with id 0 selected however many follow.
    SelectItem(0);
    LOG_I() << "AddItem row Count: " << rowCount();
}

void SmartWhiteBoard::SelectItem(int id) {
    // Every row is written, so the earlier selection goes away; an unknown id leaves no row
    // selected, and selectedId then gives 0.
    for (int row = 0; row < rowCount(); ++row)
        item(row)->setData(item(row)->data(IdRole) == id, SelectRole);
}

int SmartWhiteBoard::selectedId() const {
    const QModelIndexList selected = match(index(0, 0), SelectRole, true, 1, Qt::MatchExactly);
    return selected.isEmpty() ? 0 : selected.front().data(IdRole).toInt();
}

QString SmartWhiteBoard::GetRectanglesJsonPath() const {
    const CameraKorva* const camera = cameras_.camera();
    if (!camera) return {};
    return QFile(korva::vcam::WhiteboardFileOf(camera->serialNum().toStdString())).fileName();
}

RectanglesFile SmartWhiteBoard::file(QSize picture) const {
    const CameraKorva* const camera = cameras_.camera();
    // Without a camera the path is empty and both mirrorings are off, so the result reads and
    // writes nothing.
    return {GetRectanglesJsonPath(),
            {.width = picture.width(),
             .height = picture.height(),
             .mirroring = {.across = camera && camera->mirrorChecked(),
                           .vertically = camera && camera->verticallyMirrorChecked()}}};
}

void SmartWhiteBoard::SetCameraWhiteBoardMode(CameraMode mode, const BoardCorners& corners) const {
    CameraKorva* const camera = cameras_.camera();
    if (!camera) return;
    const VideoMode videoMode =
        mode == CameraMode::Searching ? VideoMode::SmartWhiteBoardQuery : VideoMode::SmartWhiteBoard;
    // The numbers are the lambda's own and don't depend on the caller's list; the monitor is held
    // by reference and must outlive the step.
    const auto send = [&monitor = camera->monitor(), videoMode, numbers = cornersForCamera(corners)] {
        return monitor.changeMode(videoMode, {.smart_whiteboard_corners = numbers});
    };
    // The service shows the board also when the camera refuses to the last, which is in the log.
    camera->monitor().perform({.subject = "smart whiteboard", .steps = {{"smart whiteboard", send}}});
}

void SmartWhiteBoard::StartSmartWhiteBoard(bool enable) const {
    if (enable) {
        service_.send(USE_SMART_WHITEBOARD, WHITEBOARD_JSON_PATH, GetRectanglesJsonPath().toStdString());
    } else {
        service_.send(USE_NORMAL, END_SMART_WHITEBOARD, {});
    }
}

}  // namespace Webcam

#include "moc_smart_white_board.cpp"
