#include "source_filter/shared_picture.h"

#include <algorithm>
#include <cerrno>
#include <cstdlib>
#include <cstring>

extern "C" {
#include <libswscale/swscale.h>
}

#include "foundation/log.h"

namespace korva::vcam {
namespace {

/// The service holds the block for milliseconds. One that hangs mustn't hang the application's stop too.
constexpr std::chrono::seconds kLockTime{2};
/// The scaler's vector code reads and writes a little behind a picture.
constexpr std::size_t kScalerMargin = 64;

std::size_t pictureBytes(const VirtualCameraMode& mode) {
    return static_cast<std::size_t>(mode.width) * mode.height * 2;
}

void copy(std::span<const std::byte> picture, std::span<std::byte> buffer) {
    std::memcpy(buffer.data(), picture.data(), std::min(picture.size(), buffer.size()));
}

/// The size that the picture gets in the target: it keeps its shape between black bars. Upright pictures are
/// padded by up to 2 % for encoders, which makes no other shape of them.
VirtualCameraMode sizeWithin(const VirtualCameraMode& target, const VirtualCameraMode& picture) {
    const int width = target.height * picture.width / picture.height;
    const int height = target.width * picture.height / picture.width;
    if (std::abs(width - target.width) * 100 < target.width * 3) return target;
    const auto even = [](int side) { return side / 2 * 2; };  // Two pixels share their colour.
    return width < target.width ? VirtualCameraMode{even(width), target.height}
                                : VirtualCameraMode{target.width, even(height)};
}

/// Between black bars where it is smaller.
void copyToMiddle(std::span<const std::byte> picture, const VirtualCameraMode& size,
                  std::span<std::byte> buffer, const VirtualCameraMode& target) {
    if (size.width == target.width && size.height == target.height) return copy(picture, buffer);
    FillBlackYuy2(buffer);
    const std::size_t row = static_cast<std::size_t>(size.width) * 2;
    const std::size_t left = static_cast<std::size_t>((target.width - size.width) / 4) * 4;
    const std::size_t top = static_cast<std::size_t>(target.height - size.height) / 2;
    for (std::size_t y = 0; y < static_cast<std::size_t>(size.height); ++y) {
        const std::size_t at = (top + y) * target.width * 2 + left;
        if (at < buffer.size()) copy(picture.subspan(y * row, row), buffer.subspan(at));
    }
}

}  // namespace

SharedPicture::Result SharedPicture::copyTo(std::span<std::byte> buffer) {
    int mutexError = 0;
    if (!block_) block_ = FrameBlockReader::open(&mutexError);
    if (mutexError != 0) {
        LOG_E() << "create mutex error: " << mutexError;
        return Result::Failed;
    }
    if (!block_) return Result::NoBlock;

    std::optional<VirtualCameraMode> otherSize;
    const bool locked = block_->read(kLockTime, [&](std::span<const std::byte> block) {
        VirtualCameraMode stored;
        if (!GetVirtualCameraModeByIndex(std::to_integer<int>(block[frame_block::kModeAt]), stored.width,
                                         stored.height, stored.framerate)) {
            FillBlackYuy2(buffer);
        } else if (stored.width == target_.width && stored.height == target_.height) {
            copy(block.first(pictureBytes(stored)), buffer);
        } else {
            // It is scaled after the lock is given back, so that the service doesn't wait for it.
            otherSize = stored;
            unscaled_.resize(pictureBytes(stored) + kScalerMargin);
            copy(block.first(pictureBytes(stored)), unscaled_);
        }
    });
    if (!locked) LOG_E() << "Lock failed, error: " << errno;
    return otherSize ? scaleTo(buffer, *otherSize) : Result::Copied;
}

SharedPicture::Result SharedPicture::scaleTo(std::span<std::byte> buffer, const VirtualCameraMode& source) {
    const VirtualCameraMode size = sizeWithin(target_, source);
    if (!InitSwsScale(source, size)) return Result::Failed;
    scaled_.resize(pictureBytes(size) + kScalerMargin);
    const std::uint8_t* const from[4] = {reinterpret_cast<const std::uint8_t*>(unscaled_.data())};
    std::uint8_t* const to[4] = {reinterpret_cast<std::uint8_t*>(scaled_.data())};
    const int fromRow[4] = {source.width * 2};
    const int toRow[4] = {size.width * 2};
    sws_scale(scaler_.get(), from, fromRow, 0, source.height, to, toRow);
    copyToMiddle(std::span(scaled_).first(pictureBytes(size)), size, buffer, target_);
    return Result::Copied;
}

bool SharedPicture::InitSwsScale(const VirtualCameraMode& source, const VirtualCameraMode& size) {
    // It gives the same scaler back while the sizes stay.
    scaler_.reset(sws_getCachedContext(scaler_.release(), source.width, source.height, AV_PIX_FMT_YUYV422,
                                       size.width, size.height, AV_PIX_FMT_YUYV422, SWS_FAST_BILINEAR,
                                       nullptr, nullptr, nullptr));
    if (!scaler_) LOG_E() << "Cannot initialize the conversion context!";
    return scaler_ != nullptr;
}

void SharedPicture::FreeScaler::operator()(SwsContext* scaler) const {
    sws_freeContext(scaler);
}

}  // namespace korva::vcam
