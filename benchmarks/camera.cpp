/*
 * Times camera commands, a file download and the search for cameras against a simulator with 20
 * cameras. Next to these stand bare equivalents: round trips and a bulk transfer over a local
 * socket to a forked process, and one pass over the system's device list. The simulator is started
 * on first use and shared by the rows, so a row that changes a camera's mode has to bring it back
 * before it ends.
 */
#include <array>
#include <fstream>
#include <functional>
#include <optional>
#include <vector>

#include <benchmark/benchmark.h>
#include <sys/socket.h>
#include <unistd.h>

#include "foundation/log.h"
#include "platform/devices/video_input.h"
#include "platform/system/clock.h"
#include "support/camsim.h"
#include "support/scratch_pc.h"
#include "uvc/camera_list.h"
#include "uvc/simple_class.h"
#include "uvc/uvc_camera_extend.h"

/// The library against a simulated camera in a process of its own, which it reaches over a local socket; so
/// do the peers reach theirs.
namespace {

constexpr std::size_t kFileSize = 64 << 20;
constexpr int kCameras = 20;

const ScratchPc& pc() {
    qelog::SetLowestLevel(qelog::Level::Error);
    static const ScratchPc pc;
    return pc;
}

const Camsim& cameras() {
    // Creates the scratch PC first, so that it is there for the simulator and is destroyed after
    // it.
    pc();
    static const Camsim cameras([] {
        std::vector<std::string> words;
        for (int i = 0; i < kCameras; ++i)
            words.insert(words.end(), {"--camera", "4c06"});
        return words;
    }());
    return cameras;
}

std::vector<uvc::UVCCameraInfo> list() {
    // Starts the simulator. This must come before the next declaration, which hides the function
    // behind a vector of the same name.
    cameras();
    std::vector<uvc::UVCCameraInfo> cameras;
    bool hasVirtual = false;
    uvc::GetCameraList(cameras, hasVirtual);
    return cameras;
}

/// The near end of a socket; at the other one a process does its work until this end closes.
class Peer {
public:
    explicit Peer(const std::function<void(int socket)>& work) {
        int ends[2];
        if (socketpair(AF_UNIX, SOCK_STREAM | SOCK_CLOEXEC, 0, ends) != 0) return;
        process_ = fork();
        if (process_ == 0) {
            // Without this the child would hold the near end open itself, and its read would never
            // see the end of the stream after the parent has closed.
            close(ends[0]);
            work(ends[1]);
            // Leaves without running the destructors of statics that the fork copied, which belong
            // to the parent, the simulator among them.
            _exit(0);
        }
        // With the far end open only in the child, a child that ends shows up here as the end of
        // the stream instead of a read that blocks for good.
        close(ends[1]);
        socket_ = ends[0];
    }
    ~Peer() {
        // Closing comes first: it ends the child's read and with it the work, and only then can
        // waitpid return.
        close(socket_);
        waitpid(process_, nullptr, 0);
    }
    int socket() const { return socket_; }

private:
    pid_t process_ = 0;
    int socket_ = -1;
};

void command(benchmark::State& state) {
    uvc::UVCCameraExtendZeruzezera camera(list().front());
    std::int32_t iso = 0;
    camera.GetIso(iso);  // Finds the camera.
    for (auto _ : state) {
        if (!camera.GetIso(iso)) state.SkipWithError("the camera doesn't answer");
    }
}

/// A command asks for the control's length, then for its value.
void twoRoundTrips(benchmark::State& state) {
    // After the fork the child has its own copy of this array, so both sides can use it without
    // sharing anything.
    std::array<char, 72> message{};
    const Peer peer([&](int socket) {
        while (read(socket, message.data(), message.size()) > 0) {
            if (write(socket, message.data(), message.size()) < 0) return;
        }
    });
    for (auto _ : state) {
        for (int i = 0; i < 2; ++i) {
            if (write(peer.socket(), message.data(), message.size()) < 0 ||
                read(peer.socket(), message.data(), message.size()) <= 0) {
                state.SkipWithError("no answer");
            }
        }
    }
    state.SetLabel("2");
}

void download(benchmark::State& state) {
    // An optional, because emplace destroys the old setting before it makes the next one, so two
    // of them never overlap.
    std::optional<platform::clock::Faster> time(100);
    // Copied before the switch, since the camera can be missing from the list while it is in its
    // other mode.
    const auto camera = list().front();
    Camsim::tell({"set", cameras().serial(), "clock=100"});
    uvc::UVCCameraExtendZeruzezera(camera).SwitchUsbClass(true);
    uvc::simple_class::Mode usb;
    if (!usb.open(100, std::chrono::seconds(1))) {
        state.SkipWithError("the camera didn't come up in its other mode");
        return;
    }
    time.emplace(1000);  // The fixed pauses are not what is measured.
    const std::string file = pc().folder() / "download";
    uvc::simple_class::DownloadFileFromCamera(usb.device(), "A:\\TEST\\64.bin",
                                              file);  // The camera makes the content once.
    for (auto _ : state) {
        if (uvc::simple_class::DownloadFileFromCamera(usb.device(), "A:\\TEST\\64.bin", file) != 0)
            state.SkipWithError("failed");
    }
    state.SetBytesProcessed(state.iterations() * kFileSize);
    usb.leave();
    time.emplace(100);
    // Waits until the camera is back among the 20, because other rows take the front of the list
    // or require its full length.
    while (list().size() < kCameras)
        platform::clock::sleep(std::chrono::seconds(1));
}

void bareSocket(benchmark::State& state) {
    std::vector<char> buffer(4 << 20);
    const Peer peer([&](int socket) {
        char request = 0;
        // One byte from the near end asks for one whole file, so a single peer serves all
        // iterations.
        while (read(socket, &request, 1) > 0) {
            for (std::size_t sent = 0; sent < kFileSize;) {
                // A write may take less than it is offered, so the loop counts what was taken. The
                // minimum keeps the last piece from running past 64 MiB into the next answer.
                const ssize_t size = write(socket, buffer.data(), std::min(buffer.size(), kFileSize - sent));
                if (size <= 0) return;
                sent += size;
            }
        }
    });
    for (auto _ : state) {
        // Opened inside the iteration, so that creating, flushing and closing the file count, as
        // they do for a download.
        std::ofstream file(pc().folder() / "bare", std::ios::binary);
        if (write(peer.socket(), "", 1) != 1) state.SkipWithError("no peer");
        for (std::size_t got = 0; got < kFileSize;) {
            const ssize_t size = read(peer.socket(), buffer.data(), buffer.size());
            if (size <= 0) {
                state.SkipWithError("the peer ended");
                break;
            }
            file.write(buffer.data(), size);
            got += size;
        }
    }
    state.SetBytesProcessed(state.iterations() * kFileSize);
    state.SetLabel("1.2");
}

void findCameras(benchmark::State& state) {
    if (list().size() != kCameras) state.SkipWithError("a camera is missing");
    for (auto _ : state)
        benchmark::DoNotOptimize(list());
}

void onePass(benchmark::State& state) {
    // Starts the simulator, so that this row also sees the 20 cameras when it is run alone.
    cameras();
    for (auto _ : state) {
        std::vector<platform::VideoInputEntry> inputs;
        benchmark::DoNotOptimize(platform::listVideoInputs(inputs));
    }
    state.SetLabel("1.5");
}

// Wall time is used because much of the work is waiting for another process, whose processor time
// wouldn't show up here.
BENCHMARK(command)->Name("camera command: ours")->UseRealTime();
BENCHMARK(twoRoundTrips)->Name("camera command: two bare round trips")->UseRealTime();
BENCHMARK(download)->Name("camera file of 64 MiB: ours")->UseRealTime();
BENCHMARK(bareSocket)->Name("camera file of 64 MiB: bare socket into a file")->UseRealTime();
BENCHMARK(findCameras)->Name("list of 20 cameras: ours")->UseRealTime();
BENCHMARK(onePass)->Name("list of 20 cameras: one pass over the system's list")->UseRealTime();

}  // namespace
