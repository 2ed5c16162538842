/*
 * Runs a compute shader that inverts pictures, and checks textures, buffers, the pipeline and the
 * command buffer on the way. A picture is uploaded to a source texture, `inverted` records and
 * submits the work, and the target is downloaded and compared with `~picture`. The fixture keeps
 * one pipeline and one command buffer, so a second round in a test also checks that they can be
 * used again. The remaining tests cover transfers that don't fit, failed creation and calls out of
 * order.
 */
#include <opencv2/core.hpp>

#include "image/vulkan/vulkan_command_buffer.h"
#include "printed.h"
#include "support/validated_vulkan.h"
#include "test_image_shaders.h"

using namespace qorm;
using testing::HasSubstr;

namespace {

using Texture = std::shared_ptr<VulkanTexture>;

// `Direct` puts a linear image in memory that the host can write. `Staged` keeps an optimally
// tiled image in device memory and goes through stage buffers, whose copies must be recorded with
// the other commands.
enum class Route { Direct, Staged };

cv::Mat noise(cv::Size size, int type = CV_8UC4) {
    cv::Mat image(size, type);
    cv::randu(image, 0, 256);
    return image;
}

bool same(const cv::Mat& a, const cv::Mat& b) {
    return cv::norm(a, b, cv::NORM_INF) == 0;
}

class VulkanComputeTest : public testing::Test {
protected:
    // One factory serves sources and targets, so the usage allows sampling, storage and copies
    // both ways. The preinitialized layout matters to the direct route: the host writes before the
    // first transition, and a transition from an undefined layout could drop those bytes.
    [[nodiscard]] Texture texture(Route route, cv::Size size) const {
        const bool staged = route == Route::Staged;
        auto texture = std::make_shared<VulkanTexture>(device_);
        EXPECT_OK(texture->CreateTexture2D(
            VK_FORMAT_R8G8B8A8_UNORM, size.width, size.height,
            VK_IMAGE_USAGE_SAMPLED_BIT | VK_IMAGE_USAGE_STORAGE_BIT | VK_IMAGE_USAGE_TRANSFER_SRC_BIT |
                VK_IMAGE_USAGE_TRANSFER_DST_BIT,
            staged ? VK_IMAGE_TILING_OPTIMAL : VK_IMAGE_TILING_LINEAR,
            staged ? VK_MEMORY_PROPERTY_DEVICE_LOCAL_BIT : VK_MEMORY_PROPERTY_HOST_VISIBLE_BIT,
            VK_IMAGE_LAYOUT_PREINITIALIZED, VK_DESCRIPTOR_TYPE_SAMPLED_IMAGE));
        // No status is checked here. If these buffers can't be made, later transfers answer
        // `kUninitialized`, on which one of the tests relies.
        if (staged) {
            texture->CreateUploadStageBuffer(VK_IMAGE_LAYOUT_UNDEFINED);
            texture->CreateDownloadStageBuffer(VK_IMAGE_LAYOUT_GENERAL);
        }
        return texture;
    }

    /// Makes the pipeline at the first call, and binds the other textures to it at later ones.
    void bindInversion(const Texture& source, const Texture& target) {
        // Both textures are set before the branch, since a new pipeline needs them as much as an
        // update does.
        pipeline_->SetTexture(0, source);
        pipeline_->SetImage(2, target, VK_DESCRIPTOR_TYPE_STORAGE_IMAGE);
        if (pipeline_->handle()) {
            ASSERT_OK(pipeline_->UpdateDescriptorSets());
            return;
        }
        // Unnormalized coordinates, asked for by `VK_TRUE`, require equal filters and clamping to
        // the edge.
        const auto sampler = std::make_shared<VulkanSampler>(device_);
        ASSERT_OK(sampler->Create(VK_FILTER_NEAREST, VK_FILTER_NEAREST, VK_SAMPLER_ADDRESS_MODE_CLAMP_TO_EDGE,
                                  VK_TRUE));
        // With the 0.25 that `inverted` pushes this makes 1, so the picture comes out right only
        // if both the uniform buffer and the push constant arrive.
        const float lessThanWhite[] = {0.75F, 0.75F, 0.75F, 0.75F};
        ASSERT_OK(parameters_->Create(sizeof lessThanWhite, VK_BUFFER_USAGE_UNIFORM_BUFFER_BIT,
                                      VK_MEMORY_PROPERTY_HOST_VISIBLE_BIT,
                                      VK_DESCRIPTOR_TYPE_UNIFORM_BUFFER));
        ASSERT_OK(parameters_->Upload(lessThanWhite, sizeof lessThanWhite));
        pipeline_->SetSampler(1, sampler);
        pipeline_->SetBuffer(4, parameters_);
        // The group size, the late updates and the push constant range are set before `Create`
        // builds the pipeline.
        pipeline_->local_size_x = 16;
        pipeline_->local_size_y = 8;
        pipeline_->update_after_bind = true;
        ASSERT_OK(pipeline_->SetPushConstantRange(sizeof(float), 0));
        ASSERT_OK(pipeline_->Create(test_shaders::kInvert, sizeof test_shaders::kInvert));
    }

