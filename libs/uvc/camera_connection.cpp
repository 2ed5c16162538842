#include "uvc/camera_connection.h"

#include <algorithm>
#include <array>
#include <atomic>
#include <chrono>
#include <map>
#include <mutex>
#include <utility>
#include <vector>

#include "foundation/log.h"
#include "uvc/capture_device.h"
#include "uvc/impatience.h"
#include "uvc/last_request.h"

namespace uvc {
namespace {

using platform::DeviceResult;
namespace device_result = platform::device_result;

constexpr std::size_t kLongestControl = 511;

struct UnitAddress {
    platform::Guid set;
    std::uint32_t node;
};
constexpr std::array kUnits = {
    UnitAddress{platform::guid("{FAF1672D-B71B-4793-8C91-7B1C9B7F95F8}"), 1},
    UnitAddress{platform::guid("{E307E649-4618-A3FF-82FC-2D8B5F216773}"), 2},
    UnitAddress{platform::guid("{A8BD5DF2-1A98-474E-8DD0-D92672D194FA}"), 3},
};

platform::PropertyAddress addressOf(Control control) {
    const auto& unit = kUnits[static_cast<std::size_t>(control.unit)];
    return {unit.set, control.selector, unit.node};
}

/// As "A22", for the log.
std::string nameOf(Control control) {
    return "ABC"[static_cast<std::size_t>(control.unit)] + std::to_string(control.selector);
}

/// A control that is too long for this library, or that the driver lacks, says nothing against the camera.
bool isFailure(DeviceResult result) {
    return result < 0 && result != device_result::kMoreData && result != device_result::kNotInDriver;
}

/// The camera, or its driver, will never know this. A refusal may only mean "not now".
bool isUnknown(DeviceResult result) {
    return result == device_result::kUnknownUnit || result == device_result::kUnknownSelector ||
           result == device_result::kNotInDriver;
}

/// A camera tells the length of a control by refusing to read it into nothing.
DeviceResult askLength(platform::VideoInput& camera, const platform::PropertyAddress& address,
                       std::size_t& length) {
    const auto result = camera.getProperty(address, {}, length);
    if (result == device_result::kMoreData) return device_result::kOk;
    return result == device_result::kOk ? device_result::kFailed : result;
}

DeviceResult readControl(platform::VideoInput& camera, Control control, std::size_t length, Reply& reply) {
    std::array<std::byte, kLongestControl> data;
    if (length > data.size()) return device_result::kMoreData;
    std::size_t returned = 0;
    const auto result = camera.getProperty(addressOf(control), std::span(data).first(length), returned);
    if (result != device_result::kOk) return result;
    std::copy_n(data.begin(), std::min({length, returned, Payload::kSize}), reply.bytes().begin());
    reply.controlLength = length;
    return result;
}

DeviceResult writeControl(platform::VideoInput& camera, Control control, std::size_t length,
                          const Payload& payload) {
    std::vector<std::byte> data(length);
    std::copy_n(payload.bytes().begin(), std::min(length, Payload::kSize), data.begin());
    return camera.setProperty(addressOf(control), data);
}

}  // namespace

struct CameraConnection::Binding {
    /// The one of a camera, made by the first handle and gone with the last.
    static std::shared_ptr<Binding> of(const UVCCameraInfo& info) {
        static std::mutex mutex;
        static std::map<std::pair<std::string, std::string>, std::weak_ptr<Binding>> bindings;
        const std::lock_guard lock(mutex);
        std::erase_if(bindings, [](const auto& entry) { return entry.second.expired(); });
        auto& known = bindings[{info.friendly_name, info.display_name}];
        auto binding = known.lock();
        if (!binding) known = binding = std::make_shared<Binding>();
        return binding;
    }

    void drop() {
        camera.reset();
        lengths.clear();
    }

