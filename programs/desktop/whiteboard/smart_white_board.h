#pragma once

#include <QStandardItemModel>

#include "desktop/whiteboard/rectangles_file.h"

namespace Webcam {

class CameraZeruzezera;
class VcamClient;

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

    SmartWhiteBoard(const CameraZeruzezera& cameras, VcamClient& service, QObject* parent);

    QHash<int, QByteArray> roleNames() const override;

    /// Lists the boards of a scan. The service then shows the first, while the camera is told of the last.
    void takeScanned(const QList<BoardCorners>& boards, bool landscape);
    void SelectItem(int id);
    /// Unlike the base's, it keeps the column.
    void clear() { removeRows(0, rowCount()); }

    /// Empty without an active camera.
    [[nodiscard]] QString GetRectanglesJsonPath() const;
    [[nodiscard]] RectanglesFile file() const { return RectanglesFile(GetRectanglesJsonPath()); }

    /// The corners go along if they are four.
    void SetCameraWhiteBoardMode(CameraMode mode, const BoardCorners& corners) const;
    /// Lets the service show the board that is selected in the file, or the plain picture.
    void StartSmartWhiteBoard(bool enable) const;

private:
    void AddItem(const QVariantList& points, int id);

    const CameraZeruzezera& cameras_;
    VcamClient& service_;
};

}  // namespace Webcam
