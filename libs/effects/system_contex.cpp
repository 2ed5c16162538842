/*
 * Judges from the adapters' names and their CUDA capability which effects this PC can run, and
 * keeps the result of the blur benchmark in a JSON file. Names and CUDA devices are read on first
 * use and then held in function statics, so a card that is added later goes unnoticed until the
 * process restarts. The checks for blur and chroma key build on these two lists. Writing the
 * benchmark asks for the adapters anew, and reading it turns a missing or malformed file into an
 * empty result.
 */
#include "effects/system_contex.h"

#include <algorithm>
#include <optional>

#include <nlohmann/json.hpp>

#include "foundation/files.h"
#include "foundation/log.h"
#include "foundation/paths.h"
#include "foundation/text.h"
#include "platform/system/machine.h"

namespace machine = platform::machine;

namespace Util {
namespace {

/// Can't run the chroma key, whatever else is in the PC.
constexpr const char* kBlackCard = "Intel(R) Arc(TM) 130T GPU (16GB)";

constexpr const char* kResultsKey = "restult";  // The benchmark's file spells it so.

bool isAmd(const std::string& adapter) {
    const std::string name = text::lowerCase(adapter);
    return name.find("amd") != std::string::npos || name.find("radeon") != std::string::npos;
}

/// Compute capability as one number, 8.6 is 86.
int capability(const machine::CudaDevice& device) {
    // Keeps the order of versions as long as the minor number has one digit: 7.5 is 75 and 12.0 is
    // 120.
    return device.major * 10 + device.minor;
}

const std::vector<machine::CudaDevice>& cudaDevices() {
    static const std::vector<machine::CudaDevice> devices = [] {
        auto found = machine::cudaDevices();
        for (std::size_t i = 0; i < found.size(); ++i) {
            LOG_I() << "cuda device: i < " << i << " name: " << found[i].name
                    << " cc: major: " << found[i].major << " minor: " << found[i].minor;
        }
        // Comes after the loop, so that the log also shows the devices that are dropped here.
        std::erase_if(found, [](const machine::CudaDevice& device) { return device.major <= 0; });
        return found;
    }();
    return devices;
}

/// The first device of at least this compute capability.
const machine::CudaDevice* findCudaDevice(int leastCapability) {
    // The pointer that is returned leads into the static list and stays valid. The order of the
    // list decides, not the strength: with 8.6 before 8.9, a search for 75 gives the 8.6.
    const auto& devices = cudaDevices();
    const auto device =
        std::ranges::find_if(devices, [&](const auto& each) { return capability(each) >= leastCapability; });
    return device == devices.end() ? nullptr : &*device;
}

void logCapability(const machine::CudaDevice& device) {
    LOG_I() << "cc: major: " << device.major << " minor: " << device.minor;
}

bool hasBlackCard() {
    static const bool has = [] {
        const auto& names = GetCachedGPUNames();
        // Both sides are put in lower case, but the whole name must match; a longer or shorter one
        // doesn't count.
        const auto card = std::ranges::find(names, text::lowerCase(kBlackCard), text::lowerCase);
        if (card != names.end()) LOG_I() << "black card: " << *card;
        return card != names.end();
    }();
    return has;
}

// The size only goes into the log; 1080 and 4k get the same answer.
bool supportsChromaKey(const char* size) {
    // Comes before the look at the vendors, so this card rules the effect out even beside an
    // NVIDIA one.
    if (hasBlackCard()) {
        LOG_W() << "black crad: not support ChromaKey";
        return false;
    }
    // Without an NVIDIA adapter no CUDA capability is asked for. With one, a device of at least
    // 6.1 must be there.
    if (!DetectGpuVendors().nvidia) return true;
    const auto* device = findCudaDevice(61);
    if (device) LOG_I() << "support " << size << " ChromaKey: " << device->name;
    return device;
}

/// What `find` reads from the benchmark's file; empty when there is none yet, and when it can't be read.
template <class Find>
auto readBenchmark(const std::filesystem::path& file, Find find) -> decltype(find(nlohmann::json())) {
    const auto content = files::read(file);
    if (!content) {
        LOG_I() << "Open config file failed!";
        return {};
    }
    try {
        // Also catches what the reader itself throws, such as for a missing key or a wrong type,
        // because the library's exceptions share this base.
        return find(nlohmann::json::parse(*content));
    } catch (const nlohmann::json::exception& error) {
        LOG_E() << "Exception caught while parsing JSON:" << error.what();
        return {};
    }
}

}  // namespace

std::vector<std::string> EnumerateAdapters() {
    std::vector<std::string> names;
    // When the system gives no list, it counts as a PC without adapters.
    for (const auto& adapter :
         machine::graphicsAdapters().value_or(std::vector<machine::GraphicsAdapter>())) {
        names.push_back(adapter.description);
    }
    return names;
}

const std::vector<std::string>& GetCachedGPUNames() {
    static const std::vector<std::string> names = [] {
        auto found = EnumerateAdapters();
        LOG_I() << "Gpu Names: ";
        for (const std::string& name : found)
            LOG_I() << name;
        return found;
    }();
    return names;
}

GpuVendors DetectGpuVendors() {
    // The flags add up over all adapters, so a laptop with Intel Arc and NVIDIA sets both. A name
    // such as "Intel(R) UHD Graphics" sets none.
    GpuVendors vendors;
    for (const std::string& each : GetCachedGPUNames()) {
        const std::string name = text::lowerCase(each);
        const auto has = [&](const char* word) { return name.find(word) != std::string::npos; };
        vendors.nvidia |= has("nvidia");
        vendors.amd |= isAmd(each);
        vendors.intel |= has("arc") || has("iris(r)") || has("lris(r)");  // Some drivers misspell it.
    }
    return vendors;
}

namespace SystemContex {

bool HasAmdGPU() {
    const auto& names = GetCachedGPUNames();
    const auto name = std::ranges::find_if(names, isAmd);
    if (name != names.end()) LOG_I() << "Detected AMD GPU: " << *name;
    return name != names.end();
}

bool IsSupportBokeh() {
    // Other vendors get no here, whatever their speed; for them the benchmark's result can speak.
    const auto* device = DetectGpuVendors().nvidia ? findCudaDevice(61) : nullptr;
    if (device) logCapability(*device);
    return device;
}

bool IsSupport4kBokeh() {
    // This only picks the candidate. The real limit follows below, so a device of 7.5 is found and
    // then refused.
    const auto* device = DetectGpuVendors().nvidia ? findCudaDevice(75) : nullptr;
    if (!device) return false;
    const std::string name = text::lowerCase(device->name);
    // The name doesn't always tell, so a battery also makes the PC a laptop.
    const bool laptop = name.find("laptop") != std::string::npos || machine::hasBattery();
    if (!laptop) logCapability(*device);
    // A laptop has to reach 8.9 where a desktop needs 8.6: a device of 8.6 passes in one and fails
    // in the other.
    const bool supports = capability(*device) >= (laptop ? 89 : 86);
    if (supports) LOG_I() << "support 4k bokeh: " << name;
    return supports;
}

bool IsSupportChromaKey() {
    return supportsChromaKey("1080");
}
bool IsSupport4KChromaKey() {
    return supportsChromaKey("4k");
}

std::filesystem::path bokehTestFile() {
    return WinPathUtil::GetTestDirectory() / "bokeh_test.json";
}

// The rate for 4k comes first; both are plain integers, so the compiler won't notice a swap.
void WriteBokehTestResult(int fps4k, int fps1080) {
    const nlohmann::json result = {{"cards", EnumerateAdapters()},
                                   {kResultsKey, {{"1080", {{"fps", fps1080}}}, {"4k", {{"fps", fps4k}}}}}};
    // Replaces bytes that are not valid UTF-8; by default the library would throw on such an
    // adapter name.
    files::replace(bokehTestFile(), result.dump(4, ' ', false, nlohmann::json::error_handler_t::replace));
}

BokehTestResult GetBokenSupportInfoFromBokehTestJsonFile(const std::filesystem::path& file) {
    return readBenchmark(file, [](const nlohmann::json& benchmark) {
        // A missing section throws and empties the whole result, while a section without a rate
        // counts as 0 and fails the minimum.
        const auto& results = benchmark.at(kResultsKey);
        const bool runs1080 = results.at("1080").value("fps", 0.0F) >= kMinimumBokehFps;
        const bool runs4k = results.at("4k").value("fps", 0.0F) >= kMinimumBokehFps;
        // Reaching the rate at 4k vouches for 1080 too: 20 at 4k and 10 at 1080 give yes for both.
        return BokehTestResult{runs1080 || runs4k, runs4k};
    });
}

std::vector<std::string> GetGPUNameListFromBokehTestJsonFile(const std::filesystem::path& file) {
    return readBenchmark(file, [](const nlohmann::json& benchmark) {
        return benchmark.at("cards").get<std::vector<std::string>>();
    });
}

}  // namespace SystemContex
}  // namespace Util
