/*
 * Runs the GPU blur's kernels one at a time on a Vulkan device and compares what they write with
 * the plain C++ formulas for the same step. A test lists bindings made by input, sampler and
 * expecting in the order the kernel takes them, and hands the list to check. Each call of
 * expecting also queues the output texture with its wanted image in expected_; check runs the
 * kernel, waits, and then takes that queue away to compare it. So an expecting call belongs inside
 * the argument list of the check it is meant for.
 */
#include <map>

#include "effects_shaders.h"
#include "image/vulkan/compute_pass.h"
#include "plain_kernels.h"
#include "support/validated_vulkan.h"

using namespace qorm::gpu;
using namespace qorm::blur_kernels;
using plain::largestDifference;
using plain::noise;
using vexa::bokeh::SoftEdge;

namespace {

// One step of a byte: room for a value such as 99.5, which the two sides may round to different
// neighbours.
constexpr double kOneLevel = 1;
constexpr double kMapTolerance = 0.0001;

/// Each kernel alone, on noise, in sizes that are no multiples of a work group.
class BlurKernelsTest : public testing::Test {
protected:
    [[nodiscard]] Texture texture(TextureKind kind, cv::Size size, int type) const {
        // at() throws for a type that is not listed, so a test with another kind of image needs an
        // entry here first.
        static const std::map<int, VkFormat> formats{{CV_8UC1, VK_FORMAT_R8_UNORM},
                                                     {CV_8UC2, VK_FORMAT_R8G8_UNORM},
                                                     {CV_32FC1, VK_FORMAT_R32_SFLOAT},
                                                     {CV_32FC2, VK_FORMAT_R32G32_SFLOAT}};
        Texture texture;
        EXPECT_OK(provideTexture(texture, device_, kind, formats.at(type), size));
        return texture;
    }

    [[nodiscard]] Binding input(const cv::Mat& image) const {
        const Texture uploaded = texture(TextureKind::Upload, image.size(), image.type());
        EXPECT_OK(uploaded->Upload(image));
        return reads(uploaded);
    }

    /// A texture whose result is to be this image.
    Binding expecting(const cv::Mat& image) {
        // The stored cv::Mat shares its pixels with the caller's, so the wanted image must not be
        // written to before check has compared it.
        expected_.emplace_back(texture(TextureKind::Download, image.size(), image.type()), image);
        return writesForHost(expected_.back().first);
    }

    [[nodiscard]] Binding sampler(VkFilter filter, VkSamplerAddressMode outside, VkBool32 inPixels) const {
        const auto sampler = std::make_shared<qorm::VulkanSampler>(device_);
        EXPECT_OK(sampler->Create(filter, filter, outside, inPixels));
        return samplesWith(sampler);
    }

    template <class Constants = int>
    void check(const char* name, Kernel kernel, std::vector<Binding> bindings, Constants constants = {}) {
        SCOPED_TRACE(name);
        PassChain chain;
        // The one pass is bound anew for each kernel. A call without constants hands over a single
        // int of zero.
        ASSERT_OK(pass_.bind(device_, kernel, std::move(bindings), sizeof constants));
        ASSERT_OK(chain.begin(device_));
        chain.add(pass_, std::as_bytes(std::span(&constants, 1)));
        chain.end();
        ASSERT_OK(chain.submit());
        ASSERT_OK(chain.wait());
        // The queue is emptied before the loop starts, because a failed ASSERT leaves the function
        // at once and would otherwise pass the remaining pairs on to the next call.
        for (const auto& [texture, image] : std::exchange(expected_, {})) {
            cv::Mat result(image.size(), image.type());
            ASSERT_OK(texture->Download(result));
            // CV_32F is the type with one float channel, so just those maps get the tight bound;
            // everything else is held to one level.
            EXPECT_LE(largestDifference(result, image), image.type() == CV_32F ? kMapTolerance : kOneLevel);
        }
    }

    /// Sharp in the middle, fully blurred outside, and all between.
    static cv::Mat coc(cv::Size size) { return 1 - plain::matte(size); }

