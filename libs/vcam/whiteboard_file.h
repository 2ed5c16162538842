#pragma once

#include <filesystem>
#include <string>
#include <vector>

/// The whiteboards in a camera's picture, as JSON. The desktop program writes the file and names it to the
/// service.
namespace korva::vcam {

struct WhiteboardFile {
    /// As shares of the picture's width and height.
    struct Corner {
        double x = 0;
        double y = 0;
    };
    /// Top left, top right, bottom right, bottom left. One that was read may have any number of corners.
    using Board = std::vector<Corner>;

    /// Null for an index outside `rectangles`.
    [[nodiscard]] const Board* board(int index) const;

    std::vector<Board> rectangles;
    int select = 0;  ///< The index of the board that the virtual camera shows.
};

struct WhiteboardRead {
    WhiteboardFile content;  ///< Without boards when the file is missing, incomplete or damaged.
    std::string damage;      ///< Why it counts as damaged; empty if it doesn't.
};

[[nodiscard]] WhiteboardRead ReadWhiteboardFile(const std::filesystem::path& file);
/// Replaces the file whole. False when it can't be written; the old one then stays.
[[nodiscard]] bool WriteWhiteboardFile(const std::filesystem::path& file, const WhiteboardFile& content);

}  // namespace korva::vcam
