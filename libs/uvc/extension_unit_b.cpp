#include <algorithm>
#include <chrono>

#include "platform/system/clock.h"
#include "uvc/camera_connection.h"
#include "uvc/uvc_camera_extend.h"

namespace uvc {
namespace {

using namespace std::chrono_literals;

// Template status
constexpr std::size_t kTemplateIdAt = 1;
constexpr std::size_t kTemplateMaskAt = 2;
constexpr std::size_t kTemplateOperationAt = 10;
constexpr std::uint8_t kRemove = 0;

Payload templateStatus(const UVCTemplateInfo& info, std::uint8_t operation) {
    return Payload{}
        .put(0, info.template_flags)
        .put(kTemplateIdAt, info.template_id)
        .put(kTemplateMaskAt, info.template_mask)
        .put(kTemplateOperationAt, operation);
}

/// The pieces of the record that was chosen last. An empty one ends it.
std::optional<std::string> readEventRecord(CameraConnection& camera) {
    constexpr int kMostPieces = 20;
    std::string text;
    for (int i = 0; i < kMostPieces; ++i) {
        const auto piece = camera.read(control::kEventRecord);
        if (!piece) return std::nullopt;
        if (piece->byte(0) == 0) break;
        const auto* begin = reinterpret_cast<const char*>(piece->bytes().data());
        text.append(begin, std::min(piece->controlLength - 1, Payload::kSize));
    }
    return text;
}

}  // namespace

// Records that the camera keeps for the program

bool UVCCameraExtendZeruzezera::TransferCameraData(std::vector<std::string>& records) {
    const auto counts = camera_->read(control::kEventCount);
    if (!counts) return false;
    const auto count = counts->get<std::int32_t>(4);
    if (count <= 0) return true;

    // A record may be gone, or not be ready: the camera refuses it, and the one before is tried.
    constexpr std::int32_t kMostAttempts = 100;
    std::int32_t index = count;
    const std::int32_t last = std::max(0, count - kMostAttempts);
    while (index > last && !camera_->set<std::int32_t>(control::kEventRecord, index))
        --index;
    if (index <= last) return false;
    auto text = readEventRecord(*camera_);
    if (text) records.push_back(std::move(*text));
    return text.has_value();
}

bool UVCCameraExtendZeruzezera::SetTimestamp(std::uint64_t microseconds) {
    return camera_->set<std::uint64_t>(control::kTimestamp, microseconds);
}

// Modes

bool UVCCameraExtendZeruzezera::SetLowerResolutionMode(std::int32_t value) {
    return camera_->set<std::uint8_t>(control::kLowerResolution, value);
}

bool UVCCameraExtendZeruzezera::SetPrivacyMode(std::int32_t value) {
    return camera_->set<std::uint8_t>(control::kPrivacy, value);
}

bool UVCCameraExtendZeruzezera::GetPrivacyMode(std::int32_t& value, bool& on) {
    const auto reply = camera_->read(control::kPrivacy);
    if (!reply) return false;
    value = reply->byte(1);
    on = reply->byte(0) == 1;
    return true;
}

bool UVCCameraExtendZeruzezera::SetSmartWhiteboardMode(std::int32_t value) {
    return camera_->set<std::uint8_t>(control::kSmartWhiteboard, value);
}

bool UVCCameraExtendZeruzezera::GetWhiteboardStatus(std::int32_t& status) {
    return camera_->get<std::uint16_t>(control::kWhiteboardStatus, status);
}

// Tracking

bool UVCCameraExtendZeruzezera::GetTrackObjects(std::vector<UVCRect>& objects) {
    constexpr std::size_t kMost = 6;
    constexpr float kWhole = 10000;
    using Box = std::array<std::uint16_t, 4>;
    const auto reply = camera_->read(control::kTrackObjects);
    if (!reply) return false;
    const std::size_t count = std::min<std::size_t>(reply->byte(0), kMost);
    for (std::size_t i = 0; i < reply->elements(1, sizeof(Box), count); ++i) {
        const auto [x, y, width, height] = reply->get<Box>(1 + i * sizeof(Box));
        objects.push_back({x / kWhole, y / kWhole, width / kWhole, height / kWhole});
    }
    return true;
}

bool UVCCameraExtendZeruzezera::SetClientTrackBox(const UVCClientTrackBox& box) {
    return camera_->write(control::kClientTrackBox, Payload{}
                                                        .put(0, box.state)
                                                        .put(1, box.center_x)
                                                        .put(3, box.center_y)
                                                        .put(5, box.zoom_level)
                                                        .put(6, box.width)
                                                        .put(7, box.height)
                                                        .put(8, box.reserved));
}

bool UVCCameraExtendZeruzezera::EnterTrackForbiddenAreaSetting() {
    return camera_->set<std::uint8_t>(control::kForbiddenAreaSetting, 1);
}

bool UVCCameraExtendZeruzezera::ExitTrackForbiddenAreaSetting() {
    return camera_->set<std::uint8_t>(control::kForbiddenAreaSetting, 0);
}

bool UVCCameraExtendZeruzezera::SetTrackForbiddenAreas(const std::vector<UVCForbiddenArea>& areas) {
    static_assert(sizeof(UVCForbiddenArea) == 15);
    if (areas.size() > Payload::kSize / sizeof(UVCForbiddenArea)) return false;
    Payload payload;
    std::ranges::copy(std::as_bytes(std::span(areas)), payload.bytes().begin());
    return camera_->write(control::kForbiddenAreas, payload);
}

bool UVCCameraExtendZeruzezera::GetTrackForbiddenAreas(std::vector<UVCForbiddenArea>& areas) {
    constexpr std::size_t kSize = sizeof(UVCForbiddenArea);
    const auto reply = camera_->read(control::kForbiddenAreas);
    if (!reply) return false;
    for (std::size_t i = 0; i < reply->received() / kSize; ++i) {
        areas.push_back(reply->get<UVCForbiddenArea>(i * kSize));
    }
    return true;
}

// Gimbal

bool UVCCameraExtendZeruzezera::SetHostPtz(const UVCHostPtz& ptz) {
    static_assert(sizeof(UVCHostPtz) == 8);
    return camera_->write(control::kHostPtz, Payload{}.put(0, ptz));
}

// Filters and templates of the picture

bool UVCCameraExtendZeruzezera::SetFilterType(std::int32_t type) {
    return camera_->set<std::uint8_t>(control::kFilter, type);
}

bool UVCCameraExtendZeruzezera::GetFilterInfo(std::int32_t& type) {
    return camera_->get<std::uint8_t>(control::kFilter, type);
}

bool UVCCameraExtendZeruzezera::GetImageTemplateInfo(UVCTemplateInfo& info) {
    const auto reply = camera_->read(control::kTemplateStatus);
    if (!reply) return false;
    info = {reply->byte(0), reply->byte(kTemplateIdAt), reply->get<std::uint64_t>(kTemplateMaskAt)};
    return true;
}

bool UVCCameraExtendZeruzezera::SetImageTemplateInfo(std::int32_t id, std::int32_t operation) {
    UVCTemplateInfo info;
    if (!GetImageTemplateInfo(info)) return false;
    info.template_id = static_cast<std::uint8_t>(id);
    return camera_->write(control::kTemplateStatus,
                          templateStatus(info, static_cast<std::uint8_t>(operation)));
}

bool UVCCameraExtendZeruzezera::RemoveImageTemplate(std::int32_t id) {
    UVCTemplateInfo info;
    if (id < 0 || id > 63 || !GetImageTemplateInfo(info)) return false;
    info.template_mask &= ~(std::uint64_t{1} << id);
    return camera_->write(control::kTemplateStatus, templateStatus(info, kRemove));
}

bool UVCCameraExtendZeruzezera::GetImageTemplate(std::int32_t id, std::string& name) {
    if (!camera_->set<std::uint8_t>(control::kTemplateName, id)) return false;
    const auto reply = camera_->read(control::kTemplateName);
    if (!reply) return false;
    if (reply->byte(0) == id) name = reply->text(2);
    return true;
}

bool UVCCameraExtendZeruzezera::SetImageTemplate(std::int32_t id, const std::string& name) {
    constexpr std::size_t kLongestName = 126;
    return camera_->write(control::kTemplateName,
                          Payload{}.putByte(0, id).putByte(1, 1).putText(2, name, kLongestName));
}

// For the camera's maker

bool UVCCameraExtendZeruzezera::GetValueB6(std::uint8_t& value) {
    if (!camera_->write(control::kValueB6, {})) return false;
    platform::clock::sleep(200ms);
    value = 255;
    camera_->get<std::uint8_t>(control::kValueB6, value);
    return true;
}

bool UVCCameraExtendZeruzezera::GetSceneValues(std::int32_t& first, std::int32_t& second) {
    const auto reply = camera_->read(control::kSceneValues);
    if (!reply) return false;
    first = reply->get<std::int32_t>(0);
    second = reply->get<std::int32_t>(4);
    return true;
}

bool UVCCameraExtendZeruzezera::SetSceneFlagBit(int bit, bool on) {
    if (bit < 0 || bit > 1) return false;
    return camera_->modify(control::kSceneFlags, [&](Payload& flags) {
        const int others = flags.byte(0) & 3 & ~(1 << bit);
        flags.putByte(0, others | static_cast<int>(on) << bit);
    });
}

}  // namespace uvc