    ValidatedVulkan vulkan_;
    Device device_ = qorm::VulkanDevice::DefaultDevice();
    // Created through device_, and y_ and the others below are sized by small_ and large_: members
    // are initialised in the order of their declaration, so that order matters.
    Binding inPixels_ = sampler(VK_FILTER_NEAREST, VK_SAMPLER_ADDRESS_MODE_CLAMP_TO_EDGE, VK_TRUE);
    ComputePass pass_;
    std::vector<std::pair<Texture, cv::Mat>> expected_;
    // Both sizes are even, since chroma planes are half as wide and high: 70 x 38 gives 35 x 19,
    // and 282 x 122 gives 141 x 61.
    const cv::Size small_{70, 38};
    const cv::Size large_{282, 122};
    const cv::Mat y_ = noise(large_, 1), uv_ = noise(large_ / 2, 2);
    const cv::Mat smallY_ = noise(small_, 1), smallUv_ = noise(small_ / 2, 2);
};

TEST_F(BlurKernelsTest, CircleOfConfusion) {
    const cv::Mat matte = plain::matte(small_);
    check("copy", kCocCopy, {input(matte), inPixels_, expecting(plain::stretched(matte, large_))});
    check("threshold", kCocThreshold, {input(matte), inPixels_, expecting(plain::cocOfMatte(matte, large_))});
    // A uniform matte stays uniform when stretched, and cocOfMatte gives 0 just for values above
    // 0.45F, so the wanted map is 1 throughout.
    check("the limit itself is background", kCocThreshold,
          {input(cv::Mat1f(small_, 0.45F)), inPixels_, expecting(cv::Mat1f(large_, 1))});

    cv::Mat map;
    // Brings the noise to the range 0 to 1, which a blur map has and for which kMapTolerance is
    // meant.
    smallY_.convertTo(map, CV_32F, 1.0 / 255);
    check("horizontal", kGaussianHorizontal,
          {input(map), inPixels_, expecting(plain::gaussian(map, {1, 0}))});
    check("vertical", kGaussianVertical, {input(map), inPixels_, expecting(plain::gaussian(map, {0, 1}))});
}

TEST_F(BlurKernelsTest, Blur) {
    using enum plain::Weights;
    const std::tuple<const char*, Kernel, cv::Mat, plain::Weights> kernels[] = {
        {"plain luma", kBlurPlainY, smallY_, Plain},
        {"plain chroma", kBlurPlainUv, smallUv_, Plain},
        {"large highlight luma", kBlurHighlightLargeY, smallY_, HighlightLarge},
        {"large highlight chroma", kBlurHighlightLargeUv, smallUv_, HighlightLarge},
        {"small highlight luma", kBlurHighlightSmallY, smallY_, HighlightSmall},
        {"small highlight chroma", kBlurHighlightSmallUv, smallUv_, HighlightSmall},
    };
    // As after the smoothing, no disc ends exactly on a pixel, where rounding would decide whether it counts.
    const cv::Mat map = coc(small_) * 0.99984;
    for (const auto& [name, kernel, plane, weights] : kernels) {
        // Radius 1 is the smallest case: for chroma it halves to a reach of 0, and the pixel is
        // averaged with itself alone. The odd 9 shows the rounding down, to a reach of 4.
        for (const int radius : {1, 2, 9, 12}) {
            SCOPED_TRACE(radius);
            check(name, kernel,
                  {input(plane), input(map), inPixels_, expecting(plain::blur(plane, map, radius, weights))},
                  radius);
        }
    }
}

TEST_F(BlurKernelsTest, DownscaleAlsoOfFramesSmallerThanTheTarget) {
    const Binding linear = sampler(VK_FILTER_LINEAR, VK_SAMPLER_ADDRESS_MODE_CLAMP_TO_BORDER, VK_FALSE);
    // The first round shrinks 282 x 122 to 70 x 38, where the box is 4 x 3 samples. The second
    // enlarges, and the box falls to its minimum of 1 x 1.
    for (const auto& [y, uv, size] : {std::tuple(y_, uv_, small_), std::tuple(smallY_, smallUv_, large_)}) {
        SCOPED_TRACE(size);
        check("bilinear luma", kDownscaleBilinearY,
              {input(y), linear, expecting(plain::downscaleBilinear(y, size))});
        check("bilinear chroma", kDownscaleBilinearUv,
              {input(uv), linear, expecting(plain::downscaleBilinear(uv, size / 2))});
        check("box luma", kDownscaleBoxY, {input(y), linear, expecting(plain::downscaleBox(y, size))});
        check("box chroma", kDownscaleBoxUv,
              {input(uv), linear, expecting(plain::downscaleBox(uv, size / 2))});
    }
}

TEST_F(BlurKernelsTest, Merge) {
    const cv::Mat full = plain::stretched(coc(small_), large_);
    const std::tuple<Kernel, Kernel, plain::Curve> kernels[] = {
        {kMergeExponentialY, kMergeExponentialUv, plain::Curve::Exponential},
        {kMergeLogisticY, kMergeLogisticUv, plain::Curve::Logistic}};
    for (const auto& [luma, chroma, curve] : kernels) {
        // The luma kernel gets the small map and has a second output, the map at full size, so two
        // images are expected here.
        check("luma", luma,
              {input(smallY_), input(y_), input(coc(small_)), inPixels_,
               expecting(plain::merge(smallY_, y_, full, curve)), expecting(full)});
        // Reads the full map of the plain side, not the one the luma kernel wrote, so a mistake
        // there does not spread to this check.
        check("chroma", chroma,
              {input(smallUv_), input(uv_), input(full), inPixels_,
               expecting(plain::merge(smallUv_, uv_, full, curve))});
    }
}

TEST_F(BlurKernelsTest, Composite) {
    const SoftEdge edge{.backgroundUpTo = 0.1F, .personFrom = 0.8F, .halfAt = 0.4F, .steepness = 9};
    cv::Mat matte;
    // The first channel is a factor for the luma, the second an offset. Inside the figure the sum
    // is 0.9 to 1.2, above personFrom; outside it is -0.1, below backgroundUpTo; the soft edge
    // between them reaches the curve.
    cv::merge(std::array<cv::Mat, 2>{0.3 * plain::matte({51, 29}), plain::matte({51, 29}) - 0.1}, matte);
    const cv::Mat shares = plain::shares(y_, matte, edge);
    check("luma", kCompositeY,
          {input(y_), input(smallY_), input(matte), inPixels_,
           expecting(plain::composite(y_, smallY_, shares)), expecting(shares)},
          edge);
    // Takes the finished shares at luma size in place of the matte, and therefore no edge
    // constants.
    check("chroma", kCompositeUv,
          {input(uv_), input(smallUv_), input(shares), inPixels_,
           expecting(plain::composite(uv_, smallUv_, shares))});
}

}  // namespace
