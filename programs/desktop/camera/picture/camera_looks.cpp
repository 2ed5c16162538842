/*
 * Drives the camera's filters and stored templates and keeps the program's copy of both. A filter
 * goes to the monitor and its answer comes back to noteAnswer(), while templates are asked for
 * directly, in the caller's thread. Each change of a template rereads the camera's status into
 * status_, and names are kept in templates_; both are shared between threads under lock_, and
 * listeners are told after the lock is released.
 */
#include "desktop/camera/picture/camera_looks.h"

#include "desktop/camera/device/camera_monitor.h"
#include "desktop/common/log.h"
#include "uvc/uvc_camera_extend.h"

namespace Webcam {

namespace {

/// The camera has room for more, but nobody uses it.
constexpr int kLastTemplate = 7;

enum TemplateOperation { kStore = 1, kApply = 2 };

bool isStored(const uvc::UVCTemplateInfo& status, int id) {
    // Bit number id stands for the template: a mask of 10, binary 1010, has templates 1 and 3.
    return (status.template_mask >> id & 1) != 0;
}

}  // namespace

void CameraLooks::Init() {
    uvc::UVCCameraExtendZeruzezera& camera = *link_.vendor;
    if (link_.can(Capability::ImageFilters) && !camera.GetFilterInfo(filter_))
        LOG_E() << "get Filter info error!";
    if (!link_.can(Capability::ImageTemplate) || !readStatus()) return;
    std::map<int, QString> templates;
    for (int id = 1; id <= kLastTemplate; ++id) {
        if (!isStored(status_, id)) continue;
        std::string name;
        if (!camera.GetImageTemplate(id, name)) LOG_E() << "failed to get the name of image template " << id;
        templates[id] = QString::fromStdString(name);
    }
    const std::scoped_lock guard(lock_);
    templates_ = std::move(templates);
}

bool CameraLooks::readStatus() {
    // Filled outside the lock, so a slow camera holds nobody up, and a failed read leaves the old
    // status.
    uvc::UVCTemplateInfo status;
    if (!link_.vendor->GetImageTemplateInfo(status)) {
        LOG_E() << "get image template info error!";
        return false;
    }
    const std::scoped_lock guard(lock_);
    status_ = status;
    return true;
}

void CameraLooks::setFilterMode(int type) {
    LOG_I() << "Enter useFilter";
    if (type < 0 || !monitor_.running()) return;
    emit filterAsked(type);
    const auto send = [&vendor = *link_.vendor, type] { return vendor.SetFilterType(type); };
    monitor_.follow("filter", send, [this, type](bool taken) { noteAnswer(type, taken); });
    wanted_ = type;
    emit filterModeChanged();
    emit presetLeft();
}

void CameraLooks::noteAnswer(int filter, bool taken) {
    LOG_I() << (taken ? "set filter type: " : "failed to set filter type: ") << filter;
    if (taken) {
        filter_ = filter;
        emit filterChosen(filter);
    }
    // With filter 2 set, ask for 5 and then 7: a yes to 5 sets filter_ to 5, but 7 stays wanted. A
    // no to 7 then clears wanted_, and filterTypeInUse() falls back to 5.
    if (wanted_ != filter) return;  // A later one follows.
    wanted_.reset();
    if (taken) return;
    emit filterModeChanged();
    emit filterRefused();
}

std::map<int, QString> CameraLooks::imageTemplateInfos() const {
    const std::scoped_lock guard(lock_);
    return templates_;
}

int CameraLooks::currentTemplateInUse() const {
    const std::scoped_lock guard(lock_);
    return status_.template_id;
}

bool CameraLooks::lacksTemplate(int id) const {
    const std::scoped_lock guard(lock_);
    // The test for negative ids comes first, as shifting by a negative count is undefined.
    return id < 0 || !isStored(status_, id);
}

bool CameraLooks::storeTemplate(int id, const QString& name) {
    const QString label = QString::number(id) + ' ' + name;
    // The name goes first, then the order to store, then the status is read back; the first
    // failure ends the chain. The name is kept with its id in front, as in "3 Evening".
    const bool stored = link_.vendor->SetImageTemplate(id, label.toStdString()) &&
                        link_.vendor->SetImageTemplateInfo(id, kStore) && readStatus();
    if (!stored) return false;
    {
        const std::scoped_lock guard(lock_);
        templates_[id] = label;
    }
    emit templatesChanged();
    return true;
}

bool CameraLooks::useImageTemplate(int id) {
    if (id < 0) return false;
    if (!link_.vendor->SetImageTemplateInfo(id, kApply)) {
        LOG_E() << "set image template info error!";
        return false;
    }
    readStatus();
    emit templatesChanged();
    return true;
}

bool CameraLooks::removeImageTemplate(int id) {
    if (!link_.vendor->RemoveImageTemplate(id)) {
        LOG_E() << "Del image template info error!";
        return false;
    }
    readStatus();
    {
        const std::scoped_lock guard(lock_);
        templates_.erase(id);
    }
    emit templatesChanged();
    return true;
}

void CameraLooks::ClearTemplate() {
    if (!readStatus()) return;
    // removeImageTemplate() rereads status_ on each pass, so the loop goes by a copy of the mask
    // from before.
    const uvc::UVCTemplateInfo stored = status_;
    for (int id = 1; id <= kLastTemplate; ++id) {
        if (!isStored(stored, id)) continue;
        LOG_V() << "remove image template, id: " << id;
        removeImageTemplate(id);
    }
    const std::scoped_lock guard(lock_);
    templates_.clear();
}

}  // namespace Webcam

#include "moc_camera_looks.cpp"
