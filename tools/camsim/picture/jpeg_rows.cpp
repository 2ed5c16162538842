/*
 * Encodes a picture as a JPEG of which some rows can be renewed alone. `encode` shares the wanted
 * rows among threads; each makes a small JPEG of its part, cuts the compressed data at the restart
 * marks and keeps the pieces in `rows_`. The part that begins at row 0 also supplies `header_`,
 * with the whole picture's height put in. `write` joins header and pieces with new marks. One
 * header fits all pieces because the parts share width, tables and restart interval.
 */
#include "camsim/picture/jpeg_rows.h"

#include <algorithm>
#include <cstdio>
#include <cstdlib>
#include <cstring>

#include <jpeglib.h>

#include "camsim/picture/in_parts.h"

namespace {

constexpr int kQuality = 82;
constexpr std::uint8_t kMark = 0xFF;
constexpr std::uint8_t kRestart = 0xD0;  // To 0xD7, in turn.
constexpr std::uint8_t kScan = 0xDA;
constexpr std::uint8_t kEnd = 0xD9;

/// Some rows of the picture as a JPEG file of their own, with a restart mark behind each.
std::vector<std::uint8_t> encodeAlone(const Picture& picture, Rows rows, Chroma chroma) {
    const int linesPerChromaLine = chroma == Chroma::HalfBothWays ? 2 : 1;
    const int linesAtOnce = DCTSIZE * linesPerChromaLine;
    const int top = rows.first * Rows::kHeight;
    jpeg_compress_struct encoder{};
    jpeg_error_mgr errors{};
    encoder.err = jpeg_std_error(&errors);
    jpeg_create_compress(&encoder);
    unsigned char* file = nullptr;
    unsigned long size = 0;
    jpeg_mem_dest(&encoder, &file, &size);
    encoder.image_width = static_cast<JDIMENSION>(picture.width);
    encoder.image_height = static_cast<JDIMENSION>(std::min(rows.last * Rows::kHeight, picture.height) - top);
    encoder.input_components = 3;
    encoder.in_color_space = JCS_YCbCr;
    jpeg_set_defaults(&encoder);
    // The defaults give luma twice the samples of chroma both across and down. Only the factor
    // down changes here, to 1 when chroma isn't halved in height.
    encoder.comp_info[0].v_samp_factor = linesPerChromaLine;
    jpeg_set_quality(&encoder, kQuality, TRUE);
    encoder.raw_data_in = TRUE;
    // Makes one restart interval of each 16 lines: one row of blocks 16 lines high, or two rows of
    // 8.
    encoder.restart_in_rows = Rows::kHeight / linesAtOnce;
    jpeg_start_compress(&encoder, TRUE);
    while (encoder.next_scanline < encoder.image_height) {
        JSAMPROW luma[16];
        JSAMPROW blue[8];
        JSAMPROW red[8];
        const int first = top + static_cast<int>(encoder.next_scanline);
        const auto line = [&](const std::vector<std::uint8_t>& plane, int width, int y, int height) {
            return const_cast<JSAMPROW>(plane.data()) +
                   static_cast<std::size_t>(std::min(y, height - 1)) * width;
        };
        for (int i = 0; i < linesAtOnce; ++i)
            luma[i] = line(picture.luma, picture.width, first + i, picture.height);
        // The picture has one chroma line for two of luma. With `linesPerChromaLine` 1 each is
        // therefore given twice: 0, 0, 1, 1 and so on.
        for (int i = 0; i < 8; ++i) {
            blue[i] = line(picture.blue, picture.width / 2, (first + i * linesPerChromaLine) / 2,
                           picture.height / 2);
            red[i] = line(picture.red, picture.width / 2, (first + i * linesPerChromaLine) / 2,
                          picture.height / 2);
        }
        JSAMPARRAY planes[] = {luma, blue, red};
        jpeg_write_raw_data(&encoder, planes, static_cast<JDIMENSION>(linesAtOnce));
    }
    jpeg_finish_compress(&encoder);
    // The library allocates the buffer with malloc and doesn't release it when the encoder is
    // destroyed, so it is copied and freed here.
    std::vector<std::uint8_t> result(file, file + size);
    jpeg_destroy_compress(&encoder);
    std::free(file);
    return result;
}

/// Where the compressed rows begin: behind the header of the scan.
std::size_t scanBegin(const std::vector<std::uint8_t>& file) {
    // Behind the two bytes of the start mark come segments: a mark of two bytes, then a length,
    // high byte first, that counts itself but not the mark.
    std::size_t at = 2;
    while (file[at + 1] != kScan)
        at += 2u + file[at + 2] * 256u + file[at + 3];
    return at + 2u + file[at + 2] * 256u + file[at + 3];
}

void splitRows(const std::vector<std::uint8_t>& file, std::span<std::vector<std::uint8_t>> rows) {
    const std::uint8_t* begin = file.data() + scanBegin(file);
    const std::uint8_t* const end = file.data() + file.size();
    const std::uint8_t* at = begin;
    for (std::size_t row = 0; row < rows.size();) {
        at = static_cast<const std::uint8_t*>(std::memchr(at, kMark, static_cast<std::size_t>(end - at)));
        if (at[1] == 0) {  // A byte of the data that only looks like a mark.
            at += 2;
            continue;
        }
        rows[row++].assign(begin, at);
        if (at[1] == kEnd) return;
        begin = at += 2;
    }
}

/// The file's header, for a picture of another height.
std::vector<std::uint8_t> headerFor(const std::vector<std::uint8_t>& file, int height) {
    constexpr std::uint8_t kFrame = 0xC0;
    std::vector<std::uint8_t> header(file.begin(),
                                     file.begin() + static_cast<std::ptrdiff_t>(scanBegin(file)));
    std::size_t at = 2;
    while (header[at + 1] != kFrame)
        at += 2u + header[at + 2] * 256u + header[at + 3];
    // The height follows the mark, the length and one byte of precision, high byte first: 1080
    // becomes 4 and 56.
    header[at + 5] = static_cast<std::uint8_t>(height >> 8);
    header[at + 6] = static_cast<std::uint8_t>(height);
    return header;
}

}  // namespace

