#pragma once

#include <optional>
#include <span>

#include "image/vulkan/vulkan_command_buffer.h"

/// The short way of using the Vulkan layer: a pass says once what it reads and writes, and its pipeline,
/// descriptors and barriers follow from that.
namespace qorm::gpu {

using Device = std::shared_ptr<VulkanDevice>;
using Texture = std::shared_ptr<VulkanTexture>;
using Sampler = std::shared_ptr<VulkanSampler>;
using Buffer = std::shared_ptr<VulkanBuffer>;
using Kernel = std::span<const std::uint32_t>;  ///< SPIR-V.

enum class TextureKind {
    Upload,    ///< The host writes it, passes read it.
    Storage,   ///< One pass writes it, later ones read it.
    Download,  ///< A storage texture that the host can read as well.
    Staged,    ///< The host writes its stage buffer, PassChain::copyIn fills it, passes read it.
    Exchange,  ///< Both a staged and a download texture.
};

/// Makes the texture unless it is there in this size. It is empty after a failure.
Status provideTexture(Texture& texture, const Device& device, TextureKind kind, VkFormat format,
                      cv::Size size);

/// What a kernel finds at one of its binding numbers.
struct Binding {
    enum class Use { Read, ReadAsStorage, Write, WriteForHost, WriteLast, Sample, ReadBuffer };

    Use use;
    Texture texture;
    Sampler sampler;
    Buffer buffer;
};
[[nodiscard]] Binding reads(Texture texture);
/// An exchange texture that was copied in, as a storage image. No other pass may read it.
[[nodiscard]] Binding readsAsStorage(Texture texture);
/// A storage buffer that the host has written.
[[nodiscard]] Binding readsBuffer(Buffer buffer);
/// The pass writes all of the texture, for later passes.
[[nodiscard]] Binding writes(Texture texture);
/// The pass writes all of a download texture, for the host.
[[nodiscard]] Binding writesForHost(Texture texture);
/// The same, but the copy for the host is left to PassChain::copyOut.
[[nodiscard]] Binding writesLast(Texture texture);
[[nodiscard]] Binding samplesWith(Sampler sampler);

/// A kernel and its resources. It runs once for each pixel of the first texture that it writes.
class ComputePass {
public:
    /// The bindings stand in the order of their numbers. The pipeline is built anew only for another kernel.
    /// `constantBytes` is the size of the kernel's push constants.
    Status bind(const Device& device, Kernel kernel, std::vector<Binding> bindings,
                std::uint32_t constantBytes = sizeof(std::int32_t));

private:
    friend class PassChain;

    std::shared_ptr<VulkanComputePipeline> pipeline_;
    Kernel kernel_;
    std::vector<Binding> bindings_;
};

/// Passes that are submitted together and run one after the other.
class PassChain {
public:
    Status begin(const Device& device);
    /// A pass is added at most once. `radius` is the push constant of the kernels that blur.
    void add(const ComputePass& pass, std::int32_t radius = 0);
    /// The same with other push constants, or none.
    void add(const ComputePass& pass, std::span<const std::byte> constants);
    /// The same for a pass that writes only the top left `region` of its texture. The rest is undefined.
    void add(const ComputePass& pass, std::span<const std::byte> constants, cv::Size region);
    /// Fills a staged or exchange texture from its stage buffer.
    void copyIn(const Texture& texture);
    /// Lets the host read a download or exchange texture that the last pass has written.
    void copyOut(const Texture& texture);
    void end();

    /// Returns while the GPU works. No texture of the chain may be touched until `wait` has returned.
    Status submit();
    /// Returns at once when nothing was submitted.
    Status wait();
    /// For what a chain has no word for. Null before the first `begin`.
    [[nodiscard]] VulkanCommandBuffer* commands() { return commands_ ? &*commands_ : nullptr; }

private:
    void prepare(const Binding& binding);
    void finish(const Binding& binding);

    std::optional<VulkanCommandBuffer> commands_;
    std::vector<Texture> lentUploads_;  ///< Upload textures that this recording has taken from the host.
};

}  // namespace qorm::gpu
