#include "desktop/whiteboard/rectangles_file.h"

#include <QFile>

#include "vcam/whiteboard_file.h"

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

/// The corners still begin at the top left.
void mirrorBoard(WhiteboardFile::Board& board, bool across, bool vertically) {
    if (across) {
        for (auto& corner : board)
            corner.x = 1 - corner.x;
        std::swap(board[0], board[1]);
        std::swap(board[2], board[3]);
    }
    if (vertically) {
        for (auto& corner : board)
            corner.y = 1 - corner.y;
        std::swap(board[0], board[3]);
        std::swap(board[1], board[2]);
    }
}

}  // namespace

BoardCorners RectanglesFile::read(int index) const {
    const WhiteboardFile content = load(path_);
    const WhiteboardFile::Board* const board = content.board(index);
    if (!board || board->size() != 4) return {};
    BoardCorners corners;
    for (const auto [x, y] : *board)
        corners.emplace_back(x, y);
    return corners;
}

void RectanglesFile::replaceAll(const QList<BoardCorners>& boards) const {
    WhiteboardFile content;
    std::ranges::transform(boards, std::back_inserter(content.rectangles), boardOf);
    store(path_, content);
}

void RectanglesFile::select(int index) const {
    if (!QFile::exists(path_)) return;
    WhiteboardFile content = load(path_);
    content.select = index;
    store(path_, content);
}

void RectanglesFile::edit(int index, const BoardCorners& corners) const {
    WhiteboardFile content = load(path_);
    if (content.rectangles.empty()) return replaceAll({corners});
    content.select = std::max(index, 0);
    if (!content.board(content.select)) return;
    content.rectangles[content.select] = boardOf(corners);
    store(path_, content);
}

BoardCorners RectanglesFile::mirror(bool across, bool vertically) const {
    WhiteboardFile content = load(path_);
    for (WhiteboardFile::Board& board : content.rectangles)
        if (board.size() == 4) mirrorBoard(board, across, vertically);
    store(path_, content);
    return read(content.select);
}

}  // namespace Webcam
