/*
 * Finds out which hardware encoders work by trying them in a child process, so that a crash or
 * hang there doesn't take the caller down. Master and worker talk through an archive in a session
 * folder: the master stores the tasks as pending, starts a worker and loads the archive again, for
 * a few attempts at most. The worker stores a task's state before and after running it, so its
 * successor can tell where it died. Only a complete result reaches HwaccelHintStore, and the
 * folder is removed either way.
 */
#include "media/hwaccel_probe.h"

#include <array>
#include <chrono>
#include <cstdlib>
#include <cstring>
#include <random>
#include <system_error>

extern "C" {
#include <libavcodec/avcodec.h>
#include <libavutil/frame.h>
}

#include "foundation/log.h"
#include "media/encoder.h"
#include "media/frame_util.h"
#include "media/probe_archive.h"
#include "platform/system/clock.h"
#include "platform/system/process.h"

namespace hwcodec {
namespace {

using namespace std::chrono_literals;
namespace fs = std::filesystem;

// A worker that dies or hangs uses up one attempt, so two can be lost while a third still finishes
// the list.
constexpr int kMostAttempts = 3;

// Rounds up, so that the conversion to whole milliseconds never shortens the wait.
std::chrono::milliseconds onMachine(std::chrono::milliseconds time) {
    return std::chrono::ceil<std::chrono::milliseconds>(platform::clock::onMachine(time));
}

/// One worker from its start to its end, whatever that is: the archive tells how far it came.
void runWorker(const fs::path& program, const fs::path& session, int attempt) {
    auto worker = platform::ChildProcess::start(
        {.program = program, .arguments = {kProbeWorkerArgument, session.string()}});
    // A failed start still uses up an attempt; the archive stays as it was, and the caller's loop
    // goes on.
    if (!worker) {
        LOG_E() << "attempt " << attempt << ": spawn failed";
        return;
    }
    int exitCode = 0;
    switch (worker->wait(onMachine(60s), exitCode)) {
        case platform::ProcessWait::Exited:
            LOG_I() << "attempt " << attempt << ": worker exited code=" << exitCode;
            break;
        case platform::ProcessWait::TimedOut:
            LOG_W() << "attempt " << attempt << ": worker timed out; killing";
            worker->kill();
            // Gives the killed process a moment to end, because the caller reads the archive right
            // afterwards. The outcome of this wait isn't looked at.
            worker->wait(2s, exitCode);
            break;
        case platform::ProcessWait::Failed:
            LOG_W() << "attempt " << attempt << ": wait failed";
            break;
    }
}

/// Starts workers until every task has an end. Each goes on behind the task at which the one before died.
int resolveTasks(ProbeArchive& archive, const fs::path& worker, const fs::path& session) {
    // The worker takes the tasks in this order. TestCrash isn't among them.
    for (const ProbeTask task :
         {ProbeTask::EncoderH264, ProbeTask::EncoderH265, ProbeTask::DecoderH264, ProbeTask::DecoderH265}) {
        archive.tasks.emplace_back(task, ProbeTaskState::Pending);
    }
    // Must come before the first worker, which starts by loading this archive.
    if (const int stored = archive.Store(); stored != result::kOk) {
        LOG_E() << "cannot write initial archive";
        return stored;
    }
    for (int attempt = 0; attempt < kMostAttempts && archive.HasUnresolvedTasks(); ++attempt) {
        runWorker(worker, session, attempt);
        // The worker's progress exists only on disk; without loading it, the loop's condition
        // would judge the master's old copy.
        if (const int loaded = archive.Load(); loaded != result::kOk) {
            LOG_E() << "probe result load failed";
            return loaded;
        }
    }
    // It is all or nothing: with three tasks settled and one open, the caller gets an error and
    // none of the findings.
    if (!archive.HasUnresolvedTasks()) return result::kOk;
    LOG_W() << "probe did not complete all tasks; result discarded";
    return result::kLibraryFailed;
}

fs::path newSession(const fs::path& baseFolder) {
    const auto now = std::chrono::steady_clock::now().time_since_epoch().count();
    std::mt19937_64 random(static_cast<std::uint64_t>(now));
    return baseFolder / qelog::StringPrintf("probe-%016llx", static_cast<unsigned long long>(random()));
}

/// An encoder counts as working when it opens and takes a black picture.
bool tryEncoder(int codecId, int accel) {
    const auto encoder = CreateHardwareEncoder(codecId, accel,
                                               {.width = 640,
                                                .height = 480,
                                                .pix_fmt = AV_PIX_FMT_NV12,
                                                .time_base = {1, 25},
                                                .framerate = {25, 1},
                                                .bit_rate = 1'000'000});
    if (!encoder) return false;
    const auto frame = FrameUtil::NewAVFrameWithBuffer(640, 480, AV_PIX_FMT_NV12);
    if (!frame) return false;
    // Black in limited range is 16 for luma and 128 for chroma. NV12 holds U and V interleaved in
    // one plane of half the height, hence 240 rows; linesize can exceed 640 because of padding.
    std::memset(frame->data[0], 16, static_cast<std::size_t>(frame->linesize[0]) * 480);
    std::memset(frame->data[1], 128, static_cast<std::size_t>(frame->linesize[1]) * 240);
    frame->pts = 0;
    if (encoder->SendFrame(frame.get()) != result::kOk) return false;
    // A null frame is FFmpeg's sign for the end of the stream, after which an encoder hands out
    // what it held back.
    encoder->SendFrame(nullptr);
    const int received = encoder->ReceivePacket(FrameUtil::NewAVPacket().get());
    // No packet yet, or none at all, still counts as working; only other errors rule the encoder
    // out.
    return received == result::kOk || received == result::kTryAgain || received == result::kEndOfStream;
}

// The first type that works wins. A crash in one ends the whole task: if Amf brings the worker
// down, Qsv isn't tried for this codec.
int findEncoder(int codecId) {
    for (const int accel : {HwaccelType::kCuda, HwaccelType::kAmf, HwaccelType::kQsv}) {
        LOG_I() << "probe encoder " << (codecId == AV_CODEC_ID_H264 ? "h264" : "h265")
                << " accel=" << HwaccelName(accel);
        if (tryEncoder(codecId, accel)) return accel;
    }
    return HwaccelType::kNone;
}

// Each regular task sets a type and its flag, which is true exactly when the type is kNone.
// Decoders aren't opened: the rules of ChooseHwaccelDecoder answer for 3840x2160, which lies
// within its AMD size limit.
void runTask(ProbeTask task, HwaccelHint& hint) {
    switch (task) {
        case ProbeTask::EncoderH264:
            hint.enc264 = findEncoder(AV_CODEC_ID_H264);
            hint.denc264 = hint.enc264 == HwaccelType::kNone;
            break;
        case ProbeTask::EncoderH265:
            hint.enc265 = findEncoder(AV_CODEC_ID_HEVC);
            hint.denc265 = hint.enc265 == HwaccelType::kNone;
            break;
        case ProbeTask::DecoderH264:
            hint.dec264 = ChooseHwaccelDecoder(AV_CODEC_ID_H264, 3840, 2160);
            hint.ddec264 = hint.dec264 == HwaccelType::kNone;
            break;
        case ProbeTask::DecoderH265:
            hint.dec265 = ChooseHwaccelDecoder(AV_CODEC_ID_HEVC, 3840, 2160);
            hint.ddec265 = hint.dec265 == HwaccelType::kNone;
            break;
        case ProbeTask::TestCrash:
            LOG_W() << "probe TestCrash: aborting to simulate driver crash";
            std::abort();
    }
}

// Settled tasks are skipped, so a new worker resumes where the last one stopped. If that one died
// in the second task, the states read Done, Running, Pending, Pending; this one turns Running into
// Fail without a retry and runs the other two. The failed task's hint fields keep the values they
// had.
int runTasks(const fs::path& session) {
    ProbeArchive archive(session);
    if (archive.Load() != result::kOk) {
        LOG_E() << "worker: cannot load archive at " << session.string();
        return 1;
    }
    for (auto& [task, state] : archive.tasks) {
        if (state == ProbeTaskState::Done || state == ProbeTaskState::Fail) continue;
        if (state == ProbeTaskState::Running) {
            LOG_W() << "task " << ProbeTaskName(task) << " crashed previously; marking Fail";
            state = ProbeTaskState::Fail;
        } else {
            state = ProbeTaskState::Running;
            // Has to be on disk before the task runs. Otherwise a crash would leave the task
            // pending, and every later worker would die of it again.
            archive.Store();
            runTask(task, archive.hint);
            state = ProbeTaskState::Done;
        }
        // Saves the new state together with the hint that the task filled in.
        archive.Store();
    }
    return 0;
}

}  // namespace

int ProbeMaster::Run(const fs::path& program) {
    const fs::path worker = program.empty() ? platform::ownProgramFile() : program;
    if (worker.empty()) {
        LOG_E() << "cannot determine probe executable path";
        return result::kInvalidArgument;
    }
    const fs::path session = newSession(baseFolder_);
    std::error_code failed;
    fs::create_directories(session, failed);
    if (failed) {
        LOG_E() << "create session dir failed: " << session.string() << " (" << failed.message() << ")";
        return result::kInputOutput;
    }
    LOG_I() << "probe session: " << session.string();

    ProbeArchive archive(session);
    const int answer = resolveTasks(archive, worker, session);
    // The findings are in memory by now, so the folder goes on success and failure alike; an error
    // in removing it doesn't change the answer.
    fs::remove_all(session, failed);
    // After a failed probe, result_ and the process's hint keep their earlier values.
    if (answer != result::kOk) return answer;
    result_ = archive.hint;
    HwaccelHintStore::Set(archive.hint);
    LOG_I() << "probe done: enc_h264=" << HwaccelName(archive.hint.enc264)
            << " enc_h265=" << HwaccelName(archive.hint.enc265)
            << " dec_h264=" << HwaccelName(archive.hint.dec264)
            << " dec_h265=" << HwaccelName(archive.hint.dec265);
    return result::kOk;
}

// Expects the program's name, kProbeWorkerArgument and the session folder, as runWorker passes
// them. Returns 2 without a folder, 1 when the archive can't be loaded and 0 once the list is
// through, even if tasks failed; the master merely logs this code.
int RunProbeWorkerMain(int count, char** arguments) {
    if (count <= 2) {
        LOG_E() << "probe worker: missing session dir";
        return 2;
    }
    platform::lowerOwnPriority();  // It runs while the program starts.
    return runTasks(arguments[2]);
}

}  // namespace hwcodec
