/*
 * Checks how a machine's adapters and processor, together with an optional hint, decide which
 * hardware codecs are used, and how such a hint is stored and found out. The choice is tested on
 * made-up machines, the hint and the archive as text that may be damaged. The probe tests start
 * real child processes: a worker takes its tasks from an archive in a folder and records their
 * states there, so the next worker can go on from them.
 */
#include "media/hwaccel.h"

#include <fstream>

#include <gtest/gtest.h>

extern "C" {
#include <libavcodec/codec_id.h>
}

#include "media/hwaccel_probe.h"
#include "media/probe_archive.h"
#include "platform/system/clock.h"
#include "platform/system/process.h"
#include "support/scratch_pc.h"

namespace {

using namespace std::chrono_literals;
using namespace hwcodec;
using platform::machine::GraphicsAdapter;

constexpr std::uint64_t kGigabyte = 1 << 30;
const GraphicsAdapter kNvidia{"GeForce", 0x10DE, 8 * kGigabyte, 0};
const GraphicsAdapter kAmd{"Radeon", 0x1002, 2 * kGigabyte, 2 * kGigabyte};
const GraphicsAdapter kIntel{"UHD", 0x8086, 0, 8 * kGigabyte};
// Has 2 gigabytes where kIntel has 8, which costs it the decoders but not the encoders.
const GraphicsAdapter kSmallIntel{"HD", 0x8086, 0, 2 * kGigabyte};

constexpr int kSilvermont = 0x4D, kAirmont = 0x4C, kHaswell = 0x3C, kSkylake = 0x4E, kNewer = 0xA5;

TEST(Hwaccel, ChoosesByAdaptersProcessorAndHint) {
    using namespace HwaccelType;
    const std::optional<HwaccelHint> none;
    // Without a hint, NVIDIA wins wherever it stands in the list. A hint can't bring in what the
    // machine lacks: asking for kAmf on an Intel machine gives kNone and doesn't fall back to
    // kQsv. denc265 wins over a hinted enc265. Where a hint leaves a field unset, the NVIDIA
    // machines get kNone for it, while the newer Intel machine still gets its kQsv decoders.
    const struct {
        const char* name;
        std::vector<GraphicsAdapter> adapters;
        int model;
        std::optional<HwaccelHint> hint;
        int enc264, enc265, dec264, dec265;
    } cases[] = {
        {"nothing", {}, kNewer, none, kNone, kNone, kNone, kNone},
        {"Intel first, NVIDIA second", {kIntel, kNvidia}, kNewer, none, kCuda, kCuda, kCuda, kCuda},
        {"AMD", {kAmd}, kNewer, none, kAmf, kAmf, kD3D11VA, kD3D11VA},
        {"Haswell", {kIntel}, kHaswell, none, kQsv, kNone, kQsv, kNone},
        {"Skylake", {kIntel}, kSkylake, none, kQsv, kQsv, kQsv, kQsv},
        {"too little memory", {kSmallIntel}, kNewer, none, kQsv, kQsv, kNone, kNone},
        {"old Atom", {kIntel}, kSilvermont, none, kNone, kNone, kNone, kNone},
        {"hint of Intel, old processor",
         {kIntel},
         kAirmont,
         HwaccelHint{.enc264 = kQsv},
         kNone,
         kNone,
         kNone,
         kNone},
        {"hint of AMD, none here",
         {kIntel},
         kNewer,
         HwaccelHint{.enc264 = kAmf, .enc265 = kQsv},
         kNone,
         kQsv,
         kQsv,
         kQsv},
        {"ruled out",
         {kNvidia},
         kNewer,
         HwaccelHint{.dec264 = kCuda, .enc264 = kCuda, .enc265 = kCuda, .ddec265 = true, .denc265 = true},
         kCuda,
         kNone,
         kCuda,
         kNone},
        {"Intel decodes for NVIDIA",
         {kNvidia, kIntel},
         kNewer,
         HwaccelHint{.dec264 = kQsv},
         kNone,
         kNone,
         kQsv,
         kNone},
        {"no Intel to decode for NVIDIA",
         {kNvidia},
         kNewer,
         HwaccelHint{.dec264 = kQsv},
         kNone,
         kNone,
         kNone,
         kNone},
    };
    for (const auto& c : cases) {
        const DeviceInfoManager machine(c.adapters,
                                        {.vendor = "GenuineIntel", .family = 6, .model = c.model});
        EXPECT_EQ(machine.ChooseEncoder(AV_CODEC_ID_H264, c.hint), c.enc264) << c.name;
        EXPECT_EQ(machine.ChooseEncoder(AV_CODEC_ID_HEVC, c.hint), c.enc265) << c.name;
        EXPECT_EQ(machine.ChooseDecoder(AV_CODEC_ID_H264, 1920, 1080, c.hint), c.dec264) << c.name;
        EXPECT_EQ(machine.ChooseDecoder(AV_CODEC_ID_HEVC, 1920, 1080, c.hint), c.dec265) << c.name;
        EXPECT_EQ(machine.ChooseEncoder(AV_CODEC_ID_MJPEG, c.hint), kNone) << c.name;
    }
    const DeviceInfoManager amd({kAmd}, {.vendor = "AuthenticAMD", .family = 6, .model = kSkylake});
    EXPECT_EQ(amd.ChooseDecoder(AV_CODEC_ID_H264, 4096, 4096, none), kNone);
    // The model number is the one used for Skylake above, but it doesn't count under this vendor.
    EXPECT_EQ(amd.CpuGeneration(), 0);
}

TEST(Hwaccel, HintsSurviveAsText) {
    const HwaccelHint hint{.dec264 = 1, .dec265 = 4, .enc264 = 5, .ddec264 = true, .denc265 = true};
    const std::string text =
        "v=1;dec264=1;dec265=4;enc264=5;enc265=0;ddec264=1;ddec265=0;denc264=0;denc265=1";
    EXPECT_EQ(FormatHwaccelHint(hint), text);
    EXPECT_EQ(ParseHwaccelHint(text), hint);
    EXPECT_EQ(ParseHwaccelHint("v=1"), HwaccelHint{});
    // Entries that are empty, lack a key or are unknown get skipped, the number may have a space
    // before it and a letter behind it, and the version needn't come first.
    EXPECT_EQ(ParseHwaccelHint(";x;=;enc264= 5x;v=1;new=3"), HwaccelHint{.enc264 = 5});
    // A missing, different or contradicted version voids the whole text, valid fields included.
    for (const char* bad : {"", "dec264=1;enc264=1", "v=2;dec264=1", "v=1;v=2"}) {
        EXPECT_EQ(ParseHwaccelHint(bad), std::nullopt) << bad;
    }
}

TEST(ProbeArchive, SurvivesGarbage) {
    const ScratchPc pc;
    ProbeArchive archive(pc.folder());
    EXPECT_NE(archive.Load(), result::kOk);
    archive.tasks = {{ProbeTask::EncoderH264, ProbeTaskState::Done},
                     {ProbeTask::EncoderH265, ProbeTaskState::Running}};
    archive.hint = {.dec265 = 4, .enc264 = 1, .denc265 = true};
    ASSERT_EQ(archive.Store(), result::kOk);
    std::ifstream file(pc.folder() / "probe.json");
    // A task line holds the task's number, a colon and the number of its state: here 2 for Done
    // and 1 for Running.
    EXPECT_EQ(
        std::string(std::istreambuf_iterator<char>(file), {}),
        "version=1\ntask=10:2\ntask=11:1\ndec_h264=0\ndec_h265=4\nenc_h264=1\nenc_h265=0\ndis_dec_h264=0\n"
        "dis_dec_h265=0\ndis_enc_h264=0\ndis_enc_h265=1\n");
    ProbeArchive loaded(pc.folder());
    ASSERT_EQ(loaded.Load(), result::kOk);
    EXPECT_EQ(loaded.tasks, archive.tasks);
    EXPECT_EQ(loaded.hint, archive.hint);
    EXPECT_TRUE(loaded.HasUnresolvedTasks());

    // Only "task=12:" yields a task, with Pending for the absent state, and it must replace the
    // two loaded before. A version line isn't needed.
    pc.write("probe.json", "task=12\n\nnothing\ntask=12:\nenc_h264=x\nenc_h265=5");
    ASSERT_EQ(loaded.Load(), result::kOk);
    EXPECT_EQ(loaded.tasks, (decltype(loaded.tasks){{ProbeTask::DecoderH264, ProbeTaskState::Pending}}));
    EXPECT_EQ(loaded.hint.enc265, 5);
    pc.write("probe.json", "version=1\n");
    EXPECT_NE(loaded.Load(), result::kOk) << "a file that was cut off isn't a finished probe";
}

int runWorker(std::vector<std::string> arguments) {
    // Starts this test program itself as the worker. The result stays -1 if that fails.
    auto worker = platform::ChildProcess::start(
        {.program = platform::ownProgramFile(), .arguments = std::move(arguments)});
    int exitCode = -1;
    if (worker) worker->wait(60s, exitCode);
    return exitCode;
}

TEST(HwaccelProbe, NextWorkerGoesOnBehindACrash) {
    const ScratchPc pc;
    const std::string folder = pc.folder().string();
    // 2 answers a missing folder argument, 1 a folder that has no archive.
    EXPECT_EQ(runWorker({kProbeWorkerArgument}), 2);
    EXPECT_EQ(runWorker({kProbeWorkerArgument, folder}), 1);

    ProbeArchive archive(pc.folder());
    archive.tasks = {{ProbeTask::TestCrash, ProbeTaskState::Pending},
                     {ProbeTask::EncoderH264, ProbeTaskState::Pending}};
    archive.Store();
    // A worker that couldn't be started would pass this check too. The Running state read next
    // proves that this one reached the task and stored its state before it crashed.
    EXPECT_NE(runWorker({kProbeWorkerArgument, folder}), 0);
    archive.Load();
    EXPECT_EQ(archive.tasks[0].second, ProbeTaskState::Running);
    EXPECT_EQ(archive.tasks[1].second, ProbeTaskState::Pending);
    // A task found Running has already brought down a worker, so it is marked Fail without another
    // try and the next task gets its turn.
    EXPECT_EQ(runWorker({kProbeWorkerArgument, folder}), 0);
    archive.Load();
    EXPECT_EQ(archive.tasks[0].second, ProbeTaskState::Fail);
    EXPECT_EQ(archive.tasks[1].second, ProbeTaskState::Done);
    // Holds with and without suitable hardware: H.264 encoding is ruled out exactly when no
    // encoder was found.
    EXPECT_EQ(archive.hint.denc264, archive.hint.enc264 == HwaccelType::kNone);
}

TEST(HwaccelProbe, MasterGivesAResultOrNone) {
    const ScratchPc pc;
    const auto sessions = pc.folder() / "sessions";
    ProbeMaster master(sessions);
    ASSERT_EQ(master.Run(), result::kOk);
    ASSERT_TRUE(master.GetResult());
    EXPECT_EQ(HwaccelHintStore::Get(), master.GetResult());

    const platform::clock::Faster faster(600);
    // With exec, sleep takes the place of the shell, so ending the process leaves no sleeping
    // child behind.
    pc.write("hangs", "#!/bin/sh\nexec sleep 100\n");
    std::filesystem::permissions(pc.folder() / "hangs", std::filesystem::perms::owner_all);
    for (const char* program : {"hangs", "missing"}) {
        ProbeMaster failing(sessions);
        EXPECT_EQ(failing.Run(pc.folder() / program), result::kLibraryFailed) << program;
        EXPECT_FALSE(failing.GetResult()) << program;
    }
    // The first master still exists here, so its session must be gone before its destructor runs.
    // The folder itself has to remain, as is_empty() throws for a missing one.
    EXPECT_TRUE(std::filesystem::is_empty(sessions));
}

}  // namespace
