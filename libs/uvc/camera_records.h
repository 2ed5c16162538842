#pragma once

#include <array>
#include <cstddef>
#include <cstdint>
#include <string>
#include <vector>

/// What the cameras are asked and told. All numbers are in the camera's own units.
namespace uvc {

inline constexpr std::uint16_t kVendorId = 0x2E1A;

namespace product {
inline constexpr std::uint16_t kFirstModelOld = 0x00C2;
inline constexpr std::uint16_t kFirstModel = 0x4C01;
inline constexpr std::uint16_t kVzt2Host = 0x4C03;
inline constexpr std::uint16_t kVzt2Gimbal = 0x4C04;
inline constexpr std::uint16_t kVzt3Host = 0x4C05;
inline constexpr std::uint16_t kVzt3Gimbal = 0x4C06;
}  // namespace product

/// One camera that was found. Both names together are its identity.
struct UVCCameraInfo {
    std::string friendly_name;
    std::string display_name;  ///< Holds the device path.
    std::int32_t video_device_number = 0;
    std::uint16_t vid = 0xFFFF;
    std::uint16_t pid = 0xFFFF;
    bool operator==(const UVCCameraInfo&) const = default;
};

struct UVCControlRange {
    std::int32_t min = 0;
    std::int32_t max = 0;
    std::int32_t step = 0;
    std::int32_t default_value = 0;
    std::int32_t value = 0;
    std::int32_t flags = 0;  ///< 1 automatic, 2 manual.
};

struct UVCMediaFormat {
    std::int32_t width = 0;
    std::int32_t height = 0;
    std::int32_t fps = 0;
    std::uint32_t fourcc = 0;
};

struct UVCDeviceInfo {
    std::string uuid;  ///< Stays the same for the camera's life.
    std::string info_text;
    std::string firmware_version;  ///< As "v0.2.19.4_build1".
    bool info_flag = false;
    std::int32_t info_value1 = 0;
    std::int32_t info_value2 = 0;
    std::uint8_t info_byte1 = 0;
    std::uint8_t info_byte2 = 0;
};

struct UVCDeviceStatus {
    std::uint8_t byte0 = 0;
    std::uint8_t byte1 = 0;
    bool streaming = false;
    bool upgrading = false;
};

struct UVCPtzVersion {
    std::uint32_t version = 0;
    std::array<std::byte, 29> rest{};
};

struct UVCGimbalReply {
    bool valid = false;  ///< The gimbal vouches for the other fields.
    bool match = false;
    std::array<bool, 3> flags{};
};

struct UVCPanTiltSpeed {
    std::int32_t speed = 0;
    std::int32_t direction = 0;
};

/// A rectangle in fractions of the picture, origin top left.
struct UVCRect {
    float x = 0;
    float y = 0;
    float width = 0;
    float height = 0;
};

struct DrawBoxInfo {
    float x = 0;
    float y = 0;
    float width = 0;
    float height = 0;
    std::array<std::byte, 4> box_value{};
};

struct UVCCurveData {
    std::vector<std::uint16_t> values;  ///< 256 when complete.
    bool curve_flag1 = false;
    bool curve_flag2 = false;
};

struct UVCValuesA15 {
    std::int32_t value = 0;
    std::array<std::uint16_t, 4> numbers{};
};

/// What a camera does with its picture. A number that isn't here is kept as the camera reported it.
enum class VideoMode : std::int32_t {
    Normal = 0,
    AutoTracking = 1,  ///< Follows one person.
    WhiteBoard = 4,
    OverheadShot = 5,
    DeskView = 6,
    AutoFraming = 7,  ///< Keeps everybody in the picture.
    SmartWhiteBoard = 8,
    SmartWhiteBoardQuery = 10,  ///< The smart whiteboard is being set up.
};

inline constexpr std::int32_t kNoAngle = 3610;
inline constexpr std::uint16_t kNoHostPosition = 65535;

/// Travels with the video mode, and is the camera's main way of telling its state.
struct VideoModeAuxiliaryData {
    std::int32_t status = 0;
    std::vector<std::int32_t> smart_whiteboard_corners;
    std::vector<std::uint8_t> whiteboard_extend_data;
    std::int32_t yaw = kNoAngle;
    std::uint16_t host_x = kNoHostPosition;
    std::uint16_t host_y = kNoHostPosition;
    std::int32_t pitch = kNoAngle;
    std::int32_t roll = kNoAngle;
    std::int16_t zoom = 0;
    std::int16_t hostpitch = -450;
    std::int32_t camera_clicked = 0;
    bool privacy = false;
    std::int32_t default_track_mode = 0;
    bool event_data_pending = false;
    bool flag_bit6 = false;  ///< The horizontal correction went beyond its range.
    std::int32_t camera_rotate = 0;
    std::int32_t ptz_check_result = 0;
    std::int32_t connect_flag = 0;
    bool flag_bit13 = false;
    bool track_area_exception = false;
    bool flag_bit15 = false;
    std::array<bool, 31> value_mask{};  ///< Settings that the camera changed itself.
    bool audio_device_valid = true;
    bool uac_streaming = false;
};

struct UVCClientTrackBox {
    std::uint8_t state = 0;
    std::int16_t center_x = 0;
    std::int16_t center_y = 0;
    std::uint8_t zoom_level = 0;
    std::uint8_t width = 0;
    std::uint8_t height = 0;
    std::uint8_t reserved = 0;
};

struct UVCTemplateInfo {
    std::uint8_t template_flags = 0;
    std::uint8_t template_id = 0;
    std::uint64_t template_mask = 0;  ///< Bit n: a template with id n is stored.
};

struct UVCHostPtz {
    std::uint16_t zoom = 0;
    std::uint16_t ratio_x = 0;
    std::uint16_t ratio_y = 0;
    std::uint8_t value6 = 0;
    std::uint8_t value7 = 0;
};

struct UVCForbiddenArea {
    std::array<std::uint8_t, 8> area_part1{};
    std::array<std::uint8_t, 4> area_part2{};
    std::array<std::uint8_t, 2> area_part3{};
    std::uint8_t area_part4 = 0;
};

/// One preset slot of the camera.
struct UVCPresetInfo {
    std::uint8_t index = 0;
    std::int32_t mode = 0;
    bool operation = false;  ///< Told: add, not delete. Asked: the slot holds a preset.
    std::string name;
    std::array<std::uint8_t, 36> whiteboard_data{};
    std::int16_t zoom = 0;
    std::int32_t yaw = 0;
    std::int32_t pitch = 0;
    std::int32_t roll = 0;
    float host_x = 0;
    float host_y = 0;
    std::int16_t hostpitch = 0;
};

struct UVCPresetRecord {
    std::uint8_t index = 0;
    bool flag = false;
    std::string name;
};

/// Limits in tenths of a degree: the first four for the upright or overturned camera, the others for a turned
/// one.
struct UVCTrackAreaInfo {
    bool enabled = false;
    bool editing = false;
    std::int16_t left0 = 0;
    std::int16_t right0 = 0;
    std::int16_t top0 = 0;
    std::int16_t bottom0 = 0;
    std::int16_t left1 = 0;
    std::int16_t right1 = 0;
    std::int16_t top1 = 0;
    std::int16_t bottom1 = 0;
    std::uint8_t exception_status = 0;
};

}  // namespace uvc
