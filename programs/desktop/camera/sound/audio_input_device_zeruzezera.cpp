/*
 * Mirrors the volume of one microphone in volume_ for the GUI thread, while calls to the sound
 * system run on worker_. UpdateDevice, setVolume and readVolume post work there in the order they
 * are called, and readings come back to this object as queued calls. A write shows in volume_ at
 * once, so writes_ is there to tell a late reading from a current one.
 */
#include "desktop/camera/sound/audio_input_device_zeruzezera.h"

#include <cmath>

#include "desktop/common/log.h"
#include "platform/system/thread_name.h"

namespace Webcam {
namespace {

// Gives null for an empty id or a failed open; read then answers 0, and the work posted by
// setVolume skips the write.
std::unique_ptr<platform::AudioVolume> openVolume(const std::string& id, std::function<void()> onChange) {
    if (id.empty()) return nullptr;
    platform::AudioFailure failure;
    auto volume = platform::AudioVolume::open(id, std::move(onChange), failure);
    if (!volume) LOG_E() << "failed to " << failure.step;
    return volume;
}

float read(platform::AudioVolume* volume) {
    if (!volume) return 0;
    const auto answer = volume->get();
    if (!answer) LOG_E() << "failed to GetMasterVolume ";
    return answer.value_or(0);
}

}  // namespace

AudioInputDeviceZeruzezera::AudioInputDeviceZeruzezera(QObject* parent) : QObject(parent) {
    worker_.setMaxThreadCount(1);
}

AudioInputDeviceZeruzezera::~AudioInputDeviceZeruzezera() {
    // Posted work uses this object and bound_, so it has to end while both still exist.
    worker_.waitForDone();
}

void AudioInputDeviceZeruzezera::post(std::function<void()> work) {
    worker_.start([work = std::move(work)] {
        platform::nameThisThread("input volume");
        work();
    });
}

void AudioInputDeviceZeruzezera::UpdateDevice(const std::string& id) {
    post([this, id] {
        // The old volume is let go first: a plain assignment would open the new one while the old
        // one is still held.
        bound_ = nullptr;
        // A notice only posts: it must not wait for a thread that may be letting go of the microphone.
        bound_ = openVolume(id, [this] {
            QMetaObject::invokeMethod(this, &AudioInputDeviceZeruzezera::readVolume, Qt::QueuedConnection);
        });
        const float volume = read(bound_.get());
        QMetaObject::invokeMethod(
            this,
            [this, volume] {
                volume_ = volume;
                emit volumeChanged();
            },
            Qt::QueuedConnection);
    });
}

void AudioInputDeviceZeruzezera::setVolume(float volume) {
    // A repeat of the current value ends here, so a listener that writes back what it was just
    // told starts no loop.
    if (std::abs(static_cast<double>(volume) - volume_) <= 1e-6) return;
    // Counted before the write is posted, so every reading asked for earlier carries a smaller
    // number.
    ++writes_;
    post([this, volume] {
        if (bound_ && !bound_->set(volume)) LOG_E() << "failed to SetMasterVolume ";
    });
    volume_ = volume;
    emit volumeChanged();
}

void AudioInputDeviceZeruzezera::readVolume() {
    // The count is copied on the GUI thread when the reading is asked for. If it is 4 then and the
    // user moves the volume meanwhile, writes_ is 5 when the result arrives, and the result is
    // dropped.
    post([this, writes = writes_] {
        const float volume = read(bound_.get());
        QMetaObject::invokeMethod(
            this,
            [this, volume, writes] {
                if (writes == writes_) show(volume);
            },
            Qt::QueuedConnection);
    });
}

void AudioInputDeviceZeruzezera::show(float volume) {
    constexpr float kRounding = 0.001f;  // The sound system keeps volumes in steps of its own.
    // After a write of 0.5 a reading of 0.5004 differs by 0.0004 and is ignored, so the shown
    // value doesn't jitter; 0.502 is taken over.
    if (std::abs(volume - volume_) < kRounding) return;
    volume_ = volume;
    emit volumeChanged();
}

}  // namespace Webcam

#include "moc_audio_input_device_zeruzezera.cpp"
