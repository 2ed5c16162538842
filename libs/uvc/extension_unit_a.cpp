#include <algorithm>
#include <bitset>
#include <cmath>

#include "foundation/log.h"
#include "uvc/camera_connection.h"
#include "uvc/camera_model.h"
#include "uvc/firmware_version.h"
#include "uvc/gimbal_packet.h"
#include "uvc/uvc_camera_extend.h"

namespace uvc {
namespace {

constexpr std::uint8_t kManualExposure = 1;
constexpr std::uint8_t kAutomaticExposure = 2;

void setBit(Payload& payload, int bit, bool on) {
    const auto word = payload.get<std::uint16_t>(0);
    const auto mask = 1U << bit;
    payload.put(0, static_cast<std::uint16_t>(on ? word | mask : word & ~mask));
}

bool readText(CameraConnection& camera, Control control, std::string& text, std::size_t offset = 0) {
    const auto reply = camera.read(control);
    if (reply) text = reply->text(offset);
    return reply.has_value();
}

bool writeText(CameraConnection& camera, Control control, const std::string& text) {
    return text.size() <= Payload::kSize && camera.write(control, Payload{}.putText(0, text));
}

}  // namespace

// Identity and state

bool UVCCameraExtendZeruzezera::GetDeviceInfo(UVCDeviceInfo& info) {
    if (!camera_->reachable()) {
        LOG_E() << "GetKsControlInterface failed, friendly_name: " << info_.friendly_name
                << ", display_name: " << info_.display_name;
        return false;
    }
    const auto reply = camera_->read(control::kDeviceInfo);
    if (!reply) {
        LOG_E() << "send command  failed";
        return false;
    }
    info.info_text = reply->text(0, 32);
    info.info_flag = reply->byte(32) != 0;
    info.uuid = reply->text(33, 64);
    info.firmware_version = reply->text(97, 64);
    info.info_value1 = reply->get<std::int32_t>(161);
    info.info_value2 = reply->get<std::int32_t>(165);
    info.info_byte1 = reply->byte(169);
    info.info_byte2 = reply->byte(170);
    const std::lock_guard lock(firmware_mutex_);
    firmware_version_ = info.firmware_version;
    return true;
}

bool UVCCameraExtendZeruzezera::IsFirmwareVersionAbove(const std::string& version) {
    const auto known = [this] {
        const std::lock_guard lock(firmware_mutex_);
        return firmware_version_;
    };
    if (known().empty()) {
        UVCDeviceInfo ignored;
        GetDeviceInfo(ignored);
    }
    return isAboveByNumbers(known(), version);
}

bool UVCCameraExtendZeruzezera::GetDeviceInfoString(std::string& text) {
    return readText(*camera_, control::kDeviceInfo, text, 170);
}

bool UVCCameraExtendZeruzezera::SetDeviceInfo() {
    return camera_->write(control::kDeviceInfo, {});
}

bool UVCCameraExtendZeruzezera::GetDeviceStatus(UVCDeviceStatus& status) {
    const auto reply = camera_->read(control::kDeviceStatus);
    if (reply) status = {reply->byte(0), reply->byte(1), reply->byte(3) == 1, reply->byte(4) == 1};
    return reply.has_value();
}

bool UVCCameraExtendZeruzezera::GetSerialNumber(std::string& serial) {
    return readText(*camera_, control::kSerialNumber, serial);
}

bool UVCCameraExtendZeruzezera::SetSerialNumber(const std::string& serial) {
    return writeText(*camera_, control::kSerialNumber, serial);
}

bool UVCCameraExtendZeruzezera::GetDeviceStringA13(std::string& text) {
    return readText(*camera_, control::kStringA13, text);
}

bool UVCCameraExtendZeruzezera::SetDeviceStringA13(const std::string& text) {
    return writeText(*camera_, control::kStringA13, text);
}

bool UVCCameraExtendZeruzezera::GetDeviceStringA23(std::string& text) {
    return readText(*camera_, control::kStringA23, text);
}

bool UVCCameraExtendZeruzezera::SetDeviceStringA23(const std::string& text) {
    return writeText(*camera_, control::kStringA23, text);
}

bool UVCCameraExtendZeruzezera::GetStreamFormat(std::int32_t& width, std::int32_t& height,
                                                std::int32_t& fps) {
    const auto reply = camera_->read(control::kStreamFormat);
    if (!reply) return false;
    width = reply->get<std::int32_t>(0);
    height = reply->get<std::int32_t>(4);
    fps = reply->get<std::int16_t>(8);
    return true;
}

bool UVCCameraExtendZeruzezera::ResetCameraParams() {
    return camera_->set<std::uint8_t>(control::kReset, 0x81);
}

// Function status

bool UVCCameraExtendZeruzezera::GetExtendFuncStatus(std::map<int, bool>& status) {
    std::uint16_t word = 0;
    if (!camera_->get<std::uint16_t>(control::kFunctionStatus, word)) return false;
    const std::bitset<16> bits(word);
    LOG_I() << "modify after " << bits;
    for (int bit = 0; bit < 16; ++bit)
        status.emplace(bit, bits[bit]);
    return true;
}

bool UVCCameraExtendZeruzezera::SetExtendFuncStatus(ExtendFunc function, bool on) {
    const int bit = static_cast<int>(function);
    if (bit < 0 || bit > 15) return false;
    return camera_->modify(control::kFunctionStatus, [&](Payload& word) { setBit(word, bit, on); });
}

bool UVCCameraExtendZeruzezera::SetAllGesturesEnabled(bool on) {
    return SetExtendFuncStatus(ExtendFunc::AllGestures, on);
}

bool UVCCameraExtendZeruzezera::SetVerticalMode(bool on) {
    return SetExtendFuncStatus(ExtendFunc::VerticalMode, on);
}

bool UVCCameraExtendZeruzezera::SetLowResolution(bool on) {
    return SetExtendFuncStatus(ExtendFunc::LowResolution, on);
}

bool UVCCameraExtendZeruzezera::SetForbiddenAreaEnabled(bool on) {
    return SetExtendFuncStatus(ExtendFunc::TrackForbiddenArea, on);
}

// Photo mode

bool UVCCameraExtendZeruzezera::SwitchPhotoMode(bool& was_on) {
    auto reply = camera_->read(control::kPhotoMode);
    if (!reply) {
        LOG_I() << "get cur photo mode failed";
        return false;
    }
    was_on = reply->byte(0) == 1;
    if (was_on) return true;
    LOG_I() << "set photo mode";
    return camera_->write(control::kPhotoMode, reply->putByte(0, 1));
}

bool UVCCameraExtendZeruzezera::ExitPhotoMode() {
    if (!camera_->reachable()) return false;
    camera_->set<std::uint8_t>(control::kPhotoMode, 2);  // The camera may leave the bus before it answers.
    return true;
}

// Tracking and gestures

bool UVCCameraExtendZeruzezera::SetGestureEnabled(int gesture, bool on) {
    if (gesture < 0 || gesture > 7) return false;
    return camera_->modify(control::kGestures, [&](Payload& gestures) { setBit(gestures, gesture, on); });
}

bool UVCCameraExtendZeruzezera::GetGestureStatus(std::map<int, bool>& status) {
    std::uint8_t gestures = 0;
    if (!camera_->get<std::uint8_t>(control::kGestures, gestures)) return false;
    for (int bit = 0; bit < 5; ++bit)
        status.emplace(bit, (gestures >> bit & 1) != 0);
    return true;
}

bool UVCCameraExtendZeruzezera::SelectTrackObject(const UVCRect& rect) {
    return camera_->write(control::kSelectTrackObject, Payload{}.put(0, rect));
}

bool UVCCameraExtendZeruzezera::GetTrackObjectsV1(std::vector<UVCRect>& objects) {
    constexpr std::size_t kMost = 10;
    const auto reply = camera_->read(control::kTrackObjectsV1);
    if (!reply) return false;
    const std::size_t count = std::min<std::size_t>(reply->byte(0), kMost);
    for (std::size_t i = 0; i < reply->elements(1, sizeof(UVCRect), count); ++i) {
        objects.push_back(reply->get<UVCRect>(1 + i * sizeof(UVCRect)));
    }
    return true;
}

bool UVCCameraExtendZeruzezera::SetDrawBoxType(std::int32_t type) {
    return camera_->set<std::uint8_t>(control::kDrawBoxes, type);
}

bool UVCCameraExtendZeruzezera::GetDrawBoxInfo(std::int32_t& type, std::vector<DrawBoxInfo>& boxes) {
    const auto reply = camera_->read(control::kDrawBoxes);
    if (!reply) return false;
    type = reply->byte(0);
    for (std::size_t i = 0; i < reply->elements(2, sizeof(DrawBoxInfo), reply->byte(1)); ++i) {
        boxes.push_back(reply->get<DrawBoxInfo>(2 + i * sizeof(DrawBoxInfo)));
    }
    return true;
}

// Gimbal

bool UVCCameraExtendZeruzezera::SetPanTiltSpeed(UVCPanTiltSpeed pan, UVCPanTiltSpeed tilt) {
    return camera_->write(control::kPanTiltSpeed, Payload{}
                                                      .putByte(0, pan.direction)
                                                      .putByte(1, pan.speed)
                                                      .putByte(2, tilt.direction)
                                                      .putByte(3, tilt.speed));
}

bool UVCCameraExtendZeruzezera::GetPanTiltSpeed(UVCPanTiltSpeed& pan, UVCPanTiltSpeed& tilt) {
    const auto reply = camera_->read(control::kPanTiltSpeed);
    if (!reply) return false;
    pan = {.speed = reply->byte(1), .direction = reply->byte(0)};
    tilt = {.speed = reply->byte(3), .direction = reply->byte(2)};
    return true;
}

bool UVCCameraExtendZeruzezera::SetPanTiltAbsolute(std::int32_t pan, std::int32_t tilt) {
    return camera_->write(control::kPanTiltAbsolute, Payload{}.put(0, pan).put(4, tilt));
}

bool UVCCameraExtendZeruzezera::GetPanTiltAbsolute(std::int32_t& pan, std::int32_t& tilt) {
    const auto reply = camera_->read(control::kPanTiltAbsolute);
    if (!reply) return false;
    pan = reply->get<std::int32_t>(0);
    tilt = reply->get<std::int32_t>(4);
    return true;
}

bool UVCCameraExtendZeruzezera::SetPtzBias(std::int16_t pan, std::int16_t tilt) {
    return camera_->write(control::kPtzBias, Payload{}.put(0, pan).put(2, tilt));
}

bool UVCCameraExtendZeruzezera::GetPtzBias(std::int16_t& pan, std::int16_t& tilt) {
    const auto reply = camera_->read(control::kPtzBias);
    if (!reply) return false;
    pan = reply->get<std::int16_t>(0);
    tilt = reply->get<std::int16_t>(2);
    return true;
}

bool UVCCameraExtendZeruzezera::GetPtzVersion(UVCPtzVersion& version) {
    if (!camera_->write(control::kGimbalPacket, gimbal::packet(gimbal::PacketType::Version))) return false;
    const auto reply = camera_->read(control::kGimbalPacket);
    if (!reply) return false;
    version.version = reply->get<std::uint32_t>(gimbal::kDataAt);
    version.rest = reply->get<decltype(version.rest)>(gimbal::kDataAt + sizeof(version.version));
    return true;
}

bool UVCCameraExtendZeruzezera::QueryGimbalA4(std::uint8_t index, std::int32_t value, UVCGimbalReply& reply) {
    Record<4 * 62> data;
    if (4U * index > data.kSize) return false;
    const auto type = index == 0 ? gimbal::PacketType::Query : gimbal::PacketType::QueryValue;
    const auto packet = gimbal::packet(type, data.put(0, value).bytes().first(4U * index));
    if (!camera_->write(control::kGimbalPacket, packet)) return false;
    const auto answer = camera_->read(control::kGimbalPacket);
    if (!answer) return false;

    const int length = answer->byte(gimbal::kLengthAt);
    reply.valid = index == 0 ? length == 3 && answer->byte(6) == 1 : length == 2;
    if (length != (index == 0 ? 3 : 2)) return true;
    reply.match = answer->byte(4) == 0;
    for (int bit = 0; bit < 3; ++bit)
        reply.flags[bit] = (answer->byte(5) >> bit & 1) == 0;
    return true;
}

bool UVCCameraExtendZeruzezera::SendGimbalCommandA4() {
    return camera_->write(control::kGimbalPacket, gimbal::packet(gimbal::PacketType::Command));
}

bool UVCCameraExtendZeruzezera::SetGimbalDataA4(const std::array<std::uint8_t, 3>& data) {
    return camera_->write(control::kGimbalPacket,
                          gimbal::packet(gimbal::PacketType::SetData, std::as_bytes(std::span(data))));
}

bool UVCCameraExtendZeruzezera::ResetGimbalA4() {
    return camera_->write(control::kGimbalPacket, gimbal::packet(gimbal::PacketType::Reset));
}

bool UVCCameraExtendZeruzezera::GetGimbalStateA4(std::int32_t& state) {
    const auto reply = camera_->read(control::kGimbalPacket);
    if (!reply || reply->byte(gimbal::kLengthAt) != 1) return false;
    state = reply->byte(gimbal::kDataAt);
    return true;
}

// Picture

/// Hundredths of an EV in two bytes; older cameras have tenths in one.
bool UVCCameraExtendZeruzezera::HasFineExposureSteps() {
    return modelOf(info_.pid).generation > 2 || IsFirmwareVersionAbove("v0.2.19.4_build1");
}

bool UVCCameraExtendZeruzezera::SetExposureCompensation(float ev) {
    if (HasFineExposureSteps()) {
        return camera_->set<std::int16_t>(control::kExposureCompensation, std::lround(ev * 100));
    }
    return camera_->set<std::int8_t>(control::kExposureCompensation, std::lround(ev * 10));
}

bool UVCCameraExtendZeruzezera::GetExposureCompensation(float& ev) {
    const auto reply = camera_->read(control::kExposureCompensation);
    if (!reply) return false;
    ev = HasFineExposureSteps() ? static_cast<float>(reply->get<std::int16_t>(0)) / 100.0F
                                : static_cast<float>(reply->get<std::int8_t>(0)) / 10.0F;
    return true;
}

bool UVCCameraExtendZeruzezera::SetAutoExposure(bool automatic) {
    return camera_->set<std::uint8_t>(control::kAutoExposure,
                                      automatic ? kAutomaticExposure : kManualExposure);
}

bool UVCCameraExtendZeruzezera::GetAutoExposure(bool& automatic) {
    std::uint8_t mode = 0;
    if (!camera_->get<std::uint8_t>(control::kAutoExposure, mode)) return false;
    automatic = mode == kAutomaticExposure;
    return true;
}

// For the camera's maker

bool UVCCameraExtendZeruzezera::SetValueA1() {
    return camera_->write(control::kValueA1, {});
}

bool UVCCameraExtendZeruzezera::GetValueA1(std::int32_t& value) {
    return camera_->get<std::int32_t>(control::kValueA1, value);
}

bool UVCCameraExtendZeruzezera::SetParamByte(int index, std::uint8_t value) {
    if (index < 0 || index >= static_cast<int>(Payload::kSize)) return false;
    return camera_->modify(control::kParamBytes, [&](Payload& bytes) { bytes.put(index, value); });
}

bool UVCCameraExtendZeruzezera::GetParamBytes(std::map<int, std::int32_t>& values) {
    const auto reply = camera_->read(control::kParamBytes);
    if (!reply) return false;
    for (int i = 0; i < 5; ++i)
        values.emplace(i, reply->byte(i));
    return true;
}

bool UVCCameraExtendZeruzezera::SetValueA15(std::int32_t value) {
    return camera_->set<std::uint8_t>(control::kValuesA15, value);
}

bool UVCCameraExtendZeruzezera::GetValueA15(std::int32_t& value, UVCValuesA15& values) {
    const auto reply = camera_->read(control::kValuesA15);
    if (!reply) return false;
    value = reply->byte(0);
    values = {reply->byte(1), reply->get<std::array<std::uint16_t, 4>>(4)};
    return true;
}

bool UVCCameraExtendZeruzezera::SendRawCommand(std::uint32_t selector, std::span<const std::byte> data) {
    if (data.size() > Payload::kSize) return false;
    Payload payload;
    std::ranges::copy(data, payload.bytes().begin());
    return camera_->write({Control::Unit::A, selector}, payload);
}

// USB modes

bool UVCCameraExtendZeruzezera::SwitchUsbMode(std::uint8_t mode) {
    const bool accepted = camera_->set<std::uint8_t>(control::kUsbMode, mode);
    camera_->drop();
    return accepted;
}

bool UVCCameraExtendZeruzezera::SwitchToUvcMode() {
    return SwitchUsbMode(0);
}

bool UVCCameraExtendZeruzezera::SwitchToSimpleClassMode() {
    return SwitchUsbMode(3);
}

bool UVCCameraExtendZeruzezera::SwitchToReadOnlyStorageMode() {
    return SwitchUsbMode(4);
}

}  // namespace uvc
