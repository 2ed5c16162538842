/*
 * Reads and changes the whiteboard file of one camera. Each change builds or loads the whole
 * content, alters it in memory and writes it back. Reading and editing first bring the stored
 * boards to the mirroring in now_, while selecting touches only the index and leaves the boards as
 * stored.
 */
#include "desktop/whiteboard/rectangles_file.h"

#include <QFile>

namespace Webcam {
namespace {

using korva::vcam::WhiteboardFile;

WhiteboardFile load(const QString& path) {
    return korva::vcam::ReadWhiteboardFile(QFile(path).filesystemFileName()).content;
}

/// A failure is in the log, and the service goes on with the boards that it has.
void store(const QString& path, const WhiteboardFile& content) {
    if (!path.isEmpty())
        std::ignore = korva::vcam::WriteWhiteboardFile(QFile(path).filesystemFileName(), content);
}

WhiteboardFile::Board boardOf(const BoardCorners& corners) {
    WhiteboardFile::Board board;
    for (const QPointF& corner : corners)
        board.push_back({corner.x(), corner.y()});
    return board;
}

}  // namespace

BoardCorners RectanglesFile::read(int index) const {
    const WhiteboardFile content = load(path_).mirroredLike(now_.mirroring);
    const WhiteboardFile::Board* const board = content.board(index);
    if (!board || board->size() != 4) return {};
    BoardCorners corners;
    for (const auto [x, y] : *board)
        corners.emplace_back(x, y);
    return corners;
}

void RectanglesFile::replaceAll(const QList<BoardCorners>& boards) const {
    WhiteboardFile content{.picture = now_};
    std::ranges::transform(boards, std::back_inserter(content.rectangles), boardOf);
    store(path_, content);
}

void RectanglesFile::select(int index) const {
    // Loading and storing regardless would create a file that has a selection but no boards.
    if (!QFile::exists(path_)) return;
    WhiteboardFile content = load(path_);
    content.select = index;
    store(path_, content);
}

void RectanglesFile::edit(int index, const BoardCorners& corners) const {
    WhiteboardFile content = load(path_).mirroredLike(now_.mirroring);
    // Content that doesn't fit the present picture is dropped whole: this board becomes the only
    // one, and index no longer counts.
    if (content.rectangles.empty() || !content.fits(now_.width, now_.height)) return replaceAll({corners});
    content.select = std::max(index, 0);
    // This leaves before store, so the selection set above isn't written either.
    if (!content.board(content.select)) return;
    content.rectangles[content.select] = boardOf(corners);
    store(path_, content);
}

}  // namespace Webcam
