#pragma once

#include "effects/chroma_key/gpu/gpu_timer.h"
#include "effects/chroma_key/key_params.h"
#include "image/vulkan/compute_pass.h"

namespace qorm::bokeh_blur {

/// Waits for what the chain has submitted, ten seconds at most.
Status waitFor(gpu::PassChain& chain);
/// Whether the GPU may still be working on it.
[[nodiscard]] bool isBusy(gpu::PassChain& chain);

/// One frame on its way through the keyer's passes. A slot has its own textures and pipelines, so nothing
/// that is done to one disturbs another; and it waits for its own work before it touches them.
class FrameSlot {
public:
    enum class State { Empty, Uploaded, Submitted };
    /// What the passes of all slots read.
    struct Shared {
        gpu::Sampler sampler;
        gpu::Buffer gaussian;
        gpu::Texture background;
    };

    FrameSlot(const gpu::Device& device, int number) : device_(device), timer_(device, number) {}

    Status createTimer() { return timer_.create(); }
    /// I420 or BGRA.
    Status upload(const cv::Mat& frame, const KeyParams& params);
    Status submit(const Shared& shared);
    Status wait();
    Status download(cv::Mat& output);

    [[nodiscard]] State state() const { return state_; }
    [[nodiscard]] bool busy() { return isBusy(chain_); }

private:
    struct Textures {
        gpu::Texture y, u, v;  ///< Only for I420: the frame at first, the result at last.
        gpu::Texture bgra_in, distance, blurred_distance, luma, alpha, edge, bgra_out;
    };
    struct Passes {
        gpu::ComputePass yuv_to_bgra, chroma_distance, distance_blur, luma_map, alpha_map, edge_mask,
            composite, bgra_to_yuv;
    };

    Status PrepareSlotTextures(cv::Size size, bool planar);
    Status bindPasses(const Shared& shared);
    void record();
    void recordPasses();

    gpu::Device device_;
    GpuTimer timer_;
    Textures textures_;
    Passes passes_;
    gpu::PassChain chain_;
    KeyParams params_;
    bool planar_ = false;
    State state_ = State::Empty;
};

}  // namespace qorm::bokeh_blur
