/*
 * Blurs or replaces the background of an I420 frame on a Vulkan device and writes the result back
 * into the frame. Init comes first and sets up the textures that depend on the frame size and
 * mode. BlurYUV smooths the map with pre_cmd_ while the frame is uploaded, then main_cmd_ either
 * blurs at full size or shrinks, blurs and merges. BackGroundCap lays the frame over the picture
 * kept by UpdateBackGround. Both paths share main_cmd_, the input and the output textures, and
 * wait for the device before they return a result.
 */
#include "effects/blur/gpu/image_blur_vk.h"

#include <opencv2/core.hpp>

#include "effects/blur/cpu/composite.h"
#include "effects/blur/i420.h"
#include "effects_shaders.h"
#include "image/failure.h"

namespace qorm {

using namespace gpu;
using namespace blur_kernels;
using vexa::bokeh::BlurMode;

namespace {

/// One kernel, built for each of the two kinds of plane.
struct Kernels {
    // For a texture of one channel; the other is for U and V as pairs, at half the width and
    // height.
    Kernel y;
    Kernel uv;
};
constexpr Kernels kBlurPlain{kBlurPlainY, kBlurPlainUv};
constexpr Kernels kBlurHighlightLarge{kBlurHighlightLargeY, kBlurHighlightLargeUv};
constexpr Kernels kBlurHighlightSmall{kBlurHighlightSmallY, kBlurHighlightSmallUv};
constexpr Kernels kDownscaleBilinear{kDownscaleBilinearY, kDownscaleBilinearUv};
constexpr Kernels kDownscaleBox{kDownscaleBoxY, kDownscaleBoxUv};
constexpr Kernels kMergeExponential{kMergeExponentialY, kMergeExponentialUv};
constexpr Kernels kMergeLogistic{kMergeLogisticY, kMergeLogisticUv};

Status provideSampler(Sampler& sampler, const Device& device, VkFilter filter, VkSamplerAddressMode outside,
                      VkBool32 inPixels) {
    if (sampler) return success();
    auto created = std::make_shared<VulkanSampler>(device);
    QORM_TRY(created->Create(filter, filter, outside, inPixels));
    // Stored only once Create has succeeded, so after a failure the sampler is still empty and the
    // next Init tries again.
    sampler = std::move(created);
    return success();
}

Status uploadPicture(const cv::Mat& picture, const Texture& y, const Texture& uv) {
    const I420Planes planes(picture);
    QORM_TRY(y->Upload(planes.y));
    // I420 keeps U and V in separate planes, but the texture holds them as two channels of one
    // pixel.
    return uv->Upload(MergeImages(planes.u, planes.v));
}

Status downloadPicture(cv::Mat& picture, const Texture& y, const Texture& uv) {
    I420Planes planes(picture);
    cv::Mat pairs(planes.u.size(), CV_8UC2);
    // Goes to a buffer of its own, so a failure here leaves the picture untouched.
    QORM_TRY(uv->Download(pairs));
    QORM_TRY(y->Download(planes.y));
    // These headers already have the size and type that split needs, so it writes into their
    // memory instead of allocating new planes.
    cv::Mat chroma[] = {planes.u, planes.v};
    cv::split(pairs, chroma);
    return success();
}

}  // namespace

// The size at which the blur runs. In PersonLarge, 1920x1080 gives 1280x720 and 1080x1920 gives
// 720x1280, while 960x540 stays as it is because its shorter side is at most 720. The other modes
// give 480x272 or 272x480, even for a smaller frame. A square counts as portrait.
cv::Size ImageBlurVK::processingSize(cv::Size frame, BlurMode mode) {
    const cv::Size landscape = mode == BlurMode::PersonLarge ? cv::Size(1280, 720) : cv::Size(480, 272);
    if (mode == BlurMode::PersonLarge && std::min(frame.width, frame.height) <= landscape.height)
        return frame;
    return frame.width > frame.height ? landscape : cv::Size(landscape.height, landscape.width);
}

Status ImageBlurVK::Init(int width, int height, bool highlight, BlurMode mode) {
    // Stays false if a step below fails, so that BlurYUV and BackGroundCap refuse to work with
    // half-replaced textures.
    initialized_ = false;
    // What is kept from the last call belongs to that call's device, also when another is the default by now.
    if (!device_) device_ = VulkanDevice::DefaultDevice();
    if (!device_) return Status(Status::kUnsupported);
    // Chroma has half the width and height, which an odd size would not divide into.
    if (width <= 0 || height <= 0 || width % 2 != 0 || height % 2 != 0)
        return invalidParam("width and height must be positive and even");

    processingSize_ = processingSize({width, height}, mode);
    small_mode_ = mode != BlurMode::PersonLarge;
    depth_coc_ = mode == BlurMode::Depth;
    highlight_ = highlight;
    // The next uploadMask makes a texture of its mask's size, which may differ from the one before
    // Init.
    mask_tex_.reset();

    QORM_TRY(providePlanes(y_in_tex_, uv_in_tex_, TextureKind::Upload, {width, height}));
    QORM_TRY(provideMap(coc_tex_, TextureKind::Storage, processingSize_));
    QORM_TRY(provideMap(coc_tmp_tex_, TextureKind::Storage, processingSize_));
    // Of the download kind because the direct blur is read back from these; the scaled blur uses
    // them only as a step on the way.
    QORM_TRY(providePlanes(y_blur_tex_, uv_blur_tex_, TextureKind::Download, processingSize_));
    QORM_TRY(createSamplers());
    // Bound here and not for each frame, as the two maps they use are replaced nowhere but in
    // Init.
    QORM_TRY(bindGaussians());
    initialized_ = true;
    return success();
}

Status ImageBlurVK::providePlanes(Texture& y, Texture& uv, TextureKind kind, cv::Size size) {
    QORM_TRY(provideTexture(y, device_, kind, VK_FORMAT_R8_UNORM, size));
    return provideTexture(uv, device_, kind, VK_FORMAT_R8G8_UNORM, size / 2);
}

Status ImageBlurVK::provideMap(Texture& map, TextureKind kind, cv::Size size) {
    return provideTexture(map, device_, kind, VK_FORMAT_R32_SFLOAT, size);
}

Status ImageBlurVK::provideOutput() {
    // Follows the frame's size, not the processing size, since the merge and the composite work at
    // full resolution.
    QORM_TRY(providePlanes(y_out_tex_, uv_out_tex_, TextureKind::Download, y_in_tex_->size()));
    return provideMap(full_coc_tex_, TextureKind::Storage, y_in_tex_->size());
}

Status ImageBlurVK::createSamplers() {
    constexpr auto kBorder = VK_SAMPLER_ADDRESS_MODE_CLAMP_TO_BORDER;
    constexpr auto kEdge = VK_SAMPLER_ADDRESS_MODE_CLAMP_TO_EDGE;
    QORM_TRY(provideSampler(fetch_sampler_, device_, VK_FILTER_NEAREST, kBorder, VK_FALSE));
    QORM_TRY(provideSampler(pixel_sampler_, device_, VK_FILTER_NEAREST, kEdge, VK_TRUE));
    return provideSampler(scale_sampler_, device_, VK_FILTER_LINEAR, kBorder, VK_FALSE);
}

Status ImageBlurVK::bindGaussians() {
    // The horizontal pass goes from coc_tex_ to coc_tmp_tex_ and the vertical one back, so the
    // smoothed map ends up in coc_tex_, where the blur reads it.
    QORM_TRY(gauss_h_pipe_.bind(device_, kGaussianHorizontal,
                                {reads(coc_tex_), samplesWith(pixel_sampler_), writes(coc_tmp_tex_)}));
    return gauss_v_pipe_.bind(device_, kGaussianVertical,
                              {reads(coc_tmp_tex_), samplesWith(pixel_sampler_), writes(coc_tex_)});
}

Status ImageBlurVK::checkInput(const cv::Mat& frame, const cv::Mat& map) const {
    if (!initialized_) return Status(Status::kUninitialized, "Init has not succeeded");
    if (!isI420(frame)) return Status(Status::kInvalidParam, "the frame is not I420");
    if (map.empty() || map.type() != CV_32FC1)
        return Status(Status::kInvalidParam, "the map is not one channel of floats");
    return success();
}

Status ImageBlurVK::uploadMask(const cv::Mat& mask) {
    // Only the first mask after Init sets the size; later ones go into the same texture.
    if (!mask_tex_) QORM_TRY(provideMap(mask_tex_, TextureKind::Upload, mask.size()));
    return mask_tex_->Upload(mask);
}

Status ImageBlurVK::runInto(cv::Mat& frame, const Texture& y, const Texture& uv) {
    QORM_TRY(main_cmd_.submit());
    // The download below must not start before the device has finished writing y and uv.
    QORM_TRY(main_cmd_.wait());
    return downloadPicture(frame, y, uv);
}

Status ImageBlurVK::BlurYUV(cv::Mat& frame, const cv::Mat& map, int radius) {
    QORM_TRY(checkInput(frame, map));
    if (radius < 1) return invalidParam("radius < 1");

    // Only submits the work on the map, so the device can smooth it while the frame is uploaded to
    // other textures. The wait below must come before the blur, which reads coc_tex_.
    QORM_TRY(GetCoc(map));
    const Status uploaded = uploadPicture(frame, y_in_tex_, uv_in_tex_);
    QORM_TRY(pre_cmd_.wait());  // Also after a failed upload: no work may outlive the call.
    QORM_TRY(uploaded);

    // No shrinking or merging is needed here: a 960x540 frame in PersonLarge takes this way, a
    // 1920x1080 one the way below.
    if (y_in_tex_->size() == processingSize_) {
        QORM_TRY(bindDirectBlur());
        QORM_TRY(ConfigBlurCmdBuf(radius));
        return runInto(frame, y_blur_tex_, uv_blur_tex_);
    }
    QORM_TRY(bindScaledBlur());
    QORM_TRY(ConfigResizeBlurCmdBuf(radius));
    return runInto(frame, y_out_tex_, uv_out_tex_);
}

Status ImageBlurVK::GetCoc(const cv::Mat& map) {
    QORM_TRY(uploadMask(map));
    QORM_TRY(ConfigPreProcessCmdBuf());
    return pre_cmd_.submit();
}

Status ImageBlurVK::ConfigPreProcessCmdBuf() {
    // In the depth mode the map already tells how much to blur, so it is not cut at a threshold.
    // The binding is renewed for each frame because mask_tex_ is made anew after Init.
    QORM_TRY(coc_pipe_.bind(device_, depth_coc_ ? Kernel(kCocCopy) : Kernel(kCocThreshold),
                            {reads(mask_tex_), samplesWith(fetch_sampler_), writes(coc_tex_)}));
    QORM_TRY(pre_cmd_.begin(device_));
    // The order matters: the first step fills coc_tex_, which the two Gaussian passes then smooth
    // in place by way of coc_tmp_tex_.
    pre_cmd_.add(coc_pipe_);
    pre_cmd_.add(gauss_h_pipe_);
    pre_cmd_.add(gauss_v_pipe_);
    pre_cmd_.end();
    return success();
}

Status ImageBlurVK::bindDirectBlur() {
    const Kernels& blur = highlight_ ? kBlurHighlightLarge : kBlurPlain;
    const Binding coc = reads(coc_tex_);
    const Binding fetch = samplesWith(fetch_sampler_);
    // The blur is the last step on this way, so its outputs are bound for reading by the host; in
    // bindScaledBlur the merge has that role.
    QORM_TRY(blur_y_pipe_.bind(device_, blur.y, {reads(y_in_tex_), coc, fetch, writesForHost(y_blur_tex_)}));
    return blur_uv_pipe_.bind(device_, blur.uv, {reads(uv_in_tex_), coc, fetch, writesForHost(uv_blur_tex_)});
}

Status ImageBlurVK::ConfigBlurCmdBuf(int radius) {
    QORM_TRY(main_cmd_.begin(device_));
    main_cmd_.add(blur_y_pipe_, radius);
    main_cmd_.add(blur_uv_pipe_, radius);
    main_cmd_.end();
    return success();
}

Status ImageBlurVK::bindScaledBlur() {
    QORM_TRY(provideOutput());
    QORM_TRY(providePlanes(y_small_tex_, uv_small_tex_, TextureKind::Storage, processingSize_));

    // One linear lookup blends 2 by 2 pixels. From 1920 to 1280 columns the step is 1.5 pixels,
    // but from 1920 to 480 it is 4, so the small modes use the box kernel.
    const Kernels& down = small_mode_ ? kDownscaleBox : kDownscaleBilinear;
    const Binding scale = samplesWith(scale_sampler_);
    QORM_TRY(down_y_pipe_.bind(device_, down.y, {reads(y_in_tex_), scale, writes(y_small_tex_)}));
    QORM_TRY(down_uv_pipe_.bind(device_, down.uv, {reads(uv_in_tex_), scale, writes(uv_small_tex_)}));

    const Kernels& highlighted = small_mode_ ? kBlurHighlightSmall : kBlurHighlightLarge;
    const Kernels& blur = highlight_ ? highlighted : kBlurPlain;
    const Binding coc = reads(coc_tex_);
    const Binding fetch = samplesWith(fetch_sampler_);
    QORM_TRY(blur_y_pipe_.bind(device_, blur.y, {reads(y_small_tex_), coc, fetch, writes(y_blur_tex_)}));
    QORM_TRY(blur_uv_pipe_.bind(device_, blur.uv, {reads(uv_small_tex_), coc, fetch, writes(uv_blur_tex_)}));

    // Depth counts as a small mode too, hence the second condition: only the small person mode
    // merges with the logistic kernel.
    const Kernels& merge = small_mode_ && !depth_coc_ ? kMergeLogistic : kMergeExponential;
    const Binding pixels = samplesWith(pixel_sampler_);
    // Also writes the map at full size to full_coc_tex_, which the chroma merge below reads.
    QORM_TRY(merge_y_pipe_.bind(device_, merge.y,
                                {reads(y_blur_tex_), reads(y_in_tex_), coc, pixels, writesForHost(y_out_tex_),
                                 writes(full_coc_tex_)}));
    return merge_uv_pipe_.bind(
        device_, merge.uv,
        {reads(uv_blur_tex_), reads(uv_in_tex_), reads(full_coc_tex_), pixels, writesForHost(uv_out_tex_)});
}

Status ImageBlurVK::ConfigResizeBlurCmdBuf(int radius) {
    QORM_TRY(main_cmd_.begin(device_));
    // Each stage reads what the one before wrote: the small textures, then the blurred ones. The
    // luma merge must also precede the chroma merge, which needs its full_coc_tex_.
    main_cmd_.add(down_y_pipe_);
    main_cmd_.add(down_uv_pipe_);
    main_cmd_.add(blur_y_pipe_, radius);
    main_cmd_.add(blur_uv_pipe_, radius);
    main_cmd_.add(merge_y_pipe_);
    main_cmd_.add(merge_uv_pipe_);
    main_cmd_.end();
    return success();
}

Status ImageBlurVK::UpdateBackGround(const cv::Mat& background) {
    if (!initialized_) return failedCheck(Status::kUninitialized, "Init has not succeeded");
    if (!isI420(background)) return invalidParam("the background is not I420");
    // Dropped before the textures change, so that a failed upload can't leave a mix of old and new
    // planes in use.
    hasBackground_ = false;
    QORM_TRY(providePlanes(bg_y_tex_, bg_uv_tex_, TextureKind::Upload, pictureSizeOfI420(background)));
    QORM_TRY(uploadPicture(background, bg_y_tex_, bg_uv_tex_));
    hasBackground_ = true;
    return success();
}

Status ImageBlurVK::BackGroundCap(cv::Mat& frame, const cv::Mat& mask) {
    QORM_TRY(checkInput(frame, mask));
    if (!hasBackground_) return failedCheck(Status::kUninitialized, "there is no background");

    QORM_TRY(uploadPicture(frame, y_in_tex_, uv_in_tex_));
    QORM_TRY(provideOutput());
    // Computed on the processor from the frame as it came, so it must happen before runInto
    // overwrites the frame. It has two floats per pixel, unlike the mask.
    const cv::Mat matte = vexa::bokeh::guidedBy(frame, vexa::ImageFormat::I420, mask);
    QORM_TRY(provideTexture(matte_tex_, device_, TextureKind::Upload, VK_FORMAT_R32G32_SFLOAT, matte.size()));
    QORM_TRY(matte_tex_->Upload(matte));
    QORM_TRY(ConfigBackGroundCapCmdBuf());
    return runInto(frame, y_out_tex_, uv_out_tex_);
}

Status ImageBlurVK::ConfigBackGroundCapCmdBuf() {
    const Binding fetch = samplesWith(fetch_sampler_);
    // The size given last must match the bytes that add passes with this pipe below.
    QORM_TRY(bg_y_pipe_.bind(device_, kCompositeY,
                             {reads(y_in_tex_), reads(bg_y_tex_), reads(matte_tex_), fetch,
                              writesForHost(y_out_tex_), writes(full_coc_tex_)},
                             sizeof(vexa::bokeh::SoftEdge)));
    QORM_TRY(bg_uv_pipe_.bind(
        device_, kCompositeUv,
        {reads(uv_in_tex_), reads(bg_uv_tex_), reads(full_coc_tex_), fetch, writesForHost(uv_out_tex_)}));
    QORM_TRY(main_cmd_.begin(device_));
    main_cmd_.add(bg_y_pipe_, std::as_bytes(std::span(&vexa::bokeh::kEdgeOfPerson, 1)));
    // Comes after the luma step, whose full_coc_tex_ it reads.
    main_cmd_.add(bg_uv_pipe_);
    main_cmd_.end();
    return success();
}

}  // namespace qorm
