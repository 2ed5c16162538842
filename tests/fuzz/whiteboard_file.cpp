// The corners of a whiteboard, which the desktop program leaves for the service.
#include "vcam/whiteboard_file.h"

#include "foundation/files.h"
#include "foundation/log.h"
#include "fuzz/support/fuzzer.h"
#include "support/scratch_pc.h"

using namespace korva::vcam;

std::vector<std::string> samples() {
    const ScratchPc pc;
    const std::filesystem::path file = pc.folder() / "boards.json";
    const WhiteboardFile::Board board{{0.1, 0.1}, {0.9, 0.1}, {0.9, 0.9}, {0.1, 0.9}};
    // The selection, 1, is the second of two boards and so lies within the list.
    LOG_CHECK(WriteWhiteboardFile(
        file, {.rectangles = {board, board}, .select = 1, .picture = WhiteboardFile::Picture()}));
    return {files::read(file).value()};
}

void tryInput(std::string_view input) {
    static const ScratchPc pc;
    const std::filesystem::path file = pc.folder() / "boards.json";
    pc.write(file, std::string(input));
    // Whether the reading succeeded is not asked: the content has to be fit for writing even after
    // a broken file.
    const WhiteboardFile read = ReadWhiteboardFile(file).content;
    LOG_CHECK(WriteWhiteboardFile(file, read));
    const WhiteboardFile again = ReadWhiteboardFile(file).content;
    LOG_CHECK(again.rectangles.size() == read.rectangles.size());
    // The selection and the picture have to survive the round trip only where there are boards
    // that they can belong to.
    LOG_CHECK(read.rectangles.empty() || again.select == read.select);
    LOG_CHECK(read.rectangles.empty() || again.picture == read.picture);
}
