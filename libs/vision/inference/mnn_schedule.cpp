/*
 * Translates a configuration into MNN's numbering and joins several configurations to one runtime,
 * which keeps a schedule for each. A pipeline reads shared_runtime when it is constructed, so the
 * runtime has to be created before the pipelines.
 */
#include "vision/inference/mnn_schedule.h"

#include <map>

namespace vexa::util {
namespace {

MNNSchedule::Device deviceOf(MNNForwardType type) {
    using enum MNNSchedule::Device;
    // The two enums number the devices differently, so a cast won't do: Vulkan is 3 here, but 3 in
    // MNNSchedule is OpenCL. Cpu isn't listed and comes from the fallback below.
    static const std::map<MNNForwardType, MNNSchedule::Device> devices = {
        {MNNForwardType::Auto, Auto},     {MNNForwardType::OpenCL, OpenCL}, {MNNForwardType::OpenGL, OpenGL},
        {MNNForwardType::Vulkan, Vulkan}, {MNNForwardType::Metal, Metal},   {MNNForwardType::User0, User0},
        {MNNForwardType::NN, NN},         {MNNForwardType::Cuda, Cuda}};
    const auto found = devices.find(type);
    return found == devices.end() ? Cpu : found->second;
}

MNNSchedule::Precision precisionOf(MNNPrecision precision) {
    using enum MNNSchedule::Precision;
    // Low and High have swapped numbers: 1 and 2 here, 2 and 1 there.
    if (precision == MNNPrecision::Low) return Low;
    return precision == MNNPrecision::High ? High : Normal;
}

}  // namespace

void MNNConfig::FillScheduleConfig(MNNSchedule& schedule) const {
    schedule = {.type = deviceOf(forward_type),
                .numThread = num_threads,
                .mode = gpu_mode,
                .precision = precisionOf(precision)};
}

int CreateSharedRuntime(std::span<MNNConfig* const> configs) {
    const auto runtime = std::make_shared<MNNRuntime>();
    for (MNNConfig* config : configs) {
        // The new entry is filled at once, since the next emplace_back may move the vector's
        // contents and end the reference.
        config->FillScheduleConfig(runtime->schedules.emplace_back());
        config->shared_runtime = runtime;
    }
    return 0;
}

}  // namespace vexa::util
