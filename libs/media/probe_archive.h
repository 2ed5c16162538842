#pragma once

#include <filesystem>
#include <string>
#include <utility>
#include <vector>

#include "media/hwaccel.h"
#include "media/result.h"

namespace hwcodec {

/// Numbers as the archive stores them.
enum class ProbeTask {
    EncoderH264 = 10,
    EncoderH265 = 11,
    DecoderH264 = 12,
    DecoderH265 = 13,
    TestCrash = 200
};
enum class ProbeTaskState { Pending = 0, Running = 1, Done = 2, Fail = 3 };

const char* ProbeTaskName(ProbeTask task);

/// The file by which the hardware probe and its worker speak: what is to be tried, how far it is, and what
/// was found. A worker that dies leaves the task that killed it marked as running.
struct ProbeArchive {
    explicit ProbeArchive(const std::filesystem::path& folder);

    /// The file changes whole or not at all.
    int Store() const;
    /// Skips lines that it can't read. A file without any task is none.
    int Load();
    bool HasUnresolvedTasks() const;

    std::filesystem::path path;
    std::vector<std::pair<ProbeTask, ProbeTaskState>> tasks;
    HwaccelHint hint;
};

}  // namespace hwcodec
