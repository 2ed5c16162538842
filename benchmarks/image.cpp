/*
 * Times conversions between NV12 and BGR and uploads of a picture to a Vulkan texture, each beside
 * a plain counterpart from libyuv or memcpy. The conversions take source and destination from a
 * fresh Pictures, and the project's own ones share convert(). The uploads share upload(), whose
 * flag picks a host-visible linear image or a device-local one with a stage buffer. The noise is
 * made before the timed loops, so its cost isn't counted.
 */
#include <cstring>

#include <benchmark/benchmark.h>
#include <libyuv.h>
#include <opencv2/core.hpp>
#include <tbb/global_control.h>

#include "image/cv/cvt_color.h"
#include "image/vulkan/vulkan_texture.h"

/// Colour conversion on one thread, and the way of a picture to the GPU; all at 1920 by 1080.
namespace {

using qorm::ePixelFormat;

constexpr int kWidth = 1920;
constexpr int kHeight = 1080;

cv::Mat noise(int rows, int type) {
    cv::Mat image(rows, kWidth, type);
    // The upper bound is exclusive, so the bytes range from 0 to 255.
    cv::randu(image, 0, 256);
    return image;
}

struct Pictures {
    cv::Mat bgr = noise(kHeight, CV_8UC3);
    // 1080 * 3 / 2 gives 1620 rows: 1080 of luma, then 540 of interleaved chroma pairs, each row
    // 1920 bytes long.
    cv::Mat nv12 = noise(kHeight * 3 / 2, CV_8UC1);
    // Points into the memory of nv12, so it has to be declared after it and is valid only while
    // that buffer lives.
    std::uint8_t* pairs = nv12.ptr(kHeight);
};

/// In the limited range, which is more work than the full one.
void convert(benchmark::State& state, const cv::Mat& src, ePixelFormat from, ePixelFormat to, cv::Mat& dst) {
    // The limit holds while this object lives, so it has to stay in scope around the loop.
    const tbb::global_control oneThread(tbb::global_control::max_allowed_parallelism, 1);
    for (auto _ : state)
        if (!qorm::ConvertImageFormat(src, from, to, dst, false, 1, 0).ok()) state.SkipWithError("refused");
}

void toBgr(benchmark::State& state) {
    Pictures pictures;
    convert(state, pictures.nv12, ePixelFormat::NV12, ePixelFormat::BGR24, pictures.bgr);
}

void toBgrByLibyuv(benchmark::State& state) {
    const auto [bgr, nv12, pairs] = Pictures();
    state.SetLabel("1.2");
    for (auto _ : state)
        libyuv::NV12ToRGB24(nv12.data, kWidth, pairs, kWidth, bgr.data, kWidth * 3, kWidth, kHeight);
}

BENCHMARK(toBgr)->Name("NV12 to BGR: ours");
BENCHMARK(toBgrByLibyuv)->Name("NV12 to BGR: libyuv");

void toNv12(benchmark::State& state) {
    Pictures pictures;
    convert(state, pictures.bgr, ePixelFormat::BGR24, ePixelFormat::NV12, pictures.nv12);
}

/// libyuv makes only planes from three bytes a pixel, and pairs from those.
void toNv12ByLibyuv(benchmark::State& state) {
    const auto [bgr, nv12, pairs] = Pictures();
    constexpr int kHalf = kWidth / 2;
    const cv::Mat u(kHeight / 2, kHalf, CV_8UC1), v(kHeight / 2, kHalf, CV_8UC1);
    state.SetLabel("1.2");
    for (auto _ : state) {
        // The luma goes straight to its final place in nv12. Only the chroma takes the detour
        // through two planes of 960 by 540, which the merge then interleaves into 540 rows of 1920
        // bytes.
        libyuv::RGB24ToI420(bgr.data, kWidth * 3, nv12.data, kWidth, u.data, kHalf, v.data, kHalf, kWidth,
                            kHeight);
        libyuv::MergeUVPlane(u.data, kHalf, v.data, kHalf, pairs, kWidth, kHalf, kHeight / 2);
    }
}

BENCHMARK(toNv12)->Name("BGR to NV12: ours");
BENCHMARK(toNv12ByLibyuv)->Name("BGR to NV12: libyuv");

void upload(benchmark::State& state, bool staged) {
    const auto device = qorm::VulkanDevice::DefaultDevice();
    if (!device) return state.SkipWithError("no Vulkan device");
    qorm::VulkanTexture texture(device);
    const qorm::Status created = texture.CreateTexture2D(
        VK_FORMAT_R8G8B8A8_UNORM, kWidth, kHeight,
        VK_IMAGE_USAGE_SAMPLED_BIT | VK_IMAGE_USAGE_TRANSFER_DST_BIT,
        staged ? VK_IMAGE_TILING_OPTIMAL : VK_IMAGE_TILING_LINEAR,
        staged ? VK_MEMORY_PROPERTY_DEVICE_LOCAL_BIT : VK_MEMORY_PROPERTY_HOST_VISIBLE_BIT,
        VK_IMAGE_LAYOUT_PREINITIALIZED, VK_DESCRIPTOR_TYPE_SAMPLED_IMAGE);
    if (staged) texture.CreateUploadStageBuffer(VK_IMAGE_LAYOUT_UNDEFINED);
    const cv::Mat picture = noise(kHeight, CV_8UC4);
    // This first upload proves that the path works and keeps whatever it costs only once out of
    // the timed loop.
    if (!created.ok() || !texture.Upload(picture).ok()) return state.SkipWithError("no texture");
    for (auto _ : state)
        benchmark::DoNotOptimize(texture.Upload(picture));
}

void copyMemory(benchmark::State& state) {
    const cv::Mat picture = noise(kHeight, CV_8UC4);
    const cv::Mat copy = picture.clone();
    state.SetLabel("1.5");
    for (auto _ : state) {
        std::memcpy(copy.data, picture.data, picture.total() * picture.elemSize());
        // Makes the compiler treat the copied bytes as read, or it could drop the memcpy.
        benchmark::ClobberMemory();
    }
}

BENCHMARK_CAPTURE(upload, direct, false)->Name("upload to a texture: ours");
BENCHMARK(copyMemory)->Name("upload to a texture: memcpy");
BENCHMARK_CAPTURE(upload, staged, true)->Name("upload to a stage buffer: ours");
BENCHMARK(copyMemory)->Name("upload to a stage buffer: memcpy");

}  // namespace
