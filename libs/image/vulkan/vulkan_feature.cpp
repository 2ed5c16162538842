/*
 * Finds out whether Vulkan compute works by building and running a tiny job on the shared device.
 * VulkanSupportNotConfig runs the test at most once and turns each way of failing, exceptions
 * included, into a remembered false. VulkanTest does the work through a TestJob, whose create must
 * succeed before run may be called. The verdict rests on the statuses that these calls return.
 */
#include "image/vulkan/vulkan_feature.h"

#include <mutex>
#include <optional>

#include "image/failure.h"
#include "image/vulkan/vulkan_command_buffer.h"
#include "image_shaders.h"

namespace qorm::vulkan_feature {
namespace {

constexpr auto kVerbose = qelog::Level::Verbose;

/// Copies one texture into another.
class TestJob {
public:
    explicit TestJob(const std::shared_ptr<VulkanDevice>& device)
        : input_(std::make_shared<VulkanTexture>(device)),
          sampler_(std::make_shared<VulkanSampler>(device)),
          output_(std::make_shared<VulkanTexture>(device)),
          pipeline_(std::make_shared<VulkanComputePipeline>(device)),
          commands_(device) {}

    Status create() {
        QORM_TRY_AT(kVerbose, input_->CreateTexture2D(
                                  VK_FORMAT_R8G8B8A8_UNORM, kSide, kSide, VK_IMAGE_USAGE_SAMPLED_BIT,
                                  VK_IMAGE_TILING_LINEAR, VK_MEMORY_PROPERTY_HOST_VISIBLE_BIT,
                                  VK_IMAGE_LAYOUT_PREINITIALIZED, VK_DESCRIPTOR_TYPE_SAMPLED_IMAGE));
        QORM_TRY_AT(kVerbose, sampler_->Create(VK_FILTER_NEAREST, VK_FILTER_NEAREST,
                                               VK_SAMPLER_ADDRESS_MODE_CLAMP_TO_EDGE, VK_TRUE));
        // The shader writes this texture as a storage image, and TRANSFER_SRC allows run to copy
        // it out afterwards. It is device-local, hence the staging buffer made next.
        QORM_TRY_AT(kVerbose,
                    output_->CreateTexture2D(VK_FORMAT_R8G8B8A8_UNORM, kSide, kSide,
                                             VK_IMAGE_USAGE_TRANSFER_SRC_BIT | VK_IMAGE_USAGE_STORAGE_BIT,
                                             VK_IMAGE_TILING_OPTIMAL, VK_MEMORY_PROPERTY_DEVICE_LOCAL_BIT,
                                             VK_IMAGE_LAYOUT_UNDEFINED, VK_DESCRIPTOR_TYPE_STORAGE_IMAGE));
        output_->CreateDownloadStageBuffer(VK_IMAGE_LAYOUT_GENERAL);

        // The numbers must agree with the bindings that kSelfTest declares, and all three must be
        // set before Create.
        pipeline_->SetTexture(0, input_);
        pipeline_->SetSampler(1, sampler_);
        pipeline_->SetTexture(2, output_);
        pipeline_->local_size_x = pipeline_->local_size_y = 16;
        // sizeof counts bytes, as Create expects, although the code is passed as 32-bit words.
        QORM_TRY_AT(kVerbose, pipeline_->Create(shaders::kSelfTest, sizeof shaders::kSelfTest));
        QORM_TRY_AT(kVerbose, commands_.Create());
        return success();
    }

    Status run() {
        // From here to End the commands are only recorded; they run with Submit. The barriers
        // precede the dispatch so that both images are ready for the shader, and the copy follows
        // it because it reads the result.
        QORM_TRY_AT(kVerbose, commands_.Begin());
        commands_.BindPipeline(pipeline_);
        commands_.ImageBarrier(input_, barriers::kFirstUploadToRead);
        commands_.ImageBarrier(output_, barriers::kDiscardToWrite);
        commands_.Dispatch(kSide, kSide);
        output_->CopyToStageBuffer(commands_.handle());
        commands_.End();
        // Waiting here matters because the job and its resources are destroyed soon after run
        // returns.
        QORM_TRY_AT(kVerbose, commands_.Submit(true));
        return success();
    }

private:
    static constexpr std::uint32_t kSide = 64;

    // Members are destroyed in reverse order, so the command buffer goes before the pipeline and
    // textures that it uses.
    std::shared_ptr<VulkanTexture> input_;
    std::shared_ptr<VulkanSampler> sampler_;
    std::shared_ptr<VulkanTexture> output_;
    std::shared_ptr<VulkanComputePipeline> pipeline_;
    VulkanCommandBuffer commands_;
};

}  // namespace

bool VulkanSupportNotConfig() {
    static std::mutex supportMutex;
    static std::optional<bool> supported;
    // Held during the whole test, so a second caller waits for the answer instead of starting
    // another run.
    const std::lock_guard lock(supportMutex);
    if (supported) return *supported;

    // Set ahead of the test so that every failing path leaves false behind; only the last branch
    // changes it.
    supported = false;
    try {
        if (!VulkanDevice::DefaultDevice()) {
            logFailedCheck("!VulkanDevice::DefaultDevice()", kVerbose);
        } else if (!VulkanTest().ok()) {
            logFailedCheck("!(VulkanTest().ok())", kVerbose);
        } else {
            supported = true;
        }
    } catch (...) {
        logFailedCheck("an exception ended the test", kVerbose);
    }
    return *supported;
}

Status VulkanTest() {
    const auto device = VulkanDevice::DefaultDevice();
    if (!device) return failedCheck(Status::kVulkanError, "!device", kVerbose);
    TestJob job(device);
    const Status created = job.create();
    return created.ok() ? job.run() : created;
}

}  // namespace qorm::vulkan_feature
