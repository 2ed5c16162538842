/*
 * Runs a shell command with pipes for its input and output, and on top of that drives an emulated
 * Linux whose serial console is such a pair of pipes. Commands and answers alternate strictly:
 * each answer is the lines up to one that begins with "exit code: ". The boot gives the first
 * answer, which has to be taken before any command is sent.
 */
#include "support/guest.h"

#include <array>
#include <csignal>

#include <fcntl.h>
#include <gtest/gtest.h>
#include <sys/prctl.h>
#include <sys/wait.h>
#include <unistd.h>

#include "platform/system/folders.h"
#include "support/eventually.h"

namespace {

std::string word(const std::filesystem::path& path) {
    return "'" + path.string() + "'";
}

const std::filesystem::path kScripts = GUEST_SCRIPTS;

/// The processor is one without AVX2, with which pictures came out striped in QEMU 7.2. Programs start
/// sooner when their libraries lie at the same addresses each time.
std::string emulator(const std::filesystem::path& folder) {
    // The shell that starts QEMU expands this, so the script runs once for each use.
    const std::string cache = "\"$(" + word(kScripts / "prepare") + " --folder)\"";
    return "qemu-system-x86_64 -M q35 -accel tcg,thread=multi -cpu Westmere -smp 3 -m 2048 -nodefaults"
           " -display none -serial stdio -no-reboot -kernel " +
           cache + "/vmlinux -initrd " + cache +
           "/initrd"
           " -append 'console=ttyS0 loglevel=1 panic=-1 mitigations=off norandmaps'"
           " -virtfs local,path=/,mount_tag=host,security_model=none,readonly=on,multidevs=remap"
           " -virtfs local,path=" +
           word(folder) +
           ",mount_tag=test,security_model=none"
           " -netdev user,id=usb -device virtio-net-pci,netdev=usb,romfile=";
}

}  // namespace

Conversation::Conversation(const std::string& command) {
    // With exec the program takes the shell's place, so the signal from the destructor reaches the
    // program itself.
    const std::string line = "exec " + command;
    std::array<int, 2> in{}, out{};
    EXPECT_TRUE(::pipe2(in.data(), O_CLOEXEC) == 0 && ::pipe2(out.data(), O_CLOEXEC) == 0);
    process_ = ::fork();
    if (process_ == 0) {
        ::prctl(PR_SET_PDEATHSIG, SIGTERM);
        ::dup2(in[0], STDIN_FILENO);
        ::dup2(out[1], STDOUT_FILENO);
        ::execl("/bin/sh", "sh", "-c", line.c_str(), nullptr);
        ::_exit(127);
    }
    ::close(in[0]);
    ::close(out[1]);
    input_ = ::fdopen(in[1], "w");
    output_ = ::fdopen(out[0], "r");
}

Conversation::~Conversation() {
    ::kill(process_, SIGTERM);
    ::waitpid(process_, nullptr, 0);
    std::fclose(input_);
    std::fclose(output_);
}

void Conversation::say(const std::string& line) {
    std::fprintf(input_, "%s\n", line.c_str());
    // A stream on a pipe keeps its text in a buffer; unflushed, the line would stay here while the
    // caller waits for an answer.
    std::fflush(input_);
}

std::string Conversation::nextLine() {
    std::string line;
    for (int letter = 0; (letter = std::fgetc(output_)) != EOF && letter != '\n';)
        line += static_cast<char>(letter);
    return line;
}

Guest::Guest(const std::filesystem::path& folder)
    : usb_(word(platform::folders::program() / "camsim") + " usb"), console_(emulator(folder)) {
    // The size counts the literal's closing null and so skips the separator too: "ready 3240"
    // gives "3240".
    const std::string port = usb_.nextLine().substr(std::size("ready"));
    const Answer booted = nextAnswer();
    EXPECT_EQ(booted.exitCode, 0) << booted.output;
    run("PATH=" + word(platform::folders::program()) + ":$PATH");
    // In the background, so that the shell answers at once, and silent, so that its text can't get
    // into later answers. QEMU's user network shows the host as 10.0.2.2.
    run(word(kScripts / "plug") + " 10.0.2.2 " + port + " >/dev/null 2>&1 &");
}

Guest::Answer Guest::run(const std::string& command) {
    // After the console's end nothing is sent, and the answer keeps the exit code -1.
    if (!console_.ended()) console_.say(command);
    return nextAnswer();
}

bool Guest::eventually(const std::string& command) {
    // A failed command sleeps in the guest, and the "!" turns the sleep's success into a failure,
    // which leads to the next try.
    return ::eventually([&] { return run("{ " + command + "; } || ! sleep 0.2").exitCode == 0; }, kPatience);
}

Guest::Answer Guest::nextAnswer() {
    constexpr std::string_view kEnd = "exit code: ";
    Answer answer;
    while (!console_.ended()) {
        const std::string line = console_.nextLine();
        if (line.starts_with(kEnd)) {
            answer.exitCode = std::stoi(line.substr(kEnd.size()));
            break;
        }
        answer.output += line + '\n';
    }
    return answer;
}
