#pragma once

#include <cstdint>

/// The 8-bit colour conversions on raw planes. A kernel checks nothing: `channels` is 3 or 4, `blue_index` 0
/// or 2, the sides of a 4:2:0 image are even, and source and destination don't overlap. It spreads the rows
/// over oneTBB's threads and returns when all are written; its bytes are the same on every processor.
///
/// 4:2:0 chroma is that of the top left pixel of each 2 by 2 block, and is read back without interpolation.
namespace qorm {

/// Between RGB and gray or YUV444.
using PackedKernel = void (*)(int width, int height, const std::uint8_t* src, int src_step, std::uint8_t* dst,
                              int dst_step, int channels, int blue_index);
using RGBtoNV12Kernel = void (*)(int width, int height, const std::uint8_t* src, int src_step,
                                 std::uint8_t* dst_y, int y_step, std::uint8_t* dst_uv, int uv_step,
                                 int channels, int blue_index);
using RGBtoYUV420Kernel = void (*)(int width, int height, const std::uint8_t* src, int src_step,
                                   std::uint8_t* dst_y, int y_step, std::uint8_t* dst_u, int u_step,
                                   std::uint8_t* dst_v, int v_step, int channels, int blue_index);
using NV12toRGBKernel = void (*)(int width, int height, const std::uint8_t* src_y, int y_step,
                                 const std::uint8_t* src_uv, int uv_step, std::uint8_t* dst, int dst_step,
                                 int channels, int blue_index);
using YUV420toRGBKernel = void (*)(int width, int height, const std::uint8_t* src_y, int y_step,
                                   const std::uint8_t* src_u, int u_step, const std::uint8_t* src_v,
                                   int v_step, std::uint8_t* dst, int dst_step, int channels, int blue_index);

// Each flag is 0 or 1; for other values there is no kernel, and the answer is null.

/// Gray has only the full range.
[[nodiscard]] PackedKernel SelectRGBtoGRAYKernel(int bt709, int video_range);
[[nodiscard]] PackedKernel SelectRGBtoYUV444Kernel(int bt709, int video_range);
[[nodiscard]] RGBtoNV12Kernel SelectRGBtoNV12Kernel(int bt709, int video_range);
[[nodiscard]] RGBtoYUV420Kernel SelectRGBtoYUV420Kernel(int bt709, int video_range);

[[nodiscard]] PackedKernel SelectYUV444toRGBKernel(int bt709, int video_range);
[[nodiscard]] NV12toRGBKernel SelectNV12toRGBKernel(int bt709, int video_range);
[[nodiscard]] YUV420toRGBKernel SelectYUV420toRGBKernel(int bt709, int video_range);

}  // namespace qorm
