/*
 * Keeps one shared record for each camera and copies them all to a JSON file. GetParam() finds or
 * makes a record, holders change it in place, and a save takes a snapshot on the calling thread,
 * which the writer's thread then writes; so that thread never touches the records, which have no
 * lock. Rising numbers from nextChoice() mark which camera and which background were chosen last.
 * A camera's background may follow from another's, so questions about it look at all records.
 */
#include "desktop/common/settings/virtual_cam_params.h"

#include <QColor>
#include <algorithm>
#include <chrono>

#include "desktop/common/log.h"
#include "effects/system_contex.h"
#include "foundation/files.h"
#include "foundation/text.h"
#include "vcam/next_camera.h"

namespace Webcam {
namespace {

using korva::vcam::Background;

QString keyOf(const VirtualCamParam& param) {
    return QString::fromStdString(param.sn.empty() ? param.name : param.sn);
}

VirtualCamParam newRecord(const QString& name, const QString& sn) {
    return {.name = name.toStdString(),
            .sn = sn.toStdString(),
            .blur_mode = Util::SystemContex::IsSupportBokeh() ? kGpuBlur : kStandardBlur};
}

void logChromaKey(const VirtualCamParam& param) {
    LOG_I() << "Loaded chroma key params - similarity: " << param.similarity
            << ", smoothness: " << param.smoothness << ", spill: " << param.spill
            << ", edgeEnhancement: " << param.edgeEnhancement << ", keyColor: " << param.keyColor
            << ", chromaKeyEnabled: " << param.chromaKeyEnabled;
}

}  // namespace

VirtualCamParams::VirtualCamParams() {
    LoadParamFromJsonFile();
}

void VirtualCamParams::LoadParamFromJsonFile() {
    if (loaded_) return;
    damaged_ = korva::vcam::IsDamaged(file_);
    auto entries = korva::vcam::ReadVirtualCamParams(file_);
    // A damaged file counts as loaded and isn't read again. If the file is neither damaged nor
    // readable, the next GetParam() tries once more.
    loaded_ = damaged_ || entries;
    if (!entries) {
        LOG_W() << "JSON config file is empty or invalid: " << text::toUtf8(file_);
        return;
    }
    LOG_I() << "JSON array size: " << entries->size();
    decltype(records_) stored;
    for (VirtualCamParam& entry : *entries) {
        // Brings every notation of a color into one form: "#0F0" becomes "#00ff00".
        entry.keyColor = QColor(QString::fromStdString(entry.keyColor)).name().toStdString();
        logChromaKey(entry);
        stored[keyOf(entry)] = std::make_shared<VirtualCamParam>(entry);
    }
    records_.merge(stored);  // Records that were handed out before the file could be read stay.
}

std::shared_ptr<VirtualCamParam> VirtualCamParams::GetParam(const QString& name, const QString& sn) {
    LoadParamFromJsonFile();
    if (const auto known = records_.find(sn); known != records_.end()) {
        // The serial number identifies the camera, while its device path may have changed since,
        // so the record takes the new one.
        known->second->name = name.toStdString();
        return known->second;
    }
    if (const auto named = records_.find(name); named != records_.end()) {
        // The record gets its number but stays under its name in the map. Only when the file is
        // next loaded does keyOf() file it by number.
        if (named->second->sn.empty()) named->second->sn = sn.toStdString();
        return named->second;
    }
    const auto fresh = std::make_shared<VirtualCamParam>(newRecord(name, sn));
    if (damaged_) korva::vcam::hideRoom(*fresh);
    records_[keyOf(*fresh)] = fresh;
    if (replaced_) Save();  // Without the damaged file only the entry tells the service.
    return fresh;
}

void VirtualCamParams::SetLastUsed(VirtualCamParam& record) {
    record.camera_chosen = nextChoice();
    Save();
}

void VirtualCamParams::chooseBackground(VirtualCamParam& record, const Background& background) {
    // This has to come first: the lines below change what takesOver() compares, and the preview
    // could drop out of the virtual camera.
    record.use_virtual = wantsVirtual(record);  // Also after a background that was taken over.
    storeBackground(background, record);
    record.background_chosen = nextChoice();
}

/// Later than all that a running call has heard, also when the file with their numbers was lost.
std::int32_t VirtualCamParams::nextChoice() const {
    using Number = std::chrono::duration<std::int32_t, std::ratio<10>>;  // Seconds won't fit beyond 2038.
    const auto now = std::chrono::system_clock::now().time_since_epoch();
    // Counts in tens of seconds. Two choices within the same ten would get equal numbers from the
    // clock; if the last was 175000000 and the clock still says so, the result is 175000001. The
    // same holds after the clock was set back.
    return std::max(korva::vcam::lastChoice(all()) + 1, std::chrono::duration_cast<Number>(now).count());
}

Background VirtualCamParams::backgroundOf(const VirtualCamParam& record) const {
    return korva::vcam::backgroundOf(record, all());
}

bool VirtualCamParams::wantsVirtual(const VirtualCamParam& record) const {
    return record.use_virtual || takesOver(record);
}

void VirtualCamParams::setVirtual(VirtualCamParam& record, bool wanted) {
    // chooseBackground() leaves the switch on, so store() below finds a difference and saves the
    // background along with it. In the opposite order the switch would end up on.
    if (!wanted && takesOver(record)) chooseBackground(record, backgroundOf(record));
    store(&record, &VirtualCamParam::use_virtual, wanted);
}

void VirtualCamParams::keepTakenOver(const VirtualCamParam& reset) {
    for (const auto& [key, record] : records_) {
        // A camera that was never chosen is skipped and goes on following the others.
        if (record.get() != &reset && record->camera_chosen > 0 && takesOver(*record))
            chooseBackground(*record, backgroundOf(*record));
    }
}

bool VirtualCamParams::takesOver(const VirtualCamParam& record) const {
    // The left side considers all records, the right side this one alone. They differ when another
    // camera decides.
    return backgroundOf(record) != korva::vcam::backgroundOf(record);
}

std::vector<VirtualCamParam> VirtualCamParams::all() const {
    std::vector<VirtualCamParam> entries;
    for (const auto& [key, record] : records_)
        entries.push_back(*record);
    return entries;
}

void VirtualCamParams::Save() {
    saveSoon();
    // Set only after the write is queued: whoever sees the flag then flushes a queue that has this
    // write in it.
    isAwaited_ = true;
}

void VirtualCamParams::awaitFile() {
    if (isAwaited_.exchange(false)) writer_.flush();
}

void VirtualCamParams::saveSoon() {
    // Only the first save after a damaged load comes in here, and the copy is made before the
    // write is queued that replaces the file.
    if (damaged_ && !std::exchange(replaced_, true)) {
        files::copyAside(file_);
        emit settingsLost();
    }
    writer_.post(QString::fromStdString(text::toUtf8(file_)), [this, entries = all()] {
        // The records stay in memory, and the next change tries again.
        const bool failed = !korva::vcam::WriteVirtualCamParams(file_, entries);
        // Tells only of the change from written to failed. Further failures stay silent until a
        // write has succeeded again.
        if (!isStale_.exchange(failed) && failed) emit settingsNotSaved();
    });
    emit saved();
}

}  // namespace Webcam

#include "moc_virtual_cam_params.cpp"
