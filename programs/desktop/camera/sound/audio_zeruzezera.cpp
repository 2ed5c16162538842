/*
 * Keeps the list of microphones, picks the one to use and binds inputDevice_ to it. A detection
 * lists them on worker_ and hands the result to apply on the GUI thread, which chooses one and
 * tells listeners whether a microphone was lost or found. The user's pick comes in through
 * setAudioDeviceIndex and is stored in the settings. Both ways end in select, which changes
 * selected_, its name and the bound volume together. The flags scheduled_, detecting_ and
 * detectAgain_ fold bursts of requests into few detections.
 */
#include "desktop/camera/sound/audio_zeruzezera.h"

#include <QTimer>
#include <algorithm>
#include <chrono>

#include "desktop/common/app_settings.h"
#include "desktop/common/kor_translator.h"
#include "desktop/common/log.h"
#include "platform/system/clock.h"
#include "platform/system/thread_name.h"

namespace Webcam {
namespace {

using namespace std::chrono_literals;

const QString kBrand = "Korvel";

QString nameOf(const media::AudioInputDeviceInfo& device) {
    return QString::fromStdString(device.name);
}

// Stands for no microphone both on screen and in the settings, which is why apply doesn't count it
// as a choice.
QString noneText() {
    return KorTranslator::instance()->translateText(media::AudioInputDeviceInfo::kNone);
}

}  // namespace

AudioZeruzezera::AudioZeruzezera(Cameras cameras, QObject* parent)
    : QObject(parent),
      cameras_(std::move(cameras)),
      currentName_(AppSettings::instance()->getSelectedAudioDevice()) {}

AudioZeruzezera::~AudioZeruzezera() {
    // A running detection posts its result to this object, so it must finish before the object
    // goes.
    worker_.waitForDone();
}

QStringList AudioZeruzezera::audioDevices() const {
    QStringList names;
    for (const auto& device : devices_) {
        // With two devices called "Mic" the count is 2 and both are shown under their cameras'
        // names; one whose camera has no name yet stays "Mic". Each device adds exactly one entry,
        // so positions here match those in devices_, which setAudioDeviceIndex relies on.
        const bool unique =
            std::ranges::count(devices_, device.name, &media::AudioInputDeviceInfo::name) == 1;
        const QString camera = unique ? QString() : cameras_.nameOfCamera(device.camera);
        names += camera.isEmpty() ? nameOf(device) : camera;
    }
    return names;
}

bool AudioZeruzezera::has(const std::string& id) const {
    return std::ranges::find(devices_, id, &media::AudioInputDeviceInfo::id) != devices_.end();
}

bool AudioZeruzezera::isSelectedMicrophoneFromCamera() const {
    // "Ostrel 2" is part of the names of all later models too.
    return currentName_.contains("Ostrel 2", Qt::CaseInsensitive);
}

bool AudioZeruzezera::audioDeviceValid() const {
    return selected_.name != media::AudioInputDeviceInfo::kNone &&
           cameras_.isMicrophoneValid(nameOf(selected_));
}

bool AudioZeruzezera::hasOstrelAudioDevice() const {
    return std::any_of(devices_.begin(), devices_.end(), [](const auto& device) {
        return nameOf(device).contains("Korvel Ostrel", Qt::CaseInsensitive);
    });
}

void AudioZeruzezera::detectAudioDevice() {
    if (!cameras_.hasActive()) return;
    // However many requests come in during a detection, the flag makes one more run of them,
    // started at the end of apply.
    if (detecting_) {
        LOG_I() << "audio device checking";
        detectAgain_ = true;  // The detection that is running may have missed what changed.
        return;
    }
    detecting_ = true;
    LOG_I() << "begin detect audio device";
    worker_.start([this] {
        platform::nameThisThread("microphone list");
        auto devices = media::GetAudioInputDevices();
        QMetaObject::invokeMethod(
            this, [this, devices = std::move(devices)]() mutable { apply(std::move(devices)); },
            Qt::QueuedConnection);
    });
}

void AudioZeruzezera::detectAudioDeviceIfIdle() {
    // A pending timer of onDeviceChanged will detect anyway.
    if (!scheduled_) detectAudioDevice();
}

void AudioZeruzezera::onDeviceChanged() {
    if (scheduled_) return;
    scheduled_ = true;
    const auto delay = std::chrono::duration_cast<std::chrono::milliseconds>(platform::clock::onMachine(1s));
    // With this object as its context, the timer dies with it.
    QTimer::singleShot(delay, this, [this] {
        LOG_I() << "onDeviceChanged";
        detectAudioDevice();
        scheduled_ = false;
    });
}

void AudioZeruzezera::apply(std::vector<media::AudioInputDeviceInfo> devices) {
    // Cleared first: otherwise the call at the end of apply would take the detection for a running
    // one and start nothing.
    detecting_ = false;
    devices_ = std::move(devices);
    const QString saved = AppSettings::instance()->getSelectedAudioDevice();
    const bool hasChoice = !saved.isEmpty() && saved != noneText();
    // The id comes first because it tells microphones of one name apart. If it isn't found, the
    // first device with the saved name is taken.
    auto chosen =
        std::ranges::find(devices_, AppSettings::instance()->getSelectedAudioDeviceId().toStdString(),
                          &media::AudioInputDeviceInfo::id);
    if (chosen == devices_.end()) chosen = std::ranges::find(devices_, saved, nameOf);
    const auto camera = std::ranges::find_if(
        devices_, [](const QString& name) { return name.contains(kBrand); }, nameOf);
    LOG_I() << " detectAudioDevice saved audio device : " << saved << "; audio_devices_: " << devices_.size()
            << "; audio_device_exist: " << (chosen != devices_.end());

    // A copy, since select overwrites selected_ and the old id is compared with the new one below.
    const std::string before = selected_.id;
    if (devices_.empty()) {
        LOG_V() << "not find audio device!";
        select({});
    } else if (chosen != devices_.end()) {
        select(*chosen);
    } else if (camera != devices_.end()) {
        select(*camera);
        // A choice that is gone stays: it may be back in a moment.
        if (!hasChoice) storeSelection();
    } else {
        // The last resort is any microphone at all. It isn't stored, so a later detection chooses
        // afresh.
        select(devices_.front());
    }
    // A recording goes on when the one that stood in for the choice still does.
    const bool gone = before != media::AudioInputDeviceInfo::kNone && !has(before);
    // Say A is chosen and in use. A list with only B selects B, and A is reported lost. The next
    // list with only B changes nothing, so neither signal goes out. Once A is listed again beside
    // B, A is selected and reported found. An empty list counts as neither.
    const bool replaced =
        !devices_.empty() && selected_.id != before && (gone || (hasChoice && chosen == devices_.end()));
    if (replaced) {
        emit audioInputLostDuringRecording();
    } else if (selected_.id != before && chosen != devices_.end()) {
        emit audioInputFound();
    }
    emit audioDevicesChanged();
    emit hasOstrelAudioDeviceChanged();
    LOG_I() << "end detect audio device";
    // The flag is reset before the call, and the call comes last, so listeners have heard of this
    // result before the next detection starts.
    if (std::exchange(detectAgain_, false)) detectAudioDevice();
}

void AudioZeruzezera::setAudioDeviceIndex(int index) {
    if (index < 0) {
        LOG_W() << "assert failed!";
        return;
    }
    // Negative values must be turned away before this cast, which would make them huge. With three
    // devices, index 3 or more selects a default AudioInputDeviceInfo.
    const auto position = static_cast<std::size_t>(index);
    select(position < devices_.size() ? devices_[position] : media::AudioInputDeviceInfo());
    // Has to follow select, which sets the name and id that are stored here.
    storeSelection();
    emit inputDeviceSwitchedByUser();
}

void AudioZeruzezera::storeSelection() const {
    AppSettings::instance()->setSelectedAudioDevice(currentName_, QString::fromStdString(selected_.id));
}

// All state is set before the first signal, so a listener that reads several properties sees them
// agree. The signals go out even if the same device is selected again.
void AudioZeruzezera::select(const media::AudioInputDeviceInfo& device) {
    selected_ = device;
    currentName_ = device.name == media::AudioInputDeviceInfo::kNone ? noneText() : nameOf(device);
    supportAllowHostAdjustVolume_ = currentName_.contains("Korvel Ostrel 2", Qt::CaseInsensitive);
    // An empty id leaves the volume unbound, so it reads 0.
    inputDevice_.UpdateDevice(device.id == media::AudioInputDeviceInfo::kNone ? "" : device.id);
    emit audioDeviceIndexChanged();
    emit isSelectedMicrophoneFromCameraChanged();
    emit supportAllowHostAdjustVolumeChanged();
    emit audioDeviceValidChanged();
}

// The selection stays as it is; the next select works the flag out again from the name.
void AudioZeruzezera::clearSupportHostVolumeWhenNoCamera() {
    supportAllowHostAdjustVolume_ = false;
    emit supportAllowHostAdjustVolumeChanged();
}

}  // namespace Webcam

#include "moc_audio_zeruzezera.cpp"
