/*
 * Keys frames on Vulkan by way of numbered slots: UploadFrame fills one, ProcessAsync submits its
 * work, and DownloadResult waits for the result and fetches it. All of that hangs on gpu_, which
 * stays null where Vulkan can't be used, so the public calls check it before they use it. The
 * first upload makes the slots, and until then the other calls for slots fail. The slots share
 * sampler, kernel and background, and SetBackGroundImg waits for all submitted work before it
 * replaces the background.
 */
#include "effects/chroma_key/gpu/chroma_key_filter_vulkan_v3.h"

#include <deque>

#include <opencv2/imgproc.hpp>

#include "effects/blur/i420.h"
#include "effects/chroma_key/gpu/frame_slot.h"
#include "foundation/stopwatch.h"
#include "image/failure.h"
#include "image/vulkan/vulkan_feature.h"

namespace qorm::bokeh_blur {
namespace {

constexpr const char* kNoVulkan = "Vulkan not initialized";

Status logged(Status status, const char* words) {
    if (!status.ok()) LOG_E() << words << status;
    return status;
}

// A column of 5 weights times its own transpose gives 5 x 5 weights, so 25 floats or 100 bytes.
// Those of the column add up to 1, and so do those of the product.
Status createKernelBuffer(const gpu::Device& device, gpu::Buffer& buffer) {
    const cv::Mat line = cv::getGaussianKernel(kGaussianSize, kGaussianSigma, CV_32F);
    const cv::Mat weights = line * line.t();
    buffer = std::make_shared<VulkanBuffer>(device);
    QORM_TRY(buffer->Create(static_cast<std::uint32_t>(weights.total() * sizeof(float)),
                            VK_BUFFER_USAGE_STORAGE_BUFFER_BIT | VK_BUFFER_USAGE_TRANSFER_DST_BIT,
                            VK_MEMORY_PROPERTY_HOST_VISIBLE_BIT | VK_MEMORY_PROPERTY_HOST_COHERENT_BIT |
                                VK_MEMORY_PROPERTY_DEVICE_LOCAL_BIT,
                            VK_DESCRIPTOR_TYPE_STORAGE_BUFFER));
    return buffer->Upload(weights);
}

}  // namespace

struct ChromaKeyFilterVulkanV3::Gpu {
    gpu::Device device;
    FrameSlot::Shared shared;
    gpu::PassChain backgroundCopy;
    // A deque builds its elements in place and doesn't move them when it grows. FrameSlot needs
    // that, as its GpuTimer can be neither copied nor moved.
    std::deque<FrameSlot> slots;  ///< Made by the first upload.
};

ChromaKeyFilterVulkanV3::ChromaKeyFilterVulkanV3() = default;

ChromaKeyFilterVulkanV3::~ChromaKeyFilterVulkanV3() {
    if (!gpu_) return;
    VulkanDevice::ReleaseDefaultDevice();
    // A wait that fails otherwise than by its time-out means that the GPU does no more work.
    const bool hangs = !waitForAll().ok() &&
                       (isBusy(gpu_->backgroundCopy) || std::ranges::any_of(gpu_->slots, &FrameSlot::busy));
    if (!hangs) return;
    LOG_E() << "the graphics card doesn't finish its work; the keyer leaves its memory to it";
    // Vulkan forbids destroying objects that submitted work still uses, so the whole Gpu stays
    // allocated until the process ends.
    static_cast<void>(gpu_.release());
}

Status ChromaKeyFilterVulkanV3::InitializeVulkan() {
    if (!vulkan_feature::VulkanSupportNotConfig()) {
        LOG_W() << "Vulkan not supported, falling back to CPU implementation";
        return success();
    }
    auto gpu = std::make_unique<Gpu>();
    gpu->device = VulkanDevice::DefaultDevice();
    if (!gpu->device) {
        LOG_E() << "Failed to get default Vulkan device";
        return success();
    }
    gpu->shared.sampler = std::make_shared<VulkanSampler>(gpu->device);
    const Status sampler = gpu->shared.sampler->Create(VK_FILTER_LINEAR, VK_FILTER_LINEAR,
                                                       VK_SAMPLER_ADDRESS_MODE_CLAMP_TO_EDGE, VK_FALSE);
    if (!logged(sampler, "Failed to create Vulkan sampler: ").ok()) return success();
    QORM_TRY(createKernelBuffer(gpu->device, gpu->shared.gaussian));
    // Set only when device, sampler and kernel are all there, so no other method meets a
    // half-built Gpu.
    gpu_ = std::move(gpu);
    LOG_I() << "Vulkan ChromaKey filter initialized successfully";
    return success();
}

// Uses slot 0 like any other caller, so a frame that someone else has in that slot is lost. Once
// gpu_ is set, a step that fails returns its error and the frame isn't keyed on the CPU instead.
Status ChromaKeyFilterVulkanV3::ApplyFilter(const cv::Mat& input, const KeySettings& settings,
                                            cv::Mat& output) {
    if (input.empty()) return Status(Status::kInvalidParam, "Input image is empty");
    if (!gpu_) return ChromaKeyFilter::ApplyFilter(input, settings, output);
    QORM_TRY(UploadFrame(input, settings, 0));
    QORM_TRY(ProcessAsync(0));
    QORM_TRY(DownloadResult(output, 0));
    return success();
}

// Slots that are uploaded but not yet submitted get the new background, since a slot binds it on
// submission. If a step before the submission fails, no background is left, and the next
// ProcessAsync puts in the black one.
Status ChromaKeyFilterVulkanV3::SetBackGroundImg(const cv::Mat& image) {
    if (Status status = checkBackground(image); !status.ok()) return status;
    if (!gpu_) return Status(Status::kUninitialized, kNoVulkan);
    QORM_TRY(waitForAll());
    // Without pixels a texture is of no use, so it is back in its place only when it has them.
    gpu::Texture texture = std::move(gpu_->shared.background);
    Status status = logged(gpu::provideTexture(texture, gpu_->device, gpu::TextureKind::Staged,
                                               VK_FORMAT_R8G8B8A8_UNORM, image.size()),
                           "Failed to create background texture: ");
    if (status.ok()) status = logged(texture->Upload(image), "Failed to upload background image: ");
    gpu::PassChain& copy = gpu_->backgroundCopy;
    if (status.ok()) status = logged(copy.begin(gpu_->device), "Failed to create temp command buffer: ");
    if (!status.ok()) return status;
    copy.copyIn(texture);
    copy.end();
    status = copy.submit();
    if (status.ok()) {
        // The submitted copy uses the texture from here on. It must have its owner before the
        // wait, or a time-out would destroy it while the GPU may still read it.
        gpu_->shared.background = std::move(texture);
        status = waitFor(copy);
    }
    if (status.ok()) LOG_I() << "Background image set and uploaded to Vulkan texture.";
    return logged(status, "Failed to submit temp command buffer: ");
}

Status ChromaKeyFilterVulkanV3::UploadFrame(const cv::Mat& frame, const KeySettings& settings, int slot) {
    // Only range and Vulkan are tested here, as checkSlot would also refuse slots that this call
    // has yet to make. It still picks the error.
    if (slot < 0 || slot >= kSlots || !gpu_) return checkSlot(slot);
    if (gpu_->slots.empty()) QORM_TRY(createSlots());
    const bool fits = pixel_format_ == ePixelFormat::YUV420 ? isI420(frame) : frame.type() == CV_8UC4;
    if (!fits || frame.empty()) return Status(Status::kInvalidParam, "Unsupported image format");
    const Stopwatch watch;
    // The slot keeps these parameters, so later settings don't reach a frame that is already
    // uploaded. The time measured includes the wait for the slot's earlier work.
    QORM_TRY(gpu_->slots[slot].upload(frame, keyParams(settings)));
    LOG_I() << "similarity: " << settings.similarity << " smoothness: " << settings.smoothness
            << " spill: " << settings.spill << " edge_enhancement: " << settings.edgeEnhancement;
    LOG_I() << "Upload time : " << watch.milliseconds() << " ms";
    return success();
}

// Returns once the work is submitted. A slot that is already submitted is accepted too: it
// finishes first and then runs again with the parameters of its upload.
Status ChromaKeyFilterVulkanV3::ProcessAsync(int slot) {
    if (Status status = checkSlot(slot, Status::kVulkanError); !status.ok()) return status;
    if (gpu_->slots[slot].state() == FrameSlot::State::Empty)
        return Status(Status::kException, "Input slot not ready");
    if (!gpu_->shared.background) QORM_TRY(SetBackGroundImg(cv::Mat::zeros(1, 1, CV_8UC4)));
    QORM_TRY(gpu_->slots[slot].submit(gpu_->shared));
    return success();
}

// A result can be fetched once, since success empties the slot. After a time-out the slot stays
// submitted, and the call can be repeated.
Status ChromaKeyFilterVulkanV3::DownloadResult(cv::Mat& output, int slot) {
    if (Status status = checkSlot(slot); !status.ok()) return status;
    if (gpu_->slots[slot].state() != FrameSlot::State::Submitted)
        return Status(Status::kException, "Slot not ready for download");
    const Stopwatch watch;
    QORM_TRY(gpu_->slots[slot].download(output));
    LOG_I() << "Download time: " << watch.milliseconds() << " ms for slot " << slot;
    return success();
}

Status ChromaKeyFilterVulkanV3::WaitForSlot(int slot) {
    if (Status status = checkSlot(slot); !status.ok()) return status;
    return gpu_->slots[slot].wait();
}

/// After a failure the slots stay, and those without a timer work without one.
Status ChromaKeyFilterVulkanV3::createSlots() {
    // All slots are made before the first timer can fail. Otherwise a failure would leave too few
    // of them, and checkSlot, which only asks whether there are any, would let missing ones pass.
    for (int number = 0; number < kSlots; ++number)
        gpu_->slots.emplace_back(gpu_->device, number);
    for (FrameSlot& slot : gpu_->slots)
        if (Status status = slot.createTimer(); !status.ok()) return status;
    return success();
}

// Needs gpu_. It stops at the first failure, so an error says nothing about the slots after that
// one.
Status ChromaKeyFilterVulkanV3::waitForAll() {
    QORM_TRY(waitFor(gpu_->backgroundCopy));
    for (FrameSlot& slot : gpu_->slots)
        QORM_TRY(slot.wait());
    return success();
}

// The range comes first, so a bad number is reported as such even without Vulkan. Success doesn't
// mean that the slot holds a frame.
Status ChromaKeyFilterVulkanV3::checkSlot(int slot, std::int32_t codeWithoutVulkan) const {
    if (slot < 0 || slot >= kSlots) return Status(Status::kInvalidParam, "Invalid slot_id");
    if (!gpu_) return Status(codeWithoutVulkan, kNoVulkan);
    return gpu_->slots.empty() ? Status(Status::kUninitialized, "Frame slots not initialized") : success();
}

}  // namespace qorm::bokeh_blur