void JpegRows::encode(const Picture& picture, Rows rows) {
    rows_.resize(static_cast<std::size_t>(Rows::all(picture).last));
    if (rows.first == rows.last) return;
    inParts(picture.width, rows, [&](Rows part) {
        const std::vector<std::uint8_t> file = encodeAlone(picture, part, chroma_);
        // Just one part begins at row 0, so a single thread writes the header. The pieces go to
        // separate stretches of `rows_`, which has its size before the threads start.
        if (part.first == 0) header_ = headerFor(file, picture.height);
        const auto count = static_cast<std::size_t>(part.last - part.first);
        splitRows(file, std::span(rows_).subspan(static_cast<std::size_t>(part.first), count));
    });
}

std::size_t JpegRows::write(std::span<std::byte> file) const {
    std::size_t size = header_.size() + 2 * rows_.size();
    for (const auto& row : rows_)
        size += row.size();
    if (size > file.size()) return 0;
    auto* to = reinterpret_cast<std::uint8_t*>(file.data());
    to = std::ranges::copy(header_, to).out;
    // Restart marks must count from 0 to 7 through the whole file, but each part counted from its
    // own start. So they are numbered anew: row 7 gets 0xD7, row 8 gets 0xD0, the last row the end
    // mark.
    for (std::size_t i = 0; i < rows_.size(); ++i) {
        std::memcpy(to, rows_[i].data(), rows_[i].size());
        to += rows_[i].size();
        *to++ = kMark;
        *to++ = i + 1 < rows_.size() ? static_cast<std::uint8_t>(kRestart + i % 8) : kEnd;
    }
    return size;
}
