#include <QCoreApplication>

#include <benchmark/benchmark.h>

#include "desktop/camera/camera_korva.h"
#include "desktop/common/app_settings.h"
#include "desktop/common/event_tracker.h"
#include "foundation/log.h"
#include "support/camsim.h"
#include "support/scratch_pc.h"
#include "uvc/camera_list.h"

/// Loading the presets of a camera that keeps them itself, beside the questions to the camera alone.
namespace {

constexpr int kPresets = 10;

struct Desk {
    Desk() {
        qelog::SetLowestLevel(qelog::Level::Error);
        std::vector<uvc::UVCCameraInfo> found;
        bool has_virtual = false;
        uvc::GetCameraList(found, has_virtual);
        camera = std::make_unique<Webcam::CameraKorva>(found.at(0));
        camera->Init();
        for (int id = 0; id < kPresets; ++id)
            camera->positions().storeInCamera(id, QStringLiteral("Preset %1").arg(id), {.yaw = 10 * id});
        camera->presets().ReloadProjectFile(true);
        Camsim::tell({"set", cameras.serial(), "delay.C28=1"});  // As long as a quick camera takes.
    }

    ScratchPc pc;
    int argc = 1;
    char name[6] = "bench";
    char* argv[2] = {name, nullptr};
    QCoreApplication application{argc, argv};
    Webcam::AppSettings settings;
    Webcam::EventTracker events;
    Camsim cameras;
    std::unique_ptr<Webcam::CameraKorva> camera;
};

Webcam::CameraKorva& camera() {
    static Desk desk;
    return *desk.camera;
}

void load(benchmark::State& state) {
    Webcam::CameraPresets& presets = camera().presets();
    for (auto _ : state)
        presets.ReloadProjectFile(true);
    if (presets.presetInfos().size() != kPresets) state.SkipWithError("a preset is missing");
}

void questions(benchmark::State& state) {
    uvc::UVCCameraExtendZeruzezera& vendor = *camera().link().vendor;
    for (auto _ : state) {
        std::int32_t slot_count = 0;
        std::int32_t current = 0;
        bool answered = vendor.GetPresetSlotCount(slot_count) && vendor.GetCurrentPresetId(current);
        for (int slot = 0; slot < slot_count; ++slot) {
            uvc::UVCPresetInfo info{.index = static_cast<std::uint8_t>(slot)};
            answered &= vendor.GetPresetInfo(info);
        }
        if (!answered) state.SkipWithError("the camera doesn't answer");
    }
    state.SetLabel("1.2");
}

BENCHMARK(load)->Name("load 10 presets: ours")->UseRealTime();
BENCHMARK(questions)->Name("load 10 presets: the camera's answers alone")->UseRealTime();

}  // namespace
