#pragma once

#include <cstdint>

namespace uvc {

/// One control of the camera's three extension units.
struct Control {
    enum class Unit : std::uint8_t { A, B, C } unit;
    std::uint32_t selector;
    bool lengthVaries = false;  ///< From one answer to the next; else it is that of the connection.
};

/// A command of one number is a CAMERA_NUMBER in uvc_camera_extend.h, and has no name here.
namespace control {
using enum Control::Unit;

inline constexpr Control kValueA1{A, 1};
inline constexpr Control kVideoMode{A, 2};
inline constexpr Control kDeviceInfo{A, 3};
inline constexpr Control kGimbalPacket{A, 4};
inline constexpr Control kGestures{A, 5};
inline constexpr Control kParamBytes{A, 6};
inline constexpr Control kDrawBoxes{A, 8};
inline constexpr Control kExposureCompensation{A, 9};
inline constexpr Control kPhotoMode{A, 10};
inline constexpr Control kDeviceStatus{A, 11};
inline constexpr Control kSerialNumber{A, 12};
inline constexpr Control kStringA13{A, 13};
inline constexpr Control kReset{A, 14};
inline constexpr Control kValuesA15{A, 15};
inline constexpr Control kToneCurve{A, 16};
inline constexpr Control kUsbMode{A, 17};
inline constexpr Control kTrackObjectsV1{A, 20};
inline constexpr Control kSelectTrackObject{A, 21};
inline constexpr Control kPanTiltSpeed{A, 22};
inline constexpr Control kStringA23{A, 23};
inline constexpr Control kPtzBias{A, 24};
inline constexpr Control kPanTiltAbsolute{A, 26};
inline constexpr Control kFunctionStatus{A, 27};
inline constexpr Control kStreamFormat{A, 28};
inline constexpr Control kShutterSpeed{A, 29};
inline constexpr Control kAutoExposure{A, 30};

inline constexpr Control kEventCount{B, 1};
inline constexpr Control kEventRecord{B, 2, true};
inline constexpr Control kClientTrackBox{B, 3};
inline constexpr Control kTemplateStatus{B, 4};
inline constexpr Control kTemplateName{B, 5};
inline constexpr Control kValueB6{B, 6};
inline constexpr Control kTimestamp{B, 7};
inline constexpr Control kSceneValues{B, 8};
inline constexpr Control kSceneFlags{B, 9};
inline constexpr Control kLowerResolution{B, 12};
inline constexpr Control kPrivacy{B, 15};
inline constexpr Control kHostPtz{B, 19};
inline constexpr Control kForbiddenAreas{B, 21};
inline constexpr Control kFilter{B, 22};
inline constexpr Control kForbiddenAreaSetting{B, 23};
inline constexpr Control kTrackObjects{B, 24};
inline constexpr Control kSmartWhiteboard{B, 27};
inline constexpr Control kWhiteboardStatus{B, 30};

inline constexpr Control kPresetSlotCount{C, 3};
inline constexpr Control kValueC5{C, 5};
inline constexpr Control kPresetRecordOld{C, 6};
inline constexpr Control kPresetPositionOld{C, 7};
inline constexpr Control kPresetSlot{C, 28};
inline constexpr Control kPresetRecord{C, 29};
inline constexpr Control kPresetPosition{C, 30};
inline constexpr Control kTrackArea{C, 31};
}  // namespace control

}  // namespace uvc
