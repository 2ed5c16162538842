#pragma once

#include <cstddef>
#include <memory>
#include <optional>
#include <span>
#include <vector>

#include "vcam/frame_block.h"
#include "vcam/virtual_camera_mode.h"

struct SwsContext;

namespace korva::vcam {

/// The service's picture at the size that the application has chosen, whatever size the service writes.
class SharedPicture {
public:
    explicit SharedPicture(const VirtualCameraMode& target) : target_(target) {}

    enum class Result {
        Copied,   ///< Also when the block couldn't be locked: the buffer then keeps its picture.
        NoBlock,  ///< The service hasn't made it yet.
        Failed,
    };
    /// Never writes behind the buffer's end.
    [[nodiscard]] Result copyTo(std::span<std::byte> buffer);
    /// When the service wrote the picture that was copied last (see FrameBlockReader).
    frame_block::Clock::time_point written() const { return block_->written(); }

private:
    Result scaleTo(std::span<std::byte> buffer, const VirtualCameraMode& source);
    bool InitSwsScale(const VirtualCameraMode& source, const VirtualCameraMode& size);

    struct FreeScaler {
        void operator()(SwsContext* scaler) const;
    };

    const VirtualCameraMode target_;
    std::optional<FrameBlockReader> block_;
    std::unique_ptr<SwsContext, FreeScaler> scaler_;
    std::vector<std::byte> unscaled_;
    std::vector<std::byte> scaled_;
};

}  // namespace korva::vcam
