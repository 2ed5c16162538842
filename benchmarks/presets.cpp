/*
 * Compares three times for ten presets: the full load, the bare questions to the camera, and one
 * frame on the screen. load fills the simulated camera first and then repeats the program's own
 * loading, while questions talks to the vendor interface directly. The difference between those
 * two is what the program adds to the camera's answers.
 */
#include <thread>

#include <benchmark/benchmark.h>

#include "camera_desk.h"
#include "desktop/camera/device/camera_link.h"
#include "desktop/camera/presets/camera_presets.h"
#include "desktop/camera/presets/preset_positions.h"
#include "desktop/camera_controls/presets/preset_loading.h"
#include "uvc/uvc_camera_extend.h"

/// A new camera's presets are loaded: from the project file and from the camera, which answers at once here,
/// so that all of the time is the program's own.
namespace {

constexpr int kPresets = 10;

void load(benchmark::State& state) {
    const CameraDesk desk("4c06");
    Webcam::CameraPresets& kept = desk.camera->presets();
    // Yaws from 0 to 90 in steps of 10 give each preset a position of its own.
    for (int id = 0; id < kPresets; ++id)
        desk.camera->positions().storeInCamera(id, QStringLiteral("Preset %1").arg(id), {.yaw = 10 * id});
    std::vector<Webcam::PresetSceneInfo> presets;
    for (auto _ : state) {
        kept.Init();
        presets = Webcam::loadPresets(kept, [](Webcam::PresetSceneInfo&) {}).presets;
    }
    if (presets.size() != kPresets) state.SkipWithError("a preset is missing");
}

void questions(benchmark::State& state) {
    const CameraDesk desk("4c06");
    uvc::UVCCameraExtendZeruzezera& vendor = *desk.camera->link().vendor;
    for (auto _ : state) {
        std::int32_t slotCount = 0;
        std::int32_t current = 0;
        // If either question fails, answered is false. Without a slot count the loop below has
        // nothing to ask.
        bool answered = vendor.GetPresetSlotCount(slotCount) && vendor.GetCurrentPresetId(current);
        for (int slot = 0; slot < slotCount; ++slot) {
            uvc::UVCPresetInfo info{.index = static_cast<std::uint8_t>(slot)};
            // &= still makes the call after an earlier failure, so the number of questions stays
            // the same.
            answered &= vendor.GetPresetInfo(info);
        }
        if (!answered) state.SkipWithError("the camera doesn't answer");
    }
}

void frame(benchmark::State& state) {
    for (auto _ : state)
        std::this_thread::sleep_for(std::chrono::microseconds(16667));
    state.SetLabel("0.5");
}

BENCHMARK(load)->Name("load 10 presets: ours")->UseRealTime();
BENCHMARK(questions)->Name("load 10 presets: the camera's answers alone")->UseRealTime();
BENCHMARK(frame)->Name("load 10 presets: one frame on the screen")->UseRealTime();

}  // namespace
