#include "vcam/whiteboard_file.h"

#include <algorithm>

#include <nlohmann/json.hpp>

#include "foundation/files.h"
#include "foundation/json_number.h"
#include "foundation/paths.h"
#include "vcam/overlay_scene_file.h"

namespace korva::vcam {
namespace {

using nlohmann::json;

constexpr const char* kRectangles = "rectangles";
constexpr const char* kPoints = "points";
constexpr const char* kSelect = "select";
constexpr const char* kPicture = "picture";

WhiteboardFile contentOf(const json& document) {
    if (!document.contains(kRectangles) || !document.contains(kSelect)) return {};
    WhiteboardFile content{.select = json_number::integerOf(document[kSelect])};
    for (const json& rectangle : document[kRectangles]) {
        WhiteboardFile::Board& board = content.rectangles.emplace_back();
        for (const json& point : rectangle.at(kPoints))
            board.push_back({point.at("x").get<double>(), point.at("y").get<double>()});
    }
    if (document.contains(kPicture)) {
        const json& picture = document[kPicture];
        const auto side = [&](const char* name) {
            constexpr int kLongest = 0xFFFF;
            return std::clamp(json_number::integerOf(picture.at(name)), 0, kLongest);
        };
        content.picture = {.width = side("width"),
                           .height = side("height"),
                           .mirroring = {.across = picture.at("mirrored").get<bool>(),
                                         .vertically = picture.at("flipped").get<bool>()}};
    }
    return content;
}

/// The corners still begin at the top left.
void mirrorBoard(WhiteboardFile::Board& board, bool across, bool vertically) {
    if (board.size() != 4) return;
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

const WhiteboardFile::Board* WhiteboardFile::board(int index) const {
    return index >= 0 && index < std::ssize(rectangles) ? &rectangles[index] : nullptr;
}

WhiteboardFile WhiteboardFile::mirroredLike(const Mirroring& now) const {
    WhiteboardFile same = *this;
    if (!picture) return same;
    const Mirroring before = std::exchange(same.picture->mirroring, now);
    for (Board& board : same.rectangles)
        mirrorBoard(board, before.across != now.across, before.vertically != now.vertically);
    return same;
}

bool WhiteboardFile::fits(int width, int height) const {
    return !picture ||
           GetOverlayAspectName(picture->width, picture->height) == GetOverlayAspectName(width, height);
}

std::filesystem::path WhiteboardFileOf(const std::string& serial) {
    return WinPathUtil::GetAppDataDirectory() / (serialForFileName(serial) + "_rectangles.json");
}

WhiteboardRead ReadWhiteboardFile(const std::filesystem::path& file) try {
    std::error_code ignored;
    if (!std::filesystem::exists(file, ignored)) return {};
    const auto text = files::read(file);
    if (!text) return {.damage = "the file can't be read"};
    return {.content = contentOf(json::parse(*text))};
} catch (const json::exception& error) {
    return {.damage = error.what()};
}

bool WriteWhiteboardFile(const std::filesystem::path& file, const WhiteboardFile& content) {
    json document{{kSelect, content.select}};
    for (const WhiteboardFile::Board& board : content.rectangles) {
        json points = json::array();
        for (const WhiteboardFile::Corner& corner : board)
            points.push_back({{"x", corner.x}, {"y", corner.y}});
        document[kRectangles].push_back({{kPoints, points}});
    }
    if (const auto& picture = content.picture)
        document[kPicture] = {{"width", picture->width},
                              {"height", picture->height},
                              {"mirrored", picture->mirroring.across},
                              {"flipped", picture->mirroring.vertically}};
    return files::replace(file, document.dump(4) + "\n");
}

}  // namespace korva::vcam
