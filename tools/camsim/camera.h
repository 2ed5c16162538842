#pragma once

#include <array>
#include <chrono>
#include <deque>
#include <map>
#include <memory>
#include <mutex>
#include <optional>
#include <span>
#include <string>
#include <vector>

#include "camsim/bytes.h"
#include "camsim/models.h"
#include "camsim/view.h"
#include "platform/devices/device_result.h"
#include "platform/devices/video_input.h"
#include "platform/devices/video_stream.h"
#include "platform/simulated/devices/camera_link.h"

/// One simulated camera: what it keeps, and how it answers. Any thread may call.
///
/// Settings, presets, templates and the identity outlive an unplugging; mode, position and status start anew.
/// Requests carry the plugging-in that they belong to and are refused after the next one.
class Camera {
public:
    Camera(const Model& model, std::string serial, std::string firmware, int port);

    const std::string& serial() const { return serial_; }
    platform::simulated::CameraDescription description();
    /// How many devices the system sees of it.
    int devices();

    /// What stands between a request and its answer; controls are named as `A22` or `zoom`.
    struct Obstacle {
        std::chrono::milliseconds delay{0};
        bool silent = false;
    };
    Obstacle obstacle(const std::string& control);
    static std::string nameOf(const platform::simulated::PropertyHead& property);
    static std::string nameOf(int set, int control);

    struct Answer {
        platform::DeviceResult result = platform::device_result::kOk;
        Bytes value;
        std::size_t length = 0;
    };
    Answer getProperty(std::uint64_t plugging, const platform::simulated::PropertyHead& property,
                       bool onlyLength);
    platform::DeviceResult setProperty(std::uint64_t plugging,
                                       const platform::simulated::PropertyHead& property, Bytes value);

    platform::DeviceResult controlRange(std::uint64_t plugging, int set, int control,
                                        platform::ControlRange& range);
    platform::DeviceResult getControl(std::uint64_t plugging, int set, int control, std::int32_t& value,
                                      std::int32_t& flags);
    platform::DeviceResult setControl(std::uint64_t plugging, int set, int control, std::int32_t value,
                                      std::int32_t flags);
    platform::DeviceResult pins(std::uint64_t plugging, std::vector<platform::simulated::WirePinEntry>& pins);

    platform::VideoStreamStart beginStream(std::uint64_t plugging, PictureSize size, int fps);
    void endStream();
    bool openMicrophone();
    void closeMicrophone();
    bool isThere(std::uint64_t plugging);
    std::uint64_t plugging();
    View view();
    Footage footage();

    /// Lets time go on: modes settle, the gimbal moves, the camera comes back in another USB mode. Called
    /// often.
    void advance();

    void unplug();
    void plug();
    void setBusy(bool busy);
    std::string state();
    std::string commands();
    /// `KEY=VALUE`, see the usage text. False when there is no such key, or the value makes no sense.
    bool set(const std::string& key, const std::string& value);

    /// The vendor's USB mode: results as libusb gives them.
    int usbRequest(std::uint64_t plugging, int kind, int value, Bytes& data);
    int usbWrite(std::uint64_t plugging, std::span<const std::byte> data);
    /// What the camera has to send next: at most `size` bytes, none when it has nothing now.
    struct Outgoing {
        int result = 0;
        std::shared_ptr<const Bytes> owner;
        std::span<const std::uint8_t> data;
    };
    Outgoing usbRead(std::uint64_t plugging, std::size_t size);
    bool ejectDisk();

private:
    using Clock = std::chrono::steady_clock;
    using Time = std::chrono::duration<double>;  ///< Seconds of the camera's own clock.

    struct Fault {
        bool refuse = false;
        bool hang = false;
        int delay = 0;
        std::optional<std::size_t> length;
    };
    enum class Bus { Away, Video, Vendor, Disk };
    struct Standard {
        std::int32_t value = 0;
        std::int32_t flags = platform::kControlManual;
    };
    /// Angles in tenths of a degree, zoom in percent.
    struct Position {
        double yaw = 0;
        double pitch = 0;
        double roll = 0;
        double zoom = 100;
        bool operator==(const Position&) const = default;
    };
    struct Transfer {
        Bytes record;  ///< What the camera answers.
        std::string file;
        Bytes received;
        std::shared_ptr<const Bytes> content;  ///< To be sent.
        std::size_t done = 0;
        int polls = 0;
    };

    Fault faultOf(const std::string& control) const;
    Time now() const;
    /// Where the lens turns: where it was told to, or what its mode is for.
    Position goalOfMode();
    Look look();
    void enterBus(Bus bus);
    void leaveBus();
    std::filesystem::path diskFolder() const;
    bool answers(std::uint64_t plugging) const { return bus_ == Bus::Video && plugging == plugging_; }

