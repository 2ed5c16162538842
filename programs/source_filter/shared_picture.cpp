#include "source_filter/shared_picture.h"

#include <algorithm>
#include <cerrno>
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
    if (!InitSwsScale(source)) return Result::Failed;
    scaled_.resize(pictureBytes(target_) + kScalerMargin);
    const std::uint8_t* const from[4] = {reinterpret_cast<const std::uint8_t*>(unscaled_.data())};
    std::uint8_t* const to[4] = {reinterpret_cast<std::uint8_t*>(scaled_.data())};
    const int fromRow[4] = {source.width * 2};
    const int toRow[4] = {target_.width * 2};
    sws_scale(scaler_.get(), from, fromRow, 0, source.height, to, toRow);
    copy(std::span(scaled_).first(pictureBytes(target_)), buffer);
    return Result::Copied;
}

bool SharedPicture::InitSwsScale(const VirtualCameraMode& source) {
    // It gives the same scaler back while the sizes stay.
    scaler_.reset(sws_getCachedContext(scaler_.release(), source.width, source.height, AV_PIX_FMT_YUYV422,
                                       target_.width, target_.height, AV_PIX_FMT_YUYV422, SWS_FAST_BILINEAR,
                                       nullptr, nullptr, nullptr));
    if (!scaler_) LOG_E() << "Cannot initialize the conversion context!";
    return scaler_ != nullptr;
}

void SharedPicture::FreeScaler::operator()(SwsContext* scaler) const {
    sws_freeContext(scaler);
}

}  // namespace korva::vcam
