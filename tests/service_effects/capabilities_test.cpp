/*
 * Checks what the service believes a PC can do and which engine its models then get. A ScratchPc
 * stands in for the PC: its files supply the graphics adapters, the benchmark result and the
 * program that tests Vulkan. The first tests look at the Capabilities that come out, while the
 * last one feeds Capabilities to EffectModels and reads the chosen engine from the log.
 */
#include "service/stages/capabilities.h"

#include <gtest/gtest.h>

#include "foundation/log.h"
#include "foundation/paths.h"
#include "platform/system/clock.h"
#include "service/stages/effect_models.h"
#include "service_effects/scene.h"
#include "support/fresh_process.h"
#include "support/scratch_pc.h"

using namespace korva::vcam;

namespace {

TEST(Capabilities, VulkanCountsOnlyWhenItsTestEndsWithOne) {
    const ScratchPc pc;
    const auto program = pc.folder() / "setup";
    // Nothing has been written there yet, so a missing program has to count as no support.
    EXPECT_FALSE(DetectVulkanSupport(program, {}));
    const auto answerOf = [&](const std::string& script, std::stop_token stop = {}) {
        pc.write("setup", "#!/bin/sh\n" + script);
        std::filesystem::permissions(program, std::filesystem::perms::owner_all);
        return DetectVulkanSupport(program, stop);
    };
    // Exit code 1 means yes, and the script gives it only if its first argument is {vulkan}, so
    // the argument is checked too.
    EXPECT_TRUE(answerOf("[ \"$1\" = '{vulkan}' ] && exit 1; exit 0"));
    EXPECT_FALSE(answerOf("exit 0"));
    // SIGHUP is signal 1. A shell killed by it has not ended with exit code 1, though the bare
    // number is the same.
    EXPECT_FALSE(answerOf("kill -HUP $$"));

    std::stop_source stopped;
    stopped.request_stop();
    // With exec the sleep takes the shell's place, so ending the program leaves no child behind.
    EXPECT_FALSE(answerOf("exec sleep 1000", stopped.get_token()));
    const platform::clock::Faster faster(100);
    EXPECT_FALSE(answerOf("exec sleep 1000"));
}

TEST(Capabilities, TheProcessorIsNoGraphicsCard) {
    const ScratchPc pc;
    pc.write("pc/facts.json", R"({"graphicsAdapters": []})");
    EXPECT_FALSE(DetectCapabilities({}).vulkan_ok);
}

TEST(Capabilities, OfAPcWithARadeonComeFromTheBenchmark) {
    const ScratchPc pc;
    pc.write("pc/facts.json", R"({"graphicsAdapters": [{"description": "AMD Radeon RX 6600"}]})");
    // 15 frames per second suffice at 1080, but 10 do not at 4k.
    pc.write(WinPathUtil::GetTestDirectory() / "bokeh_test.json",
             R"({"restult": {"1080": {"fps": 15}, "4k": {"fps": 10}}})");
    inFreshProcess([] {  // The hardware is asked once per process.
        const Capabilities can = DetectCapabilities({});
        EXPECT_TRUE(can.amd_only && can.bench_1080_ok && can.vulkan_ok);
        EXPECT_FALSE(can.intel_only || can.bokeh_supported || can.bench_4k_ok);
    });
}

TEST(EffectModels, RunOnTheEngineThatSuitsThePc) {
    const ScratchPc pc;
    const auto log = pc.folder() / "log";
    const auto cpu = [](EffectModels& models) {
        return models.CreateCPUSegmentorModel({1280, 720}) != nullptr;
    };
    const auto gpu = [](EffectModels& models) {
        return models.CreateGpuSegmentModel({720, 1280}) != nullptr;
    };
    const auto depth = [](EffectModels& models) {
        return models.CreateDepthSegmentorModel() && models.CreateDepthEstimator();
    };
    // A case makes models for one kind of PC and names a text that must be in the log once. With
    // no flags the CPU segmentor reports gpu_mode 68, with intel_only 66.
    const struct {
        Capabilities can;
        bool (*create)(EffectModels&);
        const char* line;
    } cases[] = {{{}, cpu, "is_use_cpu: 0; gpu_mode: 68"},
                 {{.intel_only = true}, cpu, "is_use_cpu: 0; gpu_mode: 66"},
                 {{.intel_only = true}, cpu, "4eadeda7, engine type: 5"},
                 {{.bokeh_supported = true}, gpu, "0ab28862, engine type: 1"},
                 {{}, depth, "325f4edd.kor"},
                 {{.amd_only = true, .bench_1080_ok = true}, depth, "mnn_precision: 0, gpu mode: 66"},
                 {{.bench_1080_ok = true}, depth, "1f06617c, engine type: 5"},
                 {{.bokeh_4k_supported = true}, depth, "1f06617c, engine type: 2"}};
    for (const auto& [can, create, line] : cases) {
        qelog::OpenLogFile(log.string(), false);
        EffectModels models(can);
        EXPECT_TRUE(create(models)) << line;
        EXPECT_EQ(linesWith(log, line), 1) << line;
        EXPECT_EQ(linesWith(log, "compute device: 1"), 0) << "no engine uses a graphics card here";
    }
}

}  // namespace
