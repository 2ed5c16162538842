#pragma once

#include <filesystem>
#include <optional>
#include <string>
#include <vector>

/// The whiteboards in a camera's picture, as JSON. The desktop program writes the file, and the service shows
/// the board that is selected in it.
namespace korva::vcam {

struct WhiteboardFile {
    /// As shares of the picture's width and height.
    struct Corner {
        double x = 0;
        double y = 0;
    };
    /// Top left, top right, bottom right, bottom left. One that was read may have any number of corners.
    using Board = std::vector<Corner>;
    /// How a camera turns its picture.
    struct Mirroring {
        bool across = false;
        bool vertically = false;
        bool operator==(const Mirroring&) const = default;
    };
    struct Picture {
        int width = 0;
        int height = 0;
        Mirroring mirroring;
        bool operator==(const Picture&) const = default;
    };

    /// Null for an index outside `rectangles`.
    [[nodiscard]] const Board* board(int index) const;
    /// The same boards in a picture that is mirrored like this.
    [[nodiscard]] WhiteboardFile mirroredLike(const Mirroring& now) const;
    /// Whether the boards lie in a picture of this shape. One of another shape shows another part of the
    /// room.
    [[nodiscard]] bool fits(int width, int height) const;

    std::vector<Board> rectangles;
    int select = 0;  ///< The index of the board that the virtual camera shows.
    /// In which the boards lie. Older programs don't tell: theirs lie in the picture as it is now.
    std::optional<Picture> picture = {};
};

/// Of the camera with this serial number.
[[nodiscard]] std::filesystem::path WhiteboardFileOf(const std::string& serial);

struct WhiteboardRead {
    WhiteboardFile content;  ///< Without boards when the file is missing, incomplete or damaged.
    std::string damage;      ///< Why it counts as damaged; empty if it doesn't.
};

[[nodiscard]] WhiteboardRead ReadWhiteboardFile(const std::filesystem::path& file);
/// Replaces the file whole. False when it can't be written; the old one then stays.
[[nodiscard]] bool WriteWhiteboardFile(const std::filesystem::path& file, const WhiteboardFile& content);

}  // namespace korva::vcam
