#pragma once

#include <cstdint>
#include <optional>
#include <string>
#include <vector>

#include "platform/system/machine.h"

/// Which hardware encodes and decodes H.264 and HEVC on this machine.
namespace hwcodec {

/// The numbers stand in the settings and in the probe's archive.
namespace HwaccelType {
inline constexpr int kNone = 0;
inline constexpr int kCuda = 1;
inline constexpr int kD3D11VA = 2;  ///< Decodes only.
inline constexpr int kDxva2 = 3;    ///< Decodes only.
inline constexpr int kQsv = 4;
inline constexpr int kAmf = 5;
inline constexpr int kVideoToolbox = 6;
}  // namespace HwaccelType

const char* HwaccelName(int type);

/// What the hardware probe found out: types of HwaccelType, and what it ruled out.
struct HwaccelHint {
    int dec264 = 0;
    int dec265 = 0;
    int enc264 = 0;
    int enc265 = 0;
    bool ddec264 = false;
    bool ddec265 = false;
    bool denc264 = false;
    bool denc265 = false;

    bool operator==(const HwaccelHint&) const = default;
};

/// "v=1;dec264=1;…", as the settings keep it.
std::string FormatHwaccelHint(const HwaccelHint& hint);
/// Nothing when the text has no version or another one.
std::optional<HwaccelHint> ParseHwaccelHint(const std::string& text);

/// The process's current hint. Any thread.
namespace HwaccelHintStore {
std::optional<HwaccelHint> Get();
void Set(const HwaccelHint& hint);
}  // namespace HwaccelHintStore

/// The graphics adapters and the processor of a machine, and the choice that follows from them.
class DeviceInfoManager {
public:
    DeviceInfoManager(std::vector<platform::machine::GraphicsAdapter> adapters,
                      const platform::machine::Processor& processor);
    /// The hardware of this machine, looked up once.
    static const DeviceInfoManager& Instance();

    /// Generations of Intel's processors, ascending with their abilities; 0 for all others.
    int CpuGeneration() const { return cpuGeneration_; }

    int ChooseEncoder(int codecId, const std::optional<HwaccelHint>& hint) const;
    int ChooseDecoder(int codecId, int width, int height, const std::optional<HwaccelHint>& hint) const;

private:
    const platform::machine::GraphicsAdapter* FindByVendor(std::uint32_t vendorId) const;
    bool IntelSupportsCodec(int codecId) const;

    std::vector<platform::machine::GraphicsAdapter> adapters_;  ///< The primary one first.
    int cpuGeneration_;
};

/// The choice for this machine and the current hint, as HwaccelType. Codecs are AVCodecID.
int ChooseHwaccelEncoder(int codecId);
int ChooseHwaccelDecoder(int codecId, int width, int height);

}  // namespace hwcodec