    void resetSettings();
    Bytes& kept(char unit, int selector) { return values_[{unit, selector}]; }
    std::optional<std::size_t> lengthOf(char unit, int selector) const;
    bool hasNewPresetSelectors() const;
    bool function(int bit);
    void changedHere(int maskBit);
    void changeMode(int mode);

    // By the command line, as if on the camera itself. Each tells whether there is such a thing and value.
    bool setFault(const std::string& kind, const std::string& control, const std::string& value);
    bool setSwitch(const std::string& key, int value);
    bool setState(const std::string& key, int value);
    void setClock(double speed);
    bool setStandardHere(const std::string& key, const std::string& value);
    bool setUnitHere(const std::string& key, const std::string& value);
    void reportChange(char unit, int selector, const Bytes& before);

    Answer readUnit(char unit, int selector, bool onlyLength);
    bool writeUnit(char unit, int selector, const Bytes& value);
    Bytes videoMode();
    void setVideoMode(const Bytes& value);
    Bytes deviceInfo() const;
    template <class Put>
    void storePeople(Bytes& value, std::size_t countAt, std::size_t stride, Put put);
    bool switchUsbMode(int mode);
    bool exchangeGimbalPacket(const Bytes& packet);
    void writeCurve(const Bytes& value);
    Bytes readCurve();
    bool changeTemplate(const Bytes& value);
    bool nameTemplate(const Bytes& value);
    bool chooseEvent(int record);
    Answer readEvent(bool onlyLength);
    void clearPresets();
    bool writePreset(const Bytes& value);
    bool writePresetRecord(int selector, const Bytes& value);
    bool chooseTarget(const Bytes& value);
    void followTarget();
    std::vector<Person> people();

    void finishUpload();
    void beginDownload(const Bytes& record);
    Bytes downloadRecord();

    Answer readStandardProperty(const platform::simulated::PropertyHead& property, bool onlyLength);
    bool writeStandardProperty(const platform::simulated::PropertyHead& property, const Bytes& value);
    Standard& standard(int set, int control);
    void storeStandard(int set, int control, std::int32_t value, std::int32_t flags);
    void log(std::string command);

    const Model& model_;
    const std::string serial_;
    const std::string uuid_;
    std::string firmware_;
    const int port_;

    std::mutex mutex_;
    std::map<std::string, Fault> faults_;
    std::deque<std::string> commands_;
    std::map<std::pair<char, int>, Bytes> values_;
    std::map<std::pair<int, int>, Standard> standard_;
    Bytes curve_;
    Bytes whiteboard_ = Bytes(44);
    std::vector<Bytes> presets_;
    std::map<std::pair<int, int>, Bytes> presetRecords_;
    std::map<int, Bytes> templateNames_;

    // On the bus
    Bus bus_ = Bus::Away;
    std::uint64_t plugging_ = 0;
    Time pluggedAt_{};
    std::optional<std::pair<Time, Bus>> leaving_;  ///< When, and as what it comes back.
    std::optional<std::pair<Time, Bus>> arriving_;
    double clockSpeed_ = 1;
    const Clock::time_point started_ = Clock::now();

    // Mode and position
    int mode_ = 0;
    int modeBefore_ = 0;
    Time modeSince_{};
    bool staleMode_ = false;
    std::optional<int> scriptedStatus_;
    Position wanted_;
    Position shown_;
    double panSpeed_ = 0;
    double tiltSpeed_ = 0;
    Time movedAt_{};
    std::int16_t hostPitch_ = -450;
    std::uint16_t hostX_ = 32768;
    std::uint16_t hostY_ = 32768;
    std::uint16_t flags_ = 0;  ///< Bits of the status word that a script sets.
    bool privacyReported_ = false;
    std::uint32_t mask_ = 0;
    Time maskUntil_{};

    std::optional<std::vector<Person>> scriptedPeople_;
    std::optional<std::size_t> target_;
    std::optional<double> targetYaw_;
    std::vector<std::string> events_;
    std::optional<std::string> eventBeingRead_;  ///< What is left of it.
    std::map<int, std::map<std::pair<int, int>, Standard>> templates_;
    std::optional<std::pair<Time, int>> templateToApply_;

    // In use
    int streams_ = 0;
    int microphones_ = 0;
    bool busy_ = false;
    bool oneFormat_ = false;
    bool scriptedStreaming_ = false;
    bool upgrading_ = false;
    Footage footage_;
    int fps_ = 0;

    // Vendor USB mode
    bool driver_ = true;
    bool strictImages_ = false;
    Transfer upload_;
    Transfer download_;
    Bytes photo_;
    int photoPolls_ = 0;
    bool speedTest_ = false;
    Clock::time_point speedTestBegin_;
    double speedTestSent_ = 0;
    double usbRate_ = 400;  ///< Megabytes a second, as USB 3 has them.
    bool newFirmware_ = false;
};