    std::mutex mutex;
    std::shared_ptr<platform::VideoInput> camera;
    std::map<std::pair<Control::Unit, std::uint32_t>, std::size_t> lengths;  ///< As this camera told them.
    std::atomic<int> timeOutsInARow = 0;
    std::timed_mutex modifying;
};

CameraConnection::CameraConnection(const char* owner, const UVCCameraInfo& info)
    : owner_(owner), info_(info), binding_(Binding::of(info)) {}

std::shared_ptr<platform::VideoInput> CameraConnection::bind() {
    const std::lock_guard lock(binding_->mutex);
    if (binding_->camera) return binding_->camera;
    const auto result = FindCaptureDevice(info_, binding_->camera);
    if (result == device_result::kOk) return binding_->camera;
    LOG_E() << owner_ << "::GetKsControlInterface FindCaptureDevice failed, hr: " << result
            << ", friendly_name: " << info_.friendly_name << ", display_name: " << info_.display_name;
    binding_->drop();
    return nullptr;
}

bool CameraConnection::givenUp() const {
    return Impatience::thisThreadGivesUpAfter(binding_->timeOutsInARow);
}

DeviceResult CameraConnection::request(const std::function<DeviceResult(platform::VideoInput&)>& question) {
    LastRequest::note(false);
    if (givenUp()) return device_result::kTimedOut;
    const auto camera = bind();
    if (!camera) return device_result::kNotWorking;
    const auto result = question(*camera);
    LastRequest::note(isUnknown(result));
    if (result == device_result::kTimedOut) {
        ++binding_->timeOutsInARow;
    } else {
        binding_->timeOutsInARow = 0;
    }
    if (isFailure(result)) {
        const std::lock_guard lock(binding_->mutex);
        if (binding_->camera == camera) binding_->drop();
    }
    return result;
}

void CameraConnection::drop() {
    const std::lock_guard lock(binding_->mutex);
    binding_->drop();
}

DeviceResult CameraConnection::findLength(platform::VideoInput& camera, Control control,
                                          std::size_t& length) {
    const std::pair key(control.unit, control.selector);
    if (!control.lengthVaries) {
        const std::lock_guard lock(binding_->mutex);
        const auto known = binding_->lengths.find(key);
        if (known != binding_->lengths.end()) {
            length = known->second;
            return device_result::kOk;
        }
    }
    const auto result = askLength(camera, addressOf(control), length);
    const std::lock_guard lock(binding_->mutex);
    if (result == device_result::kOk && binding_->camera.get() == &camera) binding_->lengths[key] = length;
    return result;
}

std::optional<Reply> CameraConnection::read(Control control) {
    Reply reply;
    const auto result = request([&](platform::VideoInput& camera) {
        std::size_t length = 0;
        auto answer = findLength(camera, control, length);
        if (answer == device_result::kOk) answer = readControl(camera, control, length, reply);
        if (isFailure(answer)) {
            LOG_E() << "failed to get command, hr: " << answer << ", control: " << nameOf(control);
        }
        return answer;
    });
    if (result != device_result::kOk) return std::nullopt;
    return reply;
}

bool CameraConnection::write(Control control, const Payload& payload) {
    const auto result = request([&](platform::VideoInput& camera) {
        std::size_t length = 0;
        auto answer = findLength(camera, control, length);
        if (answer == device_result::kOk) answer = writeControl(camera, control, length, payload);
        if (isFailure(answer)) {
            LOG_E() << "failed to set command, hr: " << answer << ", control: " << nameOf(control);
        }
        return answer;
    });
    return result == device_result::kOk;
}

bool CameraConnection::modify(Control control, const std::function<void(Reply&)>& change) {
    // The thread whose turn it is may be waiting for a silent camera.
    std::unique_lock turn(binding_->modifying, std::defer_lock);
    while (!turn.try_lock_for(std::chrono::milliseconds(10)))
        if (givenUp()) return false;
    auto reply = read(control);
    if (!reply) return false;
    change(*reply);
    return write(control, *reply);
}

}  // namespace uvc
