#include "vcam/whiteboard_file.h"

#include <nlohmann/json.hpp>

#include "foundation/files.h"
#include "foundation/json_number.h"

namespace korva::vcam {
namespace {

using nlohmann::json;

constexpr const char* kRectangles = "rectangles";
constexpr const char* kPoints = "points";
constexpr const char* kSelect = "select";

WhiteboardFile contentOf(const json& document) {
    if (!document.contains(kRectangles) || !document.contains(kSelect)) return {};
    WhiteboardFile content{.select = json_number::integerOf(document[kSelect])};
    for (const json& rectangle : document[kRectangles]) {
        WhiteboardFile::Board& board = content.rectangles.emplace_back();
        for (const json& point : rectangle.at(kPoints))
            board.push_back({point.at("x").get<double>(), point.at("y").get<double>()});
    }
    return content;
}

}  // namespace

const WhiteboardFile::Board* WhiteboardFile::board(int index) const {
    return index >= 0 && index < std::ssize(rectangles) ? &rectangles[index] : nullptr;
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
    return files::replace(file, document.dump(4) + "\n");
}

}  // namespace korva::vcam