    /// A new texture that holds the inverse of what was uploaded to `source`, ready to be downloaded.
    Texture inverted(Route route, const Texture& source) {
        const Texture target = texture(route, source->size());
        bindInversion(source, target);
        // In a second round `Create` meets the command buffer of the first one and must still
        // succeed.
        EXPECT_OK(commands_.Create());
        EXPECT_OK(commands_.Reset());
        EXPECT_OK(commands_.Begin());
        // A staged upload has to be copied into the image before the shader reads it. A direct one
        // is in the image already and needs just a barrier.
        if (route == Route::Staged) source->CopyFromStageBuffer(commands_.handle());
        if (route == Route::Direct) commands_.ImageBarrier(source, barriers::kFirstUploadToRead);
        commands_.ImageBarrier(target, barriers::kDiscardToWrite);
        commands_.BufferBarrier(parameters_,
                                {VK_PIPELINE_STAGE_HOST_BIT, VK_PIPELINE_STAGE_COMPUTE_SHADER_BIT,
                                 VK_ACCESS_HOST_WRITE_BIT, VK_ACCESS_UNIFORM_READ_BIT});
        // The pipeline must be bound before the dispatch, or `Submit` refuses the work.
        commands_.BindPipeline(pipeline_);
        const float restToWhite = 0.25F;
        commands_.PushConstants(&restToWhite, sizeof restToWhite, 0);
        // The size is in pixels. 37 by 21 pixels with groups of 16 by 8 take 3 by 3 groups, the
        // last ones partly outside.
        commands_.Dispatch(target->width(), target->height());
        if (route == Route::Staged) target->CopyToStageBuffer(commands_.handle());
        commands_.End();
        EXPECT_OK(commands_.Submit(false));
        // The device must have finished before a caller downloads the target.
        EXPECT_OK(commands_.Wait());
        return target;
    }

