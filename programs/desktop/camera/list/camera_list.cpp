#include "desktop/camera/list/camera_list.h"

#include <algorithm>
#include <chrono>
#include <future>
#include <map>
#include <thread>

#include "desktop/camera/camera_korva.h"
#include "desktop/camera/device/camera_link.h"
#include "desktop/camera/device/camera_monitor.h"
#include "desktop/common/log.h"
#include "platform/system/thread_name.h"
#include "uvc/camera_list.h"
#include "uvc/uvc_camera_extend.h"

namespace Webcam {
namespace {

using namespace std::chrono_literals;

constexpr auto kInterval = 3000ms;
constexpr auto kSoon = 10ms;  // One plug is several devices; most are there by then.

bool sameDevice(const uvc::UVCCameraInfo& one, const uvc::UVCCameraInfo& other) {
    return one.display_name == other.display_name && one.video_device_number == other.video_device_number;
}

enum class Greeting { Silent, Upgrading, Known, New };

/// Asks the camera how it is and, if it is new, who it is.
Greeting greet(CameraKorva& camera) {
    platform::nameThisThread("camera reader");
    uvc::UVCDeviceStatus status;
    const bool answered = camera.link().vendor->GetDeviceStatus(status);
    if (answered && status.upgrading) return Greeting::Upgrading;
    if (camera.initialized()) return Greeting::Known;
    if (!answered) return Greeting::Silent;
    camera.identify();
    return Greeting::New;
}

}  // namespace

CameraList::CameraList() {
    connect(&timer_, &QTimer::timeout, this, &CameraList::look);
}

CameraList::~CameraList() {
    worker_.waitForDone();
}

void CameraList::lookSoon() {
    timer_.start(kSoon);
}

void CameraList::look() {
    if (looking_) return;
    looking_ = true;
    timer_.start(kInterval);
    worker_.start([this] {
        platform::nameThisThread("camera list");
        std::vector<uvc::UVCCameraInfo> found;
        bool virtualCamera = false;
        uvc::GetCameraList(found, virtualCamera);
        QMetaObject::invokeMethod(
            this, [this, found = std::move(found)]() mutable { compare(std::move(found)); },
            Qt::QueuedConnection);
    });
}

void CameraList::compare(std::vector<uvc::UVCCameraInfo> found) {
    const bool anyConnected = !found.empty();
    if (std::exchange(anyConnected_, anyConnected) != anyConnected) emit anyConnectedChanged();
    if (std::ranges::is_permutation(found, records_, sameDevice)) {
        looking_ = false;
        return emit complete();
    }
    records_ = std::move(found);
    LOG_I() << "checked camera list size is " << records_.size();
    for (const uvc::UVCCameraInfo& record : records_)
        next_.append(cameraFor(record));
    readNewCameras();
}

std::shared_ptr<CameraKorva> CameraList::cameraFor(const uvc::UVCCameraInfo& record) {
    const QString path = QString::fromStdString(record.display_name);
    const auto known = std::ranges::find(cameras_, path, &CameraKorva::devicePath);
    if (known == cameras_.end()) {
        auto camera = std::make_shared<CameraKorva>(record);
        emit found(*camera);
        return camera;
    }
    (*known)->UpdateVideoDeviceIndex(record.video_device_number);
    return *known;
}

/// The worker gets bare pointers: whatever happens, a camera's object ends on the GUI thread.
void CameraList::readNewCameras() {
    std::vector<CameraKorva*> gone, connected;
    for (const auto& camera : cameras_)
        if (!next_.contains(camera)) gone.push_back(camera.get());
    for (const auto& camera : next_)
        connected.push_back(camera.get());

    worker_.start([this, gone, connected] {
        platform::nameThisThread("camera list");
        // A monitor may be waiting for an answer, for which the GUI thread has no time.
        for (CameraKorva* camera : gone)
            camera->monitor().stop();
        QMetaObject::invokeMethod(
            this, [this, leftOut = read(connected)] { adopt(leftOut); }, Qt::QueuedConnection);
    });
}

/// Each camera has a cable and a thread of its own, so none waits for another. Returns those that are to be
/// left out of the list for now: cameras whose firmware is being upgraded, and new ones that don't answer.
/// Reading these takes long, so it waits for a look that finds no others.
std::vector<CameraKorva*> CameraList::read(const std::vector<CameraKorva*>& cameras) {
    std::vector<std::future<Greeting>> greetings;
    for (CameraKorva* camera : cameras)
        greetings.push_back(std::async(std::launch::async, greet, std::ref(*camera)));
    std::map<Greeting, std::vector<CameraKorva*>> groups;
    for (std::size_t i = 0; i < cameras.size(); ++i)
        groups[greetings[i].get()].push_back(cameras[i]);

    std::vector<CameraKorva*> leftOut = groups[Greeting::Upgrading];
    for (CameraKorva* camera : leftOut) {
        LOG_V() << "camera is upgrading, remove~";
        camera->monitor().stop();
    }
    std::vector<CameraKorva*>& unread = groups[Greeting::New];
    const std::vector<CameraKorva*>& silent = groups[Greeting::Silent];
    if (unread.empty()) {
        emit complete();
        unread = silent;
    } else {
        leftOut.insert(leftOut.end(), silent.begin(), silent.end());
        tellIdentified(unread);
    }
    std::vector<std::jthread> readers;
    for (CameraKorva* camera : unread)
        readers.emplace_back([camera] {
            platform::nameThisThread("camera reader");
            camera->Init();
        });
    return leftOut;
}

void CameraList::tellIdentified(const std::vector<CameraKorva*>& cameras) {
    QList<CameraLink> links;
    for (const CameraKorva* camera : cameras)
        links.append(camera->link());
    std::ranges::sort(links, {}, &CameraLink::serial);
    QMetaObject::invokeMethod(
        this, [this, links] { emit identified(links); }, Qt::QueuedConnection);
}

void CameraList::adopt(const std::vector<CameraKorva*>& leftOut) {
    for (const CameraKorva* camera : leftOut) {
        // Without a record, the next search takes the camera for a new one.
        std::erase_if(records_,
                      [&](const auto& record) { return sameDevice(record, camera->link().record); });
        next_.removeIf([&](const auto& each) { return each.get() == camera; });
    }
    std::ranges::stable_sort(next_, {}, &CameraKorva::serialNum);
    const Cameras before = std::exchange(cameras_, std::exchange(next_, {}));
    LOG_I() << "checked camera list size is " << cameras_.size();
    if (before != cameras_) {
        emit changed(before);
        lookSoon();  // Others may have come while these were read.
    }
    looking_ = false;
}

}  // namespace Webcam

#include "moc_camera_list.cpp"
