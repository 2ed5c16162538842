#pragma once

#include <cstdlib>
#include <filesystem>
#include <string>
#include <thread>
#include <utility>
#include <vector>

#include <gtest/gtest.h>
#include <signal.h>
#include <sys/prctl.h>
#include <sys/wait.h>
#include <unistd.h>

#include "support/command_output.h"
#include "support/scratch_pc.h"

/// A real PulseAudio for one scratch PC, without hardware. Its default loudspeaker is the sink "speaker",
/// and its default microphone, the source "microphone", hears what is played to the sink "room".
class SoundServer {
public:
    explicit SoundServer(const ScratchPc& pc) : socket_(pc.folder() / "sound-server") {
        setenv("PULSE_SERVER", ("unix:" + socket_).c_str(), 1);
        start();
    }
    ~SoundServer() { kill(); }
    SoundServer(const SoundServer&) = delete;
    SoundServer& operator=(const SoundServer&) = delete;

    /// What pactl answers to these words.
    static std::string control(const std::string& words) { return commandOutput("pactl " + words); }

    static void addLoudspeaker(const std::string& name, int rate) {
        // Otherwise the sink sleeps for up to two seconds before it heeds a new listener.
        control("load-module module-null-sink norewinds=1 sink_name=" + name +
                " rate=" + std::to_string(rate));
    }
    void plugMicrophone() {
        microphoneModule_ =
            control("load-module module-remap-source source_name=microphone master=room.monitor");
    }
    void unplugMicrophone() const {
        control("unload-module " + microphoneModule_.substr(0, microphoneModule_.find('\n')));
    }

    /// Begins to play a sound file, and returns.
    void play(const std::string& file, const std::string& sink) {
        run("exec paplay --device=" + sink + " '" + file + "'");
    }

    /// As after a crash: the first devices are back, and all streams are gone.
    void restart() {
        kill();
        start();
    }

private:
    void start() {
        run("PULSE_RUNTIME_PATH='" + socket_ + "-files' exec pulseaudio -n --exit-idle-time=-1 " +
            "--use-pid-file=no --realtime=no --log-target=null " +
            "-L 'module-native-protocol-unix auth-anonymous=1 socket=" + socket_ + "'");
        EXPECT_TRUE(comesUp());
        addLoudspeaker("speaker", 48000);
        addLoudspeaker("room", 44100);
        plugMicrophone();
        control("set-default-sink speaker");
        control("set-default-source microphone");
    }

    void kill() {
        for (const pid_t process : std::exchange(processes_, {})) {
            ::kill(process, SIGKILL);
            ::waitpid(process, nullptr, 0);
        }
    }

    /// Not with eventually(): tests of the desktop program have their own, which runs the event loop.
    static bool comesUp() {
        for (int tries = 0; tries < 1000; ++tries) {
            if (control("info").starts_with("Server String")) return true;
            std::this_thread::sleep_for(std::chrono::milliseconds(20));
        }
        return false;
    }

    void run(const std::string& command) {
        const pid_t process = ::fork();
        if (process == 0) {
            ::prctl(PR_SET_PDEATHSIG, SIGKILL);
            ::execl("/bin/sh", "sh", "-c", command.c_str(), nullptr);
            ::_exit(127);
        }
        if (process > 0) processes_.push_back(process);
    }

    const std::string socket_;
    std::vector<pid_t> processes_;
    std::string microphoneModule_;
};
