/*
 * Unpacks each input as an archive and checks where its files end up. The target lies in a folder
 * of its own, so that an entry that climbs out by one level shows up beside it.
 */
#include "foundation/files.h"
#include "foundation/log.h"
#include "foundation/zip/zip.h"
#include "fuzz/support/fuzzer.h"
#include "support/scratch_pc.h"

std::vector<std::string> samples() {
    const ScratchPc pc;
    pc.write("in/top/a.txt", "some text, some text, some text");
    pc.write("in/top/b/c.txt", "");
    LOG_CHECK(zip::ZipDirectory(pc.folder() / "in", pc.folder() / "archive.zip"));
    return {files::read(pc.folder() / "archive.zip").value()};
}

void tryInput(std::string_view input) {
    static const ScratchPc pc;
    pc.write("archive.zip", std::string(input));
    const std::filesystem::path target = pc.folder() / "around" / "target";
    const auto result = zip::unpack(pc.folder() / "archive.zip", target, {.mostBytes = 1 << 20});
    const bool written = std::filesystem::exists(target);
    // A target may be left behind only by success or by an entry that failed midway.
    LOG_CHECK(!written || result || result.status == zip::UnpackStatus::EntryFailed);
    // Nothing may lie beside the folder.
    std::error_code none;
    for (const auto& entry : std::filesystem::directory_iterator(pc.folder() / "around", none))
        LOG_CHECK(entry.path() == target);
    // The next input has to begin without a target.
    std::filesystem::remove_all(target);
}
