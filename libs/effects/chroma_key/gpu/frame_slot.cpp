/*
 * Takes a frame from the CPU through the compute passes and back. upload fills the textures and
 * keeps the parameters, submit binds and records the passes and sends them off, and download
 * fetches the result; state_ goes from Empty to Uploaded to Submitted and back with them. An I420
 * frame is turned into BGRA before the keying passes and back after them, so both formats share
 * those passes. Its result lands in the same three planes that brought the frame.
 */
#include "effects/chroma_key/gpu/frame_slot.h"

#include "chroma_key_shaders.h"
#include "effects/blur/i420.h"
#include "image/failure.h"

namespace qorm::bokeh_blur {
namespace {

using namespace gpu;
using namespace key_kernels;

constexpr std::chrono::seconds kLongestWait{10};

// The span views the object itself and copies nothing, so it mustn't outlive it.
template <class Constants>
std::span<const std::byte> bytesOf(const Constants& constants) {
    return std::as_bytes(std::span(&constants, 1));
}
constexpr std::span<const std::byte> kNoConstants;

}  // namespace

// A chain without commands, or with none pending, counts as done. After a time-out the work is
// still pending, and one can wait again.
Status waitFor(PassChain& chain) {
    return isBusy(chain) ? chain.commands()->Wait(kLongestWait) : success();
}

bool isBusy(PassChain& chain) {
    return chain.commands() && chain.commands()->pending();
}

Status FrameSlot::upload(const cv::Mat& frame, const KeyParams& params) {
    QORM_TRY(wait());
    // Stays so if a step below fails, and a half-filled slot can't be submitted through the
    // filter.
    state_ = State::Empty;
    // I420 comes as one channel with its planes below each other: a picture of 640 x 480 has 720
    // rows.
    const bool planar = frame.channels() == 1;
    QORM_TRY(PrepareSlotTextures(planar ? pictureSizeOfI420(frame) : frame.size(), planar));
    if (planar) {
        const I420Planes planes(frame);
        QORM_TRY(textures_.y->Upload(planes.y));
        QORM_TRY(textures_.u->Upload(planes.u));
        QORM_TRY(textures_.v->Upload(planes.v));
    } else {
        QORM_TRY(textures_.bgra_in->Upload(frame));
    }
    params_ = params;
    state_ = State::Uploaded;
    return success();
}

Status FrameSlot::PrepareSlotTextures(cv::Size size, bool planar) {
    using enum TextureKind;
    // With the format the kinds of bgra_in and bgra_out change too, so all textures are dropped.
    // The GPU must be done with them, which upload has seen to.
    if (std::exchange(planar_, planar) != planar) textures_ = {};
    Textures& t = textures_;
    if (planar) {
        QORM_TRY(provideTexture(t.y, device_, Exchange, VK_FORMAT_R8_UNORM, size));
        QORM_TRY(provideTexture(t.u, device_, Exchange, VK_FORMAT_R8_UNORM, size / 2));
        QORM_TRY(provideTexture(t.v, device_, Exchange, VK_FORMAT_R8_UNORM, size / 2));
    }
    // For I420 a pass writes this texture; for BGRA the frame is uploaded into it.
    QORM_TRY(provideTexture(t.bgra_in, device_, planar ? Storage : Staged, VK_FORMAT_B8G8R8A8_UNORM, size));
    for (Texture* const map : {&t.distance, &t.blurred_distance, &t.luma, &t.alpha, &t.edge})
        QORM_TRY(provideTexture(*map, device_, Storage, VK_FORMAT_R32_SFLOAT, size));
    return provideTexture(t.bgra_out, device_, planar ? Storage : Download, VK_FORMAT_B8G8R8A8_UNORM, size);
}

Status FrameSlot::submit(const Shared& shared) {
    QORM_TRY(wait());
    // If a step below fails, the result of an earlier run isn't taken for the new one, and the
    // submission can be tried again.
    state_ = State::Uploaded;
    QORM_TRY(bindPasses(shared));
    QORM_TRY(chain_.begin(device_));
    record();
    chain_.end();
    QORM_TRY(chain_.submit());
    state_ = State::Submitted;
    return success();
}

// Runs for each submission, because the background or the textures may have been replaced since
// the last.
Status FrameSlot::bindPasses(const Shared& shared) {
    // The size given to bind must match the bytes that recordPasses adds: 88 for KeyParams, 8 for
    // the cv::Size, 0 for kNoConstants.
    constexpr std::uint32_t kParams = sizeof(KeyParams);
    const Textures& t = textures_;
    const Binding sampler = samplesWith(shared.sampler);
    QORM_TRY(passes_.chroma_distance.bind(device_, kChromaDistance,
                                          {reads(t.bgra_in), sampler, writes(t.distance)}, kParams));
    QORM_TRY(passes_.distance_blur.bind(
        device_, kDistanceBlur,
        {reads(t.distance), readsBuffer(shared.gaussian), sampler, writes(t.blurred_distance)}, kParams));
    QORM_TRY(passes_.luma_map.bind(device_, kLumaMap, {reads(t.bgra_in), sampler, writes(t.luma)}, 0));
    QORM_TRY(passes_.alpha_map.bind(
        device_, kAlphaMap, {reads(t.bgra_in), sampler, reads(t.blurred_distance), sampler, writes(t.alpha)},
        kParams));
    QORM_TRY(passes_.edge_mask.bind(device_, kEdgeMask, {reads(t.alpha), sampler, writes(t.edge)}, 0));
    QORM_TRY(passes_.composite.bind(
        device_, kKeyComposite,
        {reads(t.bgra_in), sampler, reads(t.luma), reads(t.blurred_distance), reads(t.alpha), reads(t.edge),
         reads(shared.background), planar_ ? writes(t.bgra_out) : writesLast(t.bgra_out)},
        kParams));
    if (!planar_) return success();
    QORM_TRY(passes_.yuv_to_bgra.bind(
        device_, kYuvToBgra,
        {readsAsStorage(t.y), readsAsStorage(t.u), readsAsStorage(t.v), writes(t.bgra_in)},
        sizeof(cv::Size)));
    return passes_.bgra_to_yuv.bind(
        device_, kBgraToYuv, {reads(t.bgra_out), writesLast(t.y), writesLast(t.u), writesLast(t.v), sampler},
        0);
}

void FrameSlot::record() {
    const Textures& t = textures_;
    const auto inPlanesOr = [&](const Texture& whole) {
        return planar_ ? std::vector{t.y, t.u, t.v} : std::vector{whole};
    };
    const VkCommandBuffer commands = chain_.commands()->handle();
    // Goes first, since it resets the queries that the marks below write.
    timer_.start(commands);
    for (const Texture& texture : inPlanesOr(t.bgra_in))
        chain_.copyIn(texture);
    timer_.mark(commands, GpuTimer::Mark::CopiedIn);
    recordPasses();
    timer_.mark(commands, GpuTimer::Mark::Computed);
    for (const Texture& texture : inPlanesOr(t.bgra_out))
        chain_.copyOut(texture);
    timer_.mark(commands, GpuTimer::Mark::CopiedOut);
}

// The order follows the data: the alpha needs the blurred distances, the edge mask needs the
// alpha, and the composite needs all the maps. Only luma_map could move, as it reads nothing but
// bgra_in.
void FrameSlot::recordPasses() {
    if (planar_) chain_.add(passes_.yuv_to_bgra, bytesOf(textures_.y->size()));
    chain_.add(passes_.chroma_distance, bytesOf(params_));
    chain_.add(passes_.distance_blur, bytesOf(params_));
    chain_.add(passes_.luma_map, kNoConstants);
    chain_.add(passes_.alpha_map, bytesOf(params_));
    chain_.add(passes_.edge_mask, kNoConstants);
    chain_.add(passes_.composite, bytesOf(params_));
    if (planar_) chain_.add(passes_.bgra_to_yuv, kNoConstants);
}

Status FrameSlot::wait() {
    Status status = waitFor(chain_);
    if (!status.ok() && !busy()) state_ = State::Empty;  // The device is lost, and the result with it.
    return status;
}

Status FrameSlot::download(cv::Mat& output) {
    QORM_TRY(wait());
    timer_.log();
    const cv::Size size = textures_.bgra_out->size();
    if (planar_) {
        // create keeps a matrix that already has the right size and type, even a view with gaps
        // between its rows. Letting go of it first gives the planes one unbroken block.
        if (!output.isContinuous()) output.release();
        output.create(size.height * 3 / 2, size.width, CV_8U);
        I420Planes planes(output);
        QORM_TRY(textures_.y->Download(planes.y));
        QORM_TRY(textures_.u->Download(planes.u));
        QORM_TRY(textures_.v->Download(planes.v));
    } else {
        output.create(size, CV_8UC4);
        QORM_TRY(textures_.bgra_out->Download(output));
    }
    // Reached only when all pixels are fetched, so a failed transfer leaves the result there for
    // another try.
    state_ = State::Empty;
    return success();
}

}  // namespace qorm::bokeh_blur
