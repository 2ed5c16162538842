#pragma once

#include <QList>
#include <QPointF>
#include <QString>

#include "vcam/whiteboard_file.h"

namespace Webcam {

/// A whiteboard's corners, clockwise from the top left, as shares of the picture's width and height.
using BoardCorners = QList<QPointF>;

/// The file in which the service finds the whiteboards of one camera. With an empty path it reads nothing and
/// writes nothing. Only the GUI thread uses it.
class RectanglesFile {
public:
    using Picture = korva::vcam::WhiteboardFile::Picture;

    /// All corners lie in the picture as the camera gives it now.
    RectanglesFile(QString path, const Picture& now) : path_(std::move(path)), now_(now) {}

    /// Empty unless the file has a board of four corners at this index.
    [[nodiscard]] BoardCorners read(int index) const;

    /// The file holds these boards and no others afterwards, with the first one selected.
    void replaceAll(const QList<BoardCorners>& boards) const;
    /// A missing file stays missing.
    void select(int index) const;
    /// Gives a board other corners and selects it; a negative index means the first one. A file that is
    /// missing or has no boards gets this one; a file with too few stays as it is.
    void edit(int index, const BoardCorners& corners) const;

private:
    QString path_;
    Picture now_;
};

}  // namespace Webcam
