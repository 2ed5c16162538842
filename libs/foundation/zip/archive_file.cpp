/*
 * Lets minizip reach archives through std::fstream. openFile() gets the path pointer that the
 * caller gave as the archive's name and returns a stream on the heap; minizip hands that stream
 * back to the other calls until closeFile() destroys it.
 */
#include "foundation/zip/archive_file.h"

#include <fstream>
#include <memory>

namespace zip {
namespace {

std::fstream& streamOf(voidpf file) {
    return *static_cast<std::fstream*>(file);
}

voidpf openFile(voidpf, const void* path, int mode) {
    const auto access = (mode & ZLIB_FILEFUNC_MODE_CREATE) ? std::ios::out | std::ios::trunc : std::ios::in;
    auto stream = std::make_unique<std::fstream>(*static_cast<const std::filesystem::path*>(path),
                                                 access | std::ios::binary);
    return *stream ? stream.release() : nullptr;
}

uLong readFile(voidpf, voidpf file, void* bytes, uLong size) {
    std::fstream& stream = streamOf(file);
    stream.read(static_cast<char*>(bytes), static_cast<std::streamsize>(size));
    // A read that meets the end sets the fail bit too, which would make later seeks fail. gcount()
    // outlasts the clearing and tells the short count.
    if (stream.eof()) stream.clear();
    return static_cast<uLong>(stream.gcount());
}

uLong writeFile(voidpf, voidpf file, const void* bytes, uLong size) {
    return streamOf(file).write(static_cast<const char*>(bytes), static_cast<std::streamsize>(size)) ? size
                                                                                                     : 0;
}

ZPOS64_T tellFile(voidpf, voidpf file) {
    return static_cast<ZPOS64_T>(std::streamoff(streamOf(file).tellg()));
}

long seekFile(voidpf, voidpf file, ZPOS64_T offset, int origin) {
    const auto from = origin == ZLIB_FILEFUNC_SEEK_SET   ? std::ios::beg
                      : origin == ZLIB_FILEFUNC_SEEK_CUR ? std::ios::cur
                                                         : std::ios::end;
    // A file stream has one position for reading and writing, so seekg() serves archives being
    // written as well.
    return streamOf(file).seekg(static_cast<std::streamoff>(offset), from) ? 0 : -1;
}

int closeFile(voidpf, voidpf file) {
    // Takes the stream back, so it is freed even when closing fails. Closing flushes, so a late
    // write error shows here.
    const std::unique_ptr<std::fstream> stream(&streamOf(file));
    stream->close();
    return stream->fail() ? -1 : 0;
}

int hasFailed(voidpf, voidpf file) {
    return streamOf(file).fail();
}

}  // namespace

zlib_filefunc64_def fileCallsForPaths() {
    return {openFile, readFile, writeFile, tellFile, seekFile, closeFile, hasFailed, nullptr};
}

}  // namespace zip
