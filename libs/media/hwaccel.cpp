/*
 * Picks the hardware that encodes or decodes H.264 and HEVC, as a number of HwaccelType, with
 * software as the answer when nothing fits. A choice draws on the adapter list, a rank derived
 * from the processor's model, and an optional hint that a mutex guards for the whole process. The
 * two free functions at the end join the machine's single manager with a copy of the current hint;
 * the choosing itself depends on nothing but the manager's constant data and its arguments. The
 * hint's text form is written and read through the same two tables of keys.
 */
#include "media/hwaccel.h"

#include <algorithm>
#include <array>
#include <cstdlib>
#include <mutex>
#include <span>
#include <string_view>
#include <utility>

extern "C" {
#include <libavcodec/codec_id.h>
}

#include "foundation/log.h"

namespace hwcodec {
namespace {

using platform::machine::GraphicsAdapter;

constexpr std::uint32_t kNvidia = 0x10DE;
constexpr std::uint32_t kAmd = 0x1002;
constexpr std::uint32_t kIntel = 0x8086;

const char* vendorName(std::uint32_t vendorId) {
    switch (vendorId) {
        case kNvidia:
            return "NVIDIA";
        case kAmd:
            return "AMD";
        case kIntel:
            return "INTEL";
        default:
            return "unknown";
    }
}

// Keeps the fraction, so a card one byte short of 4 GiB still compares as less than 4096.
double megabytes(std::uint64_t bytes) {
    return static_cast<double>(bytes) / 1048576;
}

// Ranks within the table below, not Intel's own generation numbers: Haswell is 6 here. They are
// compared with >=, so a new row needs a rank that fits its abilities.
constexpr int kHaswell = 6;
constexpr int kSkylake = 8;
constexpr int kNewestGeneration = 11;

// Processors of other makers or families get 0, which fails both codec thresholds. A family 6
// model that the table doesn't list counts as the newest, so newer processors pass without a new
// row; model 0x9E gives 9, an unlisted one 11.
int intelGeneration(const platform::machine::Processor& processor) {
    if (processor.vendor != "GenuineIntel" || processor.family != 6) return 0;
    static const std::vector<std::pair<int, std::vector<int>>> kModels = {
        {1, {0x1C, 0x26, 0x27, 0x35, 0x36}},   // early Atom
        {2, {0x2A, 0x2D}},                     // Sandy Bridge
        {3, {0x3A, 0x3E}},                     // Ivy Bridge
        {4, {0x37, 0x4A, 0x4D, 0x5A, 0x5D}},   // Silvermont
        {5, {0x4C}},                           // Airmont
        {kHaswell, {0x3C, 0x3F, 0x45, 0x46}},  // Haswell
        {7, {0x3D, 0x47, 0x4F, 0x56}},         // Broadwell
        {kSkylake, {0x4E, 0x5E}},              // Skylake
        {9, {0x8E, 0x9E}},                     // Kaby Lake, Coffee Lake
        {10, {0x7D, 0x7E}},                    // Ice Lake
    };
    for (const auto& [generation, models] : kModels) {
        if (std::find(models.begin(), models.end(), processor.model) != models.end()) return generation;
    }
    return kNewestGeneration;
}

// Both choosers turn other codecs away with this first, which is why they can then treat whatever
// isn't H.264 as HEVC.
bool isCodec(int codecId) {
    return codecId == AV_CODEC_ID_H264 || codecId == AV_CODEC_ID_HEVC;
}

/// The fields of the hint's text, in its order.
constexpr std::array<std::pair<const char*, int HwaccelHint::*>, 4> kTypes = {
    {{"dec264", &HwaccelHint::dec264},
     {"dec265", &HwaccelHint::dec265},
     {"enc264", &HwaccelHint::enc264},
     {"enc265", &HwaccelHint::enc265}}};
// Apart from kTypes because these members are bool: they are written as 0 or 1, and a number other
// than 0 reads as true.
constexpr std::array<std::pair<const char*, bool HwaccelHint::*>, 4> kRuledOut = {
    {{"ddec264", &HwaccelHint::ddec264},
     {"ddec265", &HwaccelHint::ddec265},
     {"denc264", &HwaccelHint::denc264},
     {"denc265", &HwaccelHint::denc265}}};

std::mutex hintMutex;
std::optional<HwaccelHint> currentHint;

}  // namespace

// The names are indexed by the type's value, so their order must follow the constants of
// HwaccelType. The bounds check matters since a parsed hint can carry numbers outside 0 to 6.
const char* HwaccelName(int type) {
    constexpr std::array kNames = {"None", "Cuda", "D3D11VA", "Dxva2", "Qsv", "Amf", "VideoToolbox"};
    return type >= 0 && type < static_cast<int>(kNames.size()) ? kNames[static_cast<std::size_t>(type)]
                                                               : "Unknown";
}

std::string FormatHwaccelHint(const HwaccelHint& hint) {
    std::string text = "v=1";
    const auto append = [&text](const char* key, int value) {
        text.append(";").append(key).append("=").append(std::to_string(value));
    };
    for (const auto& [key, field] : kTypes)
        append(key, hint.*field);
    for (const auto& [key, field] : kRuledOut)
        append(key, hint.*field);
    return text;
}

// Pieces may come in any order; those without "=" or with an unknown key are skipped, and the last
// of a repeated key wins. "v=1;enc264=5;x" gives a hint with enc264 = 5 and defaults elsewhere.
std::optional<HwaccelHint> ParseHwaccelHint(const std::string& text) {
    HwaccelHint hint;
    bool known = false;
    for (std::size_t begin = 0; begin < text.size();) {
        // Without a further ";" find() returns npos, which min() cuts to the text's length; begin
        // then lies behind the end and the loop stops.
        const std::size_t end = std::min(text.find(';', begin), text.size());
        const std::string piece = text.substr(begin, end - begin);
        begin = end + 1;
        const std::size_t equals = piece.find('=');
        if (equals == std::string::npos) continue;
        const std::string key = piece.substr(0, equals);
        const int value = std::atoi(piece.c_str() + equals + 1);
        if (key == "v") known = value == 1;
        for (const auto& [name, field] : kTypes) {
            if (key == name) hint.*field = value;
        }
        for (const auto& [name, field] : kRuledOut) {
            if (key == name) hint.*field = value != 0;
        }
    }
    // The version is judged only after the whole text, so "v" needn't stand first.
    return known ? std::optional(hint) : std::nullopt;
}

std::optional<HwaccelHint> HwaccelHintStore::Get() {
    std::lock_guard lock(hintMutex);
    return currentHint;
}

void HwaccelHintStore::Set(const HwaccelHint& hint) {
    std::lock_guard lock(hintMutex);
    currentHint = hint;
}

DeviceInfoManager::DeviceInfoManager(std::vector<GraphicsAdapter> adapters,
                                     const platform::machine::Processor& processor)
    : adapters_(std::move(adapters)), cpuGeneration_(intelGeneration(processor)) {}

// Built at the first call and never refreshed, so a later change of adapters goes unnoticed. A
// failed listing leaves an empty list instead of stopping the program.
const DeviceInfoManager& DeviceInfoManager::Instance() {
    static const DeviceInfoManager manager = [] {
        auto adapters = platform::machine::graphicsAdapters();
        if (!adapters) {
            LOG_E() << "the graphics adapters can't be listed";
            adapters.emplace();
        }
        constexpr std::size_t kMostAdapters = 8;
        if (adapters->size() > kMostAdapters) adapters->resize(kMostAdapters);
        LOG_I() << "GPU devices: " << adapters->size();
        for (std::size_t i = 0; i < adapters->size(); ++i) {
            const GraphicsAdapter& adapter = (*adapters)[i];
            LOG_I() << "  [" << i << "] " << adapter.description << " vendor=" << vendorName(adapter.vendorId)
                    << " vram=" << megabytes(adapter.dedicatedBytes) << "MB";
        }
        return DeviceInfoManager(std::move(*adapters), platform::machine::processor());
    }();
    return manager;
}

// The first match in list order. The pointer leads into adapters_ and must not outlive the
// manager.
const GraphicsAdapter* DeviceInfoManager::FindByVendor(std::uint32_t vendorId) const {
    const auto adapter = std::find_if(adapters_.begin(), adapters_.end(),
                                      [&](const GraphicsAdapter& each) { return each.vendorId == vendorId; });
    return adapter == adapters_.end() ? nullptr : &*adapter;
}

// Rank 7 passes for H.264 but not for HEVC, which needs 8.
bool DeviceInfoManager::IntelSupportsCodec(int codecId) const {
    return cpuGeneration_ >= (codecId == AV_CODEC_ID_H264 ? kHaswell : kSkylake);
}

// Without a hint, an NVIDIA or AMD card counts wherever it stands in the list, but Intel only as
// the first adapter. With one, its ruling-out flag comes first, then its type: Cuda is taken at
// its word, Amf needs an AMD adapter, Qsv a new enough processor. An unusable type ends in kNone,
// not in the rules for no hint.
int DeviceInfoManager::ChooseEncoder(int codecId, const std::optional<HwaccelHint>& hint) const {
    if (!isCodec(codecId)) return HwaccelType::kNone;
    const bool amd = FindByVendor(kAmd);
    if (!hint) {
        if (FindByVendor(kNvidia)) return HwaccelType::kCuda;
        if (amd) return HwaccelType::kAmf;
        const bool intel = !adapters_.empty() && adapters_.front().vendorId == kIntel;
        return intel && IntelSupportsCodec(codecId) ? HwaccelType::kQsv : HwaccelType::kNone;
    }
    const bool h264 = codecId == AV_CODEC_ID_H264;
    if (h264 ? hint->denc264 : hint->denc265) {
        LOG_W() << "encoder hwaccel disabled by probe";
        return HwaccelType::kNone;
    }
    const int found = h264 ? hint->enc264 : hint->enc265;
    const bool usable = found == HwaccelType::kCuda || (found == HwaccelType::kAmf && amd) ||
                        (found == HwaccelType::kQsv && IntelSupportsCodec(codecId));
    return usable ? found : HwaccelType::kNone;
}

// The hint steers this less than the encoder's choice: apart from the ruling-out flag, only Cuda
// and Qsv matter, and only beside an NVIDIA card. Otherwise the type follows from the adapter, so
// a hint of Qsv on a machine with just a large AMD card still gives D3D11VA.
int DeviceInfoManager::ChooseDecoder(int codecId, int width, int height,
                                     const std::optional<HwaccelHint>& hint) const {
    if (!isCodec(codecId)) return HwaccelType::kNone;
    const bool h264 = codecId == AV_CODEC_ID_H264;
    const int found = !hint ? HwaccelType::kNone : h264 ? hint->dec264 : hint->dec265;
    const bool nvidia = FindByVendor(kNvidia);
    const GraphicsAdapter* adapter = adapters_.empty() ? nullptr : &adapters_.front();
    // The remaining checks must then look at the Intel adapter, not the first one. If there is
    // none, the null pointer leads to software below.
    if (nvidia && found == HwaccelType::kQsv) {
        LOG_W() << "NVIDIA can't decode this codec; falling back to Intel";
        adapter = FindByVendor(kIntel);
    }
    if (!adapter) {
        LOG_W() << "no GPU info; software decode";
        return HwaccelType::kNone;
    }
    if (hint && (h264 ? hint->ddec264 : hint->ddec265)) {
        LOG_W() << "decoder hwaccel disabled by probe";
        return HwaccelType::kNone;
    }
    // With a hint of another type the NVIDIA card isn't used: if it is also the adapter under
    // check, the vendor tests below end in kNone.
    if (nvidia && (!hint || found == HwaccelType::kCuda)) return HwaccelType::kCuda;
    // Shared memory counts too, since integrated graphics have little of their own: 128 MB
    // dedicated and 3968 MB shared just reach the limit.
    if (megabytes(adapter->dedicatedBytes + adapter->sharedBytes) < 4096) {
        LOG_V() << "Intel/AMD decode needs >=4GB GPU memory; software";
        return HwaccelType::kNone;
    }
    if (adapter->vendorId == kIntel && IntelSupportsCodec(codecId)) return HwaccelType::kQsv;
    if (adapter->vendorId != kAmd) return HwaccelType::kNone;
    // A size that isn't positive counts as unknown and skips the limit. The bounds differ by side:
    // 4096x2160 passes, 2160x4096 doesn't.
    if (width > 0 && height > 0 && (width > 4096 || height > 3840)) {
        LOG_I() << "AMF decoder assumed unsupported for size " << width << "x" << height << "; disabling hw";
        return HwaccelType::kNone;
    }
    return HwaccelType::kD3D11VA;
}

int ChooseHwaccelEncoder(int codecId) {
    return DeviceInfoManager::Instance().ChooseEncoder(codecId, HwaccelHintStore::Get());
}

int ChooseHwaccelDecoder(int codecId, int width, int height) {
    return DeviceInfoManager::Instance().ChooseDecoder(codecId, width, height, HwaccelHintStore::Get());
}

}  // namespace hwcodec
