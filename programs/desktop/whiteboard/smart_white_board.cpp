#include "desktop/whiteboard/smart_white_board.h"

#include <QDir>
#include <bit>

#include "desktop/camera/camera_korva.h"
#include "desktop/camera/list/camera_zeruzezera.h"
#include "desktop/common/log.h"
#include "desktop/common/path_helper.h"
#include "desktop/virtual_camera/service/vcam_client.h"
#include "vcam/overlay_scene_file.h"
#include "vcam/virtual_camera_message.pb.h"

namespace Webcam {
namespace {

constexpr QSizeF kThumbnail(160, 90);

/// The camera takes them anticlockwise, each number as the bits of a float.
std::vector<std::int32_t> cornersForCamera(const BoardCorners& corners) {
    if (corners.size() != 4) return {};
    std::vector<std::int32_t> numbers;
    for (const QPointF& corner : {corners[0], corners[3], corners[2], corners[1]}) {
        for (const double share : {corner.x(), corner.y()})
            numbers.push_back(std::bit_cast<std::int32_t>(static_cast<float>(share)));
    }
    return numbers;
}

}  // namespace

SmartWhiteBoard::SmartWhiteBoard(const CameraZeruzezera& cameras, VcamClient& service, QObject* parent)
    : QStandardItemModel(parent), cameras_(cameras), service_(service) {}

QHash<int, QByteArray> SmartWhiteBoard::roleNames() const {
    return {{IdRole, "smartWhiteId"}, {PointsRole, "smartWhitePoints"}, {SelectRole, "smartWhiteSelect"}};
}

void SmartWhiteBoard::takeScanned(const QList<BoardCorners>& boards, bool landscape) {
    if (boards.isEmpty()) return;
    const QSizeF thumbnail = landscape ? kThumbnail : kThumbnail.transposed();
    for (int id = 0; id < boards.size(); ++id) {
        QVariantList points;
        for (const QPointF& corner : boards[id])
            points += QPointF(corner.x() * thumbnail.width(), corner.y() * thumbnail.height());
        AddItem(points, id);
    }
    file().replaceAll(boards);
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
    SelectItem(0);
    LOG_I() << "AddItem row Count: " << rowCount();
}

void SmartWhiteBoard::SelectItem(int id) {
    for (int row = 0; row < rowCount(); ++row)
        item(row)->setData(item(row)->data(IdRole) == id, SelectRole);
}

QString SmartWhiteBoard::GetRectanglesJsonPath() const {
    const CameraKorva* const camera = cameras_.camera();
    if (!camera) return {};
    const std::string serial = korva::vcam::serialForFileName(camera->serialNum().toStdString());
    return PathHelper::GetAppLocalDataDir() + QDir::separator() + QString::fromStdString(serial) +
           "_rectangles.json";
}

void SmartWhiteBoard::SetCameraWhiteBoardMode(CameraMode mode, const BoardCorners& corners) const {
    const CameraKorva* const camera = cameras_.camera();
    if (!camera) return;
    const VideoMode videoMode =
        mode == CameraMode::Searching ? VideoMode::SmartWhiteBoardQuery : VideoMode::SmartWhiteBoard;
    // The service shows the board also when the camera refuses, which is in the log.
    std::ignore = camera->link().sendMode(videoMode, {.smart_whiteboard_corners = cornersForCamera(corners)});
}

void SmartWhiteBoard::StartSmartWhiteBoard(bool enable) const {
    const auto control = std::make_shared<CameraControl>();
    control->set_type(enable ? USE_SMART_WHITEBOARD : USE_NORMAL);
    if (enable) {
        control->set_param_type(WHITEBOARD_JSON_PATH);
        control->set_param(GetRectanglesJsonPath().toStdString());
    }
    service_.PushCameraControl(control);
}

}  // namespace Webcam

#include "moc_smart_white_board.cpp"
