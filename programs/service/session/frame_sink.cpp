#include "service/session/frame_sink.h"

extern "C" {
#include <libavutil/frame.h>
}

#include <cerrno>
#include <chrono>
#include <cstring>
#include <exception>

#include <libyuv/convert_from.h>
#include <libyuv/convert_from_argb.h>
#include <opencv2/core.hpp>

#include "foundation/log.h"
#include "foundation/paths.h"
#include "foundation/text.h"
#include "media/frame_util.h"
#include "platform/system/thread_name.h"
#include "vcam/frame_block.h"
#include "vcam/virtual_camera_mode.h"

namespace korva::vcam {

namespace {

using namespace std::chrono_literals;

constexpr platform::AccessRule kEveryLocalUser{.everyLocalUser = true};

std::size_t yuy2Size(int width, int height) {
    return static_cast<std::size_t>(width) * height * 2;
}

/// Whether a picture of this size may stand in the block under this index.
bool fits(int width, int height, int modeIndex) {
    if (width <= 0 || height <= 0 || yuy2Size(width, height) > frame_block::kFrameArea) return false;
    int modeWidth = width;
    int modeHeight = height;
    float rate = 0;
    GetVirtualCameraModeByIndex(modeIndex, modeWidth, modeHeight, rate);
    return width == modeWidth && height == modeHeight;
}

/// 0 when libyuv converted the picture, -1 for a format that can't be shown.
int convert(const AVFrame& picture, std::uint8_t* target) {
    const int stride = picture.width * 2;
    switch (picture.format) {
        case AV_PIX_FMT_YUV420P:
        case AV_PIX_FMT_YUVJ420P:
            return libyuv::I420ToYUY2(picture.data[0], picture.linesize[0], picture.data[1],
                                      picture.linesize[1], picture.data[2], picture.linesize[2], target,
                                      stride, picture.width, picture.height);
        case AV_PIX_FMT_BGRA:
            return libyuv::ARGBToYUY2(picture.data[0], picture.linesize[0], target, stride, picture.width,
                                      picture.height);
        default:
            LOG_E() << "FrameSink::Write: unsupported frame->format=" << picture.format
                    << " (expected YUV420P or BGRA)";
            return -1;
    }
}

}  // namespace

/// Holds the block's mutex against the readers.
class FrameSink::BlockLock {
public:
    explicit BlockLock(platform::NamedMutex& mutex) : mutex_(mutex), result_(mutex.lock(2000ms)) {
        if (!*this) LOG_E() << "Lock failed, error: " << errno << ", d: " << static_cast<int>(result_);
    }
    ~BlockLock() {
        if (*this) mutex_.unlock();
    }
    BlockLock(const BlockLock&) = delete;
    BlockLock& operator=(const BlockLock&) = delete;
    explicit operator bool() const {
        return result_ == platform::MutexLock::Acquired || result_ == platform::MutexLock::AcquiredAbandoned;
    }

private:
    platform::NamedMutex& mutex_;
    platform::MutexLock result_;
};

bool FrameSink::InitMutex() {
    std::lock_guard guard(guard_);
    mutex_ = platform::NamedMutex::create(frame_block::kMutex, kEveryLocalUser);
    if (!mutex_) LOG_E() << "create mutex error: " << errno;
    return mutex_.has_value();
}

bool FrameSink::CreateBlock() {
    std::lock_guard guard(guard_);
    LOG_V() << "InitSharedMemory begin";
    // First: who finds the block looks for its time only once.
    time_ = platform::SharedMemory::createOrOpen(frame_block::timeName(block_),
                                                 sizeof(frame_block::Clock::time_point), kEveryLocalUser);
    memory_ = platform::SharedMemory::createOrOpen(block_, frame_block::kSize, kEveryLocalUser);
    if (!memory_) LOG_E() << "failed to create mapping file, code: " << errno;
    return memory_.has_value();
}

bool FrameSink::Init(const VideoResolution& resolution) {
    if (!CreateBlock()) return false;
    std::lock_guard guard(guard_);
    const BlockLock lock(*mutex_);
    if (!lock) return false;
    const auto block = memory_->bytes();
    block[frame_block::kModeAt] = static_cast<std::byte>(resolution.modeIndex());
    FillBlackYuy2(block.first(yuy2Size(resolution.width, resolution.height)));
    pictureSize_ = {resolution.width, resolution.height};
    return true;
}

bool FrameSink::Write(const AVFrame& picture, int modeIndex) {
    std::lock_guard guard(guard_);
    if (!memory_ || !mutex_) {
        LOG_W() << "FrameSink::Write: shared memory not ready, skip frame";
        return false;
    }
    if (!fits(picture.width, picture.height, modeIndex)) {
        LOG_W() << "FrameSink::Write: a frame of " << picture.width << "x" << picture.height
                << " doesn't fit mode " << modeIndex;
        return false;
    }
    const BlockLock lock(*mutex_);
    if (!lock) return false;
    const auto block = memory_->bytes();
    if (const int result = convert(picture, reinterpret_cast<std::uint8_t*>(block.data())); result != 0) {
        LOG_E() << "FrameSink::Write: libyuv conversion returned " << result;
        return false;
    }
    block[frame_block::kModeAt] = static_cast<std::byte>(modeIndex);
    block[frame_block::kMarkerAt] = frame_block::kLiveMarker;
    StampTime();
    pictureSize_ = {picture.width, picture.height};
    written_ = true;
    return true;
}

void FrameSink::StampTime() {
    const auto now = frame_block::Clock::now();
    if (time_) std::memcpy(time_->bytes().data(), &now, sizeof now);
}

void FrameSink::Clear(const VideoResolution& resolution) {
    FillError(resolution, false);
}

void FrameSink::ClearUnlessWritten(const VideoResolution& resolution, platform::clock::Duration after) {
    placeholder_ = {};  // One at a time.
    written_ = false;
    placeholder_ = std::jthread([=, this](const std::stop_token& stop) {
        platform::nameThisThread("placeholder");
        if (platform::clock::sleep(after, stop) && !written_) FillError(resolution, true);
    });
}

void FrameSink::Blacken() {
    placeholder_ = {};
    std::lock_guard guard(guard_);
    if (!memory_ || !mutex_) return;
    const BlockLock lock(*mutex_);
    if (!lock) return;
    FillBlackYuy2(memory_->bytes().first(frame_block::kFrameArea));
    StampTime();
}

void FrameSink::Uninit() {
    placeholder_ = {};
    std::lock_guard guard(guard_);
    memory_.reset();
    time_.reset();
}

void FrameSink::ReleaseMutex() {
    std::lock_guard guard(guard_);
    if (!mutex_) return;
    LOG_I() << "Close mutex handle";
    mutex_.reset();
}

void FrameSink::FillError(const VideoResolution& resolution, bool unlessWritten) {
    const auto start = std::chrono::steady_clock::now();
    const auto frame = OccupiedFrame(resolution);  // Without the lock: no reader waits for the disk.

    std::lock_guard guard(guard_);
    if (!memory_ || !mutex_ || (unlessWritten && written_)) return;
    const BlockLock lock(*mutex_);
    if (!lock) return;
    written_ = true;
    const auto block = memory_->bytes();
    if (!frame) {
        LOG_W() << "Update brand image failed, use black image";
        FillBlackYuy2(block.first(frame_block::kFrameArea));
        return;
    }
    const std::size_t row = static_cast<std::size_t>(frame->width) * 2;
    for (int y = 0; y < frame->height; ++y) {
        std::memcpy(&block[y * row], frame->data[0] + static_cast<std::ptrdiff_t>(y) * frame->linesize[0],
                    row);
    }
    // The index belongs to the size that is drawn, whatever mode the camera had before.
    const int modeIndex = resolution.modeIndex();
    pictureSize_ = {resolution.width, resolution.height};
    block[frame_block::kModeAt] = static_cast<std::byte>(modeIndex);
    const std::chrono::duration<double, std::milli> cost = std::chrono::steady_clock::now() - start;
    LOG_V() << "In FillErrorPngInSharedMemory, video_format_index: " << modeIndex
            << ", frame->width: " << frame->width << ", frame->height: " << frame->height
            << ", FillErrorPngInSharedMemory Cost:" << cost.count();
}

std::shared_ptr<AVFrame> FrameSink::OccupiedFrame(const VideoResolution& resolution) try {
    const auto [width, height, rate] = resolution;
    std::lock_guard lock(occupiedLock_);
    if (occupiedFrame_ && occupiedFrame_->width == width && occupiedFrame_->height == height)
        return occupiedFrame_;
    if (!fits(width, height, -1)) return nullptr;
    const cv::Mat image =
        FrameUtil::ReadImageFile(text::toUtf8(WinPathUtil::GetPlaceholderImagePath(height < width)));
    if (image.empty()) {
        LOG_E() << "Read image failed!";
        return nullptr;
    }
    const cv::Mat fitted = FrameUtil::FitMat(image, {width, height});
    occupiedFrame_ =
        FrameUtil::MatToAVFrame(fitted, AV_PIX_FMT_YUYV422, AVCOL_RANGE_MPEG, AVCOL_SPC_SMPTE170M);
    return occupiedFrame_;
} catch (const std::exception& error) {
    LOG_E() << "Placeholder: " << error.what();
    return nullptr;
}

}  // namespace korva::vcam
