/*
 * Gives one process its own block of pictures for as long as it keeps asking. show opens the sink
 * or prolongs its time and waits; write fills it, counts the picture and wakes show.
 */
#include "service/session/plain_picture.h"

#include "vcam/pipe_exchange.h"

namespace korva::vcam {

using namespace std::chrono_literals;

bool PlainPicture::show(const std::string& process) {
    std::unique_lock lock(lock_);
    if (!sink_ || process_ != process) {
        process_ = process;
        sink_.emplace(frame_block::plainName(process));
        if (!sink_->InitMutex() || !sink_->CreateBlock()) sink_.reset();
    }
    end_ = platform::clock::now() + kLongestEffectPause;
    return platform::clock::waitFor(written_, lock, 1s,
                                    [&, before = pictures_] { return pictures_ > before; });
}

void PlainPicture::end(const std::string& process) {
    std::lock_guard lock(lock_);
    if (process_ == process) sink_.reset();
}

void PlainPicture::endUnlessRenewed() {
    std::lock_guard lock(lock_);
    if (platform::clock::now() >= end_) sink_.reset();
}

void PlainPicture::write(const AVFrame& picture, int modeIndex) {
    // Has to come before the lock, as it takes the same mutex, which one thread can't lock twice.
    endUnlessRenewed();
    std::lock_guard lock(lock_);
    if (!sink_ || !sink_->Write(picture, modeIndex)) return;
    ++pictures_;
    written_.notify_all();
}

}  // namespace korva::vcam
