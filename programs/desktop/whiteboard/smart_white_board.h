#pragma once

#include <QStandardItemModel>

#include "desktop/whiteboard/rectangles_file.h"

namespace Webcam {

class BoundCamera;
class CameraZeruzezera;

/// The whiteboards that the last scan has found, one a row. It also puts them into the active camera's file,
/// and tells the camera and the service of them.
class SmartWhiteBoard : public QStandardItemModel {
    Q_OBJECT

public:
    enum Role {
        IdRole = Qt::UserRole,  ///< The board's index in the file.
        PointsRole,             ///< Its corners on a thumbnail of 160 x 90, or of 90 x 160.
        SelectRole,
    };
    enum class CameraMode { Searching, Showing };

    SmartWhiteBoard(const CameraZeruzezera& cameras, const BoundCamera& service, QObject* parent);

    QHash<int, QByteArray> roleNames() const override;

    /// Lists the boards of a scan. The service then shows the first, while the camera is told of the last.
    void takeScanned(const QList<BoardCorners>& boards, QSize picture);
    void SelectItem(int id);
    /// 0 without a board.
    [[nodiscard]] int selectedId() const;
    /// Unlike the base's, it keeps the column.
    void clear() { removeRows(0, rowCount()); }

    /// Empty without an active camera.
    [[nodiscard]] QString GetRectanglesJsonPath() const;
    /// For corners in a picture of this size, mirrored as the camera does now.
    [[nodiscard]] RectanglesFile file(QSize picture) const;

    /// The corners go along if they are four.
    void SetCameraWhiteBoardMode(CameraMode mode, const BoardCorners& corners) const;
    /// Lets the service show the board that is selected in the file, or no board.
    void StartSmartWhiteBoard(bool enable) const;

private:
    void AddItem(const QVariantList& points, int id);

    const CameraZeruzezera& cameras_;
    const BoundCamera& service_;
};

}  // namespace Webcam