    // Members are built in this order and destroyed in reverse, so `vulkan_` is there before the
    // device is asked for and outlasts the fixture's hold on it.
    ValidatedVulkan vulkan_;
    std::shared_ptr<VulkanDevice> device_ = VulkanDevice::DefaultDevice();
    std::shared_ptr<VulkanBuffer> parameters_ = std::make_shared<VulkanBuffer>(device_);
    std::shared_ptr<VulkanComputePipeline> pipeline_ = std::make_shared<VulkanComputePipeline>(device_);
    VulkanCommandBuffer commands_{device_};
};

TEST_F(VulkanComputeTest, AShaderInvertsAPictureThroughBothRoutes) {
    for (const Route route : {Route::Direct, Route::Staged}) {
        const cv::Mat picture = noise({1920, 1080});
        const Texture source = texture(route, picture.size());
        EXPECT_OK(source->Upload(picture));
        cv::Mat result(picture.size(), CV_8UC4);
        EXPECT_OK(inverted(route, source)->Download(result));
        EXPECT_TRUE(same(result, ~picture));
    }
}

TEST_F(VulkanComputeTest, RegionsAndChannelsFindTheirPlacesThroughBothRoutes) {
    const cv::Size size(37, 21);  // The texture's rows are longer than the picture's.
    // Ends exactly at the last pixel, as 30 + 7 = 37 and 16 + 5 = 21.
    const cv::Rect corner(30, 16, 7, 5);
    for (const Route route : {Route::Direct, Route::Staged}) {
        // A view into a wider picture, so its rows have gaps of 13 pixels in memory.
        cv::Mat picture = noise({50, 30})({{3, 4}, size});
        const cv::Mat channel = noise({50, 30}, CV_8UC1)({{3, 4}, size});
        const cv::Mat patch = noise(size)(corner);
        const Texture source = texture(route, size);
        EXPECT_OK(source->Upload(picture));
        // The staged route answers -2, yet the expected picture below takes the channel in both
        // routes.
        EXPECT_EQ(source->Upload(channel, 2, false, true).code, route == Route::Staged ? -2 : 0);
        EXPECT_OK(source->UploadToROI(patch, corner.x, corner.y));
        // The same order as the uploads: the patch comes last and covers the new channel in its
        // corner.
        cv::insertChannel(channel, picture, 2);
        patch.copyTo(picture(corner));
        const cv::Mat expected = ~picture;

        const Texture target = inverted(route, source);
        cv::Mat whole = noise({50, 30})({{1, 1}, size});
        EXPECT_OK(target->Download(whole));
        EXPECT_TRUE(same(whole, expected));
        cv::Mat region(corner.size(), CV_8UC4);
        EXPECT_OK(target->DownloadFromROI(region, corner.x, corner.y));
        EXPECT_TRUE(same(region, expected(corner)));
        cv::Mat last(size, CV_8UC1), expectedLast;
        EXPECT_OK(target->Download(last, 3));
        cv::extractChannel(expected, expectedLast, 3);
        EXPECT_TRUE(same(last, expectedLast));
    }
}

TEST_F(VulkanComputeTest, TransfersThatDoNotFitAreRefused) {
    const Texture direct = texture(Route::Direct, {8, 8});
    const Texture staged = texture(Route::Staged, {8, 8});
    cv::Mat patch = noise({4, 4}), large = noise({16, 16}), none;
    cv::Mat channel = noise({8, 8}, CV_8UC1), largeChannel = noise({64, 64}, CV_8UC1);
    // The transfers run while this array is built, and each text names the condition that refused.
    // On 8 by 8 pixels a patch of 4 fails at offset 5, as 5 + 4 = 9. An offset of `INT_MAX` must
    // be refused too, although the sum doesn't fit an `int`. `parameters_` was never created in
    // this test, so even one byte is too much.
    const std::pair<Status, const char*> refusals[] = {
        {direct->Upload(channel), "src_image.elemSize() != vulkan_utils::FormatBytes(format_)"},
        {direct->Upload(patch), "src_image.rows != height_"},
        {staged->Upload(large), "mem_reqs.size < src_image.rows * src_image.cols * src_image.elemSize()"},
        {direct->Download(largeChannel), "dst_image.rows != height_"},
        {staged->Download(large), "mem_reqs.size < dst_image.rows * dst_image.cols * dst_image.elemSize()"},
        {direct->UploadToROI(patch, 5, 4), "src_image.cols + offset_x > width_"},
        {staged->UploadToROI(patch, 4, 5), "src_image.rows + offset_y > tex_h"},
        {direct->DownloadFromROI(patch, 0, INT_MAX), "dst_image.rows + offset_y > height_"},
        {direct->DownloadFromROI(none, 0, 0), "dst_image.elemSize() != vulkan_utils::FormatBytes(format_)"},
        {direct->UploadToROI(patch, -1, 0), "offset_x < 0 || offset_y < 0"},
        {staged->DownloadFromROI(patch, 0, -1), "offset_x < 0 || offset_y < 0"},
        {staged->Upload(channel, 4, false, true), "src_image is no channel of the texture"},
        {direct->Download(largeChannel, 0), "dst_image is no channel of the texture"},
        {staged->Download(largeChannel, 0), "dst_image is no channel of the buffer"},
        {parameters_->Upload(patch.data, 1), "mem_reqs.size < size"},
    };
    for (const auto& [status, condition] : refusals)
        EXPECT_EQ(status.ToString(), std::string("-10:invalid param ") + condition);
    EXPECT_THAT(printedBy([&] { static_cast<void>(direct->Upload(patch)); }),
                HasSubstr("qorm: qorm::VulkanTexture::Upload: src_image.rows != height_"));
    EXPECT_EQ(direct->Upload(noise({8, 8}), true, false).code, Status::kUninitialized);
}

TEST_F(VulkanComputeTest, ATextureWhoseStageBuffersFailedHasNoRoute) {
    // Hits the stage buffers but not the image, so the texture itself is still created.
    vk.vkBindBufferMemory = [](auto...) { return VK_ERROR_OUT_OF_DEVICE_MEMORY; };
    const Texture staged = texture(Route::Staged, {8, 8});
    cv::Mat picture = noise({8, 8});
    EXPECT_EQ(staged->Upload(picture).code, Status::kUninitialized);
    EXPECT_EQ(staged->Download(picture).code, Status::kUninitialized);

    ASSERT_OK(commands_.Create());
    ASSERT_OK(commands_.Begin());
    // The copies write to the log, and the command buffer must still end and submit without an
    // error.
    EXPECT_THAT(printedBy([&] { staged->CopyFromStageBuffer(commands_.handle()); }),
                HasSubstr("no in stage buffer"));
    EXPECT_THAT(printedBy([&] { staged->CopyToStageBuffer(commands_.handle()); }),
                HasSubstr("no out stage buffer"));
    commands_.End();
    EXPECT_OK(commands_.Submit(true));
}

TEST_F(VulkanComputeTest, ATextureIsCreatedOnceAndMayTryAgainAfterAFailure) {
    VulkanTexture texture(device_);
    const auto create = [&](VkFormat format, std::uint32_t side, VkMemoryPropertyFlags memory) {
        return texture
            .CreateTexture2D(format, side, side, VK_IMAGE_USAGE_SAMPLED_BIT, VK_IMAGE_TILING_OPTIMAL, memory,
                             VK_IMAGE_LAYOUT_UNDEFINED, VK_DESCRIPTOR_TYPE_SAMPLED_IMAGE, 0,
                             VK_FORMAT_R8_UINT)
            .ToString();
    };
    // The failures come first on purpose: if one left resources behind, the later attempt with
    // side 8 would answer that they are allocated. After the success the refused side of 4 must
    // not change the width.
    EXPECT_EQ(create(VK_FORMAT_R16G16B16A16_UNORM, 8, 0), "-60:vulkan error unsupported format");
    EXPECT_THAT(create(VK_FORMAT_R8_UNORM, 0, 0), HasSubstr("-10:"));
    EXPECT_EQ(create(VK_FORMAT_R8_UNORM, 8, VK_MEMORY_PROPERTY_PROTECTED_BIT),
              "-60:vulkan error memory requirement not match");
    EXPECT_EQ(create(VK_FORMAT_R8_UNORM, 8, 0), "0:ok ");
    EXPECT_EQ(create(VK_FORMAT_R8_UNORM, 4, 0), "-4:exception resources is allocated");
    EXPECT_EQ(texture.width(), 8U);
}

TEST_F(VulkanComputeTest, CallsOutOfOrderAreAnsweredAndNothingWaitsForEver) {
    EXPECT_EQ(pipeline_->Create(nullptr, 4).ToString(), "-10:invalid param nullptr == spv_code");
    EXPECT_EQ(pipeline_->Create(test_shaders::kInvert, 0).ToString(), "-10:invalid param 0 == spv_size");
    EXPECT_EQ(commands_.Begin().ToString(), "-11:uninited !command_buffer_");
    EXPECT_OK(commands_.Reset());
    ASSERT_OK(commands_.Create());
    EXPECT_OK(commands_.Wait());
    EXPECT_EQ(commands_.Submit(true).code, Status::kUninitialized);

    ASSERT_OK(commands_.Begin());
    // The missing pipeline isn't checked at this call; the test expects the error at `Submit`.
    commands_.Dispatch(8, 8);
    commands_.End();
    EXPECT_EQ(commands_.Submit(true).code, Status::kUninitialized) << "no pipeline was bound";

    ASSERT_OK(commands_.Begin());
    // Beginning again while recording is allowed.
    ASSERT_OK(commands_.Begin());
    commands_.End();
    // After a failed submit no work will signal a fence, so `Wait` has to return at once instead
    // of blocking.
    vk.vkQueueSubmit = [](auto...) { return VK_ERROR_DEVICE_LOST; };
    EXPECT_EQ(commands_.Submit(false).code, Status::kVulkanError);
    EXPECT_OK(commands_.Wait());
}

}  // namespace
